#include "test-dialect/TestDialect.h"

#include "pyxo/classes/TextConditions.h"
#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/dialects/bufferization/BufferizationDialect.h"
#include "pyxo/dialects/dlti/DLTIDialect.h"
#include "pyxo/interfaces/DataLayout.h"
#include "pyxo/interfaces/PointerElementTypeInterface.h"
#include "pyxo/rewrite/PatternRewriter.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/TestDialectInterfaces.h"
#include "test-dialect/attributes/Attributes.h"
#include "test-dialect/behaviour/Folding.h"
#include "test-dialect/behaviour/Recursive.h"
#include "test-dialect/interfaces/TestEffectOpInterface.h"
#include "test-dialect/ops/Folding.h"
#include "test-dialect/ops/Operations.h"
#include "test-dialect/types/Compound.h"
#include "test-dialect/types/Types.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(test::TestDialect)

using namespace pyxo;

namespace test {

// Loading the dialect.

namespace {

struct FallbackEffects {
  static void getEffects(Operation *op,
                         dosk::SmallVectorImpl<SideEffects::EffectInstance<TestEffects::Effect>> &effects) {
    testSideEffectOpGetEffect(op, effects);
  }
};

/// Implements PointerElementTypeInterface for SimpleAType, so that pointers can point to it.
struct PointerElement {
  static uint64_t getSizeInBytes(Type type, const DataLayout &layout) {
    return layout.getTypeSize(type).getFixedValue();
  }
};

}  // namespace

struct TestDialect::EffectFallbackModel : TestEffectOpInterface::FallbackModel<FallbackEffects> {};

void registerTestDialect(DialectRegistry &registry) { registry.insert<TestDialect>(); }

/// Loads the dialect `T`, unless it is being loaded already: `T` may itself load the `test` dialect.
template <class T>
static void loadUnlessLoading(PYXOContext *context) {
  if (!context->isDialectLoading(T::getDialectNamespace()))
    context->getOrLoadDialect<T>();
}

TestDialect::TestDialect(PYXOContext *context)
    : ExtensibleDialect(getDialectNamespace(), context, TypeID::get<TestDialect>()),
      discardableAttrKeyName(StringAttr::get(context, "test.discardable_attr_key")),
      otherDiscardableAttrKeyName(StringAttr::get(context, "test.other_discardable_attr_key")) {
  loadUnlessLoading<DLTIDialect>(context);
  loadUnlessLoading<bufferization::BufferizationDialect>(context);
  initialize();
}

TestDialect::~TestDialect() = default;

void TestDialect::initialize() {
  registerAttributes();
  registerTypes();
  registerOpsSyntax();
  addOperations<ManualCppOpWithFold>();
  registerTestDialectOperations(this);
  registerDynamicOps();
  registerInterfaces();
  allowUnregisteredOperations();
  effectFallbackModel = std::make_unique<EffectFallbackModel>();
}

void TestDialect::registerAttributes() {
  for (const AttributeClassEntry *entry : getAttributeClasses())
    entry->addTo(*this);
  registerDynamicAttributes();
}

void TestDialect::registerTypes() {
  addType<TestRecursiveType>();
  for (const TypeClassEntry *entry : getTypeClasses())
    entry->addTo(*this);
  DOSK::PointerElementTypeInterface::attachModel<SimpleAType, PointerElement>(getContext());
  registerDynamicTypes();
}

void TestDialect::registerOpsSyntax() { registerSyntaxOperations(this); }

void TestDialect::registerInterfaces() {
  addTextInterfaces(*this);
  addTransformInterfaces(*this);
  addReductionInterface(*this);
  addBytecodeInterface(*this);
  addToEmitCInterface(*this);
}

// Attributes and types.

Attribute TestDialect::parseAttribute(DialectAsmParser &parser, Type type) const {
  SourcePosition start = parser.getCurrentLocation();
  return parseAttrOrTypeClass(getAttributeClasses(), parser, type, [&](dosk::StringRef keyword) {
    Attribute attribute;
    if (parseOptionalDynamicAttr(keyword, parser, attribute).has_value())
      return attribute;
    parser.emitError(start) << "unknown attribute `" << keyword << "` in dialect `" << getNamespace() << "`";
    return Attribute();
  });
}

void TestDialect::printAttribute(Attribute attribute, DialectAsmPrinter &printer) const {
  if (failed(printAttrOrTypeClass(getAttributeClasses(), attribute, printer)))
    printIfDynamicAttr(attribute, printer);
}

Type TestDialect::parseType(DialectAsmParser &parser) const {
  return parseAttrOrTypeClass(getTypeClasses(), parser, [&](dosk::StringRef keyword) {
    Type type;
    if (parseOptionalDynamicType(keyword, parser, type).has_value())
      return type;
    if (keyword == "test_rec")
      return TestRecursiveType::parse(parser);
    parser.emitError(parser.getNameLocation()) << "unknown type!";
    return Type();
  });
}

void TestDialect::printType(Type type, DialectAsmPrinter &printer) const {
  if (succeeded(printAttrOrTypeClass(getTypeClasses(), type, printer)) || printIfDynamicType(type, printer))
    return;
  printer << "test_rec";
  cast<TestRecursiveType>(type).print(printer);
}

// Discardable attributes.

static dosk::LogicalResult verifyDiscardableAttribute(Operation *op, NamedAttribute attribute) {
  if (attribute.getName().getValue() == "test.invalid_attr")
    return op->emitError("invalid to use 'test.invalid_attr'");
  return dosk::success();
}

dosk::LogicalResult TestDialect::verifyOperationAttribute(Operation *op, NamedAttribute attribute) {
  return verifyDiscardableAttribute(op, attribute);
}
dosk::LogicalResult TestDialect::verifyRegionArgAttribute(Operation *op, unsigned, unsigned,
                                                          NamedAttribute attribute) {
  return verifyDiscardableAttribute(op, attribute);
}
dosk::LogicalResult TestDialect::verifyRegionResultAttribute(Operation *op, unsigned, unsigned,
                                                             NamedAttribute attribute) {
  return verifyDiscardableAttribute(op, attribute);
}

// Operations that have no class, or no form in their definition. The dialect reads and prints their text.

static dosk::ParseResult parseCustomFormat(OpAsmParser &parser, OperationState &) {
  return parser.parseKeyword("custom_format");
}
static dosk::ParseResult parseCustomFormatFallback(OpAsmParser &parser, OperationState &) {
  return parser.parseKeyword("custom_format_fallback");
}
static dosk::ParseResult parseNothing(OpAsmParser &, OperationState &) { return dosk::success(); }

std::optional<Dialect::ParseOpHook> TestDialect::getParseOperationHook(dosk::StringRef name) const {
  if (name == "test.dialect_custom_printer")
    return parseCustomFormat;
  if (name == "test.dialect_custom_format_fallback")
    return parseCustomFormatFallback;
  if (name == "test.dialect_custom_printer.with.dot")
    return parseNothing;
  return std::nullopt;
}

Dialect::PrintOpHook TestDialect::getOperationPrinter(Operation *op) const {
  if (!hasNothingButAttributes(op))
    return {};
  dosk::StringRef name = op->getName().getStringRef();
  if (name == "test.dialect_custom_printer")
    return [](Operation *, OpAsmPrinter &printer) { printer << " custom_format"; };
  if (name == "test.dialect_custom_format_fallback")
    return [](Operation *, OpAsmPrinter &printer) { printer << " custom_format_fallback"; };
  return {};
}

// Constants and canonicalization patterns.

Operation *TestDialect::materializeConstant(OpBuilder &builder, Attribute value, Type type,
                                            Location location) {
  return TestOpConstant::create(builder, location, type, value);
}

static dosk::LogicalResult dialectCanonicalizationPattern(TestDialectCanonicalizerOp op,
                                                          PatternRewriter &rewriter) {
  rewriter.replaceOpWithNewOp<arith::ConstantOp>(op, rewriter.getI32IntegerAttr(42));
  return dosk::success();
}

void TestDialect::getCanonicalizationPatterns(RewritePatternSet &patterns) const {
  patterns.add(&dialectCanonicalizationPattern);
}

void *TestDialect::getRegisteredInterfaceForOp(TypeID interfaceID, OperationName name) {
  bool isAsked = interfaceID == TestEffectOpInterface::getInterfaceID();
  return isAsked && name.getStringRef() == "test.unregistered_side_effect_op" ? effectFallbackModel.get()
                                                                              : nullptr;
}

}  // namespace test

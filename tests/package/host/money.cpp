// A dialect in another project: amounts of money, operations on them, and a conversion to plain numbers.

#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/dialects/arith/ArithDialect.h"
#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/pass/PassManager.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"

using namespace pyxo;
using dosk::ArrayRef;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

// A type.

struct AmountStorage : ParametricStorage<AmountStorage, TypeStorage, StringRef> {};

/// An amount in a currency, as in `!money.amount<"EUR">`.
struct AmountType : TypeBase<AmountType, AmountStorage> {
  using Base::Base;
  static constexpr StringRef name = "money.amount";
  // The currency is the only parameter of the storage, hence index 0.
  StringRef getCurrency() const { return getImpl()->get<0>(); }
};

// Operations.

/// The base of operations that return an amount and have no side effects.
template <class Concrete, template <class> class... Traits>
struct MoneyOp : Op<Concrete, OpTrait::OneResult, MemoryEffectOpInterface::Trait, Traits...> {
  using Op<Concrete, OpTrait::OneResult, MemoryEffectOpInterface::Trait, Traits...>::Op;
  // Leaving the list empty states that there are no effects, so an unused amount may be removed.
  void getEffects(dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &) {}
};

/// A constant amount, as in `money.price 250 {note = "a gift"} : !money.amount<"EUR">`.
struct PriceOp : MoneyOp<PriceOp, OpTrait::ZeroOperands, OpTrait::ConstantLike> {
  using MoneyOp::MoneyOp;
  static StringRef getOperationName() { return "money.price"; }
  // Takes the value as a plain `Attribute`, so that `materializeConstant` can pass on a folded
  // result without a cast.
  static void build(OpBuilder &, OperationState &state, Type type, Attribute cents) {
    state.addTypes(type);
    state.addAttribute("cents", cents);
  }
  // Null if the attribute is missing or isn't an integer. `verify` depends on this and tests for
  // null before it looks at the type.
  IntegerAttr getCents() { return getOperation()->getAttrOfType<IntegerAttr>("cents"); }
  // A constant folds to its own value. This is how the folding of an addition learns the cents of
  // its operands.
  OpFoldResult fold(ArrayRef<Attribute>) { return getCents(); }
  LogicalResult verify() {
    bool isNumber = getCents() && getCents().getType().isSignlessInteger(64);
    return isNumber ? success() : emitOpError("needs cents of i64");
  }

  static dosk::ParseResult parse(OpAsmParser &parser, OperationState &state) {
    int64_t cents;
    Type type;
    // Reads the parts in the order in which `print` writes them: number, optional attributes,
    // colon, type. In `250 {note = "a gift"} : !money.amount<"EUR">`, the note goes straight into
    // the state, and the cents follow below as an i64, the width that `verify` demands.
    if (parser.parseInteger(cents) || parser.parseOptionalAttributeDictionary(state.attributes) ||
        parser.parseColon() || parser.parseType(type))
      return dosk::failure();
    state.addTypes(type);
    state.addAttribute("cents", parser.getBuilder().getI64IntegerAttr(cents));
    return success();
  }
  void print(OpAsmPrinter &printer) {
    printer << ' ' << getCents().getInt();
    // Leaves out `cents`, which was already printed as the bare number. Other attributes, such as
    // `note`, stay in the braces.
    printer.printOptionalAttributeDictionary(getOperation()->getAttrs(), {"cents"});
    printer << " : " << getOperation()->getResult(0).getType();
  }
};

struct AddOp : MoneyOp<AddOp, OpTrait::NOperands<2>::Impl, OpTrait::SameOperandsAndResultType> {
  using MoneyOp::MoneyOp;
  static StringRef getOperationName() { return "money.add"; }
  static void build(OpBuilder &, OperationState &state, Value left, Value right) {
    state.addOperands({left, right});
    // The left operand can stand for both, because the trait demands the same type for operands
    // and result.
    state.addTypes(left.getType());
  }
  OpFoldResult fold(ArrayRef<Attribute> constants) {
    auto left = dyn_cast<IntegerAttr>(constants[0]), right = dyn_cast<IntegerAttr>(constants[1]);
    // A null attribute means that nothing was folded, as when one operand comes from
    // `shop.shipping`. Otherwise the sum keeps the integer type of the left constant: 240 and 1989
    // give 2229, which `materializeConstant` turns into a price.
    return left && right ? IntegerAttr::get(left.getType(), left.getInt() + right.getInt()) : Attribute();
  }
};

/// The total price of several articles.
struct BasketOp : MoneyOp<BasketOp, OpTrait::ZeroOperands> {
  using MoneyOp::MoneyOp;
  static StringRef getOperationName() { return "money.basket"; }
  DenseIntElementsAttr getPrices() { return getOperation()->getAttrOfType<DenseIntElementsAttr>("prices"); }
  // Checks only the type of the elements. A list without prices is valid here, and `unpack` has to
  // deal with it.
  LogicalResult verify() {
    bool areCents = getPrices() && getPrices().getElementType().isInteger(64);
    return areCents ? success() : emitOpError("needs prices of i64");
  }
};

// The dialect, with the text and the bytecode of its type.

struct MoneyBytecode : BytecodeDialectInterface {
  using BytecodeDialectInterface::BytecodeDialectInterface;

  // The currency is all that is written. The dialect has a single type, so no tag is needed to
  // tell types apart. A second type would need one, here and in `readType`.
  LogicalResult writeType(Type type, DialectBytecodeWriter &writer) const override {
    writer.writeString(cast<AmountType>(type).getCurrency());
    return success();
  }
  Type readType(DialectBytecodeReader &reader) const override {
    StringRef currency;
    // A null type reports that the string couldn't be read.
    return succeeded(reader.readString(currency)) ? AmountType::get(getContext(), currency) : Type();
  }
};

struct MoneyDialect : Dialect {
  static StringRef getDialectNamespace() { return "money"; }
  explicit MoneyDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<MoneyDialect>()) {
    addTypes<AmountType>();
    addOperations<PriceOp, AddOp, BasketOp>();
    // Connects the bytecode form of the type to the dialect. `main` needs it, because it writes
    // amounts as bytecode and reads them back.
    addInterfaces<MoneyBytecode>();
  }

  Type parseType(DialectAsmParser &parser) const override {
    std::string currency;
    // Starts after the prefix `!money.`, so the text here is `amount<"EUR">`. Must accept just
    // what `printType` writes. A null type reports failure.
    if (parser.parseKeyword("amount") || parser.parseLess() || parser.parseString(currency) ||
        parser.parseGreater())
      return {};
    return AmountType::get(getContext(), currency);
  }
  void printType(Type type, DialectAsmPrinter &printer) const override {
    printer << "amount<";
    printer.printString(cast<AmountType>(type).getCurrency());
    printer << ">";
  }
  /// Creates the constant that replaces a folded operation.
  Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type, Location location) override {
    // `value` is what a `fold` above returned, an i64 attribute, and `type` is the amount type of
    // the result. The builder needs both, since the number doesn't tell the currency.
    return builder.create<PriceOp>(location, type, value);
  }
};

// A pass with an option, and its pattern.

/// Replaces a basket by the sum of its prices. Creates the prices at the start of the block, and the
/// additions in front of the basket.
static LogicalResult unpack(BasketOp basket, PatternRewriter &rewriter) {
  // Without prices there would be no value to put in place of the basket. Gives up before anything
  // is changed, as a failing pattern must.
  if (basket.getPrices().getNumElements() == 0)
    return dosk::failure();
  // Stays null until the first price, which then becomes the total without an addition. Thus one
  // price needs no `AddOp`, and two prices need one.
  Value total;
  for (int64_t cents : basket.getPrices().getValues<int64_t>()) {
    Value price;
    {
      // Restores the position in front of the basket at the end of this scope. Otherwise the
      // addition would land right after the newest price at the start of the block, above the
      // older price that it uses.
      OpBuilder::InsertionGuard guard(rewriter);
      // Later prices end up above earlier ones: for 240 and 1989, the block starts with 1989.
      rewriter.setInsertionPointToStart(basket->getBlock());
      price = rewriter.create<PriceOp>(basket.getLoc(), basket->getResult(0).getType(),
                                       rewriter.getI64IntegerAttr(cents));
    }
    total = total ? rewriter.create<AddOp>(basket.getLoc(), total, price) : price;
  }
  rewriter.replaceOp(basket, total);
  return success();
}

struct SellPass : PassWrapper<SellPass, OperationPass<>> {
  StringRef getArgument() const override { return "sell"; }
  Option<int64_t> discount{*this, "discount", "Cents off each price"};

  void runOnOperation() override {
    Builder builder(getContext());
    // Must run before the patterns, which remove the baskets that hold the prices. Only baskets
    // get the discount; a separate `money.price`, such as the tip, keeps its amount.
    getOperation()->walk([&](BasketOp basket) {
      std::vector<dosk::APInt> reduced;
      // With a discount of 10, `[250, 1999]` becomes `[240, 1989]`. A discount above the price
      // gives a negative number: the cast keeps its bits, and `unpack` reads them as signed again.
      for (int64_t cents : basket.getPrices().getValues<int64_t>())
        reduced.push_back(dosk::APInt(64, static_cast<uint64_t>(cents - discount)));
      // Reuses the shaped type, which fits because there is one new number for each old one.
      basket->setAttr("prices", DenseElementsAttr::get(basket.getPrices().getShapedType(), reduced));
    });
    RewritePatternSet patterns(getContext());
    patterns.add(unpack);
    if (failed(applyPatternsGreedily(getOperation(), std::move(patterns))))
      signalPassFailure();
  }
};

// A conversion of amounts to plain numbers.

struct ConvertPrice : ConversionPattern {
  // The benefit of 2 puts this pattern ahead of `ConvertTypes`, which has 1 and matches prices
  // too.
  ConvertPrice(const TypeConverter &converter, PYXOContext *context)
      : ConversionPattern(converter, PriceOp::getOperationName(), 2, context) {}
  LogicalResult matchAndRewrite(Operation *op, ArrayRef<Value>,
                                ConversionPatternRewriter &rewriter) const override {
    // The cents are already an i64 attribute, the type that amounts are converted to. Nothing else
    // is passed on, so a `note` ends here.
    rewriter.replaceOpWithNewOp<arith::ConstantOp>(op, PriceOp(op).getCents());
    return success();
  }
};

/// Converts all operations except `PriceOp`: creates them again with converted operands and result types.
struct ConvertTypes : ConversionPattern {
  ConvertTypes(const TypeConverter &converter, PYXOContext *context)
      : ConversionPattern(converter, MatchAnyOpTypeTag(), 1, context) {}
  LogicalResult matchAndRewrite(Operation *op, ArrayRef<Value> operands,
                                ConversionPatternRewriter &rewriter) const override {
    dosk::SmallVector<Type> types;
    if (failed(getTypeConverter()->convertTypes(op->getResultTypes(), types)))
      return dosk::failure();
    // The name and the attributes stay, and `operands` already have their new types. So
    // `money.add` remains `money.add`, but on i64.
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), op->getName(), operands, types, op->getAttrs()));
    return success();
  }
};

static LogicalResult convertToNumbers(Operation *module) {
  TypeConverter converter;
  // Keeps other types as they are, so that operations which never mention amounts count as legal.
  converter.addConversion([](Type type) { return type; });
  // Drops the currency: amounts in different currencies become the same i64.
  converter.addConversion([](AmountType type) { return IntegerType::get(type.getContext(), 64); });
  ConversionTarget target(module->getContext());
  // Legality depends on types alone, not on the dialect. A `money.add` on i64 is therefore a
  // finished result.
  target.setLegalityCallback([&](Operation *op) { return converter.isLegal(op); });
  RewritePatternSet patterns(module->getContext());
  patterns.add<ConvertPrice, ConvertTypes>(converter, module->getContext());
  // A full conversion fails if an illegal operation remains.
  return applyFullConversion(module, target, std::move(patterns));
}

int main() {
  PYXOContext context;
  // The program uses `shop.shipping` and `shop.pay`, whose dialect isn't defined anywhere. The
  // parser would refuse them without this.
  context.allowUnregisteredDialects();
  context.getOrLoadDialect<MoneyDialect>();
  // The program doesn't mention this dialect, but `ConvertPrice` creates its constants.
  context.getOrLoadDialect<arith::ArithDialect>();
  OwnedOperation module = parseSourceText(&context, "shop", R"(
    %wrapping = money.price 1 : !money.amount<"EUR">
    %basket = "money.basket"() {prices = dense<[250, 1999]> : tensor<2xi64>} : () -> !money.amount<"EUR">
    %shipping = "shop.shipping"() : () -> !money.amount<"EUR">
    %parcel = "money.add"(%basket, %wrapping)
        : (!money.amount<"EUR">, !money.amount<"EUR">) -> !money.amount<"EUR">
    %total = "money.add"(%parcel, %shipping)
        : (!money.amount<"EUR">, !money.amount<"EUR">) -> !money.amount<"EUR">
    %tip = money.price 200 {note = "for the driver"} : !money.amount<"EUR">
    "shop.pay"(%total, %tip) : (!money.amount<"EUR">, !money.amount<"EUR">) -> ()
  )");
  if (!module)
    return 1;

  auto pass = std::make_unique<SellPass>();
  // The option must be set before the pass is moved into the manager, which leaves `pass` null.
  pass->discount = 10;
  PassManager passes;
  passes.addPass(std::move(pass));
  if (failed(passes.run(module.get())))
    return 1;
  printOperation(module.get(), dosk::outs());

  std::string bytes;
  dosk::raw_string_ostream stream(bytes);
  if (failed(writeBytecode(module.get(), stream)))
    return 1;
  // Replaces the program by its copy from the bytecode, so the conversion works on what was read
  // back.
  module = readBytecode(bytes, "shop.bc", &context);
  // The order matters: the null test protects the two calls after it, and only a verified program
  // is converted.
  if (!module || failed(verify(module.get())) || failed(convertToNumbers(module.get())))
    return 1;
  printOperation(module.get(), dosk::outs());
}

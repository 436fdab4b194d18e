// Creates random instances of every class that is generated from a definition. Checks that each instance
// stays the same when it is printed and parsed again, in its own form and in the generic form, and when it is
// written as bytecode and read again. So the author of a new operation finds out what its text can't express.

#include <cstdio>
#include <cstdlib>

#include "host/Session.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/interfaces/InferTypeOpInterface.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Printer.h"
#include "tests/instances/Classes.h"
#include "tests/instances/Locations.h"
#include "tests/instances/TerseDialect.h"
#include "tests/random-support/Supervisor.h"
#include "tests/runner/Comparison.h"
#include "tests/runner/KnownLosses.h"

using namespace pyxo;
using namespace pyxo::tests;

namespace {

/// Creates an operation. Each part satisfies its own constraint, but only the verifier checks whether all
/// parts fit together.
class OperationMaker {
public:
  OperationMaker(const OperationClass &what, PYXOContext *context, RandomValues &values, Dice &dice)
      : what(what), description(*what.description), values(values), dice(dice), builder(context) {}

  /// Returns a module that contains the operation, together with operations that have no definition.
  OwnedOperation make() {
    OwnedOperation module = host::read(builder.getContext(), std::string(surroundings), "around");
    Region &region = module->getRegion(0).front().front().getRegion(0);
    Block &block = region.front();
    Location location = module->getLoc();
    favourite = dice.choose(values.types);
    OperationState state(location, OperationName(description.name, builder.getContext()));

    std::vector<int32_t> operandSizes = chooseSizes(description.operands, &PropertyTable::operandSizes);
    builder.setInsertionPointToStart(&block);
    for (Type type : chooseTypes(description.operands, operandSizes))
      state.addOperands(builder.create(location, "a.value", {}, TypeRange(type))->getResult(0));
    std::vector<int32_t> resultSizes = chooseSizes(description.results, &PropertyTable::resultSizes);
    state.addTypes(chooseTypes(description.results, resultSizes));
    for (const RegionGroup &group : description.regions)
      for (size_t count = group.isVariadic ? dice.roll(3) : 1; count != 0; --count)
        fill(*state.addRegion());
    for (size_t count = description.successorGroups ? dice.roll(4) : 0; count != 0; --count)
      state.addSuccessors(&*std::next(region.begin(), 1 + static_cast<ptrdiff_t>(dice.roll(2))));
    if (dice.roll(4) == 0)
      state.addAttribute("others.extra", dice.choose(values.attributes));

    Operation *op = Operation::create(state);
    bool endsBlock = op->getNumSuccessors() || op->hasTrait<OpTrait::IsTerminator>();
    if (endsBlock)
      block.back().erase();
    endsBlock ? block.push_back(op) : block.insert(&block.back(), op);
    if (const PropertyTable *table = description.properties) {
      void *properties = op->getPropertiesStorage().getStorage();
      std::copy_n(operandSizes.begin(), table->operandSizes.count,
                  table->operandSizes.get(properties).begin());
      std::copy_n(resultSizes.begin(), table->resultSizes.count, table->resultSizes.get(properties).begin());
      setAttributes(*table, properties);
    }
    splitGroups(op);
    return inferTypes(op) ? std::move(module) : nullptr;
  }

private:
  static constexpr dosk::StringRef surroundings =
      "\"a.holder\"() ({\n"
      "  \"an.end\"() : () -> ()\n"
      "^one:\n"
      "  \"an.end\"() : () -> ()\n"
      "^two:\n"
      "  \"an.end\"() : () -> ()\n"
      "}) : () -> ()\n";

  std::vector<int32_t> chooseSizes(dosk::ArrayRef<ValueGroup> groups, SegmentSizes PropertyTable::*sizes) {
    bool hasSizes = description.properties && (description.properties->*sizes).count;
    bool hasOptional = std::any_of(groups.begin(), groups.end(),
                                   [](const ValueGroup &group) { return group.kind == GroupKind::Optional; });
    size_t most = hasOptional ? 2 : 4, common = dice.roll(most);
    std::vector<int32_t> result;
    for (const ValueGroup &group : groups)
      result.push_back(static_cast<int32_t>(group.isSingle() ? 1
                                            : !hasSizes
                                                ? common
                                                : dice.roll(group.kind == GroupKind::Optional ? 2 : 4)));
    // If all groups share one length, sometimes adds a value that belongs to no group.
    size_t last = groups.size();
    while (last != 0 && groups[last - 1].isSingle())
      --last;
    if (last != 0 && !hasSizes && !hasOptional && dice.roll(4) == 0)
      ++result[last - 1];
    return result;
  }

  /// Often chooses the same type for all values, because many definitions require equal types.
  std::vector<Type> chooseTypes(dosk::ArrayRef<ValueGroup> groups, const std::vector<int32_t> &sizes) {
    std::vector<Type> result;
    for (size_t i = 0; i < groups.size(); ++i) {
      auto accepts = [&](Type type) { return !groups[i].type->accepts || groups[i].type->accepts(type); };
      std::vector<Type> fitting;
      std::copy_if(values.types.begin(), values.types.end(), std::back_inserter(fitting), accepts);
      for (int32_t count = sizes[i]; count != 0 && !fitting.empty(); --count)
        result.push_back(accepts(favourite) && dice.roll(4) ? favourite : dice.choose(fitting));
    }
    return result;
  }

  void fill(Region &region) {
    Location location = builder.getUnknownLoc();
    size_t blocks = dice.roll(4) == 0 ? dice.roll(3) : 1;
    for (size_t i = 0; i < blocks; ++i) {
      Block &block = region.emplaceBlock();
      for (size_t count = dice.roll(3) == 0 ? dice.roll(3) : 0; count != 0; --count)
        block.addArgument(dice.roll(2) ? builder.getIndexType() : dice.choose(values.types), location);
      builder.setInsertionPointToStart(&block);
      if (dice.roll(2))
        builder.create(location, "an.inner", {}, {});
      if (!what.terminator.empty())
        builder.create(location, what.terminator, {}, {});
      else if (dice.roll(2))
        builder.create(location, "an.end", {}, {});
    }
  }

  void setAttributes(const PropertyTable &table, void *properties) {
    auto fieldOf = [&](const auto &member) { return static_cast<char *>(properties) + member.offset; };
    constexpr size_t tries = 200;
    for (const AttributeField &attribute : table.attributes) {
      if (attribute.presence != Presence::Required && dice.roll(2))
        continue;
      for (size_t i = 0; i < tries; ++i) {
        Attribute value = values.chooseAttribute(dice);
        bool isAccepted = !attribute.constraint || attribute.constraint->accepts(value);
        if (isAccepted && attribute.attributeClass->set(fieldOf(attribute), value))
          break;
      }
    }
    auto emitError = [&] { return pyxo::emitError(builder.getUnknownLoc()); };
    for (const PropertyField &property : table.properties)
      for (size_t i = dice.roll(8) ? 0 : tries; i < tries; ++i) {
        Attribute value = values.chooseAttribute(dice);
        // A list or an optional property is converted from an array.
        while (dice.roll(2))
          value = builder.getArrayAttr({value});
        if (succeeded(property.kind->fromAttribute(fieldOf(property), value, emitError)) &&
            (!property.accepts || property.accepts(fieldOf(property))))
          break;
      }
  }

  /// Splits each `variadicOfVariadic` operand into two groups.
  void splitGroups(Operation *op) {
    for (unsigned i = 0; i < description.operands.size(); ++i)
      if (description.operands[i].kind == GroupKind::VariadicOfVariadic) {
        auto length = static_cast<int32_t>(findOperandGroup(op, description, i).second);
        auto first = static_cast<int32_t>(dice.roll(static_cast<size_t>(length) + 1));
        op->setInherentAttr(builder.getStringAttr(description.operands[i].sizesName),
                            builder.getDenseI32ArrayAttr({first, length - first}));
      }
  }

  /// Sets the result types that the class infers. Returns false if the inference fails.
  bool inferTypes(Operation *op) {
    const auto *methods = static_cast<const InferTypeOpInterface::Concept *>(
        op->getName().getInterface(InferTypeOpInterface::getInterfaceID()));
    dosk::SmallVector<Type> types;
    if (!methods)
      return true;
    if (failed(methods->inferReturnTypes(op->getContext(), op->getLoc(), op->getOperands(),
                                         op->getDiscardableAttrDictionary(), op->getPropertiesStorage(),
                                         op->getRegions(), types)) ||
        types.size() != op->getNumResults())
      return false;
    for (unsigned i = 0; i < types.size(); ++i)
      op->getResult(i).setType(types[i]);
    return true;
  }

  const OperationClass &what;
  const OperationDescription &description;
  RandomValues &values;
  Dice &dice;
  OpBuilder builder;
  Type favourite;
};

const std::string buildCommand = "tools/build release instances";

[[noreturn]] void fail(const std::string &reason) {
  std::fprintf(stderr, "%s\n", reason.c_str());
  std::exit(1);
}

/// Writes the module as text and as bytecode, and reads it again. Describes what has changed; empty if
/// nothing has.
std::string findFault(Operation *module) {
  std::string loss = findLoss(module);
  if (!loss.empty())
    return loss;
  dosk::raw_buffer_ostream stream;
  if (failed(writeBytecode(module, stream)))
    return "It can't be written as bytecode.";
  OwnedOperation copy = readBytecode(stream.str().str(), "copy", module->getContext());
  std::string difference = copy ? findDifference(module, copy.get()) : "all";
  return difference.empty() ? "" : "Bytecode changes " + difference + ".";
}

/// The exit status of a process that found no valid instance.
constexpr int hasNoInstance = 3;

class Trials {
public:
  Trials() : context(host::makeContext()), values(context.get()) {
    context->getOrLoadDialect<terse::TerseDialect>();
    // Adds instances of all attribute and type classes to `values`, because some classes need them as
    // parameters. Several rounds are needed, because a parameter may need such parameters itself.
    Dice dice(0);
    for (int round = 0; round < 3; ++round)
      for (uint64_t number = 0; number < attrOrTypeClasses.size(); ++number)
        if (OwnedOperation module = makeValid(number, dice); module && findLoss(module.get()).empty()) {
          Attribute made = module->getRegion(0).front().front().getAttr("value");
          TypeAttr type = dyn_cast<TypeAttr>(made);
          type ? values.add(type.getValue()) : values.add(made);
        }
  }

  static size_t getCount() { return attrOrTypeClasses.size() + operationClasses.size(); }
  static dosk::StringRef getName(uint64_t number) {
    return number < attrOrTypeClasses.size()
               ? attrOrTypeClasses[number].name
               : operationClasses[number - attrOrTypeClasses.size()].description->name;
  }
  /// Returns the name in IR, with "#" before attributes and "!" before types, because an operation may have
  /// the same name.
  static std::string getFullName(uint64_t number) {
    return (number < attrOrTypeClasses.size() ? attrOrTypeClasses[number].sigil : "") + getName(number).str();
  }

  /// Returns "FILE:LINE: error: NAME", so that editors can jump to the definition.
  std::string beginError(uint64_t number) const {
    std::string name = getFullName(number);
    return locations.find(name) + ": error: " + name;
  }
  const Locations &getLocations() const { return locations; }

  /// Checks up to 100 valid instances of a class, and returns their number. If an instance changes, ends the
  /// process with a message.
  size_t run(uint64_t number) {
    Dice dice(number);
    size_t found = 0;
    for (size_t i = 0; i < 5000 && found < 100; ++i)
      if (OwnedOperation module = make(number, dice)) {
        ++found;
        if (std::string fault = findFault(module.get()); !fault.empty())
          fail(beginError(number) + ": " + fault);
      }
    return found;
  }

private:
  /// Returns a module with a random instance; null if it isn't valid.
  OwnedOperation make(uint64_t number, Dice &dice) {
    if (isMeantToLose(getName(number), Loss::Parts))
      return nullptr;
    DiagnosticSilence silence;
    OwnedOperation module;
    values.makesEmptyLists = !isMeantToLose(getName(number), Loss::EmptyLists);
    if (number < attrOrTypeClasses.size()) {
      Attribute attribute = attrOrTypeClasses[number].make(context.get(), values, dice);
      if (!attribute)
        return nullptr;
      // In the text, "with" comes after "value". If the end of "value" isn't clear, the parser takes ", with"
      // for a part of it.
      module = host::read(context.get(), std::string("\"a.holder\"() {with} : () -> ()"), "around");
      module->getRegion(0).front().front().setAttr("value", attribute);
    } else {
      const OperationClass &what = operationClasses[number - attrOrTypeClasses.size()];
      module = OperationMaker(what, context.get(), values, dice).make();
    }
    return module && succeeded(verify(module.get())) ? std::move(module) : nullptr;
  }

  /// Tries several times, because random parameters often break the conditions of a class.
  OwnedOperation makeValid(uint64_t number, Dice &dice) {
    OwnedOperation module;
    for (int i = 0; i < 10 && !module; ++i)
      module = make(number, dice);
    return module;
  }

  Locations locations;
  std::unique_ptr<PYXOContext> context;
  RandomValues values;
};

/// Checks the classes with this name.
int tryClasses(Trials &trials, dosk::StringRef name) {
  bool isKnown = false;
  size_t found = 0;
  for (uint64_t number = 0; number < Trials::getCount(); ++number)
    if (Trials::getName(number) == name || Trials::getFullName(number) == name) {
      isKnown = true;
      found += trials.run(number);
    }
  if (!isKnown)
    fail("There is no class " + name.str() + ". Write its name with the prefix, as in test.op_a. " +
         "If the definition is new, run `" + buildCommand + "` first.");
  std::printf(found ? "%zu valid instances: text and bytecode preserve all of them\n"
                    : "Nothing was tested: no random instance was valid. Write cases instead.\n",
              found);
  return found ? 0 : hasNoInstance;
}

}  // namespace

int main(int count, char **arguments) {
  Trials trials;
  if (const std::string &file = trials.getLocations().getChangedFile(); !file.empty())
    fail(file + " has changed since the last build; run `" + buildCommand + "`.");
  if (count > 1)
    return tryClasses(trials, arguments[1]);
  uint64_t tried = 0;
  Supervision limits = {.inputCount = Trials::getCount()};
  std::vector<Failure> failures = superviseInputs(
      limits,
      [&](uint64_t number) {
        if (trials.run(number) == 0 && !isMeantToLose(Trials::getName(number), Loss::Parts))
          std::exit(hasNoInstance);
      },
      tried);
  std::string missed;
  size_t faults = 0;
  for (const Failure &failure : failures) {
    if (failure.reason == "exit status " + std::to_string(hasNoInstance)) {
      missed += " " + Trials::getFullName(*failure.input);
      continue;
    }
    ++faults;
    // With exit status 1, the process has already printed where and why it failed.
    if (failure.reason != "exit status 1")
      std::printf("%s: %s\n", failure.input ? trials.beginError(*failure.input).c_str() : "at the end",
                  failure.reason.c_str());
    std::printf("%s\n", failure.errorOutput.c_str());
  }
  std::printf("Not tested, because no random instance was valid:%s\n%lu classes, %zu faults\n",
              missed.c_str(), tried, faults);
  return faults ? 1 : 0;
}

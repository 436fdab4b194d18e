#pragma once

#include <cstdint>

#include "pyxo/classes/Enumeration.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"

namespace pyxo {

/// Reads the pieces of an operation's form and keeps them until their types are known: operands can only be
/// looked up by name and type together, and either may come first. Groups go by their numbers in the
/// description of the class.
///
/// The `parse` function of a class calls it once for each element of its form, then `finish`.
class PYXO_EXPORT FormParser {
public:
  using UnresolvedOperand = OpAsmParser::UnresolvedOperand;

  FormParser(OpAsmParser &parser, OperationState &state, const OperationDescription &description);
  FormParser(const FormParser &) = delete;
  ~FormParser();

  // Operands.

  /// One, none or several, as the kind of the group has it.
  dosk::ParseResult parseOperands(unsigned group);
  OptionalParseResult parseOptionalOperands(unsigned group);
  /// The operands of all groups in one list.
  dosk::ParseResult parseAllOperands();
  /// "(" operands ")", ...: a group of groups. Stores the length of each.
  dosk::ParseResult parseOperandGroups(unsigned group, DenseI32ArrayAttr &sizes);

  // Types.

  dosk::ParseResult parseOperandTypes(unsigned group) {
    return parseTypes(operands[group].types, isSingle(group));
  }
  dosk::ParseResult parseResultTypes(unsigned group) {
    return parseTypes(results[group], isSingleResult(group));
  }
  /// A type of one class; `isShort` where it may stand without prefix and mnemonic.
  template <class T>
  dosk::ParseResult parseOperandType(unsigned group, bool isShort = false) {
    return parseTypeOfClass<T>(operands[group].types, isShort, isSingle(group));
  }
  template <class T>
  dosk::ParseResult parseResultType(unsigned group, bool isShort = false) {
    return parseTypeOfClass<T>(results[group], isShort, isSingleResult(group));
  }
  OptionalParseResult parseOptionalOperandTypes(unsigned group) {
    return parseOptionalTypes(operands[group].types, description.operands[group]);
  }
  OptionalParseResult parseOptionalResultTypes(unsigned group) {
    return parseOptionalTypes(results[group], description.results[group]);
  }
  /// "(" types ")", ...: those of a group of groups, as one list.
  dosk::ParseResult parseOperandGroupTypes(unsigned group);
  dosk::ParseResult parseAllOperandTypes();
  dosk::ParseResult parseAllResultTypes();

  /// The types of groups; `types(group)` in a form refers to one of these lists.
  struct TypeList {
    dosk::SmallVector<Type, 1> types;
    /// Whether the text or a relation gave the types. A function type may also give none.
    bool isKnown = false;
    /// Whether one type serves the whole group.
    bool isShared = false;
    /// Whether only the constraint can give the type.
    bool isMissing() const { return !isKnown || (isShared && types.empty()); }
  };
  TypeList &operandTypes(unsigned group) { return operands[group].types; }
  TypeList &resultTypes(unsigned group) { return results[group]; }
  TypeList &allOperandTypes() { return allOperands.types; }
  TypeList &allResultTypes() { return allResults; }
  /// For types that nothing has.
  TypeList &noOperandTypes() { return unused; }
  /// One function type: its inputs go to one list, its results to another.
  dosk::ParseResult parseFunctionType(TypeList &inputs, TypeList &outputs);

  // Types that follow from others.

  /// Gives `target` the one type of `source`, or nothing when that has none.
  void deriveType(TypeList &target, const TypeList &source);
  void deriveType(TypeList &target, Type type);
  /// The same for a computed type. The type of the source is tested before anything is computed from it.
  dosk::ParseResult deriveType(TypeList &target, const TypeList &source, const ValueGroup &sourceGroup,
                               Type (*compute)(Type));

  // Regions and successors.

  dosk::ParseResult parseRegion(unsigned group);
  /// Any number, separated by commas.
  dosk::ParseResult parseRegions(unsigned group);
  OptionalParseResult parseOptionalRegion(unsigned group);
  OptionalParseResult parseOptionalRegions(unsigned group);
  /// The regions of all groups in one list.
  dosk::ParseResult parseAllRegions();
  OptionalParseResult parseOptionalAllRegions();
  /// Gives each region of a group that was read without a block one.
  void ensureBlocks(unsigned group);
  /// Puts back the terminators that text may leave out.
  void ensureTerminators(unsigned group, void (*ensureTerminator)(Region &, OpBuilder &, Location));
  dosk::ParseResult parseSuccessor(unsigned group);
  dosk::ParseResult parseSuccessors(unsigned group);
  OptionalParseResult parseOptionalSuccessors(unsigned group);

  // Attributes.

  /// The dictionary, checked against what the class demands of its attributes.
  dosk::ParseResult parseAttributeDictionary(bool withKeyword = false);
  /// A case of an enumeration that the attribute class `T` holds; nothing when no keyword follows.
  template <class T>
  OptionalParseResult parseOptionalCase(dosk::StringRef name, T &attribute) {
    using E = decltype(attribute.getValue());
    uint64_t value = 0;
    OptionalParseResult result = parseOptionalCase(EnumerationOf<E>::description, name, value);
    if (result.has_value() && succeeded(*result))
      attribute = T::get(parser.getContext(), static_cast<E>(value));
    return result;
  }
  template <class T>
  dosk::ParseResult parseCase(dosk::StringRef name, T &attribute) {
    OptionalParseResult result = parseOptionalCase(name, attribute);
    return result.has_value() ? *result : dosk::success();
  }
  /// The name of an operation, in full or as custom forms may write it.
  dosk::ParseResult parseOperationName(StringAttr &name);
  /// "loc(...)"; without one it is the place in the text.
  dosk::ParseResult parseLocation(Attribute &location);
  /// Reports a property that could not be read.
  template <class Kind>
  dosk::ParseResult parseProperty(dosk::StringRef name, dosk::StringRef summary,
                                  typename Kind::Storage &value) {
    SourcePosition start = parser.getCurrentLocation();
    if (Kind::parse(parser, value))
      return reportInvalidProperty(start, name, summary);
    return dosk::success();
  }

  // What directives with functions of their own are given: references to where a piece is kept, whether it is
  // read there or was read before.

  /// Turns into a reference to one operand, to an optional one or to several, whichever the function takes.
  class OperandSlot {
  public:
    OperandSlot(dosk::SmallVectorImpl<UnresolvedOperand> &operands, GroupKind kind);
    ~OperandSlot();
    OperandSlot(const OperandSlot &) = delete;
    operator UnresolvedOperand &() { return *optional; }
    operator std::optional<UnresolvedOperand> &() { return optional; }
    operator dosk::SmallVectorImpl<UnresolvedOperand> &() { return operands; }

  private:
    dosk::SmallVectorImpl<UnresolvedOperand> &operands;
    GroupKind kind;
    std::optional<UnresolvedOperand> optional;
  };
  /// The same for one type, which may be null, or several.
  class TypeSlot {
  public:
    TypeSlot(TypeList &list, bool isVariadic);
    ~TypeSlot();
    TypeSlot(const TypeSlot &) = delete;
    operator Type &() { return type; }
    operator dosk::SmallVectorImpl<Type> &() { return list.types; }

  private:
    TypeList &list;
    bool isVariadic;
    Type type;
  };
  OperandSlot operandSlot(unsigned group);
  TypeSlot operandTypeSlot(unsigned group);
  TypeSlot resultTypeSlot(unsigned group);
  /// The one region of a group; made when there is none yet.
  Region &region(unsigned group);
  dosk::SmallVectorImpl<std::unique_ptr<Region>> &regionList(unsigned group) { return regions[group]; }
  Block *&successor(unsigned group);
  dosk::SmallVectorImpl<Block *> &successorList(unsigned group) { return successors[group]; }

  /// Fills in what the text left out and hands everything to the state. `inferTypes` is asked for the result
  /// types that nothing else gives.
  using InferTypesFn = dosk::LogicalResult (*)(PYXOContext *, std::optional<Location>, ValueRange,
                                               DictionaryAttr, PropertyRef, RegionRange,
                                               dosk::SmallVectorImpl<Type> &);
  dosk::ParseResult finish(InferTypesFn inferTypes = nullptr);

private:
  struct OperandText {
    /// Written out, since a list that grows would clear all of a defaulted one first, the room for more
    /// included.
    OperandText() {}
    SourcePosition location;
    dosk::SmallVector<UnresolvedOperand, 1> operands;
    TypeList types;
  };

  bool isSingle(unsigned group) const { return description.operands[group].isSingle(); }
  bool isSingleResult(unsigned group) const { return description.results[group].isSingle(); }
  dosk::ParseResult parseTypes(TypeList &list, bool isSingle);
  OptionalParseResult parseOptionalTypes(TypeList &list, const ValueGroup &group);
  template <class T>
  dosk::ParseResult parseTypeOfClass(TypeList &list, bool isShort, bool isSingle) {
    if (!isSingle)
      return parseTypes(list, false);
    T type;
    if (isShort ? parser.parseCustomTypeWithFallback(type) : parser.parseType(type))
      return dosk::failure();
    list.types.push_back(type);
    list.isKnown = true;
    return dosk::success();
  }
  OptionalParseResult parseOptionalCase(const EnumerationDescription &enumeration, dosk::StringRef name,
                                        uint64_t &value);
  dosk::ParseResult reportInvalidProperty(SourcePosition start, dosk::StringRef name,
                                          dosk::StringRef summary);

  void storeSegmentSizes();
  dosk::ParseResult checkLengths();
  void copyInherentAttributes();
  dosk::ParseResult addResultTypes();
  dosk::ParseResult resolveOperands();
  dosk::ParseResult resolveGroup(unsigned group);
  dosk::ParseResult resolveAllOperands();
  void addRegions();

  OpAsmParser &parser;
  OperationState &state;
  const OperationDescription &description;
  dosk::SmallVector<OperandText, 2> operands;
  dosk::SmallVector<TypeList, 2> results;
  /// What one list in the text holds for all groups.
  OperandText allOperands;
  bool areOperandsTogether = false;
  TypeList allResults;
  TypeList unused;
  dosk::SmallVector<dosk::SmallVector<std::unique_ptr<Region>, 1>, 1> regions;
  /// Whether one list, kept with the first group, holds all that there are.
  bool areRegionsTogether = false;
  dosk::SmallVector<dosk::SmallVector<Block *, 1>, 1> successors;
  SourcePosition attributeDictionary;
};

// How the different answers of parse functions fit together.

/// A token or word that may be missing.
inline OptionalParseResult presentOnly(dosk::ParseResult result) {
  return result ? OptionalParseResult() : OptionalParseResult(dosk::success());
}
/// Nothing is as good as something.
inline dosk::ParseResult acceptAbsent(OptionalParseResult result) {
  return result.has_value() ? *result : dosk::success();
}
/// What a directive's own function says; for a plain `bool` true is a failure.
inline dosk::ParseResult readDirective(dosk::ParseResult result) { return result; }
inline dosk::ParseResult readDirective(OptionalParseResult result) { return acceptAbsent(result); }
inline dosk::ParseResult readDirective(bool hasFailed) { return dosk::failure(hasFailed); }

/// Clauses that may come in any order, but each only once.
class PYXO_EXPORT ClauseSet {
public:
  explicit ClauseSet(OpAsmParser &parser) : parser(parser) {}

  dosk::ParseResult enter(dosk::StringRef keyword);

private:
  OpAsmParser &parser;
  dosk::SmallVector<dosk::StringRef, 4> entered;
};

}  // namespace pyxo

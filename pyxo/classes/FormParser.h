#pragma once

#include <cstdint>

#include "pyxo/classes/Enumeration.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"

namespace pyxo {

// Conversions between the result types of parse functions.

/// Converts the result of reading an optional token or keyword, where failure means that it is absent.
inline OptionalParseResult presentOnly(dosk::ParseResult result) {
  return result ? OptionalParseResult() : OptionalParseResult(dosk::success());
}
/// Treats an absent element as a success.
inline dosk::ParseResult acceptAbsent(OptionalParseResult result) {
  return result.has_value() ? *result : dosk::success();
}
/// Converts the result of a custom directive's parse function. If that returns `bool`, true means failure.
inline dosk::ParseResult toParseResult(dosk::ParseResult result) { return result; }
inline dosk::ParseResult toParseResult(OptionalParseResult result) { return acceptAbsent(result); }
inline dosk::ParseResult toParseResult(bool hasFailed) { return dosk::failure(hasFailed); }

/// Reads the elements of an operation's form. Operands are resolved at the end, because that needs their
/// names and types, which the text may contain in any order. Functions identify a group by its index in the
/// description of the class.
///
/// The `parse` function of a class calls one function for each element of its form, then `finish`.
class PYXO_EXPORT FormParser {
public:
  using UnresolvedOperand = OpAsmParser::UnresolvedOperand;

  FormParser(OpAsmParser &parser, OperationState &state, const OperationDescription &description);
  FormParser(const FormParser &) = delete;
  ~FormParser();

  // Operands.

  /// Reads one operand, an optional one or several, depending on the kind of the group.
  dosk::ParseResult parseOperands(unsigned group);
  OptionalParseResult parseOptionalOperands(unsigned group);
  /// Reads the operands of all groups as one list.
  dosk::ParseResult parseAllOperands();
  /// Reads "(" operands ")", ... for a nested group. Stores the length of each of its lists in `sizes`.
  dosk::ParseResult parseOperandGroups(unsigned group, DenseI32ArrayAttr &sizes);

  // Types.

  dosk::ParseResult parseOperandTypes(unsigned group) {
    return parseTypes(operands[group].types, isSingle(group));
  }
  dosk::ParseResult parseResultTypes(unsigned group) {
    return parseTypes(results[group], isSingleResult(group));
  }
  /// Reads a type of the class `T`. If `isShort`, its prefix and mnemonic may be omitted.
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
  /// Reads "(" types ")", ... for a nested group, and adds all types to one list.
  dosk::ParseResult parseOperandGroupTypes(unsigned group);
  dosk::ParseResult parseAllOperandTypes();
  dosk::ParseResult parseAllResultTypes();

  /// The types of a group of operands or results. `types(group)` in a form refers to such a list.
  struct TypeList {
    dosk::SmallVector<Type, 1> types;
    /// Whether the types were read or derived from other types. The list may still be empty, for example
    /// after a function type without inputs.
    bool isKnown = false;
    /// Whether the list contains one type for all values of the group.
    bool isShared = false;
    /// Whether only the constraint can determine the type.
    bool isMissing() const { return !isKnown || (isShared && types.empty()); }
  };
  TypeList &operandTypes(unsigned group) { return operands[group].types; }
  TypeList &resultTypes(unsigned group) { return results[group]; }
  TypeList &allOperandTypes() { return allOperands.types; }
  TypeList &allResultTypes() { return allResults; }
  /// For forms that contain `type(operands)` although the operation has no operands. The parser ignores what
  /// the text adds to this list.
  TypeList &noOperandTypes() { return unused; }
  /// Reads one function type: adds its inputs to one list and its results to the other.
  dosk::ParseResult parseFunctionType(TypeList &inputs, TypeList &outputs);

  // These functions derive types from other types. They don't change types that are already known.

  /// Uses the first type of `source` for all values of `target`.
  void deriveType(TypeList &target, const TypeList &source);
  void deriveType(TypeList &target, Type type);
  /// Computes the types of `target` from those of `source`. First checks the constraint of the source,
  /// because `compute` relies on it.
  dosk::ParseResult deriveType(TypeList &target, const TypeList &source, const ValueGroup &sourceGroup,
                               Type (*compute)(Type));

  // Regions and successors.

  dosk::ParseResult parseRegion(unsigned group);
  /// Reads any number of regions, separated by commas.
  dosk::ParseResult parseRegions(unsigned group);
  OptionalParseResult parseOptionalRegion(unsigned group);
  OptionalParseResult parseOptionalRegions(unsigned group);
  /// Reads the regions of all groups as one list.
  dosk::ParseResult parseAllRegions();
  OptionalParseResult parseOptionalAllRegions();
  /// Adds a block to each empty region of the group.
  void ensureBlocks(unsigned group);
  /// Adds the terminators that the text may omit.
  void ensureTerminators(unsigned group, void (*ensureTerminator)(Region &, OpBuilder &, Location));
  dosk::ParseResult parseSuccessor(unsigned group);
  /// `mayEnd` says whether the text of the operation can end here.
  dosk::ParseResult parseSuccessors(unsigned group, bool mayEnd);
  OptionalParseResult parseOptionalSuccessors(unsigned group, bool mayEnd);

  // Attributes.

  /// Reads the attribute dictionary and checks the constraints of inherent attributes in it.
  dosk::ParseResult parseAttributeDictionary(bool withKeyword = false);
  /// Reads a case of the enumeration that the attribute class `T` contains, as a keyword or a string. Returns
  /// nothing if neither follows.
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
  dosk::ParseResult parseCase(T &attribute) {
    auto value = FieldParser<decltype(attribute.getValue())>::parse(parser);
    if (succeeded(value))
      attribute = T::get(parser.getContext(), *value);
    return dosk::LogicalResult(value);
  }
  /// Reads the name of an operation without quotes.
  dosk::ParseResult parseOperationName(StringAttr &name);
  /// Reads "loc(...)". If it is absent, the location is the position in the text.
  dosk::ParseResult parseLocation(Attribute &location);
  /// Reads a property and reports errors.
  template <class Kind>
  dosk::ParseResult parseProperty(dosk::StringRef name, dosk::StringRef summary,
                                  typename Kind::Storage &value) {
    SourcePosition start = parser.getCurrentLocation();
    if (Kind::parse(parser, value))
      return reportInvalidProperty(start, name, summary);
    return dosk::success();
  }

  // Arguments for the parse functions of custom directives. They refer to the elements that the function
  // reads, or that were read before.

  /// Converts to a reference to one operand, to an optional operand or to a list, depending on the function's
  /// parameter. The destructor stores the changed operand.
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
  /// Like `OperandSlot`, for types: converts to a reference to one type, which may be null, or to a list.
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
  /// The only region of a group. It is created if it doesn't exist.
  Region &region(unsigned group);
  dosk::SmallVectorImpl<std::unique_ptr<Region>> &regionList(unsigned group) { return regions[group]; }
  Block *&successor(unsigned group);
  dosk::SmallVectorImpl<Block *> &successorList(unsigned group) { return successors[group]; }

  using InferTypesFn = dosk::LogicalResult (*)(PYXOContext *, std::optional<Location>, ValueRange,
                                               DictionaryAttr, PropertyRef, RegionRange,
                                               dosk::SmallVectorImpl<Type> &);
  /// Resolves the operands and adds everything that was read to the state. With `inferTypes`, the result
  /// types are inferred. Without it, they come from the text and from the constraints of the results.
  dosk::ParseResult finish(InferTypesFn inferTypes = nullptr);

private:
  struct OperandGroup {
    /// Not defaulted, because creating an element would then first clear all of its inline storage.
    OperandGroup() {}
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
  dosk::SmallVector<OperandGroup, 2> operands;
  dosk::SmallVector<TypeList, 2> results;
  /// The operands of all groups, if they are read as one list.
  OperandGroup allOperands;
  bool areOperandsTogether = false;
  TypeList allResults;
  TypeList unused;
  dosk::SmallVector<dosk::SmallVector<std::unique_ptr<Region>, 1>, 1> regions;
  /// Whether the first group contains the regions of all groups.
  bool areRegionsTogether = false;
  dosk::SmallVector<dosk::SmallVector<Block *, 1>, 1> successors;
  SourcePosition dictionaryLocation;
};

/// Checks that each clause of a `clause-set(...)` appears only once.
class PYXO_EXPORT ClauseSet {
public:
  explicit ClauseSet(OpAsmParser &parser) : parser(parser) {}

  dosk::ParseResult enter(dosk::StringRef keyword);

private:
  OpAsmParser &parser;
  dosk::SmallVector<dosk::StringRef, 4> entered;
};

}  // namespace pyxo

/*
 * Answers what types become in a conversion, and makes the values that bridge old and new types.
 * The callbacks of each kind stand in a list that is tried from its end, so a later entry takes
 * precedence over an earlier one. The `convertType` overloads all end in `convert`, which appends
 * to the caller's results.
 */
#include "pyxo/rewrite/TypeConverter.h"

#include <algorithm>

#include "dosk/Process.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::SmallVectorImpl;
using dosk::success;

TypeConverter::~TypeConverter() = default;

// A callback has three answers: no result passes the type on to the next callback, while failure
// and success both end the search. With three callbacks, the order is 2, 1, 0.
LogicalResult TypeConverter::convert(Type type, Value value, SmallVectorImpl<Type> &results) const {
  size_t start = results.size();
  for (size_t i = conversions.size(); i-- > 0;) {
    ConversionResult result = conversions[i](type, value, results);
    // Drops what a callback appended before it declined or failed, but keeps the entries that the
    // caller already had.
    if (!result || failed(*result))
      results.truncate(start);
    if (result)
      return *result;
  }
  return failure();
}

LogicalResult TypeConverter::convertType(Type type, SmallVectorImpl<Type> &results) const {
  // Callbacks must expect this null value, since only a type is known here.
  return convert(type, Value(), results);
}
LogicalResult TypeConverter::convertType(Value value, SmallVectorImpl<Type> &results) const {
  return convert(value.getType(), value, results);
}

// Null if the conversion fails, but also if it gives no type or several.
Type TypeConverter::convertType(Type type) const {
  SmallVector<Type, 2> results;
  return succeeded(convertType(type, results)) && results.size() == 1 ? results.front() : Type();
}
Type TypeConverter::convertType(Value value) const {
  SmallVector<Type, 2> results;
  return succeeded(convertType(value, results)) && results.size() == 1 ? results.front() : Type();
}

// The results are one flat list without borders between the source types. After a failure, the
// results of the earlier types remain in it.
LogicalResult TypeConverter::convertTypes(TypeRange types, SmallVectorImpl<Type> &results) const {
  for (Type type : types)
    if (failed(convertType(type, results)))
      return failure();
  return success();
}

bool TypeConverter::isLegal(TypeRange types) const {
  return std::ranges::all_of(types, [&](Type type) { return isLegal(type); });
}
bool TypeConverter::isLegal(Operation *op) const {
  // Null operands count as legal.
  auto hasLegalType = [&](Value value) { return !value || isLegal(value); };
  return std::ranges::all_of(op->getOperands(), hasLegalType) &&
         std::ranges::all_of(op->getResults(), hasLegalType);
}
bool TypeConverter::isSignatureLegal(FunctionType type) const {
  return isLegal(TypeRange(type.getInputs())) && isLegal(TypeRange(type.getResults()));
}

// The start index is the count before the types are appended, so `set` must come first. With three
// converted types so far, an argument that becomes two types gets start 3 and size 2.
void TypeConverter::SignatureConversion::addInputs(unsigned argument, dosk::ArrayRef<Type> types) {
  set(argument, {static_cast<unsigned>(convertedTypes.size()), static_cast<unsigned>(types.size()), {}});
  addInputs(types);
}

// Size 0 means that the argument takes up no converted input; the replacements stand in for it.
void TypeConverter::SignatureConversion::remapInput(unsigned argument, dosk::ArrayRef<Value> replacements) {
  set(argument, {0, 0, SmallVector<Value, 1>(replacements)});
}

void TypeConverter::SignatureConversion::set(unsigned argument, Argument inputs) {
  if (argument >= arguments.size())
    dosk::report_fatal_error("a signature conversion for " + std::to_string(arguments.size()) +
                             " arguments has no argument #" + std::to_string(argument));
  arguments[argument] = std::move(inputs);
}

Value TypeConverter::materializeSourceConversion(OpBuilder &builder, Location location, Type resultType,
                                                 ValueRange inputs) const {
  // A null value means that the callback declines, so the next one is asked.
  for (size_t i = sourceMaterializations.size(); i-- > 0;)
    if (Value value = sourceMaterializations[i](builder, resultType, inputs, location))
      return value;
  return Value();
}

SmallVector<Value> TypeConverter::materializeTargetConversion(OpBuilder &builder, Location location,
                                                              TypeRange resultTypes, ValueRange inputs,
                                                              Type originalType) const {
  for (size_t i = targetMaterializations.size(); i-- > 0;) {
    SmallVector<Value> values =
        targetMaterializations[i](builder, resultTypes, inputs, location, originalType);
    // Here an empty list is how a callback declines.
    if (!values.empty())
      return values;
  }
  return {};
}

}  // namespace pyxo

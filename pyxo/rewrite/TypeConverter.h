#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "pyxo/ir/Builders.h"

namespace pyxo {

/// Converts the types of a program. Each type is converted to any number of types, or to none.
class PYXO_EXPORT TypeConverter {
public:
  /// The result of a conversion function. Unset: the function doesn't handle the type. Success: the new types
  /// were appended. Failure: the type can't be converted, and no other function is asked.
  using ConversionResult = std::optional<dosk::LogicalResult>;
  /// `value` is null if only a type is converted.
  using ConversionFn =
      std::function<ConversionResult(Type type, Value value, dosk::SmallVectorImpl<Type> &results)>;
  /// Creates a value of the old type from the new values. Returns null if it doesn't handle the type.
  using SourceMaterializationFn =
      std::function<Value(OpBuilder &builder, Type resultType, ValueRange inputs, Location location)>;
  /// Creates values of the new types. Returns none if it can't. `originalType` is the old type.
  using TargetMaterializationFn = std::function<dosk::SmallVector<Value>(
      OpBuilder &builder, TypeRange resultTypes, ValueRange inputs, Location location, Type originalType)>;

  virtual ~TypeConverter();

  // Adding functions. The function that was added last is asked first.

  /// The parameter of `function` is a `Type`, one class of types, or a `Value` if it only converts values. It
  /// returns a type (null means failure) or an optional type, or fills a list and returns a
  /// `ConversionResult`. In place of a value that was replaced, `function` may get the result of a pending
  /// cast in the same region.
  template <class Function>
  void addConversion(Function function) {
    registerConversion(
        [function = std::move(function)](Type type, Value value,
                                         dosk::SmallVectorImpl<Type> &results) mutable -> ConversionResult {
          using Subject = typename dosk::FirstArgument<Function>::type;
          if constexpr (std::is_same_v<Subject, Value>)
            return value ? callConversion(function, value, results) : std::nullopt;
          else if (Subject subject = dyn_cast<Subject>(type))
            return callConversion(function, subject, results);
          else
            return std::nullopt;
        });
  }
  void registerConversion(ConversionFn function) { conversions.push_back(std::move(function)); }
  void addSourceMaterialization(SourceMaterializationFn function) {
    sourceMaterializations.push_back(std::move(function));
  }
  /// Instead of a `TargetMaterializationFn`, `function` may be a simpler one: it takes a single type, returns
  /// a single value, and may lack the last parameter, the original type.
  template <class Function>
  void addTargetMaterialization(Function function) {
    if constexpr (std::is_convertible_v<Function, TargetMaterializationFn>)
      targetMaterializations.push_back(std::move(function));
    else
      targetMaterializations.push_back(
          [function = std::move(function)](OpBuilder &builder, TypeRange types, ValueRange inputs,
                                           Location location,
                                           Type originalType) mutable -> dosk::SmallVector<Value> {
            if (types.size() != 1)
              return {};
            Value value;
            if constexpr (std::is_invocable_v<Function &, OpBuilder &, Type, ValueRange, Location, Type>)
              value = function(builder, types[0], inputs, location, originalType);
            else
              value = function(builder, types[0], inputs, location);
            return value ? dosk::SmallVector<Value>{value} : dosk::SmallVector<Value>();
          });
  }

  dosk::LogicalResult convertType(Type type, dosk::SmallVectorImpl<Type> &results) const;
  /// Converts the type of a value. Also asks the functions that take a value.
  dosk::LogicalResult convertType(Value value, dosk::SmallVectorImpl<Type> &results) const;
  /// Returns null unless the type is converted to exactly one type.
  Type convertType(Type type) const;
  Type convertType(Value value) const;
  dosk::LogicalResult convertTypes(TypeRange types, dosk::SmallVectorImpl<Type> &results) const;

  /// A type is legal if it is converted to itself.
  bool isLegal(Type type) const { return convertType(type) == type; }
  bool isLegal(Value value) const { return convertType(value) == value.getType(); }
  bool isLegal(TypeRange types) const;
  /// Whether all operand and result types are legal.
  bool isLegal(Operation *op) const;
  /// Whether all inputs and results are legal.
  bool isSignatureLegal(FunctionType type) const;

  /// The new arguments of a block, and which of them replace each old argument.
  class PYXO_EXPORT SignatureConversion {
  public:
    explicit SignatureConversion(unsigned argumentCount) : arguments(argumentCount) {}

    struct Argument {
      /// The new arguments that replace the old argument. If `replacements` is not empty, its values replace
      /// the old argument instead.
      unsigned firstInput = 0;
      unsigned inputCount = 0;
      dosk::SmallVector<Value, 1> replacements;
    };

    void addInputs(unsigned argument, dosk::ArrayRef<Type> types);
    /// Adds new arguments that don't replace an old argument.
    void addInputs(dosk::ArrayRef<Type> types) { convertedTypes.append(types.begin(), types.end()); }
    void remapInput(unsigned argument, dosk::ArrayRef<Value> replacements);
    const Argument &getArgument(unsigned index) const { return arguments[index]; }
    unsigned getNumArguments() const { return static_cast<unsigned>(arguments.size()); }
    dosk::ArrayRef<Type> getConvertedTypes() const { return convertedTypes; }

  private:
    /// A fatal error if there is no argument with this number.
    void set(unsigned argument, Argument inputs);

    std::vector<Argument> arguments;
    dosk::SmallVector<Type, 4> convertedTypes;
  };

  /// Takes types or block arguments. For block arguments, also asks the functions that take a `Value`.
  template <class Range>
  dosk::LogicalResult convertSignatureArgs(const Range &arguments, SignatureConversion &result,
                                           unsigned firstInput = 0) const {
    for (auto argument : arguments) {
      dosk::SmallVector<Type, 2> types;
      if (failed(convertType(argument, types)))
        return dosk::failure();
      result.addInputs(firstInput++, types);
    }
    return dosk::success();
  }

  /// Null if no function handles the type.
  Value materializeSourceConversion(OpBuilder &builder, Location location, Type resultType,
                                    ValueRange inputs) const;
  /// Empty if no function handles the types.
  dosk::SmallVector<Value> materializeTargetConversion(OpBuilder &builder, Location location,
                                                       TypeRange resultTypes, ValueRange inputs,
                                                       Type originalType = {}) const;

private:
  template <class Function, class Subject>
  static ConversionResult callConversion(Function &function, Subject subject,
                                         dosk::SmallVectorImpl<Type> &results) {
    if constexpr (requires { function(subject, results); }) {
      return function(subject, results);
    } else {
      std::optional<Type> converted = function(subject);
      if (!converted)
        return std::nullopt;
      if (!*converted)
        return dosk::failure();
      results.push_back(*converted);
      return dosk::success();
    }
  }
  dosk::LogicalResult convert(Type type, Value value, dosk::SmallVectorImpl<Type> &results) const;

  std::vector<ConversionFn> conversions;
  std::vector<SourceMaterializationFn> sourceMaterializations;
  std::vector<TargetMaterializationFn> targetMaterializations;
};

}  // namespace pyxo

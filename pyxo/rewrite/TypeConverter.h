#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "pyxo/ir/Builders.h"

namespace pyxo {

/// How the types of one stage of a program become those of the next. A type may become no, one or several
/// types.
class PYXO_EXPORT TypeConverter {
public:
  /// What a conversion function answers: nothing when the type is none of its business; else success with
  /// what it has appended, or a failure, which ends the search.
  using ConversionResult = std::optional<dosk::LogicalResult>;
  /// `value` is null when a bare type is asked about.
  using ConversionFn =
      std::function<ConversionResult(Type type, Value value, dosk::SmallVectorImpl<Type> &results)>;
  /// Makes a value of the type from the inputs; null when that is none of its business.
  using SourceMaterializationFn =
      std::function<Value(OpBuilder &builder, Type resultType, ValueRange inputs, Location location)>;
  /// Makes values of the types; none when that is none of its business. `originalType` is what the inputs
  /// stand for.
  using TargetMaterializationFn = std::function<dosk::SmallVector<Value>(
      OpBuilder &builder, TypeRange resultTypes, ValueRange inputs, Location location, Type originalType)>;

  virtual ~TypeConverter();

  // Rules. The one added last is asked first.

  /// Takes a function on one class of types, `Type` included, or on `Value`, which is never asked about bare
  /// types. It answers with a type (null is a failure) or an optional one, or fills a list and answers with a
  /// `ConversionResult`.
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
  /// Also takes a function that answers with one value for one type, which is then asked for nothing else. It
  /// may leave out the original type.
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

  // Converting.

  dosk::LogicalResult convertType(Type type, dosk::SmallVectorImpl<Type> &results) const;
  /// A value's type, by the rules for values too.
  dosk::LogicalResult convertType(Value value, dosk::SmallVectorImpl<Type> &results) const;
  /// Null unless exactly one type comes out.
  Type convertType(Type type) const;
  Type convertType(Value value) const;
  dosk::LogicalResult convertTypes(TypeRange types, dosk::SmallVectorImpl<Type> &results) const;

  /// Whether a type becomes exactly itself.
  bool isLegal(Type type) const { return convertType(type) == type; }
  bool isLegal(Value value) const { return convertType(value) == value.getType(); }
  bool isLegal(TypeRange types) const;
  /// All operand and result types.
  bool isLegal(Operation *op) const;
  /// All inputs and results.
  bool isSignatureLegal(FunctionType type) const;

  /// What becomes of the arguments of a block.
  class PYXO_EXPORT SignatureConversion {
  public:
    explicit SignatureConversion(unsigned argumentCount) : arguments(argumentCount) {}

    struct Argument {
      /// Which of the new arguments it became, when no values replace it.
      unsigned firstInput = 0;
      unsigned inputCount = 0;
      dosk::SmallVector<Value, 1> replacements;
      bool isMapped = false;
    };

    void addInputs(unsigned argument, dosk::ArrayRef<Type> types);
    /// New arguments that stand for none of the old ones.
    void addInputs(dosk::ArrayRef<Type> types) { convertedTypes.append(types.begin(), types.end()); }
    void remapInput(unsigned argument, dosk::ArrayRef<Value> replacements);
    const Argument &getArgument(unsigned index) const { return arguments[index]; }
    unsigned getNumArguments() const { return static_cast<unsigned>(arguments.size()); }
    dosk::ArrayRef<Type> getConvertedTypes() const { return convertedTypes; }

  private:
    std::vector<Argument> arguments;
    dosk::SmallVector<Type, 4> convertedTypes;
  };

  dosk::LogicalResult convertSignatureArgs(TypeRange types, SignatureConversion &result,
                                           unsigned firstInput = 0) const;

  /// Null when no rule applies.
  Value materializeSourceConversion(OpBuilder &builder, Location location, Type resultType,
                                    ValueRange inputs) const;
  /// Empty when no rule applies.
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

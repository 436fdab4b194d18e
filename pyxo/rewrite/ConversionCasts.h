#pragma once

#include "pyxo/rewrite/ChangeLog.h"
#include "pyxo/rewrite/DialectConversion.h"

namespace pyxo::detail {

/// The casts that connect values to those who want them in another type, while a conversion is under way.
///
/// A source cast leads from new values back to the type that users still expect, a target cast from an old
/// value to the types that a converted user wants. At the end most are not needed any more; the others become
/// what the type converter makes of them.
class ConversionCasts {
public:
  ConversionCasts(ChangeLog &log, PYXOContext *context, const ConversionConfig &config)
      : log(log), config(config), castName("builtin.unrealized_conversion_cast", context) {}

  /// What stands behind a value in its old type.
  dosk::SmallVector<Value, 2> getNewest(Value value) const;
  /// The newest values if they have the types that the converter asks for, else a target cast to them.
  dosk::LogicalResult convert(Operation *user, Value value, const TypeConverter *converter,
                              dosk::SmallVectorImpl<Value> &results);
  /// A value like `old`, made of the new ones. It comes right behind them where that is one place, else at
  /// `place`.
  Value makeOldValue(Value old, ValueRange values, const TypeConverter *converter,
                     OpBuilder::InsertPoint place);

  /// Whether the converter has a way to make what is used of target casts since a place in the log. Where it
  /// has none, it is better not to have begun.
  bool canMaterialize(size_t start);
  /// Whether it is one of these: nobody else needs to hear of them.
  bool isCast(const Operation *op) const { return byOperation.find(op) != nullptr; }

  /// To be called when the log has been played back.
  void forgetUndone();
  /// Says what is missing when it fails.
  dosk::LogicalResult finish(RewriterBase &rewriter);

private:
  struct Cast {
    Operation *op;
    /// Its place in the log.
    size_t change;
    /// Its only input when it was made, and the number of the cast before it with the same; zero for none.
    const void *input;
    size_t previous;
    const TypeConverter *converter;
    /// What the inputs of a target cast stand for; null for a source cast.
    Type originalType;
    /// Set when it is known that the converter can make it.
    bool isPossible = false;
  };

  const Cast *find(Value value) const;
  bool isAlive(const Cast &cast) const { return !log.isErased(cast.op); }
  Operation *make(Location location, ValueRange inputs, TypeRange types, const TypeConverter *converter,
                  Type originalType, OpBuilder::InsertPoint place);
  Operation *findEqual(Value input, TypeRange types, bool isTarget) const;
  bool canMaterialize(const Cast &cast) const;
  OpBuilder::InsertPoint getPlaceBehind(ValueRange values, OpBuilder::InsertPoint otherwise) const;
  void replaceResults(Operation *op, ValueRange values);
  void eraseUnused();
  void simplify(Cast &cast);
  dosk::LogicalResult materialize(Cast &cast, RewriterBase &rewriter);

  ChangeLog &log;
  const ConversionConfig &config;
  OperationName castName;
  std::vector<Cast> casts;
  /// Numbers of casts, which count from one: by the cast itself, and the last one by its only input.
  PointerMap<size_t> byOperation;
  PointerMap<size_t> byInput;
};

}  // namespace pyxo::detail

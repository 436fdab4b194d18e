#pragma once

#include <deque>
#include <map>

#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/Materializer.h"

namespace pyxo::detail {

/// Keeps the promises of a conversion when its patterns have done their work.
///
/// Many promises cancel each other. What is left of them are casts, one for each list of values and of types
/// that somebody needs. Each is made right behind its values, where all who need it can see it; where there
/// is no such place, it is made in several.
class ConversionCasts {
public:
  ConversionCasts(ChangeLog &log, ConversionPromises &promises, Materializer &materializer,
                  const ConversionConfig &config)
      : log(log), promises(promises), materializer(materializer), config(config) {}

  /// Gives an operation what it was promised, and sees whether all that it uses is there. Says what is
  /// missing when it fails.
  dosk::LogicalResult provideOperands(Operation *op);

private:
  using Values = ConversionPromises::Values;

  /// What a promise comes to.
  struct Need {
    Operation *promise;
    const TypeConverter *converter;
    /// Other values or results of other needs, never of one that only stands for something else.
    Values inputs;
    /// A need that takes a cast of its own has the results of the promise.
    Values results;
    /// The one that comes last of all values behind it; null when it comes from nothing.
    Value last;
  };

  Need *find(Value value) {
    Operation *definition = value.getDefiningOp();
    Need *const *need = promises.isPromise(definition) ? byPromise.find(definition) : nullptr;
    return need ? *need : nullptr;
  }
  void settle(Operation *first);
  void add(Operation *promise);
  void findResults(Need &need);

  /// What the user gets for a value; null when that can't be had, which has been reported.
  Value provide(Value value, OpOperand &use);
  /// The same among what is there.
  Value findMade(Value value, Operation *user);
  Values makeCast(const Need &need, ValueRange inputs, OpBuilder::InsertPoint point);
  /// Where a cast is made, for a user that there may be no one place for all; unset when its values are gone.
  OpBuilder::InsertPoint getPlace(const Need &need, Operation *user);

  ChangeLog &log;
  ConversionPromises &promises;
  Materializer &materializer;
  const ConversionConfig &config;

  std::deque<Need> needs;
  PointerMap<Need *> byPromise;
  /// Those that take a cast of their own, by their kind, inputs and types.
  std::map<std::vector<const void *>, Need *> byQuestion;
  /// Their casts, by the block that each is in.
  std::map<std::pair<const Need *, Block *>, Values> casts;
  Dominance dominance;
  /// What came behind an operation, or first in a block, before there were casts.
  PointerMap<Operation *> nextBehind;
};

}  // namespace pyxo::detail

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

  /// Says what is missing when it fails. The log can then take back all that it has done.
  dosk::LogicalResult make();

private:
  using Values = Materializer::Values;
  using InsertPoint = OpBuilder::InsertPoint;

  struct Need {
    Operation *promise;
    const TypeConverter *converter;
    enum { New, UnderWay, Settled } state;
    /// Other values or results of other needs, never of one that only stands for something else.
    Values inputs;
    /// What the promise comes to. A need that takes a cast of its own has the results of the promise.
    Values results;
    /// The results of the cast, for each place where it was made.
    std::vector<Values> casts;
  };

  Need *find(Value value);
  void settle(Need &first);
  void findInputs(Need &need);
  void findResults(Need &need);

  /// Whether values that stand for others are there wherever they are used themselves.
  bool areSubstitutesInTime();
  /// What the user gets for a value that it was promised; null when that can't be had, which has been
  /// reported.
  Value provide(Value value, OpOperand &use);
  /// The same among what is there.
  Value findMade(Value value, Operation *user);
  Values makeCast(const Need &need, ValueRange inputs, InsertPoint place);
  InsertPoint findPlace(const Need &need, ValueRange inputs, Operation *user);
  InsertPoint findPlaceBehind(Value value, Operation *user);

  ChangeLog &log;
  ConversionPromises &promises;
  Materializer &materializer;
  const ConversionConfig &config;

  std::deque<Need> needs;
  PointerMap<Need *> byPromise;
  /// Those that take a cast of their own, by their kind, inputs and types.
  std::map<std::vector<const void *>, Need *> byQuestion;
  Dominance dominance;
  /// What came behind an operation, or first in a block, before there were casts.
  PointerMap<Operation *> nextBehind;
};

}  // namespace pyxo::detail

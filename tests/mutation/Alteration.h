#pragma once

#include "pyxo/ir/Operation.h"
#include "tests/mutation/Mutator.h"

namespace pyxo::tests {

/// Changes programs in memory. C++ programs can create IR that no text can express.
class Alteration {
public:
  explicit Alteration(Dice &dice) : dice(dice) {}

  /// Collects attributes and types of a program. Later alterations may use them.
  void borrowFrom(Operation *program);
  /// Changes the program at random. The result may be invalid.
  void alter(Operation *program);

private:
  template <class Handle>
  void borrow(Handle value);
  Attribute makeAttribute();
  Type chooseType();
  void alterAttribute(Operation *op);
  void alterType(Operation *op);
  void alterRegion(Operation *op);
  void rebuild(Operation *op);

  Dice &dice;
  std::vector<Attribute> attributes;
  std::vector<Type> types;
  std::vector<StringAttr> names;
};

}  // namespace pyxo::tests

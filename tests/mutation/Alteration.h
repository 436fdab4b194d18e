#pragma once

#include "pyxo/ir/Operation.h"
#include "tests/mutation/Mutator.h"

namespace pyxo::tests {

/// Changes a program in memory, as passes and C++ programs can, which also say what no text does.
class Alteration {
public:
  explicit Alteration(Dice &dice) : dice(dice) {}

  /// Attributes and types of the program may turn up in what is altered from now on.
  void borrowFrom(Operation *program);
  /// What comes out may be invalid.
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

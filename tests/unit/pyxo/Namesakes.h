#pragma once

#include <vector>

#include "pyxo/ir/TypeID.h"

// Each source file that includes this header gets its own classes and its own trait, all with the same names.

namespace pyxo {
namespace {

template <class Concrete>
class NamesakeTrait {};
struct NamesakeClass {};

}  // namespace

static inline std::vector<TypeID> getNamesakes() {
  std::vector<TypeID> identities = {TypeID::get<NamesakeTrait>(), TypeID::get<NamesakeClass>()};
  {
    struct Local {};
    identities.push_back(TypeID::get<Local>());
    identities.push_back(TypeID::get<std::vector<Local>>());
  }
  {
    struct Local {};
    identities.push_back(TypeID::get<Local>());
  }
  return identities;
}

/// Returns the TypeIDs of the classes in Namesakes.cpp.
std::vector<TypeID> getOtherNamesakes();

}  // namespace pyxo

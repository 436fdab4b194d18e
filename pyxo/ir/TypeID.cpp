#include "pyxo/ir/TypeID.h"

#include <mutex>
#include <unordered_map>

namespace pyxo::detail {

TypeID FallbackTypeIDResolver::registerImplicitTypeID(std::type_index type) {
  static std::mutex mutex;
  static std::unordered_map<std::type_index, TypeIDStorage> identities;
  std::lock_guard lock(mutex);
  return TypeID::getFromOpaquePointer(&identities[type]);
}

}  // namespace pyxo::detail

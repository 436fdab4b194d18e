#include "pyxo/ir/TypeID.h"

#include <mutex>
#include <string>
#include <unordered_map>

namespace pyxo::detail {

template <class Key>
static TypeID getIdentity(const Key &key) {
  static std::mutex mutex;
  static std::unordered_map<Key, TypeIDStorage> identities;
  std::lock_guard lock(mutex);
  return TypeID::getFromOpaquePointer(&identities[key]);
}

TypeID FallbackTypeIDResolver::registerImplicitTypeID(dosk::StringRef name) { return getIdentity(name.str()); }
TypeID FallbackTypeIDResolver::registerImplicitTypeID(std::type_index type) { return getIdentity(type); }

}  // namespace pyxo::detail

#include "pyxo/ir/TypeID.h"

#include <mutex>
#include <string>
#include <unordered_map>

namespace pyxo::detail {

TypeID FallbackTypeIDResolver::registerImplicitTypeID(dosk::StringRef name) {
  static std::mutex mutex;
  static std::unordered_map<std::string, TypeIDStorage> identities;
  std::lock_guard lock(mutex);
  return TypeID::getFromOpaquePointer(&identities[name.str()]);
}

}  // namespace pyxo::detail

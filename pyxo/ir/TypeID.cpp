#include "pyxo/ir/TypeID.h"

#include <deque>
#include <mutex>
#include <string>
#include <unordered_map>

namespace pyxo::detail {

namespace {

/// Type information made from a class name. Equal to the compiler's type information for the class, unless
/// the class is local to a file.
struct NamedType : std::type_info {
  explicit NamedType(const char *name) : std::type_info(name) {}
};

}  // namespace

TypeID FallbackTypeIDResolver::registerImplicitTypeID(std::type_index type) {
  static std::mutex mutex;
  // Copies the names, since the library that contains them may be unloaded.
  static std::unordered_map<std::string, TypeIDStorage> identities;
  static std::deque<TypeIDStorage> identitiesOfFiles;
  std::string name = type.name();
  bool isSharedByFiles = type == NamedType(name.c_str());
  std::lock_guard lock(mutex);
  return TypeID::getFromOpaquePointer(isSharedByFiles ? &identities[name]
                                                      : &identitiesOfFiles.emplace_back());
}

}  // namespace pyxo::detail

#include "pyxo/ir/TypeID.h"

#include <deque>
#include <mutex>
#include <string>
#include <unordered_map>

namespace pyxo::detail {

namespace {

/// What the compiler says of a class with that name, unless only its own file can name it.
struct NamedType : std::type_info {
  explicit NamedType(const char *name) : std::type_info(name) {}
};

}  // namespace

TypeID FallbackTypeIDResolver::registerImplicitTypeID(std::type_index type) {
  static std::mutex mutex;
  // Names are copied, since the library that they stand in may go.
  static std::unordered_map<std::string, TypeIDStorage> identities;
  static std::deque<TypeIDStorage> identitiesOfFiles;
  std::string name = type.name();
  bool isKnownElsewhere = type == NamedType(name.c_str());
  std::lock_guard lock(mutex);
  return TypeID::getFromOpaquePointer(isKnownElsewhere ? &identities[name]
                                                       : &identitiesOfFiles.emplace_back());
}

}  // namespace pyxo::detail

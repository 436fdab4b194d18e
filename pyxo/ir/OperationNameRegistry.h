#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "pyxo/ir/OperationName.h"

namespace pyxo::detail {

/// The operation names of one context, registered or met in some text.
class OperationNameRegistry {
public:
  /// The entry of a name; an unregistered one is made on first sight.
  OperationName::Impl *getOrInsert(dosk::StringRef name, PYXOContext *context);
  OperationName::Impl *lookupRegistered(TypeID typeID) const;
  /// In the order in which they were registered.
  std::vector<OperationName> getRegisteredNames() const { return registrationOrder; }
  /// Names of the dialect that were met before it was loaded belong to it from now on.
  void adoptNames(Dialect &dialect);
  /// Whatever was made with the name before belongs to the class from now on. A name that is registered
  /// already is a fatal error.
  void insert(std::unique_ptr<OperationName::Impl> model);

private:
  mutable std::mutex mutex;
  /// The keys lie in the entries. An entry stays as long as the registry.
  std::unordered_map<dosk::StringRef, std::unique_ptr<OperationName::Impl>> entries;
  std::unordered_map<TypeID, OperationName::Impl *> registered;
  std::vector<OperationName> registrationOrder;
};

}  // namespace pyxo::detail

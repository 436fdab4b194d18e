#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "pyxo/ir/OperationName.h"

namespace pyxo::detail {

/// The operation names of a context, both registered and unregistered.
class OperationNameRegistry {
public:
  /// The entry of a name. If the name is new, creates an entry for an unregistered operation.
  OperationName::Impl *getOrInsert(dosk::StringRef name, PYXOContext *context);
  OperationName::Impl *lookupRegistered(TypeID typeID) const;
  std::vector<OperationName> getRegisteredNames() const { return registrationOrder; }
  /// Connects a newly loaded dialect with those of its operation names that were used before it was loaded.
  void adoptNames(Dialect &dialect);
  /// Registers a model. Operations that were created earlier with this name then belong to the class too.
  /// Changes nothing if the class is already registered. It is a fatal error if another class has the name.
  void insert(std::unique_ptr<OperationName::Impl> model);

private:
  mutable std::mutex mutex;
  /// The keys refer to strings in the entries. Entries are never removed.
  std::unordered_map<dosk::StringRef, std::unique_ptr<OperationName::Impl>> entries;
  std::unordered_map<TypeID, OperationName::Impl *> registered;
  std::vector<OperationName> registrationOrder;
};

}  // namespace pyxo::detail

#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "pyxo/ir/OperationName.h"

namespace pyxo::detail {

/// The operation names of a context, both registered and unregistered.
class OperationNameRegistry {
public:
  /// If the name is new, creates an entry for an unregistered operation.
  OperationName getOrInsert(dosk::StringRef name, PYXOContext *context);
  /// The name of a registered class. Null if there is none.
  OperationName lookupRegistered(TypeID typeID) const;
  std::vector<OperationName> getRegisteredNames() const { return registrationOrder; }
  /// Connects a newly loaded dialect with those of its operation names that were used before it was loaded.
  void adoptNames(Dialect &dialect);
  /// Registers a model. Operations that were created earlier with this name then belong to the class too.
  /// Changes nothing if the class is already registered. It is a fatal error if another class has the name.
  void insert(std::unique_ptr<OperationName::Impl> model);

private:
  mutable std::mutex mutex;
  /// The keys are the texts of the identifiers. Entries are never removed, and don't move.
  std::unordered_map<dosk::StringRef, OperationName::Entry> entries;
  std::unordered_map<TypeID, OperationName> registered;
  std::vector<OperationName> registrationOrder;
  /// The models that names had before their registration. The printer may still use them, because a verifier
  /// that it calls can load the dialect.
  std::vector<std::unique_ptr<OperationName::Impl>> replacedModels;
};

}  // namespace pyxo::detail

#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "pyxo/ir/PropertyRef.h"

namespace pyxo {

class Operation;

namespace detail {

/// Stores the properties of operations that were created before their class was registered, because such
/// operations have no memory for properties themselves. A host may read a program first, and then run a pass
/// that loads the dialect. Without this class, the pass wouldn't find the inherent attributes.
///
/// All attributes of such an operation are discardable until the properties are first needed, which can
/// happen on any thread.
class LateProperties {
public:
  /// The properties of the operation. The first call creates them from the attributes.
  [[gnu::cold]] PropertyRef get(Operation *op);
  /// Destroys the properties of the operation, if they were created.
  [[gnu::cold]] void destroy(Operation *op);

private:
  PropertyRef find(const Operation *op) const;

  /// Recursive: while `get` fills the properties, hooks of the class call it again.
  std::recursive_mutex mutex;
  std::unordered_map<const Operation *, std::unique_ptr<std::max_align_t[]>> storages;
};

}  // namespace detail
}  // namespace pyxo

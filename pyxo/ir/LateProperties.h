#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "pyxo/ir/PropertyRef.h"

namespace pyxo {

class Operation;

namespace detail {

/// The properties of operations that were made before their class was registered, and so without room for
/// them. All attributes of such an operation are discardable until its properties are needed for the first
/// time, which may be on any thread.
class LateProperties {
public:
  /// The properties of the operation. The first call takes them from its attributes.
  [[gnu::cold]] PropertyRef get(Operation *op);
  /// Destroys them, if they were ever needed.
  [[gnu::cold]] void destroy(Operation *op);

private:
  PropertyRef find(const Operation *op) const;

  /// Recursive, because the hooks of the class ask for the properties while they are filled.
  std::recursive_mutex mutex;
  std::unordered_map<const Operation *, std::unique_ptr<std::max_align_t[]>> storages;
};

}  // namespace detail
}  // namespace pyxo

#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "dosk/StringRef.h"
#include "pyxo/ir/Context.h"

namespace pyxo {

/// Returns the dialect of the context, and creates it if necessary.
using DialectAllocatorFunction = std::function<Dialect *(PYXOContext *)>;

/// The names of dialects, with functions that create them. A dialect is only created when a context needs it.
/// The same dialect may be recorded several times.
class PYXO_EXPORT DialectRegistry {
public:
  template <class T>
  void insert() {
    insert(TypeID::get<T>(), T::getDialectNamespace(),
           [](PYXOContext *context) -> Dialect * { return context->getOrLoadDialect<T>(); });
  }
  template <class First, class Second, class... Rest>
  void insert() {
    insert<First>();
    insert<Second, Rest...>();
  }
  void insert(TypeID typeID, dosk::StringRef name, DialectAllocatorFunction allocate);

  /// The function that creates the dialect; empty if the name is unknown.
  DialectAllocatorFunction getDialectAllocator(dosk::StringRef name) const;
  void appendTo(DialectRegistry &destination) const;
  /// The names of all recorded dialects, in alphabetical order.
  std::vector<dosk::StringRef> getDialectNames() const;

private:
  std::map<std::string, std::pair<TypeID, DialectAllocatorFunction>, std::less<>> entries;
};

}  // namespace pyxo

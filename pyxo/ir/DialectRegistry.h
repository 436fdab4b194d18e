#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "dosk/StringRef.h"
#include "pyxo/ir/Context.h"

namespace pyxo {

/// Makes the dialect in a context, or finds it there.
using DialectAllocatorFunction = std::function<Dialect *(PYXOContext *)>;

/// Names dialects and how to make them; nothing is built until a context needs a prefix. The same dialect may
/// be recorded many times.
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

  /// The function that makes the dialect, or an empty one.
  DialectAllocatorFunction getDialectAllocator(dosk::StringRef name) const;
  void appendTo(DialectRegistry &destination) const;
  /// In ascending order.
  std::vector<dosk::StringRef> getDialectNames() const;

private:
  std::map<std::string, std::pair<TypeID, DialectAllocatorFunction>, std::less<>> entries;
};

}  // namespace pyxo

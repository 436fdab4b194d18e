#include "pyxo/ir/SubElements.h"

#include <unordered_set>

#include "dosk/SmallVector.h"

namespace pyxo::detail {

namespace {

class AttributeWalker {
public:
  explicit AttributeWalker(dosk::function_ref<bool(Attribute)> callback) : callback(callback) {}

  void walk(Attribute attribute) {
    if (callback(attribute))
      walkInside(attribute);
  }

private:
  template <class Handle>
  void walkInside(Handle value) {
    value.walkImmediateSubElements([&](Attribute nested) { walk(nested); },
                                   [&](Type nested) {
                                     // A type may contain itself.
                                     if (seenTypes.insert(nested.getAsOpaquePointer()).second)
                                       walkInside(nested);
                                   });
  }

  dosk::function_ref<bool(Attribute)> callback;
  std::unordered_set<const void *> seenTypes;
};

class AttributeReplacer {
public:
  explicit AttributeReplacer(dosk::function_ref<Attribute(Attribute)> replaceOne) : replaceOne(replaceOne) {}

  Attribute replace(Attribute attribute) {
    Attribute replaced = replaceOne(attribute);
    return replaced ? replaced : rebuild(attribute);
  }
  Type replace(Type type) {
    if (!openTypes.insert(type.getAsOpaquePointer()).second)
      return type;
    Type replaced = rebuild(type);
    openTypes.erase(type.getAsOpaquePointer());
    return replaced;
  }

private:
  template <class Handle>
  Handle rebuild(Handle value) {
    bool isChanged = false;
    dosk::SmallVector<Attribute, 4> attributes;
    dosk::SmallVector<Type, 4> types;
    auto add = [&](auto nested, auto &list) {
      list.push_back(replace(nested));
      isChanged |= list.back() != nested;
    };
    value.walkImmediateSubElements([&](Attribute nested) { add(nested, attributes); },
                                   [&](Type nested) { add(nested, types); });
    return isChanged ? value.replaceImmediateSubElements(attributes, types) : value;
  }

  dosk::function_ref<Attribute(Attribute)> replaceOne;
  std::unordered_set<const void *> openTypes;
};

}  // namespace

void walkAttributes(Attribute attribute, dosk::function_ref<bool(Attribute)> callback) {
  AttributeWalker(callback).walk(attribute);
}

Attribute replaceAttributes(Attribute attribute, dosk::function_ref<Attribute(Attribute)> replace) {
  return AttributeReplacer(replace).replace(attribute);
}

}  // namespace pyxo::detail

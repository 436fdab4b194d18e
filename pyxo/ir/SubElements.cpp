#include "pyxo/ir/SubElements.h"

#include <unordered_map>

#include "dosk/SmallVector.h"

namespace pyxo::detail {

namespace {

class AttributeReplacer {
public:
  explicit AttributeReplacer(dosk::function_ref<Attribute(Attribute)> replaceOne) : replaceOne(replaceOne) {}

  Attribute replace(Attribute attribute) {
    Attribute replaced = replaceOne(attribute);
    return replaced ? replaced : rebuildOnce(attribute);
  }
  Type replace(Type type) { return rebuildOnce(type); }

private:
  /// Rebuilds each attribute or type once. If a type contains itself, the inner occurrence stays unchanged:
  /// rebuilding it would never end.
  template <class Handle>
  Handle rebuildOnce(Handle value) {
    auto [known, isNew] = rebuiltHandles.emplace(value.getAsOpaquePointer(), value.getAsOpaquePointer());
    if (!isNew)
      return Handle::getFromOpaquePointer(known->second);
    Handle rebuilt = rebuild(value);
    rebuiltHandles[value.getAsOpaquePointer()] = rebuilt.getAsOpaquePointer();
    return rebuilt;
  }
  template <class Handle>
  Handle rebuild(Handle value) {
    // Skips attributes and types that are nested too deeply. The verifier rejects them.
    if (value.getLevels() > mostLevels)
      return value;
    bool isChanged = false;
    dosk::SmallVector<Attribute, 4> attributes;
    dosk::SmallVector<Type, 4> types;
    auto add = [&](auto nested, auto &list) {
      list.push_back(replace(nested));
      isChanged |= list.back() != nested;
    };
    value.walkImmediateSubElements([&](Attribute nested) { add(nested, attributes); },
                                   [&](Type nested) { add(nested, types); });
    // If the new parts are not valid here, keeps the old ones.
    Handle rebuilt = isChanged ? value.replaceImmediateSubElements(attributes, types) : value;
    return rebuilt ? rebuilt : value;
  }

  dosk::function_ref<Attribute(Attribute)> replaceOne;
  std::unordered_map<const void *, const void *> rebuiltHandles;
};

}  // namespace

Attribute replaceAttributes(Attribute attribute, dosk::function_ref<Attribute(Attribute)> replace) {
  return AttributeReplacer(replace).replace(attribute);
}

}  // namespace pyxo::detail

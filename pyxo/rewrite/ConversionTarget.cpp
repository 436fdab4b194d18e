#include "pyxo/rewrite/ConversionTarget.h"

namespace pyxo {

using Legality = ConversionTarget::Legality;

ConversionTarget::~ConversionTarget() = default;

void ConversionTarget::setDialectAction(dosk::ArrayRef<dosk::StringRef> names, LegalizationAction action) {
  for (dosk::StringRef name : names)
    dialects[name.str()] = action;
}

Legality ConversionTarget::getLegality(Operation *op) const {
  auto askIfSet = [&](const LegalityFn &callback) {
    std::optional<bool> answer = callback ? callback(op) : std::nullopt;
    return !answer ? Legality::Unknown : *answer ? Legality::Legal : Legality::Illegal;
  };
  auto judge = [&](LegalizationAction action, const LegalityFn &callback) {
    return action == LegalizationAction::Dynamic ? askIfSet(callback)
           : action == LegalizationAction::Legal ? Legality::Legal
                                                 : Legality::Illegal;
  };
  Legality legality = Legality::Unknown;
  if (auto entry = operations.find(op->getName()); entry != operations.end() && entry->second.action)
    legality = judge(*entry->second.action, entry->second.callback);
  if (legality == Legality::Unknown && !dialects.empty())
    if (auto entry = dialects.find(op->getName().getDialectNamespace().str()); entry != dialects.end())
      legality = judge(entry->second, nullptr);
  return legality == Legality::Unknown ? askIfSet(callbackForOthers) : legality;
}

bool ConversionTarget::isRecursivelyLegal(Operation *op) const {
  auto found = operations.find(op->getName());
  return found != operations.end() && found->second.recursiveCallback &&
         found->second.recursiveCallback(op) == std::optional(true);
}

}  // namespace pyxo

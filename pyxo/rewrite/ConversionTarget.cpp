#include "pyxo/rewrite/ConversionTarget.h"

namespace pyxo {

using Legality = ConversionTarget::Legality;

ConversionTarget::~ConversionTarget() = default;

void ConversionTarget::setDialectAction(dosk::ArrayRef<dosk::StringRef> names, LegalizationAction action) {
  for (dosk::StringRef name : names)
    dialects[name.str()] = action;
}

static Legality ask(const ConversionTarget::LegalityFn &callback, Operation *op) {
  std::optional<bool> answer = callback ? callback(op) : std::nullopt;
  if (!answer)
    return Legality::Unknown;
  return *answer ? Legality::Legal : Legality::Illegal;
}

Legality ConversionTarget::getLegality(Operation *op) const {
  auto judge = [&](LegalizationAction action, const LegalityFn &callback) {
    return action == LegalizationAction::Dynamic ? ask(callback, op)
           : action == LegalizationAction::Legal ? Legality::Legal
                                                 : Legality::Illegal;
  };
  Legality legality = Legality::Unknown;
  if (auto entry = operations.find(op->getName().getImpl());
      entry != operations.end() && entry->second.action)
    legality = judge(*entry->second.action, entry->second.callback);
  if (legality == Legality::Unknown && !dialects.empty())
    if (auto entry = dialects.find(op->getName().getDialectNamespace().str()); entry != dialects.end())
      legality = judge(entry->second, nullptr);
  return legality == Legality::Unknown ? ask(callbackForOthers, op) : legality;
}

bool ConversionTarget::isRecursivelyLegal(Operation *op) const {
  auto found = operations.find(op->getName().getImpl());
  return found != operations.end() && ask(found->second.recursiveCallback, op) == Legality::Legal;
}

}  // namespace pyxo

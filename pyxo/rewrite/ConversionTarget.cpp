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
  auto found = operations.find(op->getName().getImpl());
  const Entry *entry = found == operations.end() ? nullptr : &found->second;
  std::optional<LegalizationAction> action = entry ? entry->action : std::nullopt;
  if (!action && !dialects.empty()) {
    auto dialect = dialects.find(op->getName().getDialectNamespace().str());
    if (dialect != dialects.end())
      action = dialect->second;
  }
  if (!action)
    return ask(callbackForOthers, op);
  switch (*action) {
  case LegalizationAction::Legal:
    return Legality::Legal;
  case LegalizationAction::Illegal:
    return Legality::Illegal;
  case LegalizationAction::Dynamic:
    break;
  }
  return ask(entry && entry->callback ? entry->callback : callbackForOthers, op);
}

bool ConversionTarget::isRecursivelyLegal(Operation *op) const {
  auto found = operations.find(op->getName().getImpl());
  return found != operations.end() && ask(found->second.recursiveCallback, op) == Legality::Legal;
}

}  // namespace pyxo

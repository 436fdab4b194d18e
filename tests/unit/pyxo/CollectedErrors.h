#pragma once

#include <string>
#include <vector>

#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"

namespace pyxo {

/// Collects the texts of a context's diagnostics. While this object exists, handlers that were registered
/// earlier don't receive them.
class CollectedErrors : public std::vector<std::string> {
public:
  explicit CollectedErrors(PYXOContext &context)
      : handler(context.getDiagEngine(), [this](Diagnostic &diagnostic) {
          push_back(diagnostic.str());
          return dosk::success();
        }) {}

private:
  ScopedDiagnosticHandler handler;
};

}  // namespace pyxo

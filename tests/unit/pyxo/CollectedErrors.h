#pragma once

#include <string>
#include <vector>

#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"

namespace pyxo {

/// The texts of what a context reports, which goes nowhere else meanwhile.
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

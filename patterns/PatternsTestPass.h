#pragma once

#include "pyxo/pass/Pass.h"

namespace test {

void addPatternsTestPass(void (*registerPass)());

/// Puts a pass among those that `registerPatternsTestPass` makes known. One of these stands at the end of
/// each pass's file:
///
///   static const PatternsTestPass<TestWalkPatternDriver> registration;
template <class PassT>
struct PatternsTestPass {
  PatternsTestPass() {
    addPatternsTestPass([] { pyxo::PassRegistration<PassT>(); });
  }
};

}  // namespace test

/*
 * Collects functions that register passes. The list is a function-local static, so it exists
 * before any static initializer adds to it.
 */
#include "patterns/PatternsTestPass.h"

#include "patterns/Passes.h"

static std::vector<void (*)()> &getRegistrations() {
  static std::vector<void (*)()> registrations;
  return registrations;
}

void test::addPatternsTestPass(void (*registerPass)()) { getRegistrations().push_back(registerPass); }

void pyxo::test::registerPatternsTestPass() {
  for (void (*registerPass)() : getRegistrations())
    registerPass();
}

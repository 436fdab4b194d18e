#pragma once

#include <string>

namespace pyxo::tests {

/// Says what a thread is doing, for as long as it lives: the words appear on standard error when the process
/// dies of it, with the sanitizers or without.
class CrashNote {
public:
  explicit CrashNote(const std::string &words);
  ~CrashNote();
  CrashNote(const CrashNote &) = delete;

private:
  const std::string *outer;
};

}  // namespace pyxo::tests

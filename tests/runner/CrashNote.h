#pragma once

#include <string>

namespace pyxo::tests {

/// Describes what the current thread is doing, as long as the object exists. If the process crashes, the text
/// is written to standard error.
class CrashNote {
public:
  explicit CrashNote(const std::string &words);
  ~CrashNote();
  CrashNote(const CrashNote &) = delete;

private:
  const std::string *outer;
};

}  // namespace pyxo::tests

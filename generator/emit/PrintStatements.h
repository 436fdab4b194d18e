#pragma once

#include <string>

#include "generator/SourceWriter.h"
#include "generator/emit/SourceConstants.h"

namespace generator {

/// The statements of a function that prints. Words and blanks are gathered until something else has to be
/// written.
class PrintStatements {
protected:
  explicit PrintStatements(SourceWriter &out) : out(out) {}

  void write(const std::string &text) { pending += text; }
  void flush() {
    if (!pending.empty())
      out.line("printer << $0;", quote(pending));
    pending.clear();
  }
  void statement(const std::string &text) {
    flush();
    out.line(text);
  }

  SourceWriter &out;

private:
  std::string pending;
};

}  // namespace generator

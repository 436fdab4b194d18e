#pragma once

#include <string>

#include "generator/SourceWriter.h"
#include "generator/emit/SourceConstants.h"
#include "generator/form/Form.h"

namespace generator {

/// Writes the statements of a function that prints. Keywords, punctuation and blanks are collected, and
/// printed by one statement.
class PrintStatements {
protected:
  PrintStatements(SourceWriter &out, BlankRule blanks) : out(out), blanks(blanks) {}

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

  /// Writes the blank before a value, if there must be one. A value is any element that `writeText` doesn't
  /// write.
  void writeBlank() {
    if (blanks.beforeValue())
      write(" ");
  }
  /// Writes a keyword, punctuation or layout. Returns false if the element is anything else.
  bool writeText(const FormElement &element) {
    if (element.kind == FormElement::Kind::Literal)
      write(blanks.beforeLiteral(element.text) ? " " + element.text : element.text);
    if (element.kind == FormElement::Kind::Space)
      write(" ");
    if (element.kind == FormElement::Kind::Newline)
      statement("printer.printNewline();");
    if (element.isLayout())
      blanks.afterLayout(element.kind);
    return element.kind == FormElement::Kind::Literal || element.isLayout();
  }

  SourceWriter &out;
  BlankRule blanks;

private:
  std::string pending;
};

}  // namespace generator

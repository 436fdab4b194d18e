#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "generator/model/DefinitionLocation.h"

namespace generator {

/// Replaces `$0`, `$1`, ... in `text` by the arguments. Any other `$` is kept.
std::string format(std::string_view text, const std::vector<std::string_view> &arguments);

/// Whether the character can be part of a C++ name: a letter, a digit or "_".
bool isWordCharacter(char character);
/// Whether a C++ expression uses the name. Ignores members after a ".".
bool mentions(std::string_view text, std::string_view name);
/// Declares a variable or function: returns "Type name" or "Type *name".
std::string declare(const std::string &type, const std::string &name);
std::string joinTexts(const std::vector<std::string> &pieces, const std::string &separator = ", ");

/// Writes formatted C++: adds the indentation, breaks lines at the project's line width, and never writes two
/// blank lines in a row.
class SourceWriter {
public:
  /// Appends one or more lines with the current indentation. `$0`, `$1`, ... are replaced by the arguments.
  template <class... Texts>
  void line(std::string_view text, const Texts &...arguments) {
    append(format(text, {std::string_view(arguments)...}));
  }

  /// Like `line`, for C++ code that a definition contains. If this code is wrong, the compiler names the line
  /// of the definition. Only for sources: a header would change with each line that is inserted above the
  /// definition, and everything that includes it would be compiled again.
  template <class... Texts>
  void lineFrom(const DefinitionLocation &location, std::string_view text, const Texts &...arguments) {
    appendFrom(location, format(text, {std::string_view(arguments)...}));
  }

  /// Appends a comment, broken into lines that begin with `prefix`.
  void comment(std::string_view text, std::string_view prefix = "/// ");

  /// Requests a blank line before the next line. Has no effect at the start of a block or of the text.
  void blank() { wantsBlank = true; }

  /// Appends `opening`, then the lines of `writeBody`, indented, then `closing`. `opening` is empty if the
  /// previous block was closed by "} else {".
  template <class Body>
  void block(std::string_view opening, std::string_view closing, const Body &writeBody) {
    if (!opening.empty())
      append(opening);
    ++depth;
    atStart = true;
    writeBody();
    --depth;
    wantsBlank = false;
    append(closing);
  }

  /// Appends an access specifier or a label, indented one level less than other lines.
  void label(std::string_view text);

  /// Closes the current namespace and opens another one, such as "pyxo::detail". If the name is empty, opens
  /// none.
  void inNamespace(std::string_view name);

  const std::string &str() const { return text; }

private:
  /// Writes the blank line that was requested before the next line, if any.
  void beginLine();
  void append(std::string_view lines);
  void appendLine(std::string_view line);
  void appendFrom(const DefinitionLocation &location, const std::string &lines);

  std::string text;
  std::string currentNamespace;
  unsigned depth = 0;
  bool wantsBlank = false;
  bool atStart = true;
};

/// Completes the text of a generated file: after C++ code from a definition, the compiler must name the
/// generated file again. `path` is the path of that file in the project.
std::string completeLineDirectives(const std::string &text, const std::string &path);

/// Writes a file, and creates its folders. If the file already has this text, it isn't touched, so that files
/// that depend on it aren't built again. If writing fails, the process ends with a message.
void writeIfChanged(const std::filesystem::path &path, std::string_view text);

}  // namespace generator

#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace generator {

/// Replaces `$0`, `$1`, ... in `text` by the arguments. Any other `$` stands for itself.
std::string format(std::string_view text, const std::vector<std::string_view> &arguments);

/// Whether a character can stand in a name.
bool isWordCharacter(char character);
/// Whether an expression uses a name.
bool mentions(std::string_view text, std::string_view name);

/// Writes C++ that reads as if written by hand: indented, wrapped at the project's line width, with single
/// blank lines between its parts.
class SourceWriter {
public:
  /// Appends one or several lines at the present indentation. `$0`, `$1`, ... stand for the arguments.
  template <class... Texts>
  void line(std::string_view text, const Texts &...arguments) {
    append(format(text, {std::string_view(arguments)...}));
  }

  /// A comment of any length, cut into lines that begin with `prefix`.
  void comment(std::string_view text, std::string_view prefix = "/// ");

  /// Leaves one blank line before what follows; none at the start of a block or of the text, and never two.
  void blank() { wantsBlank = true; }

  /// `opening`, then what `writeBody` writes, indented, then `closing`. Without an opening it goes on where
  /// the closing of another block, such as "} else {", has begun.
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

  /// An access specifier or a label: stands to the left of the lines around it.
  void label(std::string_view text);

  /// Goes to a namespace, as in "pyxo::detail", leaving the one it was in; an empty name only leaves.
  void inNamespace(std::string_view name);

  const std::string &str() const { return text; }

private:
  void append(std::string_view lines);
  void appendLine(std::string_view line);

  std::string text;
  std::string currentNamespace;
  unsigned depth = 0;
  bool wantsBlank = false;
  bool atStart = true;
};

/// Writes a file, and its folders, unless it holds exactly this text already: what depends on an unchanged
/// file is not built again. Ends the process with a message when the file can't be written.
void writeIfChanged(const std::filesystem::path &path, std::string_view text);

}  // namespace generator

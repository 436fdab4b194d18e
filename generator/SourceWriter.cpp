#include "generator/SourceWriter.h"

#include <cctype>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <sstream>

namespace generator {

namespace {

constexpr size_t lineWidth = 110;
/// Marks the end of C++ code that a definition contains, until `completeLineDirectives` replaces it.
constexpr std::string_view endOfCode = "#line\n";

/// Returns where to break a line that is too long: after the last comma within `width` and outside quotes. If
/// there is no such comma: after the last " = ", " : " or " { ". Otherwise `npos`.
size_t findCut(std::string_view line, size_t width) {
  size_t cut = std::string_view::npos, otherCut = cut;
  bool quoted = false;
  for (size_t i = 0; i < line.size() && i < width; ++i) {
    if (line[i] == '"' && (i == 0 || line[i - 1] != '\\'))
      quoted = !quoted;
    else if (!quoted && line.substr(i, 2) == ", ")
      cut = i + 1;
    else if (std::string_view sign = line.substr(i, 3);
             !quoted && (sign == " = " || sign == " : " || sign == " { "))
      otherCut = i + 2;
  }
  return cut == std::string_view::npos ? otherCut : cut;
}

}  // namespace

std::string format(std::string_view text, const std::vector<std::string_view> &arguments) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    size_t index = i + 1 < text.size() ? static_cast<size_t>(text[i + 1] - '0') : arguments.size();
    if (text[i] == '$' && index < arguments.size()) {
      result += arguments[index];
      ++i;
    } else {
      result += text[i];
    }
  }
  return result;
}

bool isWordCharacter(char character) {
  return std::isalnum(static_cast<unsigned char>(character)) || character == '_';
}

bool mentions(std::string_view text, std::string_view name) {
  for (size_t at = text.find(name); at != std::string_view::npos; at = text.find(name, at + 1)) {
    size_t end = at + name.size();
    bool isWhole = at == 0 || (!isWordCharacter(text[at - 1]) && text[at - 1] != '.');
    if (isWhole && (end == text.size() || !isWordCharacter(text[end])))
      return true;
  }
  return false;
}

std::string declare(const std::string &type, const std::string &name) {
  bool touches = type.ends_with('&') || type.ends_with('*');
  return type + (touches || name.empty() ? "" : " ") + name;
}

std::string joinTexts(const std::vector<std::string> &pieces, const std::string &separator) {
  std::string result;
  for (const std::string &piece : pieces)
    result += (result.empty() ? "" : separator) + piece;
  return result;
}

void SourceWriter::comment(std::string_view comment, std::string_view prefix) {
  size_t room = lineWidth - depth * 2 - prefix.size();
  while (comment.size() > room) {
    size_t cut = comment.rfind(' ', room);
    if (cut == std::string_view::npos)
      break;
    appendLine(std::string(prefix) + std::string(comment.substr(0, cut)));
    comment.remove_prefix(cut + 1);
  }
  if (!comment.empty())
    appendLine(std::string(prefix) + std::string(comment));
}

void SourceWriter::label(std::string_view label) {
  --depth;
  append(label);
  ++depth;
  atStart = true;
}

void SourceWriter::inNamespace(std::string_view name) {
  if (name == currentNamespace)
    return;
  if (!currentNamespace.empty()) {
    blank();
    line("}  // namespace $0", currentNamespace);
    blank();
  }
  currentNamespace = name;
  if (!name.empty()) {
    blank();
    line("namespace $0 {", name);
    blank();
  }
}

void SourceWriter::append(std::string_view lines) {
  while (true) {
    size_t end = lines.find('\n');
    appendLine(lines.substr(0, end));
    if (end == std::string_view::npos)
      return;
    lines.remove_prefix(end + 1);
  }
}

void SourceWriter::beginLine() {
  if (wantsBlank && !atStart)
    text += '\n';
  wantsBlank = atStart = false;
}

void SourceWriter::appendLine(std::string_view line) {
  if (line.empty()) {
    blank();
    return;
  }
  beginLine();
  std::string indentation(depth * 2, ' ');
  while (indentation.size() + line.size() > lineWidth && !line.starts_with("//")) {
    size_t cut = findCut(line, lineWidth - indentation.size());
    if (cut == std::string_view::npos)
      break;
    text.append(indentation).append(line.substr(0, cut)) += '\n';
    line.remove_prefix(cut + 1);
    indentation.assign(depth * 2 + 4, ' ');
  }
  text.append(indentation).append(line) += '\n';
}

/// Returns a `#line` directive: it tells the compiler that the next line is from this file of the project.
/// The path begins with "..", because the compiler runs in a folder of the project, the build tree.
static std::string makeLineDirective(unsigned line, const std::string &file) {
  return "#line " + std::to_string(line) + " \"../" + file + "\"\n";
}

void SourceWriter::appendFrom(const DefinitionLocation &location, const std::string &lines) {
  beginLine();
  // Directly behind other code from a definition, only the new directive is needed.
  if (text.ends_with(endOfCode))
    text.resize(text.size() - endOfCode.size());
  text += makeLineDirective(location.line, location.file);
  // Doesn't break long lines, because the compiler would count each part as a line of the definition.
  std::istringstream stream(lines);
  for (std::string line; std::getline(stream, line);)
    text.append(depth * 2, ' ').append(line) += '\n';
  text += endOfCode;
}

std::string completeLineDirectives(const std::string &text, const std::string &path) {
  std::istringstream lines(text);
  std::string result;
  unsigned number = 1;
  for (std::string line; std::getline(lines, line); ++number) {
    line += '\n';
    result += line == endOfCode ? makeLineDirective(number + 1, path) : line;
  }
  return result;
}

void writeIfChanged(const std::filesystem::path &path, std::string_view text) {
  std::ifstream existing(path, std::ios::binary);
  std::ostringstream content;
  if (existing && content << existing.rdbuf() && content.view() == text)
    return;
  existing.close();

  std::filesystem::create_directories(path.parent_path());
  std::ofstream file(path, std::ios::binary);
  file << text;
  file.close();
  if (!file) {
    std::cerr << "can't write " << path.string() << '\n';
    std::exit(EXIT_FAILURE);
  }
}

}  // namespace generator

/*
 * Converts between test case files and cases in memory. `CaseFile::read` splits a file at its
 * headlines into cases, and each case into options, input and expected output; `getText` joins
 * these parts again. Escapes are resolved on reading and made on writing, so that a case holds the
 * bytes themselves. `readCaseFiles` gathers the case files below PYXO_CASES and adds the examples
 * of the Markdown documents, which have input but no expected output.
 */
#include "tests/runner/CaseFile.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "dosk/Stream.h"

namespace pyxo::tests {

static constexpr dosk::StringRef optionsMark = "-- options ";

std::string getFullPath(const std::string &path) { return std::filesystem::path(PYXO_CASES) / path; }

std::string escape(const std::string &text) {
  constexpr const char *digits = "0123456789ABCDEF";
  std::string shown;
  for (char byte : text)
    if ((byte >= ' ' && byte <= '~') || byte == '\t' || byte == '\n')
      shown += byte;
    else
      shown += std::string("\\x{") + digits[(byte >> 4) & 15] + digits[byte & 15] + '}';
  return shown;
}

/// Replaces escapes such as "\x{00}" by the bytes that they stand for.
static std::string unescape(std::string shown) {
  // An escape has six characters, with the closing brace at offset 5. The step past the new byte
  // keeps a decoded backslash from forming another escape with the text behind it: "\x{5C}x{41}"
  // becomes "\x{41}" and stays that.
  for (size_t start = 0; (start = shown.find("\\x{", start)) != std::string::npos; ++start)
    if (start + 5 < shown.size() && shown[start + 5] == '}')
      shown.replace(start, 6, 1,
                    static_cast<char>(std::strtol(shown.substr(start + 3, 2).c_str(), nullptr, 16)));
  return shown;
}

std::string trimEnd(std::string text) {
  // If there is nothing but line breaks, the search gives `npos`, and adding 1 wraps it to 0,
  // which empties the text.
  text.resize(text.find_last_not_of('\n') + 1);
  return text;
}

/// Whether the line begins a section of the expected output.
static bool isSection(dosk::StringRef line) {
  // These are prefixes. The names that end in a blank need more behind them, such as the position
  // in "-- error 3:5".
  constexpr dosk::StringRef names[] = {"error ",          "warning ", "remark ", "note ",
                                       "standard output", "prints",   "refused"};
  return line.consume_front("-- ") &&
         std::ranges::any_of(names, [&](dosk::StringRef name) { return line.starts_with(name); });
}

/// Whether the line looks like a misspelled headline or, in the expected output, like a comment.
static bool isHeadlineOrComment(dosk::StringRef line, bool isExpectation) {
  // Trimmed so that an indented headline is noticed too. "==name" and "  == name" don't begin a
  // case, and would otherwise silently become part of the one before.
  line = line.trim();
  return line.starts_with("==") || (isExpectation && (line.starts_with("=") || line.starts_with("//")));
}

dosk::FailureOr<CaseFile> CaseFile::read(const std::string &path) {
  std::ifstream stream(getFullPath(path), std::ios::binary);
  // `fail` refers to this variable, so a message names the line that the loop has reached.
  size_t number = 1;
  auto fail = [&](dosk::StringRef problem) {
    dosk::errs() << getFullPath(path) << ':' << number << ": error: " << problem << '\n';
    return dosk::failure();
  };
  if (!stream)
    return fail("the file can't be read");
  CaseFile file;
  file.path = path;

  std::string line;
  bool isExpectation = false;
  for (; std::getline(stream, line); ++number) {
    dosk::StringRef text = line;
    if (text.consume_front("== ")) {
      file.cases.push_back({text, number, "", "", ""});
      isExpectation = false;
      continue;
    }
    // Before the first case, only blank lines, comments and options are allowed. They are kept as
    // they are for `getText`.
    if (file.cases.empty()) {
      if (text.empty() || text.starts_with("//") || text.starts_with(optionsMark)) {
        file.head += line + "\n";
        if (text.consume_front(optionsMark))
          file.options = text;
        continue;
      }
      return fail("expected '== ' and the name of a case");
    }
    Case &current = file.cases.back();
    // Once a case has options, another such line is not taken here and fails below, because it
    // begins with "--".
    if (!isExpectation && current.options.empty() && text.consume_front(optionsMark)) {
      current.options = text;
      continue;
    }
    if (isSection(text))
      isExpectation = true;
    else if (text.starts_with("--") || isHeadlineOrComment(text, isExpectation))
      return fail("expected the headline of a case, or a section that is known and in its place");
    (isExpectation ? current.expected : current.input) += line + "\n";
  }
  for (Case &current : file.cases) {
    // Trimming removes the blank lines before the next headline. It comes first, so that a line
    // break written as an escape at the end survives.
    current.input = unescape(trimEnd(current.input));
    current.expected = unescape(trimEnd(current.expected));
  }
  return file;
}

std::string CaseFile::getText() const {
  std::ostringstream text;
  text << head;
  // Nothing goes before the first case, since `head` includes the blank lines above it.
  const char *separator = "";
  for (const Case &current : cases) {
    text << separator << "== " << current.name << "\n";
    if (!current.options.empty())
      text << optionsMark << current.options << "\n";
    if (!current.input.empty())
      text << escape(current.input) << "\n";
    if (!current.expected.empty())
      text << escape(current.expected) << "\n";
    separator = "\n";
  }
  return text.str();
}

/// Reads the examples of a document: each block that begins with "```ir", named after the heading above it.
static CaseFile readDocument(const std::string &path) {
  CaseFile file;
  file.path = path;
  std::ifstream stream(getFullPath(path), std::ios::binary);
  std::string heading, line;
  bool isInside = false;
  for (size_t number = 1; std::getline(stream, line); ++number) {
    // Tested first, so that a line of an example that begins with "#" is input and not a heading.
    if (isInside && line != "```")
      file.cases.back().input += line + "\n";
    else if (line.starts_with('#'))
      heading = line.substr(line.find_first_not_of("# "));
    else if (line == "```ir")
      file.cases.push_back({heading, number, "", "", ""});
    isInside = line != "```" && (isInside || line == "```ir");
  }
  for (Case &current : file.cases)
    current.input = trimEnd(current.input);
  return file;
}

std::vector<CaseFile> readCaseFiles() {
  std::vector<std::string> paths;
  for (const auto &entry : std::filesystem::recursive_directory_iterator(PYXO_CASES))
    if (entry.path().extension() == ".cases")
      paths.push_back(entry.path().lexically_relative(PYXO_CASES));
  // A directory iterator gives the files in no particular order.
  std::sort(paths.begin(), paths.end());

  std::vector<CaseFile> files;
  for (const std::string &path : paths) {
    dosk::FailureOr<CaseFile> file = CaseFile::read(path);
    if (failed(file))
      std::exit(1);
    files.push_back(std::move(*file));
  }
  // `getFullPath` puts PYXO_CASES before each path, so the paths of documents have to climb out of
  // it.
  for (const auto &entry : std::filesystem::directory_iterator(PYXO_CASES "/../../docs"))
    if (entry.path().extension() == ".md")
      files.push_back(readDocument("../../docs/" + entry.path().filename().string()));
  return files;
}

}  // namespace pyxo::tests

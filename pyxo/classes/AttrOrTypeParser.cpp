/*
 * Reads and prints the parameters of attributes and types, either as name and value pairs or by
 * position. The caller describes each parameter by an entry with callbacks; the code here deals
 * with names, commas and absent parameters and leaves the values to the callbacks. The list
 * functions depend on each other: where printList writes a blank instead of a comma, parseList
 * must learn from canCommaFollow that none is to be expected.
 */
#include "pyxo/classes/AttrOrTypeParser.h"

#include <algorithm>

namespace pyxo {

using dosk::failure;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

ParseResult AttrOrTypeParser::reportFailure(StringRef parameter, StringRef type) {
  return parser.emitError(parser.getCurrentLocation()) << "failed to parse " << className << " parameter '"
                                                       << parameter << "' which is to be a `" << type << "`";
}

// Reports at the place where this parser was created, not at the current location as reportFailure
// does.
ParseResult AttrOrTypeParser::reportSelfType(Type given) {
  return parser.emitError(start, given ? "invalid kind of type specified" : "expected a trailing type");
}

ParseResult AttrOrTypeParser::parseStruct(std::initializer_list<Entry> entries) {
  bool areOptional =
      std::all_of(entries.begin(), entries.end(), [](const Entry &entry) { return entry.isOptional; });
  // If required and optional entries are mixed, both flags are false. The loop then runs as long
  // as commas follow.
  bool areRequired =
      std::none_of(entries.begin(), entries.end(), [](const Entry &entry) { return entry.isOptional; });
  dosk::SmallVector<StringRef, 4> given;
  auto isGiven = [&](StringRef name) { return std::find(given.begin(), given.end(), name) != given.end(); };

  do {
    StringRef name;
    // Only the first name may be absent, and only if no entry is required. After a comma a name
    // must follow, so "a = 1," is an error.
    if (areOptional && given.empty()) {
      if (parser.parseOptionalKeyword(&name))
        return success();
    } else if (parser.parseKeyword(&name)) {
      return parser.emitError(parser.getCurrentLocation(), "expected a parameter name in struct");
    }
    if (parser.parseEqual())
      return failure();
    const Entry *entry = std::find_if(entries.begin(), entries.end(), [&](const Entry &candidate) {
      // A name that was already given no longer matches, so a duplicate ends in the same error as
      // an unknown name.
      return candidate.name == name && !isGiven(name);
    });
    if (entry == entries.end())
      return parser.emitError(parser.getCurrentLocation())
             << "duplicate or unknown struct parameter name: " << name;
    given.push_back(name);
    if (entry->parse())
      return failure();
    // If all entries are required, the struct ends after the last one. A comma behind it belongs to the
    // surrounding text.
    if (areRequired && given.size() == entries.size())
      return success();
    if (areRequired && parser.parseComma())
      return failure();
  } while (areRequired || succeeded(parser.parseOptionalComma()));

  // Only reached if some entry is optional, because a struct of required entries returns from
  // inside the loop.
  for (const Entry &entry : entries)
    if (!entry.isOptional && !isGiven(entry.name))
      return parser.emitError(parser.getCurrentLocation())
             << "struct is missing required parameter: " << entry.name;
  return success();
}

ParseResult AttrOrTypeParser::parseList(std::initializer_list<Entry> entries) {
  for (const Entry *entry = entries.begin(); entry != entries.end(); ++entry) {
    if (entry->parse())
      return failure();
    if (entry + 1 == entries.end() || (entry->canCommaFollow && !entry->canCommaFollow()))
      continue;
    // The comma is mandatory while a required entry is still to come. Otherwise a missing comma
    // ends the list, and the parse functions of the remaining entries are not called.
    bool isMoreRequired =
        std::any_of(entry + 1, entries.end(), [](const Entry &later) { return !later.isOptional; });
    if (isMoreRequired) {
      if (parser.parseComma())
        return failure();
    } else if (parser.parseOptionalComma()) {
      return success();
    }
  }
  return success();
}

void printStoredString(AsmPrinter &printer, StringRef text) {
  printer << '"';
  for (char c : text) {
    if (c == '"' || c == '\\')
      printer << '\\';
    printer << c;
  }
  printer << '"';
}

void printStruct(AsmPrinter &printer, std::initializer_list<PrintedEntry> entries) {
  const char *separator = "";
  for (const PrintedEntry &entry : entries) {
    if (!entry.isShown)
      continue;
    printer << separator << entry.name << " = ";
    entry.print();
    separator = ", ";
  }
}

void printList(AsmPrinter &printer, std::initializer_list<PrintedEntry> entries) {
  const char *separator = "";
  for (const PrintedEntry *entry = entries.begin(); entry != entries.end(); ++entry) {
    bool isFollowed =
        std::any_of(entry + 1, entries.end(), [](const PrintedEntry &later) { return later.isShown; });
    // Shown 1, default 2 and shown 3 give "1, 2 3". Without the 3 the result is "1", and parseList
    // stops at the missing comma.
    if (!entry->isShown && !(entry->isDefault && isFollowed))
      continue;
    printer << separator;
    entry->print();
    separator = entry->isShown ? ", " : " ";
  }
}

}  // namespace pyxo

#include "pyxo/ir/Diagnostics.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "dosk/DisplayWidth.h"
#include "dosk/Stream.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/ir/PointerMap.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

namespace {

thread_local DiagnosticSilence *innermostSilence = nullptr;
thread_local uint64_t reportedErrors = 0;

/// The maximum length of an attribute or type in a message. It may contain the same parts many times, so its
/// text could be much longer than the program.
constexpr uint64_t maxTextLength = 100'000;

template <class T>
void append(std::string &text, const T &value) {
  dosk::raw_string_ostream stream(text);
  stream << value;
}

}  // namespace

// Writing a diagnostic.

Diagnostic &Diagnostic::operator<<(dosk::StringRef value) {
  text.append(value.data(), value.size());
  return *this;
}
Diagnostic &Diagnostic::operator<<(Type value) { return *this << detail::getTextAlone(value, maxTextLength); }
Diagnostic &Diagnostic::operator<<(Attribute value) {
  return *this << detail::getTextAlone(value, maxTextLength);
}
Diagnostic &Diagnostic::operator<<(StringAttr value) { return *this << value.getValue(); }
Diagnostic &Diagnostic::operator<<(OperationName value) { return *this << value.getStringRef(); }
Diagnostic &Diagnostic::operator<<(Operation &value) {
  dosk::raw_string_ostream stream(text);
  value.print(stream);
  return *this;
}
Diagnostic &Diagnostic::appendSigned(int64_t value) {
  append(text, value);
  return *this;
}
Diagnostic &Diagnostic::appendUnsigned(uint64_t value) {
  append(text, value);
  return *this;
}
Diagnostic &Diagnostic::appendDouble(double value) {
  append(text, value);
  return *this;
}

Diagnostic &Diagnostic::attachNote(std::optional<Location> noteLocation) {
  notes.push_back(std::make_unique<Diagnostic>(noteLocation.value_or(location), DiagnosticSeverity::Note));
  return *notes.back();
}

void InFlightDiagnostic::report() {
  if (!isActive())
    return;
  Diagnostic reported = std::move(*diagnostic);
  diagnostic.reset();
  reported.getLocation().getContext()->getDiagEngine().emit(std::move(reported));
}

InFlightDiagnostic emitDiagnostic(Location location, DiagnosticSeverity severity, dosk::StringRef text) {
  Diagnostic diagnostic(location, severity);
  diagnostic << text;
  return InFlightDiagnostic(std::move(diagnostic));
}

// Reporting a diagnostic.

struct DiagnosticEngine::Impl {
  struct Entry {
    HandlerID id;
    std::shared_ptr<Handler> handler;
  };

  /// Handlers receive one diagnostic at a time. Recursive, since a handler may report diagnostics itself.
  std::recursive_mutex mutex;
  std::vector<Entry> handlers;
  HandlerID lastID = 0;
};

DiagnosticEngine::DiagnosticEngine() : impl(std::make_unique<Impl>()) {}
DiagnosticEngine::~DiagnosticEngine() = default;

DiagnosticEngine::HandlerID DiagnosticEngine::registerHandler(Handler handler) {
  std::lock_guard lock(impl->mutex);
  impl->handlers.push_back({++impl->lastID, std::make_shared<Handler>(std::move(handler))});
  return impl->lastID;
}

void DiagnosticEngine::eraseHandler(HandlerID id) {
  std::lock_guard lock(impl->mutex);
  std::erase_if(impl->handlers, [&](const Impl::Entry &entry) { return entry.id == id; });
}

void DiagnosticEngine::emit(Diagnostic &&diagnostic) {
  bool isError = diagnostic.getSeverity() == DiagnosticSeverity::Error;
  if (innermostSilence) {
    if (isError)
      innermostSilence->lastError = std::move(diagnostic.text);
    return;
  }
  if (isError)
    ++reportedErrors;
  diagnostic.keepSourceLine();

  std::lock_guard lock(impl->mutex);
  // A handler may register or erase handlers. So each step looks for the next handler by its ID.
  for (HandlerID asked = impl->lastID + 1;;) {
    auto next = std::find_if(impl->handlers.rbegin(), impl->handlers.rend(),
                             [&](const Impl::Entry &entry) { return entry.id < asked; });
    if (next == impl->handlers.rend())
      break;
    asked = next->id;
    std::shared_ptr<Handler> handler = next->handler;
    if (succeeded((*handler)(diagnostic)))
      return;
  }
  diagnostic.print(dosk::errs());
  dosk::errs().flush();
}

uint64_t ErrorCounter::countAll() { return reportedErrors; }

DiagnosticSilence::DiagnosticSilence() : outer(std::exchange(innermostSilence, this)) {}
DiagnosticSilence::~DiagnosticSilence() {
  // Mostly, this is the innermost silence. But if a `unique_ptr` gets a new silence, the old one ends after
  // the new one has begun.
  DiagnosticSilence **pointer = &innermostSilence;
  while (*pointer != this)
    pointer = &(*pointer)->outer;
  *pointer = outer;
}

// Printing a diagnostic.

std::optional<FilePosition> findFilePosition(Location location) {
  // Locations may be nested to any depth, and contain the same location many times. So this uses no
  // recursion, and visits each location once.
  dosk::SmallVector<LocationAttr, 4> left = {location};
  detail::PointerMap<bool> seen;
  while (!left.empty()) {
    LocationAttr attribute = left.pop_back_val();
    if (!attribute || !seen.insert(attribute.getAsOpaquePointer(), true).second)
      continue;
    if (auto position = dyn_cast<FileLineColLoc>(attribute))
      return FilePosition{position.getFilename().getValue(), position.getLine(), position.getColumn()};
    if (auto named = dyn_cast<NameLoc>(attribute))
      left.push_back(named.getChildLoc());
    if (auto fused = dyn_cast<FusedLoc>(attribute))
      for (size_t i = fused.getLocations().size(); i-- != 0;)
        left.push_back(fused.getLocations()[i]);
  }
  return std::nullopt;
}

dosk::StringRef getSeverityName(DiagnosticSeverity severity) {
  constexpr dosk::StringRef names[] = {"note", "remark", "warning", "error"};
  return names[static_cast<unsigned>(severity)];
}

namespace {

/// Replaces control characters, since a terminal would execute them.
std::string makeHarmless(dosk::StringRef text) {
  std::string harmless;
  while (!text.empty()) {
    dosk::StringRef rest = text;
    char32_t character = dosk::takeCharacter(rest);
    bool isControl =
        character < 0x20 ? character != '\n' && character != '\t' : character >= 0x7F && character < 0xA0;
    harmless += isControl ? "\uFFFD" : text.drop_back(rest.size());
    text = rest;
  }
  return harmless;
}

/// The part of the line around the byte at `caret`, with a mark under this byte. Not the whole line, since a
/// program may be a single long line.
std::string showMark(dosk::StringRef line, size_t caret) {
  // Enough to recognize the position in a long line.
  constexpr size_t mostBefore = 200, mostAfter = 200;
  line.consume_back("\r");
  caret = std::min(caret, line.size());
  size_t start = caret > mostBefore ? caret - mostBefore : 0;
  while (start != caret && (line[start] & 0xC0) == 0x80)
    ++start;
  std::string shown = line.substr(start, caret - start + mostAfter).str() + '\n';

  std::string harmless = makeHarmless(line.slice(start, caret));
  for (dosk::StringRef before = harmless; !before.empty();) {
    char32_t character = dosk::takeCharacter(before);
    shown += character == '\t' ? std::string(1, '\t') : std::string(dosk::getDisplayWidth(character), ' ');
  }
  return shown + "^\n";
}

/// The source line of the location, with a mark under the position. Empty if the source text is not
/// available. This is also the case for locations from attributes and bytecode: they only contain a file
/// name, and several texts may have the same name.
std::string showSourceLine(Location location) {
  const SourceBuffer *buffer = location.isSourcePosition() ? &SourceBuffer::get(location) : nullptr;
  if (!buffer || buffer->getText().empty())
    return {};
  uint64_t offset = std::max(buffer->getOffset(location), buffer->getStart());
  dosk::StringRef line = buffer->getLine(buffer->getLineAndColumn(offset).line);
  return showMark(line, offset - static_cast<uint64_t>(line.data() - buffer->getText().data()));
}

}  // namespace

void Diagnostic::keepSourceLine() {
  sourceLine = showSourceLine(location);
  location = location.getAttribute();
  for (const std::unique_ptr<Diagnostic> &note : notes)
    note->keepSourceLine();
}

void Diagnostic::print(dosk::raw_ostream &stream) const {
  std::string shown;
  dosk::raw_string_ostream collected(shown);
  if (std::optional<FilePosition> position = findFilePosition(location))
    collected << position->file << ':' << position->line << ':' << position->column;
  else
    collected << detail::getTextAlone(Attribute(location.getAttribute()), maxTextLength);
  collected << ": " << getSeverityName(severity) << ": " << text << '\n'
            << (sourceLine ? *sourceLine : showSourceLine(location));
  stream << makeHarmless(collected.str());
  for (const std::unique_ptr<Diagnostic> &note : notes)
    note->print(stream);
}

}  // namespace pyxo

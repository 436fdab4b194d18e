#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "dosk/Function.h"
#include "dosk/Result.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Location.h"
#include "pyxo/ir/Type.h"

namespace pyxo {

class Operation;
class OperationName;
class StringAttr;

enum class DiagnosticSeverity { Note, Remark, Warning, Error };
/// "error", "warning", "remark" or "note".
PYXO_EXPORT dosk::StringRef getSeverityName(DiagnosticSeverity severity);

/// A position in a source text, as shown to users.
struct FilePosition {
  dosk::StringRef file;
  uint32_t line;
  uint32_t column;
};
/// The first position in a source text that the location contains, if any.
PYXO_EXPORT std::optional<FilePosition> findFilePosition(Location location);

/// A message with its location and its notes.
class PYXO_EXPORT Diagnostic {
public:
  Diagnostic(Location location, DiagnosticSeverity severity) : location(location), severity(severity) {}
  Diagnostic(Diagnostic &&) = default;
  Diagnostic &operator=(Diagnostic &&) = default;

  Location getLocation() const { return location; }
  DiagnosticSeverity getSeverity() const { return severity; }
  const std::string &str() const { return text; }
  const std::vector<std::unique_ptr<Diagnostic>> &getNotes() const { return notes; }

  Diagnostic &operator<<(dosk::StringRef value);
  Diagnostic &operator<<(const char *value) { return *this << dosk::StringRef(value); }
  Diagnostic &operator<<(const std::string &value) { return *this << dosk::StringRef(value); }
  Diagnostic &operator<<(char value) { return *this << dosk::StringRef(&value, 1); }
  template <class T>
  std::enable_if_t<std::is_arithmetic_v<T>, Diagnostic &> operator<<(T value) {
    if constexpr (std::is_floating_point_v<T>)
      return appendDouble(value);
    else if constexpr (std::is_signed_v<T>)
      return appendSigned(value);
    else
      return appendUnsigned(value);
  }
  Diagnostic &operator<<(Type value);
  Diagnostic &operator<<(Attribute value);
  /// Appends the string without quotes.
  Diagnostic &operator<<(StringAttr value);
  Diagnostic &operator<<(OperationName value);
  Diagnostic &operator<<(Operation &value);
  Diagnostic &operator<<(Operation *value) { return *this << *value; }
  /// Prints the elements of any range, separated by ", ".
  template <class Range>
  auto operator<<(const Range &range)
      -> std::enable_if_t<!std::is_convertible_v<Range, dosk::StringRef> &&
                              !std::is_convertible_v<Range, Attribute> && !std::is_convertible_v<Range, Type>,
                          decltype(std::begin(range), *this)> {
    const char *separator = "";
    for (const auto &element : range) {
      *this << separator << element;
      separator = ", ";
    }
    return *this;
  }

  /// Adds a note. Without a location, the note gets the location of this diagnostic.
  Diagnostic &attachNote(std::optional<Location> noteLocation = std::nullopt);

  /// Prints for users: first "FILE:LINE:COLUMN: error: TEXT", then the source line if it is available, then
  /// the notes.
  void print(dosk::raw_ostream &stream) const;

private:
  friend class DiagnosticEngine;

  /// Copies the source line, since the source text may be destroyed before the diagnostic.
  void keepSourceLine();
  Diagnostic &appendSigned(int64_t value);
  Diagnostic &appendUnsigned(uint64_t value);
  Diagnostic &appendDouble(double value);

  Location location;
  DiagnosticSeverity severity;
  std::string text;
  /// The source line as it will be printed. Set by `keepSourceLine`.
  std::optional<std::string> sourceLine;
  std::vector<std::unique_ptr<Diagnostic>> notes;
};

/// A diagnostic that is still being written. The destructor reports it. An inactive diagnostic ignores
/// everything that is streamed into it.
class PYXO_EXPORT InFlightDiagnostic {
public:
  InFlightDiagnostic() = default;
  explicit InFlightDiagnostic(Diagnostic &&diagnostic) : diagnostic(std::move(diagnostic)) {}
  InFlightDiagnostic(InFlightDiagnostic &&other) : diagnostic(std::move(other.diagnostic)) {
    other.diagnostic.reset();
  }
  InFlightDiagnostic &operator=(InFlightDiagnostic &&) = delete;
  ~InFlightDiagnostic() {
    if (isActive())
      report();
  }

  template <class T>
  InFlightDiagnostic &operator<<(T &&value) & {
    if (isActive())
      *diagnostic << std::forward<T>(value);
    return *this;
  }
  template <class T>
  InFlightDiagnostic &&operator<<(T &&value) && {
    return std::move(*this << std::forward<T>(value));
  }

  /// Must only be called for an active diagnostic.
  Diagnostic &attachNote(std::optional<Location> noteLocation = std::nullopt) {
    return diagnostic->attachNote(noteLocation);
  }

  bool isActive() const { return diagnostic.has_value(); }
  void report();

  /// Failure if the diagnostic is active, otherwise success. Code that must fail in both cases returns a
  /// failure itself.
  operator dosk::LogicalResult() const { return dosk::failure(isActive()); }
  operator dosk::ParseResult() const { return dosk::LogicalResult(*this); }
  template <class T>
  operator dosk::FailureOr<T>() const {
    return dosk::failure();
  }

private:
  std::optional<Diagnostic> diagnostic;
};

/// Passes the diagnostics of a context to handlers, beginning with the handler that was registered last. If a
/// handler returns failure, the next one is called. If no handler accepts the diagnostic, it is printed to
/// standard error.
class PYXO_EXPORT DiagnosticEngine {
public:
  using HandlerID = uint64_t;
  /// Returns success if the diagnostic is handled.
  using Handler = std::function<dosk::LogicalResult(Diagnostic &)>;

  DiagnosticEngine();
  ~DiagnosticEngine();

  HandlerID registerHandler(Handler handler);
  void eraseHandler(HandlerID id);
  void emit(Diagnostic &&diagnostic);

private:
  struct Impl;
  std::unique_ptr<Impl> impl;
};

/// Registers a handler, and erases it at the end of the scope.
class ScopedDiagnosticHandler {
public:
  ScopedDiagnosticHandler(DiagnosticEngine &engine, DiagnosticEngine::Handler handler)
      : engine(engine), id(engine.registerHandler(std::move(handler))) {}
  ~ScopedDiagnosticHandler() { engine.eraseHandler(id); }
  ScopedDiagnosticHandler(const ScopedDiagnosticHandler &) = delete;

private:
  DiagnosticEngine &engine;
  DiagnosticEngine::HandlerID id;
};

/// Counts the errors that this thread reports while the counter exists. After a failure, code uses it to find
/// out whether an error was already reported, and otherwise reports one.
class PYXO_EXPORT ErrorCounter {
public:
  ErrorCounter() : before(countAll()) {}
  uint64_t getCount() const { return countAll() - before; }

private:
  static uint64_t countAll();

  uint64_t before;
};

/// While this object exists, diagnostics of this thread are neither reported nor counted. For checks where
/// only the result matters. Must end on the thread that created it.
class PYXO_EXPORT DiagnosticSilence {
public:
  DiagnosticSilence();
  ~DiagnosticSilence();
  DiagnosticSilence(const DiagnosticSilence &) = delete;

  /// The text of the last error that this object silenced. Errors during an inner silence don't count.
  const std::string &getLastError() const { return lastError; }

private:
  friend class DiagnosticEngine;

  DiagnosticSilence *outer;
  std::string lastError;
};

PYXO_EXPORT InFlightDiagnostic emitDiagnostic(Location location, DiagnosticSeverity severity,
                                              dosk::StringRef text = {});

inline InFlightDiagnostic emitError(Location location, dosk::StringRef text = {}) {
  return emitDiagnostic(location, DiagnosticSeverity::Error, text);
}
inline InFlightDiagnostic emitWarning(Location location, dosk::StringRef text = {}) {
  return emitDiagnostic(location, DiagnosticSeverity::Warning, text);
}
inline InFlightDiagnostic emitRemark(Location location, dosk::StringRef text = {}) {
  return emitDiagnostic(location, DiagnosticSeverity::Remark, text);
}

/// Reports the pieces as a single error. Reports nothing without a location. Always returns failure.
template <class... Pieces>
dosk::LogicalResult emitOptionalError(std::optional<Location> location, Pieces &&...pieces) {
  if (location)
    (emitError(*location) << ... << std::forward<Pieces>(pieces));
  return dosk::failure();
}
/// Reports the pieces as a single error, which `emitError` starts. Reports nothing if `emitError` is null.
/// Always returns failure.
template <class... Pieces>
dosk::LogicalResult emitOptionalError(EmitErrorFn emitError, Pieces &&...pieces) {
  if (emitError)
    (emitError() << ... << std::forward<Pieces>(pieces));
  return dosk::failure();
}

}  // namespace pyxo

#pragma once

#include <memory>
#include <vector>

#include "dosk/Function.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo {

class DiagnosticEngine;
class Dialect;
class DialectRegistry;
class PYXOContextImpl;

/// Owns what outlives any single program: the dialects, the models of their operations, every attribute and
/// type, and the texts that IR was read from.
class PYXO_EXPORT PYXOContext {
public:
  PYXOContext();
  explicit PYXOContext(const DialectRegistry &registry);
  ~PYXOContext();
  PYXOContext(const PYXOContext &) = delete;
  PYXOContext &operator=(const PYXOContext &) = delete;

  /// Dialects recorded here are loaded the first time their prefix is needed, unless several threads could
  /// need it at once; see `enableMultithreading`.
  void appendDialectRegistry(const DialectRegistry &registry);

  /// The loaded dialect, or null.
  Dialect *getLoadedDialect(dosk::StringRef name);
  /// The same for a dialect of the given class. Another class with the same namespace is a fatal error.
  Dialect *getLoadedDialect(dosk::StringRef name, TypeID dialectID);
  template <class T>
  T *getLoadedDialect() {
    return static_cast<T *>(getLoadedDialect(T::getDialectNamespace(), TypeID::get<T>()));
  }
  /// The dialect, loaded if it is recorded; null when nobody knows it.
  Dialect *getOrLoadDialect(dosk::StringRef name);
  template <class T>
  T *getOrLoadDialect() {
    return static_cast<T *>(
        getOrLoadDialect(T::getDialectNamespace(), TypeID::get<T>(),
                         [this]() -> std::unique_ptr<Dialect> { return std::make_unique<T>(this); }));
  }
  /// The existing dialect of this class, or the one that `construct` makes.
  Dialect *getOrLoadDialect(dosk::StringRef name, TypeID dialectID,
                            dosk::function_ref<std::unique_ptr<Dialect>()> construct);
  /// Whether the dialect is being built right now: it is no dependency to load then, so cycles end.
  bool isDialectLoading(dosk::StringRef name);
  void loadAllAvailableDialects();
  /// In the order in which they were loaded.
  std::vector<Dialect *> getLoadedDialects();

  /// Whether operations of dialects that nobody registered are accepted.
  void allowUnregisteredDialects(bool allow = true);
  bool allowsUnregisteredDialects() const;

  /// Lets several threads use the context at once: read texts and bytecode, make attributes and types,
  /// verify, transform, write and report, each in operations that no other thread changes meanwhile. Off
  /// until asked for, since a single thread pays nothing then.
  ///
  /// Whatever is loaded or registered has to be there before the threads begin. Dialects that are recorded
  /// are therefore loaded right away, also those recorded later. The other threads can't load any.
  void enableMultithreading(bool enable = true);

  DiagnosticEngine &getDiagEngine();

  PYXOContextImpl &getImpl() { return *impl; }

private:
  std::unique_ptr<PYXOContextImpl> impl;
};

}  // namespace pyxo

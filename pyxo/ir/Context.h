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

/// Owns everything that several programs can share: dialects, attributes, types, source texts, and the models
/// of operation classes. So all programs must be destroyed before their context.
class PYXO_EXPORT PYXOContext {
public:
  PYXOContext();
  explicit PYXOContext(const DialectRegistry &registry);
  ~PYXOContext();
  PYXOContext(const PYXOContext &) = delete;
  PYXOContext &operator=(const PYXOContext &) = delete;

  /// Records dialects without loading them. A recorded dialect is loaded when its prefix is first needed. If
  /// several threads use the context, it is loaded immediately; see `enableMultithreading`.
  void appendDialectRegistry(const DialectRegistry &registry);

  /// The dialect, or null if it is not loaded.
  Dialect *getLoadedDialect(dosk::StringRef name);
  /// The dialect, or null if it is not loaded. A fatal error if the loaded dialect has another class.
  Dialect *getLoadedDialect(dosk::StringRef name, TypeID dialectID);
  template <class T>
  T *getLoadedDialect() {
    return static_cast<T *>(getLoadedDialect(T::getDialectNamespace(), TypeID::get<T>()));
  }
  /// The dialect. Loads it if it is recorded. Null if it is unknown or being constructed right now.
  Dialect *getOrLoadDialect(dosk::StringRef name);
  template <class T>
  T *getOrLoadDialect() {
    return static_cast<T *>(
        getOrLoadDialect(T::getDialectNamespace(), TypeID::get<T>(),
                         [this]() -> std::unique_ptr<Dialect> { return std::make_unique<T>(this); }));
  }
  /// The dialect with this name and class. If it is not loaded yet, `construct` creates it.
  Dialect *getOrLoadDialect(dosk::StringRef name, TypeID dialectID,
                            dosk::function_ref<std::unique_ptr<Dialect>()> construct);
  /// Whether the dialect is being constructed right now. If two dialects load each other, their constructors
  /// must check this before they call `getOrLoadDialect<T>()`. Otherwise, the recursion never ends.
  bool isDialectLoading(dosk::StringRef name);
  void loadAllAvailableDialects();
  /// All loaded dialects, in the order of loading.
  std::vector<Dialect *> getLoadedDialects();

  /// Whether operations of unregistered dialects are accepted.
  void allowUnregisteredDialects(bool allow = true);
  bool allowsUnregisteredDialects() const;

  /// Lets several threads use the context at the same time. They can read text and bytecode, create
  /// attributes and types, verify, transform, write and report. Each thread must work on operations that no
  /// other thread changes meanwhile. Off by default, so that a single thread doesn't pay for locks.
  ///
  /// Everything must be loaded and registered before the other threads start, since they can't load dialects.
  /// So this function loads all recorded dialects. Dialects that are recorded later are loaded immediately.
  void enableMultithreading(bool enable = true);

  DiagnosticEngine &getDiagEngine();

  PYXOContextImpl &getImpl() { return *impl; }

private:
  std::unique_ptr<PYXOContextImpl> impl;
};

}  // namespace pyxo

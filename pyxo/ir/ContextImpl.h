#pragma once

#include <atomic>
#include <map>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/LateProperties.h"
#include "pyxo/ir/OperationNameRegistry.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/ir/StorageUniquer.h"

namespace pyxo {

/// The content of a context. Members are destroyed from last to first: attributes and types must be destroyed
/// before the dialects that registered their classes.
class PYXOContextImpl {
public:
  DiagnosticEngine diagnostics;
  DialectRegistry registry;
  std::vector<std::unique_ptr<SourceBuffer>> sourceBuffers;

  /// Maps the address in the TypeID of each registered class to the record of the class.
  detail::PointerMap<std::unique_ptr<AbstractAttribute>> attributeClasses;
  detail::PointerMap<std::unique_ptr<AbstractType>> typeClasses;
  /// Pairs of a class and an interface that will be attached to it later.
  std::set<std::pair<TypeID, TypeID>> promisedInterfaces;

  std::map<std::string, std::unique_ptr<Dialect>, std::less<>> dialects;
  std::vector<Dialect *> loadedDialects;
  std::vector<std::string> loadingDialects;

  detail::OperationNameRegistry operationNames;
  detail::LateProperties lateProperties;
  StorageUniquer uniquer;
  /// Common attributes and types, which readers need for nearly every operation. Stored here to avoid a
  /// lookup.
  Attribute emptyDictionary;
  Type none;
  /// The signless integer types, by width. Null for rare widths.
  Type signlessIntegers[65];

  /// Whether this thread may load dialects. With multithreading, only one thread may do so, and only before
  /// the others start.
  bool canLoadDialects() const { return !isMultithreaded || std::this_thread::get_id() == loadingThread; }

  /// Whether an attribute or type was created that is nested more deeply than a valid program allows.
  std::atomic<bool> hasDeepNesting = false;
  bool allowsUnregisteredDialects = false;
  bool isMultithreaded = false;
  /// The thread that enabled multithreading.
  std::thread::id loadingThread;
};

}  // namespace pyxo

#pragma once

#include <atomic>
#include <map>
#include <set>
#include <string>
#include <thread>
#include <unordered_map>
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

/// What a context owns. Members are destroyed from the last to the first: values go before the dialects that
/// registered their classes.
class PYXOContextImpl {
public:
  DiagnosticEngine diagnostics;
  DialectRegistry registry;
  std::vector<std::unique_ptr<SourceBuffer>> sourceBuffers;

  /// By the address of the class's identity.
  detail::PointerMap<std::unique_ptr<AbstractAttribute>> attributeClasses;
  detail::PointerMap<std::unique_ptr<AbstractType>> typeClasses;
  /// (class, interface) pairs that somebody has promised to connect.
  std::set<std::pair<TypeID, TypeID>> promisedInterfaces;

  std::map<std::string, std::unique_ptr<Dialect>, std::less<>> dialects;
  std::vector<Dialect *> loadedDialects;
  std::vector<std::string> loadingDialects;

  detail::OperationNameRegistry operationNames;
  detail::LateProperties lateProperties;
  StorageUniquer uniquer;
  /// Values that reading text asks for with nearly every operation, found without a look-up.
  Attribute emptyDictionary;
  Type none;
  /// By width; null where a width is rare.
  Type signlessIntegers[65];

  /// Whether this thread may load dialects. Those that others use at the same time may not change.
  bool canLoadDialects() const { return !isMultithreaded || std::this_thread::get_id() == loadingThread; }

  /// Whether anybody has made an attribute or type that is nested more deeply than programs may be.
  std::atomic<bool> hasDeepValues = false;
  bool allowsUnregisteredDialects = false;
  bool isMultithreaded = false;
  /// The one that let others use the context too.
  std::thread::id loadingThread;
};

}  // namespace pyxo

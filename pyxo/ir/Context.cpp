/*
 * Loads dialects into a context and guards when this may happen. A dialect is requested by name,
 * through an allocator from the registry, or by class, through a callback that constructs it.
 * Lookups find it only after its constructor has finished and its identity was checked; until then
 * its name is in `loadingDialects`.
 */
#include "pyxo/ir/Context.h"

#include <algorithm>

#include "dosk/Process.h"
#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/ContextImpl.h"

namespace pyxo {

using dosk::StringRef;

PYXOContext::PYXOContext() : impl(std::make_unique<PYXOContextImpl>()) {
  // Must come first: the types and the dictionary created next need the classes that this dialect
  // registers.
  getOrLoadDialect<BuiltinDialect>();
  for (unsigned width : {1, 8, 16, 32, 64})
    impl->signlessIntegers[width] = IntegerType::get(this, width);
  impl->emptyDictionary = DictionaryAttr::get(this);
}

// Multithreading is still off here, so the dialects are only recorded.
PYXOContext::PYXOContext(const DialectRegistry &registry) : PYXOContext() { appendDialectRegistry(registry); }
PYXOContext::~PYXOContext() = default;

void PYXOContext::appendDialectRegistry(const DialectRegistry &registry) {
  registry.appendTo(impl->registry);
  if (impl->isMultithreaded)
    loadAllAvailableDialects();
}

Dialect *PYXOContext::getLoadedDialect(StringRef name) {
  auto found = impl->dialects.find(name);
  return found == impl->dialects.end() ? nullptr : found->second.get();
}

Dialect *PYXOContext::getLoadedDialect(StringRef name, TypeID dialectID) {
  Dialect *dialect = getLoadedDialect(name);
  // The template overloads cast the result to the requested class without a check, so another
  // class must not get through.
  if (dialect && dialect->getTypeID() != dialectID)
    dosk::report_fatal_error("two dialects have the namespace '" + name.str() + "'");
  return dialect;
}

Dialect *PYXOContext::getOrLoadDialect(StringRef name) {
  if (Dialect *dialect = getLoadedDialect(name))
    return dialect;
  // Ends the recursion when a constructor asks, directly or through another dialect, for the one
  // being constructed.
  if (isDialectLoading(name))
    return nullptr;
  DialectAllocatorFunction allocate = impl->registry.getDialectAllocator(name);
  return allocate ? allocate(this) : nullptr;
}

Dialect *PYXOContext::getOrLoadDialect(StringRef name, TypeID dialectID,
                                       dosk::function_ref<std::unique_ptr<Dialect>()> construct) {
  if (Dialect *dialect = getLoadedDialect(name, dialectID))
    return dialect;
  if (!impl->canLoadDialects())
    dosk::report_fatal_error("dialect '" + name.str() + "' is not loaded, and other threads use the context");
  impl->loadingDialects.push_back(name.str());
  std::unique_ptr<Dialect> made = construct();
  std::erase(impl->loadingDialects, name.str());
  Dialect *dialect = made.get();
  if (name.empty() || name.contains('.'))
    dosk::report_fatal_error("the namespace of a dialect is one word, not '" + name.str() + "'");
  if (dialect->getNamespace() != name || dialect->getTypeID() != dialectID)
    dosk::report_fatal_error("the constructor of dialect '" + name.str() +
                             "' gives its base another namespace or TypeID");
  impl->dialects.emplace(name.str(), std::move(made));
  // A dialect loaded by another one's constructor finishes first, so it comes earlier in this
  // list.
  impl->loadedDialects.push_back(dialect);
  impl->operationNames.adoptNames(*dialect);
  return dialect;
}

bool PYXOContext::isDialectLoading(StringRef name) {
  const std::vector<std::string> &loading = impl->loadingDialects;
  return std::find(loading.begin(), loading.end(), name) != loading.end();
}

void PYXOContext::loadAllAvailableDialects() {
  for (StringRef name : impl->registry.getDialectNames())
    getOrLoadDialect(name);
}

// Returns a copy, so callers can load dialects while looping over it.
std::vector<Dialect *> PYXOContext::getLoadedDialects() { return impl->loadedDialects; }

void PYXOContext::allowUnregisteredDialects(bool allow) { impl->allowsUnregisteredDialects = allow; }
bool PYXOContext::allowsUnregisteredDialects() const { return impl->allowsUnregisteredDialects; }

void PYXOContext::enableMultithreading(bool enable) {
  // Runs before the switch, so a first call loads under the single-threaded rule.
  if (enable)
    loadAllAvailableDialects();
  impl->isMultithreaded = enable;
  // From now on, only the calling thread passes `canLoadDialects()`.
  impl->loadingThread = std::this_thread::get_id();
  impl->uniquer.enableThreading(enable);
}

DiagnosticEngine &PYXOContext::getDiagEngine() { return impl->diagnostics; }

}  // namespace pyxo

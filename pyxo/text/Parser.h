#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/Function.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Operation.h"

// How hosts turn text into IR. What is wrong with a text goes to the context's diagnostics.

namespace pyxo {

namespace detail {
class AliasesAndResources;
}

/// An operation in no block, with all that it holds.
struct OperationDestroyer {
  void operator()(Operation *op) const { op->destroy(); }
};
using OwnedOperation = std::unique_ptr<Operation, OperationDestroyer>;

/// Asks which words could stand at a place.
struct CompletionRequest {
  uint64_t offset;
  /// Called with the words in the order in which they would be tried.
  dosk::function_ref<void(dosk::ArrayRef<dosk::StringRef> words)> offer;
};

/// Reads a whole text. The result is its one "builtin.module", or a new one around everything else; null
/// after an error. Diagnostics call the text `name`.
///
/// The result is not verified: call `verify` (ir/Verifier.h) before anything folds or rewrites it, since
/// folds and patterns expect verified operations. A `PassManager` does that by itself. Both fail on null, so
/// that a program may check their results alone.
PYXO_EXPORT OwnedOperation parseSourceText(PYXOContext *context, std::string name, std::string text,
                                           const CompletionRequest *completion = nullptr);

/// Read a value that stands alone, as its `print(stream)` writes it. Null after an error, which includes any
/// text left over. A value out of a file brings the names that all its texts share.
PYXO_EXPORT Attribute parseAttribute(PYXOContext *context, dosk::StringRef text,
                                     detail::AliasesAndResources *names = nullptr);
PYXO_EXPORT Type parseType(PYXOContext *context, dosk::StringRef text,
                           detail::AliasesAndResources *names = nullptr);

}  // namespace pyxo

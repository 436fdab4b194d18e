#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/Function.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Operation.h"

// Reads IR from text. Errors are reported as diagnostics of the context.

namespace pyxo {

namespace detail {
class AliasesAndResources;
}

/// An operation that is in no block. Its owner destroys it with everything nested in it.
struct OperationDestroyer {
  void operator()(Operation *op) const { op->destroy(); }
};
using OwnedOperation = std::unique_ptr<Operation, OperationDestroyer>;

/// A request for code completion at a position of the text.
struct CompletionRequest {
  uint64_t offset;
  /// Called with the possible words, in the order in which the parser tries them.
  dosk::function_ref<void(dosk::ArrayRef<dosk::StringRef> words)> offer;
};

/// Reads a whole text. Returns the "builtin.module" that it consists of, or a new module with its operations.
/// Returns null after an error. Diagnostics refer to the text as `name`.
///
/// The result is not verified: call `verify` (ir/Verifier.h) before you fold or rewrite it, since folds and
/// patterns expect verified operations. A `PassManager` verifies by itself. Both fail for null, so you only
/// need to check their result.
PYXO_EXPORT OwnedOperation parseSourceText(PYXOContext *context, std::string name, std::string text,
                                           const CompletionRequest *completion = nullptr);

/// Reads a single attribute or type, as `print(stream)` writes it. Returns null after an error, also if any
/// text is left. `names` has the aliases and resources of a file.
PYXO_EXPORT Attribute parseAttribute(PYXOContext *context, dosk::StringRef text,
                                     detail::AliasesAndResources *names = nullptr);
PYXO_EXPORT Type parseType(PYXOContext *context, dosk::StringRef text,
                           detail::AliasesAndResources *names = nullptr);

}  // namespace pyxo

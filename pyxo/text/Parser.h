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

struct OperationDestroyer {
  void operator()(Operation *op) const { op->destroy(); }
};
/// An operation that is in no block. Its owner destroys it with everything nested in it.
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
/// The result is not verified, but folds and patterns expect verified operations. So call `verify`
/// (ir/Verifier.h) first; a `PassManager` does that by itself. `verify` and `PassManager` fail if they get
/// null, so you needn't check for null before.
PYXO_EXPORT OwnedOperation parseSourceText(PYXOContext *context, std::string name, std::string text,
                                           const CompletionRequest *completion = nullptr);

/// Reads a single attribute or type, as `print(stream)` writes it. Returns null after an error. Any further
/// text is an error, too. `names` contains the aliases and resources that the text can use.
PYXO_EXPORT Attribute parseAttribute(PYXOContext *context, dosk::StringRef text,
                                     detail::AliasesAndResources *names = nullptr);
PYXO_EXPORT Type parseType(PYXOContext *context, dosk::StringRef text,
                           detail::AliasesAndResources *names = nullptr);

}  // namespace pyxo

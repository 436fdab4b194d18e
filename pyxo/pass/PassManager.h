#pragma once

#include "pyxo/pass/Pass.h"

namespace pyxo {

/// Runs passes one after the other: each on all operations that it is meant for before the next one starts.
///
/// As text, a pipeline is a list of passes with their options, and `ANCHOR(...)` around those that run on one
/// kind of operation:
///
///   fold, func.func(count-uses, unroll{factor=4 note="by hand"})
///
/// A pass without an anchor runs on the operation given to `run`. One with anchors runs on every operation of
/// the innermost kind that lies, at any depth, within one of the next outer kind, and so on.
class PYXO_EXPORT PassManager {
public:
  /// `rootName` is the kind of operation that the pipeline as a whole will run on.
  explicit PassManager(dosk::StringRef rootName = "builtin.module");

  /// Adds a pass for the operation given to `run` or, when it does not take that kind, for those it takes.
  void addPass(std::unique_ptr<Pass> pass);
  /// Adds what the text names. When something in it is wrong, nothing is added.
  dosk::LogicalResult addPipeline(dosk::StringRef text, Pass::ErrorHandler emitError);

  /// Whether some dialect of the context has each operation that the pipeline names. Where others can be
  /// meant, which text has in its generic form, nobody need ask.
  dosk::LogicalResult checkAnchors(PYXOContext *context, Pass::ErrorHandler emitError) const;

  /// Whether to verify before the first pass and after each; so it is unless told otherwise.
  void enableVerifier(bool enable) { isVerifying = enable; }

  /// Stops after the first pass that fails or leaves something that does not verify, and has then said why.
  /// Who has just verified the operation can say so.
  dosk::LogicalResult run(Operation *root, bool isVerified = false);

private:
  struct Step {
    /// The kinds of operations around the pass, outermost first.
    std::vector<std::string> anchors;
    std::unique_ptr<Pass> pass;
  };
  class PipelineReader;

  dosk::LogicalResult prepare(Operation *root);
  dosk::LogicalResult run(Step &step, Operation *root);

  std::string rootName;
  std::vector<Step> steps;
  bool isVerifying = true;
};

}  // namespace pyxo

#pragma once

#include "pyxo/pass/Pass.h"

namespace pyxo {

/// Runs passes in order. Each pass runs on all its operations before the next pass starts.
///
/// As text, a pipeline is a list of passes with their options. `ANCHOR(...)` contains passes that run on one
/// kind of operation:
///
///   fold, func.func(count-uses, unroll{factor=4 note="by hand"})
///
/// A pass without an anchor runs on the operation given to `run`. In `a(b(PASS))`, the pass runs on every `b`
/// that is nested, at any depth, in an `a`.
class PYXO_EXPORT PassManager {
public:
  /// `rootName` is the kind of operation that the whole pipeline will run on.
  explicit PassManager(dosk::StringRef rootName = "builtin.module");

  /// Adds a pass. It runs on the operation given to `run`, or, if it doesn't accept that kind, on all
  /// operations of the kind that it accepts.
  void addPass(std::unique_ptr<Pass> pass);
  /// Adds the passes of a text. If the text has an error, adds nothing.
  dosk::LogicalResult addPipeline(dosk::StringRef text, Pass::ErrorHandler emitError);

  /// Checks that the operation named by each anchor is registered. `run` doesn't require this check, because
  /// passes can also run on unregistered operations.
  dosk::LogicalResult checkAnchors(PYXOContext *context, Pass::ErrorHandler emitError) const;

  /// Whether to verify before the first pass and after each pass. Enabled by default.
  void enableVerifier(bool enable) { isVerifying = enable; }

  /// Runs the passes. Stops after the first pass that fails or leaves invalid IR, and reports the reason.
  /// `isVerified` skips the first verification.
  dosk::LogicalResult run(Operation *root, bool isVerified = false);

private:
  struct Step {
    /// The names of the anchors around the pass, outermost first.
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

/*
 * Builds a list of steps, each a pass with the names of its anchors, and runs it on a tree of
 * operations. Steps come from `addPass` or from a text, which a reader turns into a list of its
 * own that is appended only if the whole text is valid. `run` first lets `prepare` load dialects
 * and initialize all passes, and then takes the steps in order: it finds the targets of a step,
 * runs the pass on each, and verifies the whole root. The first failure ends the run, and changes
 * made until then remain.
 */
#include "pyxo/pass/PassManager.h"

#include "dosk/Process.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Verifier.h"

namespace pyxo {

PassManager::PassManager(dosk::StringRef rootName) : rootName(rootName) {}

void PassManager::addPass(std::unique_ptr<Pass> pass) {
  if (!pass)
    dosk::report_fatal_error(
        "adding a null pass: createRegisteredPass returns null for a name that no registered pass has");
  std::vector<std::string> anchors;
  // A pass for `func.func` in a manager for `builtin.module` gets the anchor `func.func`. A pass
  // that refuses the root kind but names no operation gets no anchor, and is refused when the step
  // runs on such a root.
  if (!pass->canScheduleOn(rootName) && !pass->getOpName().empty())
    anchors.push_back(pass->getOpName());
  steps.push_back({std::move(anchors), std::move(pass)});
}

/// Reads the text of a pipeline. Keeps the open anchors in a list instead of using recursion, so that deeply
/// nested text can't overflow the stack.
class PassManager::PipelineReader {
public:
  PipelineReader(dosk::StringRef text, dosk::StringRef rootName, Pass::ErrorHandler emitError)
      : text(text.trim()), rootName(rootName), emitError(emitError) {}

  // In `a(b(p), q)`, the first element opens `a` and `b` and stores `p` with both. One ')' closes
  // `b`, the comma leads to `q`, which is stored with `a` alone, and the last ')' closes `a`. A
  // comma at the end is an error, because another element must follow it.
  dosk::LogicalResult read() {
    if (text.empty())
      return dosk::success();
    do {
      if (failed(readElement()))
        return dosk::failure();
      while (take(')')) {
        if (anchors.empty())
          return emitError("')' in the pipeline closes nothing");
        anchors.pop_back();
      }
    } while (take(','));
    if (!text.empty())
      return emitError("expected ',' in the pipeline before '" + text.str() + "'");
    if (!anchors.empty())
      return emitError("'" + anchors.back() + "(' in the pipeline is never closed");
    return dosk::success();
  }

  std::vector<Step> steps;

private:
  bool take(char sign) {
    // Blanks are removed even if the sign isn't there. `read` relies on this when it tests whether
    // any text is left.
    text = text.trim();
    return text.consume_front(std::string_view(&sign, 1));
  }

  /// Reads a pass, or anchors and the first pass inside them.
  dosk::LogicalResult readElement() {
    // Only the next character shows what a name is: with '(' after it, it is an anchor, otherwise
    // it is the pass. `a()` fails because the name after '(' is empty.
    dosk::StringRef name = takeName();
    for (; !name.empty() && take('('); name = takeName())
      anchors.push_back(name);
    if (name.empty())
      return emitError("expected the name of a pass in the pipeline before '" + text.str() + "'");

    std::unique_ptr<Pass> pass = createRegisteredPass(name);
    if (!pass)
      return emitError("there is no pass '" + name.str() + "'");
    dosk::StringRef anchor = anchors.empty() ? rootName : dosk::StringRef(anchors.back());
    if (!pass->canScheduleOn(anchor)) {
      std::string wanted = pass->getOpName();
      return emitError("'" + name.str() + "' does not run on '" + anchor.str() + "'" +
                       (wanted.empty() ? "" : ": write " + wanted + "(" + name.str() + ")"));
    }
    if (take('{') && failed(readOptions(*pass)))
      return dosk::failure();
    // The anchors are copied, since passes that follow inside the same parentheses need them too.
    steps.push_back({anchors, std::move(pass)});
    return dosk::success();
  }

  dosk::StringRef takeName() {
    text = text.trim();
    dosk::StringRef name = text.take_front(std::min(text.find_first_of("(){}, \t\n"), text.size()));
    text = text.drop_front(name.size());
    return name;
  }

  /// Reads the options of a pass, up to the closing brace. A brace in quotes belongs to a value.
  dosk::LogicalResult readOptions(Pass &pass) {
    // Holds the quote that opened the current value, or 0 outside quotes, so the other kind of
    // quote is plain text inside a value. In `note="a}b"}`, the brace at index 7 is skipped and
    // the one at index 10 ends the options.
    char quote = 0;
    for (size_t index = 0; index < text.size(); ++index) {
      char sign = text[index];
      if (quote) {
        quote = sign == quote ? 0 : quote;
      } else if (sign == '"' || sign == '\'') {
        quote = sign;
      } else if (sign == '}') {
        dosk::StringRef options = text.take_front(index);
        text = text.drop_front(index + 1);
        return pass.initializeOptions(options, emitError);
      }
    }
    return emitError("the options of '" + pass.getArgument().str() + "' are never closed by '}'");
  }

  dosk::StringRef text;
  dosk::StringRef rootName;
  Pass::ErrorHandler emitError;
  std::vector<std::string> anchors;
};

dosk::LogicalResult PassManager::addPipeline(dosk::StringRef text, Pass::ErrorHandler emitError) {
  PipelineReader reader(text, rootName, emitError);
  if (failed(reader.read()))
    return dosk::failure();
  std::move(reader.steps.begin(), reader.steps.end(), std::back_inserter(steps));
  return dosk::success();
}

dosk::LogicalResult PassManager::checkAnchors(PYXOContext *context, Pass::ErrorHandler emitError) const {
  for (const Step &step : steps)
    for (const std::string &anchor : step.anchors)
      if (!OperationName(anchor, context).isRegistered())
        return emitError("there is no operation '" + anchor + "' for '" + step.pass->getArgument().str() +
                         "' to run on");
  return dosk::success();
}

/// Reports what a pass has done, and names it by its argument or, if it has none, by its class.
static dosk::LogicalResult reportPass(const Pass &pass, Operation *op, dosk::StringRef what) {
  dosk::StringRef name = pass.getArgument().empty() ? pass.getName() : pass.getArgument();
  return op->emitError("pass '" + name.str() + "' " + what.str());
}

/// Reports a failure if the pass hasn't reported any error.
static dosk::LogicalResult giveUp(const Pass &pass, Operation *op, const ErrorCounter &errors) {
  return errors.getCount() == 0 ? reportPass(pass, op, "failed") : dosk::failure();
}

dosk::LogicalResult PassManager::prepare(Operation *root) {
  PYXOContext *context = root->getContext();
  DialectRegistry dependencies;
  for (const Step &step : steps)
    step.pass->getDependentDialects(dependencies);
  // If dialects can't be loaded at this point, those that the passes need must be loaded already.
  bool canLoad = context->getImpl().canLoadDialects();
  if (canLoad)
    context->appendDialectRegistry(dependencies);
  for (dosk::StringRef name : dependencies.getDialectNames()) {
    if (canLoad)
      context->getOrLoadDialect(name);
    else if (!context->getLoadedDialect(name))
      return root->emitError("dialect '" + name.str() +
                             "' has to be loaded before several threads run passes");
  }

  // Starts only when the dialects of all steps are loaded, because a pass may look at them here:
  // `CanonicalizePass` collects the patterns of the loaded dialects.
  for (const Step &step : steps) {
    ErrorCounter errors;
    if (failed(step.pass->initialize(context)))
      return giveUp(*step.pass, root, errors);
  }
  return dosk::success();
}

/// Whether the operation has the name of the innermost anchor, and is nested in operations that have the
/// names of the outer anchors.
static bool matches(Operation *op, dosk::ArrayRef<OperationName> anchors, Operation *root) {
  // `open` counts the anchors that still have to be found. For the anchors `a`, `b`, an operation
  // `b` leaves 1, and the first `a` above it leaves 0. Taking the nearest match is enough, since
  // it leaves the most ancestors for the outer names. The root itself can match, but nothing above
  // it is looked at. There must be at least one anchor, which `findTargets` ensures.
  size_t open = anchors.size();
  if (op->getName() != anchors[open - 1])
    return false;
  for (--open; open != 0 && op != root;) {
    op = op->getParentOp();
    if (op->getName() == anchors[open - 1])
      --open;
  }
  return open == 0;
}

static std::vector<Operation *> findTargets(dosk::ArrayRef<std::string> anchors, Operation *root) {
  if (anchors.empty())
    return {root};
  std::vector<OperationName> names;
  for (const std::string &anchor : anchors)
    names.emplace_back(anchor, root->getContext());
  std::vector<Operation *> targets;
  root->walk([&](Operation *op) {
    if (matches(op, names, root))
      targets.push_back(op);
  });
  return targets;
}

dosk::LogicalResult PassManager::run(Step &step, Operation *root) {
  Pass &pass = *step.pass;
  for (Operation *target : findTargets(step.anchors, root)) {
    // Earlier checks used the expected root name or an anchor. The operation given to `run` may be
    // of another kind.
    if (!pass.canScheduleOn(target->getName().getStringRef()))
      return reportPass(pass, target, "does not run on '" + target->getName().getStringRef().str() + "'");

    ErrorCounter errors;
    pass.operation = target;
    // The same object serves all targets and later runs. After a failed run the flag is still set,
    // and would make the next run fail at its first target.
    pass.hasFailed = false;
    pass.runOnOperation();
    if (pass.hasFailed)
      return giveUp(pass, target, errors);
  }
  return dosk::success();
}

dosk::LogicalResult PassManager::run(Operation *root, bool isVerified) {
  // The order matters: `prepare` needs a root that isn't null, and the verifier runs when the
  // dialects of the passes are loaded.
  if (!root || failed(prepare(root)) || (isVerifying && !isVerified && failed(verify(root))))
    return dosk::failure();
  for (Step &step : steps) {
    if (failed(run(step, root)))
      return dosk::failure();
    // Verifies once per step, after all its targets, and also if the step had none.
    if (isVerifying && failed(verify(root)))
      return reportPass(*step.pass, root, "left the program invalid");
  }
  return dosk::success();
}

}  // namespace pyxo

/*
 * Holds what passes share: their list of options, copying, reading options from text, and a
 * process-wide registry that maps command-line names to factories. Each option enters itself in
 * its owner's list when it is constructed, and `clone` and `initializeOptions` both work through
 * that list. `createRegisteredPass` calls a factory from the registry, and `initializeOptions` can
 * then change the defaults of the new pass.
 */
#include "pyxo/pass/Pass.h"

#include <algorithm>
#include <map>

#include "dosk/Process.h"

namespace pyxo {

PassOptionBase::PassOptionBase(Pass &owner, dosk::StringRef name, dosk::StringRef help)
    : name(name), help(help) {
  for (const PassOptionBase *other : owner.options)
    if (other->name == this->name)
      dosk::report_fatal_error("a pass has two options with the name '" + this->name + "'");
  owner.options.push_back(this);
}

Pass::~Pass() = default;
void Pass::getDependentDialects(DialectRegistry &) const {}
dosk::LogicalResult Pass::initialize(PYXOContext *) { return dosk::success(); }
bool Pass::canScheduleOn(dosk::StringRef operationName) const {
  return opName.empty() || operationName == opName;
}

// The list holds pointers to members of this object, so the copy needs pointers of its own. An
// option 48 bytes after the start of this pass is found 48 bytes after the start of the copy. This
// only works if `clonePass` returns an object of the same class.
std::unique_ptr<Pass> Pass::clone() const {
  std::unique_ptr<Pass> copy = clonePass();
  copy->options.clear();
  for (PassOptionBase *option : options) {
    // An option is a member of the pass, so it has the same offset in the copy.
    auto place = reinterpret_cast<const char *>(option) - reinterpret_cast<const char *>(this);
    auto *copied = reinterpret_cast<PassOptionBase *>(reinterpret_cast<char *>(copy.get()) + place);
    copied->copyValueFrom(*option);
    copy->options.push_back(copied);
  }
  return copy;
}

/// Removes `NAME=VALUE` from the front of the text. A value in quotes may contain blanks.
static std::optional<std::pair<dosk::StringRef, dosk::StringRef>> takeAssignment(dosk::StringRef &text) {
  size_t equals = text.find('=');
  if (equals == dosk::StringRef::npos)
    return std::nullopt;
  dosk::StringRef name = text.take_front(equals);
  text = text.drop_front(equals + 1);

  bool isQuoted = text.starts_with('"') || text.starts_with('\'');
  size_t start = isQuoted ? 1 : 0;
  size_t end = isQuoted ? text.find(text.front(), 1) : text.find_first_of(" \t\n");
  if (isQuoted && end == dosk::StringRef::npos)
    return std::nullopt;
  // For `"as is" rounds=3`, `start` is 1 and `end` is 6: the value is the 5 characters between the
  // quotes, and 7 characters are dropped. An unquoted value with no blank after it has `end` at
  // npos and takes all the remaining text.
  dosk::StringRef value = text.substr(start, end - start);
  text = end == dosk::StringRef::npos ? dosk::StringRef() : text.drop_front(end + start).trim();
  return std::pair(name, value);
}

dosk::LogicalResult Pass::initializeOptions(dosk::StringRef text, ErrorHandler emitError) {
  std::string argument = "'" + getArgument().str() + "'";
  text = text.trim();
  while (!text.empty()) {
    // `takeAssignment` has already cut off the name when it finds that a closing quote is missing,
    // so the message needs this copy.
    dosk::StringRef rest = text;
    auto assignment = takeAssignment(text);
    if (!assignment)
      return emitError("options of " + argument + " are written NAME=VALUE, not '" + rest.str() + "'");

    const auto &[name, value] = *assignment;
    auto option = std::find_if(options.begin(), options.end(),
                               [&](PassOptionBase *candidate) { return candidate->getName() == name; });
    if (option == options.end())
      return emitError(argument + " has no option '" + name.str() + "'");
    // Options that come earlier in the text keep their new values if this one fails.
    if (failed((*option)->parse(value)))
      return emitError("option '" + name.str() + "' of " + argument + " does not take '" + value.str() +
                       "': it is of type " + (*option)->getTypeText());
  }
  return dosk::success();
}

/// All registered passes, by their name on the command line. Only changed while the process starts, then read
/// without a lock.
static std::map<std::string, PassFactory, std::less<>> &getRegistry() {
  static std::map<std::string, PassFactory, std::less<>> registry;
  return registry;
}

void registerPass(PassFactory factory) {
  std::unique_ptr<Pass> pass = factory();
  std::string argument = pass->getArgument();
  if (argument.empty())
    dosk::report_fatal_error("registering the pass '" + pass->getName().str() + "', which has no argument");
  getRegistry().try_emplace(std::move(argument), std::move(factory));
}

std::unique_ptr<Pass> createRegisteredPass(dosk::StringRef argument) {
  auto found = getRegistry().find(argument);
  return found == getRegistry().end() ? nullptr : found->second();
}

// The results point to the keys of the registry, which stay in place because no entry is ever
// removed.
std::vector<dosk::StringRef> getRegisteredPassArguments() {
  std::vector<dosk::StringRef> arguments;
  for (const auto &[argument, factory] : getRegistry())
    arguments.push_back(argument);
  return arguments;
}

}  // namespace pyxo

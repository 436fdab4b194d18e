#include "tests/conversion/DataFlow.h"

#include "pyxo/ir/BuiltinLocations.h"

namespace pyxo::tests {

/// The name of a value that was combined from others lists their names, separated by commas. If there are
/// more names than `mostParts`, the value is called "much", because the list would be too long.
constexpr size_t mostParts = 50;

/// Splits a name at commas outside braces. Braces around the whole name are removed first.
static std::vector<std::string> split(std::string name) {
  if (name.front() == '{' && name.back() == '}')
    name = name.substr(1, name.size() - 2);
  std::vector<std::string> parts(1);
  int depth = 0;
  for (char sign : name) {
    depth += (sign == '{') - (sign == '}');
    if (sign == ',' && depth == 0)
      parts.emplace_back();
    else
      parts.back() += sign;
  }
  return parts;
}

std::string ValueNames::join(const std::vector<std::string> &groups) {
  std::vector<std::string> parts, joined;
  for (const std::string &group : groups)
    for (const std::string &part : split(group))
      parts.push_back(part);
  if (parts.size() > mostParts || (!parts.empty() && parts.front().size() > 2 * mostParts))
    return "much";
  for (const std::string &part : parts) {
    joined.push_back(part);
    // If the name lists all parts of a value, as in "a:0/2,a:1/2", replaces them by "a".
    while (true) {
      const std::string &last = joined.back();
      size_t colon = last.rfind(':'), slash = last.rfind('/');
      if (colon == std::string::npos)
        break;
      std::string whole = last.substr(0, colon);
      size_t count = std::stoul(last.substr(slash + 1));
      bool isWhole = joined.size() >= count;
      for (size_t i = 0; isWhole && i < count; ++i)
        isWhole = joined[joined.size() - count + i] == getPart(whole, i, count);
      if (!isWhole)
        break;
      joined.resize(joined.size() - count);
      for (const std::string &piece : split(whole))
        joined.push_back(piece);
    }
  }
  if (joined.size() == 1)
    return joined.front();
  if (joined.empty())
    return "nothing";
  std::string text;
  for (const std::string &part : joined)
    text += (text.empty() ? "" : ",") + part;
  return text;
}

std::string ValueNames::get(Value value) {
  // During a conversion, the terminator in the body of an "r.call" may have null operands.
  if (!value)
    return "nothing";
  auto [name, isNew] = known.insert({value.getAsOpaquePointer(), "nothing"});
  if (isNew) {
    std::string found = find(value);
    known[value.getAsOpaquePointer()] = found;
    return found;
  }
  return name->second;
}

std::string ValueNames::find(Value value) {
  Operation *op = value.getDefiningOp();
  if (!op) {
    auto argument = cast<BlockArgument>(value);
    Operation *parent = argument.getOwner()->getParentOp();
    if (parent && parent->getName().getStringRef() == "r.call")
      return get(parent->getOperand(argument.getArgNumber()));
    // If several arguments replace one argument, all of them keep its location.
    size_t part = 0, count = 0;
    for (BlockArgument other : argument.getOwner()->getArguments())
      if (other.getLoc() == argument.getLoc()) {
        part += other.getArgNumber() < argument.getArgNumber();
        ++count;
      }
    auto location = dyn_cast<NameLoc>(Attribute(argument.getLoc()));
    return location ? getPart(location.getName().getValue().str(), part, count) : "new";
  }
  unsigned number = cast<OpResult>(value).getResultNumber();
  if (auto names = op->getAttrOfType<ArrayAttr>("names"))
    return cast<StringAttr>(names[number]).getValue().str();
  OperandRange inputs = op->getOperands();
  if (op->getName().getStringRef() == "r.call")
    // The results of an "r.call" are the operands of the terminator in its body. During a conversion, the
    // body may be missing. If a pattern has split it into several blocks, only the last block has the
    // terminator.
    return op->getRegion(0).empty() ? "nothing"
                                    : get(op->getRegion(0).back().getTerminator()->getOperand(number));
  std::vector<std::string> parts;
  for (Value input : inputs)
    parts.push_back(get(input));
  std::string whole = join(parts);
  // If an operation combines several values and has several results, the name of each result contains the
  // names of all these values, as in "{a,b}:0/2".
  if (op->getNumResults() > 1 && whole.find(',') != whole.npos)
    whole = "{" + whole + "}";
  return getPart(whole, number, op->getNumResults());
}

DataFlow::DataFlow(Operation *root) {
  ValueNames names;
  root->walk([&](Operation *op) {
    if (auto id = op->getAttrOfType<IntegerAttr>("id"))
      for (Value operand : op->getOperands())
        operands[id.getInt()].push_back(names.get(operand));
  });
}

bool DataFlow::isSame(const std::string &before, const std::string &now, unsigned depth) const {
  if (before == now || before.find("nothing") != before.npos || now.find("much") != now.npos)
    return true;
  auto replacement = replacements.find(before);
  if (replacement != replacements.end() && depth < 5)
    for (const std::string &other : replacement->second)
      if (isSame(other, now, depth + 1))
        return true;
  for (const std::string &name : dropped) {
    size_t start = name.find_first_not_of('{');
    if (name.compare(start, before.size(), before) == 0 || before.compare(0, name.size(), name) == 0)
      return true;
  }
  return false;
}

std::string DataFlow::findDifference(Operation *root) const {
  ValueNames names;
  std::string difference;
  root->walk([&](Operation *op) {
    auto id = op->getAttrOfType<IntegerAttr>("id");
    auto before = id ? operands.find(id.getInt()) : operands.end();
    if (before == operands.end() || !difference.empty())
      return;
    // The number of operands that replace each original operand.
    auto counts = op->getAttrOfType<ArrayAttr>("counts");
    unsigned next = 0;
    for (unsigned i = 0; i < before->second.size(); ++i) {
      int64_t count = counts ? cast<IntegerAttr>(counts[i]).getInt() : 1;
      std::vector<std::string> parts;
      for (; count-- > 0 && next < op->getNumOperands(); ++next)
        parts.push_back(names.get(op->getOperand(next)));
      std::string now = ValueNames::join(parts);
      if (!parts.empty() && !isSame(before->second[i], now))
        difference = "operation " + std::to_string(id.getInt()) + " computes from " + now + " instead of " +
                     before->second[i];
    }
  });
  return difference;
}

}  // namespace pyxo::tests

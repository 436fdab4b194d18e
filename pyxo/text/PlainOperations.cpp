#include <cstring>

#include "pyxo/text/Keyword.h"
#include "pyxo/text/OperationReader.h"

// Generated programs are full of lines like these, which are read here character by character:
//
//   %3 = "test.op"(%1, %2) : (i32, i32) -> i32
//
// Values have numbers, are defined already and have the types that the line says; the function type was met
// before. Whatever looks different, errors included, is left to the tokens, from the beginning of its
// operation.

namespace pyxo::detail {

using dosk::failure;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

namespace {

constexpr size_t mostOperands = 8;

/// A number as the names of values have it: short, and without leading zeros.
bool readNumber(const char *&position, uint32_t &number) {
  const char *begin = position;
  number = 0;
  while (isDigit(*position))
    number = number * 10 + static_cast<uint32_t>(*position++ - '0');
  size_t length = static_cast<size_t>(position - begin);
  return length == 1 || (length > 1 && length < 10 && *begin != '0');
}

bool readCharacter(const char *&position, char c) {
  if (*position != c)
    return false;
  ++position;
  return true;
}

/// `%1, %2`, or nothing.
bool readOperands(const char *&position, uint32_t (&operands)[mostOperands], size_t &count) {
  if (*position != '%')
    return true;
  while (count != mostOperands) {
    if (!readNumber(++position, operands[count++]))
      return false;
    if (position[0] != ',' || position[1] != ' ' || position[2] != '%')
      return true;
    position += 2;
  }
  return false;
}

}  // namespace

ParseResult OperationReader::readPlainOperations(Block &block) {
  const char *position = peek().begin;
  Operation *op = nullptr;
  // Here, so that they are not cleared for each operation.
  Value operands[mostOperands];
  while (Operation *next = readPlainOperation(position, operands)) {
    op = next;
    block.push_back(op);
    while (*position == '\n' || *position == ' ')
      ++position;
    // Only a location could still belong to it.
    if (*position != '%' && *position != '"')
      break;
  }
  if (!op)
    return success();
  moveTo(position);
  return readOptionalLocation(op);
}

Operation *OperationReader::readPlainOperation(const char *&position,
                                               dosk::MutableArrayRef<Value> operandValues) {
  const char *next = position;
  uint32_t result = 0;
  bool hasResult = *next == '%';
  if (hasResult && !(readNumber(++next, result) && readCharacter(next, ' ') && readCharacter(next, '=') &&
                     readCharacter(next, ' ') && values.isNew(result)))
    return nullptr;
  const char *nameBegin = next;
  if (!readCharacter(next, '"'))
    return nullptr;
  while (continuesKeyword(*next))
    ++next;
  StringRef name(nameBegin + 1, static_cast<size_t>(next - nameBegin - 1));
  if (name.empty() || !readCharacter(next, '"') || !readCharacter(next, '('))
    return nullptr;

  uint32_t operands[mostOperands];
  size_t operandCount = 0;
  if (!readOperands(next, operands, operandCount))
    return nullptr;
  if (!readCharacter(next, ')') || !readCharacter(next, ' ') || !readCharacter(next, ':') ||
      !readCharacter(next, ' '))
    return nullptr;

  size_t rest = static_cast<size_t>(getText().data() + getText().size() - next);
  StringRef line = lastType.line;
  if (line.empty() || rest <= line.size() || next[line.size()] != '\n' ||
      std::memcmp(next, line.data(), line.size()) != 0) {
    line = getRestOfLine(next);
    const KnownFunctionType &known = getKnownFunctionType(line);
    if (line.empty() || known.line != line || known.length != line.size() || known.aliasedLength != 0)
      return nullptr;
    lastType = known;
  }
  dosk::ArrayRef<Type> inputs = lastType.type.getInputs();
  dosk::ArrayRef<Type> results = lastType.type.getResults();
  if (inputs.size() != operandCount || results.size() != hasResult)
    return nullptr;

  for (size_t i = 0; i < operandCount; ++i) {
    operandValues[i] = values.find(operands[i], inputs[i]);
    if (!operandValues[i])
      return nullptr;
  }
  uint64_t offset = getPosition(nameBegin).getOffset();
  Operation *op = Operation::create(arena, buffer.at(offset), findName(name, {}), results,
                                    operandValues.take_front(operandCount), noAttributes);
  if (hasResult)
    values.defineNew(result, op->getResult(0));
  position = next + line.size();
  return op;
}

}  // namespace pyxo::detail

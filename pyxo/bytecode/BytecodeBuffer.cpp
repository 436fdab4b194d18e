/*
 * Wraps a string in a shared buffer that owns the bytes, moving the string in.
 */
#include "pyxo/bytecode/Bytecode.h"

namespace pyxo {

DialectVersion::~DialectVersion() = default;
BytecodeBuffer::~BytecodeBuffer() = default;

namespace {

class OwnedBytes final : public BytecodeBuffer {
public:
  // Without `this->`, `content` would name the parameter, which is already moved from.
  explicit OwnedBytes(std::string content) : content(std::move(content)) { bytes = this->content; }

private:
  std::string content;
};

}  // namespace

std::shared_ptr<BytecodeBuffer> BytecodeBuffer::own(std::string bytes) {
  return std::make_shared<OwnedBytes>(std::move(bytes));
}

}  // namespace pyxo

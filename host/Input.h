#pragma once

#include <memory>
#include <string>

#include "pyxo/bytecode/Bytecode.h"

namespace pyxo::host {

/// The input of the host: text or bytecode. Bytecode is read without copying it.
class Input {
public:
  Input(std::string bytes) {
    if (isBytecode(bytes))
      bytecode = BytecodeBuffer::own(std::move(bytes));
    else
      text = std::move(bytes);
  }
  Input(std::shared_ptr<BytecodeBuffer> bytecode) : bytecode(std::move(bytecode)) {}

  size_t getSize() const { return bytecode ? bytecode->getBytes().size() : text.size(); }

  std::string text;
  /// Null for text.
  std::shared_ptr<BytecodeBuffer> bytecode;
};

}  // namespace pyxo::host

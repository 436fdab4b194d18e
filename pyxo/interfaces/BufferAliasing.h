#pragma once

#include "dosk/SmallVector.h"
#include "pyxo/ir/Value.h"

namespace pyxo::bufferization {

struct BufferizationOptions;
class BufferizationState;

/// What is known of a program before its tensors become buffers.
class PYXO_EXPORT AnalysisState {
public:
  virtual ~AnalysisState();
  /// Whether the operation may write to the operand's own buffer.
  virtual bool isInPlace(OpOperand &) const { return true; }
};

/// How the buffers of two tensors relate when they share memory.
enum class BufferRelation {
  /// They may overlap in some way.
  Unknown,
  /// They are the same.
  Equivalent,
};

/// A value, or an operand, that shares memory with what was asked about.
template <class T>
struct Alias {
  T value;
  BufferRelation relation;
  /// Whether it does on every run.
  bool isDefinite = true;

  friend bool operator==(const Alias &, const Alias &) = default;
};

using AliasingValue = Alias<Value>;
using AliasingOpOperand = Alias<OpOperand *>;
using AliasingValueList = dosk::SmallVector<AliasingValue>;
using AliasingOpOperandList = dosk::SmallVector<AliasingOpOperand>;

}  // namespace pyxo::bufferization

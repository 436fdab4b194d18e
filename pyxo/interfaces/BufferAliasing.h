#pragma once

#include "dosk/SmallVector.h"
#include "pyxo/ir/Value.h"

namespace pyxo::bufferization {

struct BufferizationOptions;
class BufferizationState;

/// The results of an analysis before bufferization.
class PYXO_EXPORT AnalysisState {
public:
  virtual ~AnalysisState();
  /// Whether the operation may write to the buffer of the operand. Otherwise, it writes to a copy.
  virtual bool isInPlace(OpOperand &) const { return true; }
};

/// The relation between the buffers of two tensors that share memory.
enum class BufferRelation {
  /// The buffers may overlap.
  Unknown,
  /// Both tensors have the same buffer.
  Equivalent,
};

/// A value that shares memory with a given operand, or an operand that shares memory with a given value.
template <class T>
struct Alias {
  T value;
  BufferRelation relation;
  /// Whether the memory is shared on every run, not only on some runs.
  bool isDefinite = true;

  friend bool operator==(const Alias &, const Alias &) = default;
};

using AliasingValue = Alias<Value>;
using AliasingOpOperand = Alias<OpOperand *>;
using AliasingValueList = dosk::SmallVector<AliasingValue>;
using AliasingOpOperandList = dosk::SmallVector<AliasingOpOperand>;

}  // namespace pyxo::bufferization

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
  /// Whether the operation may write to the buffer of the operand. Otherwise, it gets a copy.
  virtual bool isInPlace(OpOperand &) const { return true; }
};

/// The relation between the buffers of two tensors that share memory.
enum class BufferRelation {
  /// They may overlap.
  Unknown,
  /// They are the same buffer.
  Equivalent,
};

/// A value or operand that shares memory with a given operand or value.
template <class T>
struct Alias {
  T value;
  BufferRelation relation;
  /// Whether they share memory on every run.
  bool isDefinite = true;

  friend bool operator==(const Alias &, const Alias &) = default;
};

using AliasingValue = Alias<Value>;
using AliasingOpOperand = Alias<OpOperand *>;
using AliasingValueList = dosk::SmallVector<AliasingValue>;
using AliasingOpOperandList = dosk::SmallVector<AliasingOpOperand>;

}  // namespace pyxo::bufferization

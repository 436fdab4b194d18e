#include "pyxo/dialects/bufferization/BufferizationDialect.h"

#include "pyxo/dialects/cf/ControlFlowDialect.h"
#include "pyxo/dialects/emitc/EmitCDialect.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/dialects/linalg/LinalgDialect.h"
#include "pyxo/dialects/tensor/TensorDialect.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::bufferization::BufferizationDialect)

namespace pyxo::bufferization {

BufferizationDialect::BufferizationDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<BufferizationDialect>()) {
  // Loads these dialects, so that bufferization can create their operations.
  context->getOrLoadDialect<cf::ControlFlowDialect>();
  context->getOrLoadDialect<func::FuncDialect>();
  context->getOrLoadDialect<linalg::LinalgDialect>();
  context->getOrLoadDialect<tensor::TensorDialect>();
  context->getOrLoadDialect<emitc::EmitCDialect>();
}

}  // namespace pyxo::bufferization

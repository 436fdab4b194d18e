#include "pyxo/dialects/AllDialects.h"

#include "pyxo/dialects/arith/ArithDialect.h"
#include "pyxo/dialects/bufferization/BufferizationDialect.h"
#include "pyxo/dialects/cf/ControlFlowDialect.h"
#include "pyxo/dialects/dlti/DLTIDialect.h"
#include "pyxo/dialects/emitc/EmitCDialect.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/dialects/linalg/LinalgDialect.h"
#include "pyxo/dialects/memref/MemRefDialect.h"
#include "pyxo/dialects/tensor/TensorDialect.h"

void pyxo::registerAllDialects(DialectRegistry &registry) {
  registry.insert<DLTIDialect, arith::ArithDialect, bufferization::BufferizationDialect,
                  cf::ControlFlowDialect, emitc::EmitCDialect, func::FuncDialect, linalg::LinalgDialect,
                  memref::MemRefDialect, tensor::TensorDialect>();
}

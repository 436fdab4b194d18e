/*
 * Fills one set with all groups of interfaces by calling the define functions in turn; a group
 * without a call here doesn't reach the set.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineInterfaces(generator::InterfaceSet &interfaces) {
  defineTypeInterfaces(interfaces);
  defineAttributeInterfaces(interfaces);
  defineOperationInterfaces(interfaces);
  defineSymbolInterfaces(interfaces);
  defineControlFlowInterfaces(interfaces);
  defineShapeInterfaces(interfaces);
  defineStructuredInterfaces(interfaces);
  defineAnalysisInterfaces(interfaces);
  defineMemorySlotInterfaces(interfaces);
  defineBufferizationInterfaces(interfaces);
}

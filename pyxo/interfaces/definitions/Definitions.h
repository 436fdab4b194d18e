/*
 * Declares one function for each group of interfaces, and each takes the caller's set by reference
 * and returns nothing. A new group needs both a declaration here and a call in `defineInterfaces`,
 * which runs them all on the same set.
 */
#pragma once

#include "generator/interfaces/Definitions.h"

// These functions define the interfaces of the framework. `defineTypeInterfaces` is in TypeInterfaces.cpp,
// and so on.

void defineAttributeInterfaces(generator::InterfaceSet &interfaces);
void defineTypeInterfaces(generator::InterfaceSet &interfaces);
void defineOperationInterfaces(generator::InterfaceSet &interfaces);
void defineSymbolInterfaces(generator::InterfaceSet &interfaces);
void defineControlFlowInterfaces(generator::InterfaceSet &interfaces);
void defineShapeInterfaces(generator::InterfaceSet &interfaces);
void defineStructuredInterfaces(generator::InterfaceSet &interfaces);
void defineAnalysisInterfaces(generator::InterfaceSet &interfaces);
void defineMemorySlotInterfaces(generator::InterfaceSet &interfaces);
void defineBufferizationInterfaces(generator::InterfaceSet &interfaces);

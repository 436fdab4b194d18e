#pragma once

#include "generator/interfaces/Definitions.h"

// The interfaces of the framework, by family. Each function stands in the file of its family.

void defineAttributeInterfaces(generator::InterfaceSet &interfaces);
void defineTypeInterfaces(generator::InterfaceSet &interfaces);

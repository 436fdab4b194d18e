#pragma once

#include "generator/interfaces/InterfaceModel.h"

/// Defines all interfaces of a library. Each library with interfaces implements this function.
void defineInterfaces(generator::InterfaceSet &interfaces);

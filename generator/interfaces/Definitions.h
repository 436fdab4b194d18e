#pragma once

#include "generator/interfaces/InterfaceModel.h"

/// Defines all the interfaces of a library. Each library that has interfaces has its own.
void defineInterfaces(generator::InterfaceSet &interfaces);

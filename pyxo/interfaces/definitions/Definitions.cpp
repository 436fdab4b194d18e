#include "pyxo/interfaces/definitions/Definitions.h"

void defineInterfaces(generator::InterfaceSet &interfaces) {
  defineTypeInterfaces(interfaces);
  defineAttributeInterfaces(interfaces);
}

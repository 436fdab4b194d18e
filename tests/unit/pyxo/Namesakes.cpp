/*
 * Compiles the header's classes once more, so these TypeIDs belong to this source file's own
 * copies.
 */
#include "Namesakes.h"

std::vector<pyxo::TypeID> pyxo::getOtherNamesakes() { return getNamesakes(); }

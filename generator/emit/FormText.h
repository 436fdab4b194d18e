#pragma once

#include "generator/emit/OperationFacts.h"
#include "generator/form/Ambiguity.h"

namespace generator {

/// How the text of an element of an operation's form begins, and what may follow it.
ElementText describeText(const OperationFacts &facts, const FormElement &element, bool isInGroup);

}  // namespace generator

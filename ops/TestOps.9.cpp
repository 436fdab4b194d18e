#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("ParseB64BytesOp", "parse_b64").attribute("b64", StringAttr).ownText();
  op("ParseIntegerLiteralOp", "parse_integer_literal").result("results", variadic(Index)).ownText();
  op("ParseWrappedKeywordOp", "parse_wrapped_keyword").attribute("keyword", StringAttr).ownText();
};

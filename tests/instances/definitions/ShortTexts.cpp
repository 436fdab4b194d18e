#include "generator/Definitions.h"

using namespace generator;

// Types and attributes that operations write without prefix and mnemonic.

static const Definitions shortTexts = [] {
  type("ColourType", "colour").parameter("name", "dosk::StringRef").form("`<` name `>`");
  const TypeConstraint colour = dialectType("terse::ColourType");
  op("OneColour", "one_colour").operand("a", colour).form("a attr-dict `:` type(a)");
  op("ManyColours", "many_colours")
      .operand("a", optional(colour))
      .operand("b", variadic(colour))
      .result("c", variadic(colour))
      .traits(AttrSizedOperandSegments)
      .form("(a^ `:` type(a) `,`)? `[` b `]` attr-dict `:` type(b) `->` type(c)");

  // The body of these classes begins with another type or attribute. Without the prefix and mnemonic before
  // the body, the parser would read only this inner one.
  type("LayerType", "layer").parameter("below", "pyxo::Type").blankAfterMnemonic().form("below `on` `top`");
  attribute("NoteAttr", "note").parameter("about", "pyxo::Attribute").blankAfterMnemonic().form("about");
  op("Layers", "layers")
      .operand("a", dialectType("terse::LayerType"))
      .attribute("b", dialectAttr("terse::NoteAttr"))
      .form("a `,` b attr-dict `to` type(a)");

  // The text of this attribute ends in a string. The parser must not take the type after the ":" for the type
  // of this string.
  attribute("LabelAttr", "label").parameter("text", "pyxo::StringAttr").blankAfterMnemonic().form("text");
  op("LabelledType", "labelled_type")
      .attribute("a", dialectAttr("terse::LabelAttr"))
      .attribute("b", TypeAttr)
      .form("a `:` b attr-dict");

  op("ReferredLayer", "referred_layer")
      .attribute("a", dialectAttr("terse::ReferredAttr"))
      .form("a attr-dict");

  // In brackets, strings and locations belong to the attribute or type. Without brackets, the parser could
  // take them for parts of an operation.
  attribute("MarkAttr", "mark")
      .parameter("place", "std::optional<pyxo::Attribute>")
      .parameter("text", "std::optional<dosk::StringRef>")
      .form("`<` (`at` place^)? (`text` text^)? `(` `)` `>`");
  type("MarkedType", "marked")
      .parameter("place", "std::optional<pyxo::LocationAttr>")
      .parameter("more", "std::optional<pyxo::DictionaryAttr>")
      .form("`<` (`at` place^)? (`more` more^)? `>`");
  op("Marks", "marks")
      .operand("a", dialectType("terse::MarkedType"))
      .attribute("b", dialectAttr("terse::MarkAttr"))
      .form("a `,` b attr-dict `:` type(a)");

  // The same in other brackets.
  attribute("RoundAttr", "round")
      .parameter("place", "std::optional<pyxo::LocationAttr>")
      .form("`(` (`at` place^)? `)`");
  attribute("SquareAttr", "square")
      .parameter("place", "std::optional<pyxo::LocationAttr>")
      .form("`[` (`at` place^)? `]`");
  attribute("CurlyAttr", "curly")
      .parameter("place", "std::optional<pyxo::LocationAttr>")
      .form("`{` (`at` place^)? `}`");
  op("Brackets", "brackets")
      .attribute("a", dialectAttr("terse::RoundAttr"))
      .attribute("b", dialectAttr("terse::SquareAttr"))
      .attribute("c", dialectAttr("terse::CurlyAttr"))
      .form("a `,` b `,` c attr-dict");

  // If a constraint combines others, the generated code must include the headers of all of them.
  op("EitherType", "either_type")
      .operand("a", anyTypeOf({colour, dialectType("terse::HeldType")}))
      .operand("b", anyTypeOf({TensorLike, tensorOf(dialectType("terse::HeldType")), BufferLike}))
      .attribute("c", optional(typeAttrOf(colour)))
      .attribute("d", anyAttrOf({dialectAttr("terse::InnerAttr"), dialectAttr("terse::NoteAttr")}))
      .form("a `,` b `,` c `,` d attr-dict `:` type(a) `,` type(b)");
};

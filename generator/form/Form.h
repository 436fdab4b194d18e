#pragma once

#include <string>
#include <vector>

#include "generator/model/DefinitionLocation.h"

namespace generator {

/// One element of a form; generator/README.md lists all kinds. A name is stored as text: the emitters look up
/// which operand, attribute or other part has the name.
struct FormElement {
  enum class Kind {
    /// A keyword or punctuation, stored in `text`.
    Literal,
    NoSpace,
    Space,
    Newline,
    /// The name of a part of the definition, such as an operand.
    Name,
    /// `type(element)`. The argument is in `elements`, as for the next two kinds: `qualified(element)` and
    /// `ref(element)`.
    Type,
    Qualified,
    Reference,
    /// `function-type(inputs, results)`.
    FunctionType,
    AttributeDictionary,
    AttributeDictionaryWithKeyword,
    PropertyDictionary,
    /// `custom NAME(parameters)`.
    Custom,
    /// `(elements)?` or `(elements)? : (otherwise)`.
    OptionalPart,
    /// `clause-set(elements | elements)`: clauses in any order. Each clause is an OptionalPart.
    ClauseSet,
    /// `struct(elements)`: parameters of an attribute or type, written as `name = value`. The next kind is
    /// `params`: all parameters, without names.
    Struct,
    Parameters,
  };

  Kind kind;
  std::string text = {};
  std::vector<FormElement> elements = {};
  std::vector<FormElement> otherwise = {};
  /// Whether the element is the anchor of an optional part, marked with "^". If the anchor is present, the
  /// printer chooses the branch that contains it, otherwise the other branch.
  bool isAnchor = false;

  bool isLayout() const { return kind == Kind::NoSpace || kind == Kind::Space || kind == Kind::Newline; }
  bool isPunctuation() const;
};

/// Parses the text of a form. If it has a syntax error, reports the first one and returns an incomplete list.
std::vector<FormElement> readForm(const std::string &text, const DefinitionLocation &location,
                                  Problems &problems);

/// Whether `text` is a single keyword when it occurs in a program.
bool isKeyword(const std::string &text);

/// Whether the name has a meaning in forms, such as `space`, and so can't refer to a part of the definition.
bool isFormWord(const std::string &name);

/// Decides where the printer writes blanks. This depends only on the order of the elements in the form, not
/// on which of them are present in an operation.
class BlankRule {
public:
  static BlankRule forOperations() { return {true, false, false}; }
  static BlankRule forAttributesAndTypes() { return {false, true, true}; }

  /// Whether a blank is printed before the element.
  bool beforeLiteral(const std::string &literal);
  bool beforeValue();
  /// Takes note of `no-space`, `space` or `newline`.
  void afterLayout(FormElement::Kind kind);
  /// Takes note of an attribute dictionary, which prints its own blank.
  void afterDictionary() { wantsBlank = true, isAfterPunctuation = false; }

private:
  BlankRule(bool wantsBlank, bool isAfterPunctuation, bool isForAttrOrType)
      : wantsBlank(wantsBlank), isAfterPunctuation(isAfterPunctuation), isForAttrOrType(isForAttrOrType) {}

  bool wantsBlank;
  bool isAfterPunctuation;
  /// Whether the form belongs to an attribute or type. Their blanks differ slightly from those of operations.
  bool isForAttrOrType;
};

}  // namespace generator

#pragma once

#include <string>
#include <vector>

#include "generator/model/DefinitionLocation.h"

namespace generator {

/// One element of a form, as the text of a definition has it; see README.md. What a name stands for depends
/// on the definition, and is for the emitters to find out.
struct FormElement {
  enum class Kind {
    /// A keyword or punctuation, in `text`.
    Literal,
    NoSpace,
    Space,
    Newline,
    /// Something that the definition names.
    Name,
    /// `type(element)`, `qualified(element)`, `ref(element)`: what they are about stands in `elements`.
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
    /// `(elements)?`, and `otherwise` where there is an else branch.
    OptionalPart,
    /// `clause-set(elements | elements)`: each clause is a Group.
    ClauseSet,
    /// `struct(elements)` and `params`, for parameters of attributes and types.
    Struct,
    Parameters,
  };

  Kind kind;
  std::string text = {};
  std::vector<FormElement> elements = {};
  std::vector<FormElement> otherwise = {};
  /// Its presence decides which branch of the optional part around it is written.
  bool isAnchor = false;

  bool isLayout() const { return kind == Kind::NoSpace || kind == Kind::Space || kind == Kind::Newline; }
  bool isPunctuation() const;
};

/// Reads the text of a form. What it can't read it reports and leaves out.
std::vector<FormElement> readForm(const std::string &text, const DefinitionLocation &location,
                                  Problems &problems);

/// Whether a form takes the name for something else than a part of the definition.
bool isFormWord(const std::string &name);

/// Decides where a printer puts blanks. Depends on the order of the elements alone, never on what is there to
/// print.
class BlankRule {
public:
  static BlankRule forOperations() { return {true, false, false}; }
  static BlankRule forAttributesAndTypes() { return {false, true, true}; }

  /// Whether a blank goes before the element.
  bool beforeLiteral(const std::string &literal);
  bool beforeValue();
  /// What stands in the form in order to steer the layout.
  void afterLayout(FormElement::Kind kind);
  /// Attribute dictionaries bring their own blank.
  void afterDictionary() { wantsBlank = true, isAfterPunctuation = false; }

private:
  BlankRule(bool wantsBlank, bool isAfterPunctuation, bool isForValues)
      : wantsBlank(wantsBlank), isAfterPunctuation(isAfterPunctuation), isForValues(isForValues) {}

  bool wantsBlank;
  bool isAfterPunctuation;
  /// Attributes and types differ from operations in a few places.
  bool isForValues;
};

}  // namespace generator

/*
 * Turns the text of a form into a tree of FormElement and decides where blanks are printed. Reader
 * is a recursive descent parser with one cursor, `position`: readElements() loops over
 * readElement(), which picks a method by the first character, and optional parts, arguments and
 * clauses call readElements() again with their own end characters. The first failure is recorded
 * and moves the cursor to the end of the text, which stops the loops at every depth. BlankRule
 * works apart from this: it carries two flags from one element to the next, so its methods must be
 * called in the order of the form.
 */
#include "generator/form/Form.h"

#include <algorithm>
#include <cctype>
#include <optional>

namespace generator {

namespace {

using Kind = FormElement::Kind;

// A literal that is no keyword must equal one of these as a whole. The error message lists them in
// this order.
const char *const punctuation[] = {"->", "...", ":", ",", "=", "<", ">", "(", ")",
                                   "[",  "]",   "{", "}", "?", "+", "*", "/", "|"};

// Words that are elements without arguments. isFormWord() searches the same table, so a new entry
// also becomes unusable as the name of a part.
const std::pair<const char *, Kind> words[] = {
    {"no-space", Kind::NoSpace},
    {"space", Kind::Space},
    {"newline", Kind::Newline},
    {"params", Kind::Parameters},
    {"attr-dict", Kind::AttributeDictionary},
    {"attr-dict-with-keyword", Kind::AttributeDictionaryWithKeyword},
    {"prop-dict", Kind::PropertyDictionary},
};

// As a `count`, this turns off the check of how many arguments there are.
constexpr size_t anyNumber = std::string::npos;

/// An element with arguments, such as `type(x)`, and the arguments that it accepts.
struct Directive {
  const char *name;
  Kind kind;
  size_t count;
  // Applies to direct arguments; a nested directive has already checked its own when it was read.
  std::vector<Kind> takes;
  const char *description;
};
const Directive directives[] = {
    {"type", Kind::Type, 1, {Kind::Name}, "one name"},
    {"qualified", Kind::Qualified, 1, {Kind::Name, Kind::Type}, "one name or type(...)"},
    {"ref", Kind::Reference, 1, {Kind::Name, Kind::Type}, "one name or type(...)"},
    {"struct", Kind::Struct, anyNumber, {Kind::Name, Kind::Custom}, "names and directives"},
    {"function-type", Kind::FunctionType, 2, {Kind::Name}, "two names"},
};
// Stands outside `directives` because NAME is free: readNamed() recognises it by the word `custom`
// with another word behind it.
const Directive custom = {"custom NAME",
                          Kind::Custom,
                          anyNumber,
                          {Kind::Name, Kind::Type, Kind::Reference, Kind::AttributeDictionary},
                          "names, type(...), ref(...) and attr-dict"};

bool isLetter(char character) {
  return std::isalpha(static_cast<unsigned char>(character)) || character == '_';
}

class Reader {
public:
  Reader(const std::string &text, const DefinitionLocation &location, Problems &problems)
      : text(text), location(location), problems(problems) {}

  /// Reads elements until the end of the text, or until one of the characters in `ends`, which is left
  /// unread.
  std::vector<FormElement> readElements(const std::string &ends) {
    std::vector<FormElement> elements;
    while (true) {
      skipBlanks();
      if (position == text.size() || ends.find(text[position]) != std::string::npos)
        return elements;
      std::optional<FormElement> element = readElement();
      if (!element)
        return elements;
      // consume() skips blanks first, so the "^" may also stand apart from its element.
      element->isAnchor = consume('^');
      elements.push_back(std::move(*element));
    }
  }

  void expectEnd() {
    if (position < text.size())
      fail("there is no \"(\" for this \")\"");
  }

private:
  void skipBlanks() {
    while (position < text.size() && std::isspace(static_cast<unsigned char>(text[position])))
      ++position;
  }
  bool consume(char character) {
    skipBlanks();
    if (position == text.size() || text[position] != character)
      return false;
    ++position;
    return true;
  }
  void expect(char character) {
    if (!consume(character))
      fail(std::string("\"") + character + "\" is missing");
  }
  /// Reports only the first problem, because later ones may follow from it.
  void fail(const std::string &reason) {
    // Must be built before the cursor moves to the end, since it quotes up to 20 characters from
    // the place of the failure.
    std::string place = position == text.size() ? "its end" : "\"" + text.substr(position, 20) + "\"";
    if (!hasFailed)
      problems.push_back({location, "the form can't be read at " + place + ": " + reason});
    hasFailed = true;
    position = text.size();
  }

  // Hyphens belong to a word, so `attr-dict-with-keyword` is read whole and can't be taken for
  // `attr-dict`.
  std::string readWord() {
    size_t start = position;
    while (position < text.size() && (isLetter(text[position]) || text[position] == '-' ||
                                      std::isdigit(static_cast<unsigned char>(text[position]))))
      ++position;
    return text.substr(start, position - start);
  }

  std::optional<FormElement> readElement() {
    if (text[position] == '`')
      return readLiteral();
    if (text[position] == '(')
      return readOptionalPart();
    if (isLetter(text[position]))
      return readNamed(readWord());
    fail("this is no element of a form");
    return std::nullopt;
  }

  FormElement readLiteral() {
    size_t start = position + 1;
    size_t end = text.find('`', start);
    if (end == std::string::npos) {
      fail("the closing \"`\" is missing");
      // A mere placeholder: the problem is recorded and the cursor is at the end, so nothing more
      // is read.
      return {Kind::NoSpace};
    }
    std::string literal = text.substr(start, end - start);
    bool isKnown = isKeyword(literal);
    std::string choices;
    for (const char *known : punctuation) {
      isKnown |= literal == known;
      choices += std::string(" ") + known;
    }
    // The cursor still stands on the opening backtick, so the message quotes the literal from its
    // start.
    if (!isKnown)
      fail("`" + literal + "` is neither a keyword nor one of" + choices);
    else
      position = end + 1;
    return {Kind::Literal, literal};
  }

  FormElement readOptionalPart() {
    ++position;
    FormElement group = {Kind::OptionalPart};
    group.elements = readElements(")");
    // This also holds for an empty list, so `()?` is refused just like `(space)?`.
    if (std::all_of(group.elements.begin(), group.elements.end(),
                    [](const FormElement &element) { return element.isLayout(); }))
      fail("the optional part has no elements; add some");
    expect(')');
    if (!consume('?'))
      fail("\"?\" is missing after `(...)`; only elements such as type(x) do without it");
    if (consume(':')) {
      expect('(');
      group.otherwise = readElements(")");
      expect(')');
    }
    return group;
  }

  /// Reads arguments in parentheses, separated by commas.
  std::vector<FormElement> readArguments() {
    std::vector<FormElement> arguments;
    expect('(');
    do {
      // Elements between commas go into one flat list, so `type(x y)` has two arguments, as
      // `type(x, y)` has, and fails the count of one.
      for (FormElement &argument : readElements(",)"))
        arguments.push_back(std::move(argument));
    } while (consume(','));
    expect(')');
    return arguments;
  }

  FormElement readNamed(const std::string &word) {
    // Tested before blanks are skipped: `type(x)` is a directive, but in `type (x)?` the word is a
    // name and an optional part follows it.
    bool hasArguments = position < text.size() && text[position] == '(';
    if (hasArguments && word == "clause-set")
      return readClauses();
    if (hasArguments)
      for (const Directive &directive : directives)
        if (word == directive.name)
          return readDirective(directive, word);
    for (auto &[name, kind] : words)
      if (word == name)
        return {kind, word};
    skipBlanks();
    // Without a second word, `custom` falls through and is read as a name.
    if (word == "custom" && position < text.size() && isLetter(text[position]))
      return readDirective(custom, readWord());
    return {Kind::Name, word};
  }

  FormElement readDirective(const Directive &directive, const std::string &name) {
    size_t start = position;
    FormElement element = {directive.kind, name, readArguments()};
    size_t count = element.elements.size();
    bool isSound = directive.count == anyNumber || directive.count == count;
    for (const FormElement &argument : element.elements)
      isSound &=
          std::find(directive.takes.begin(), directive.takes.end(), argument.kind) != directive.takes.end();
    if (!isSound) {
      // Goes back to the parenthesis so that the message quotes the arguments; fail() then moves
      // to the end again. If reading the arguments has already failed, nothing more is reported.
      position = start;
      fail(std::string(directive.name) + "(...) takes " + directive.description);
    }
    return element;
  }

  FormElement readClauses() {
    FormElement set = {Kind::ClauseSet, "clause-set"};
    ++position;
    do {
      // The "|" that separates clauses is bare; a literal one is in backticks and is consumed by
      // readLiteral(), so it doesn't end a clause.
      set.elements.push_back({Kind::OptionalPart, "", readElements("|)")});
    } while (consume('|'));
    expect(')');
    return set;
  }

  const std::string &text;
  const DefinitionLocation &location;
  Problems &problems;
  size_t position = 0;
  bool hasFailed = false;
};

}  // namespace

bool isKeyword(const std::string &text) {
  // `_x1` and `a.b` pass, `1a` and `a-b` don't: hyphens are allowed in the words of a form, not in
  // keywords.
  return !text.empty() && isLetter(text[0]) && std::all_of(text.begin(), text.end(), [](char character) {
    return isLetter(character) || std::isdigit(static_cast<unsigned char>(character)) || character == '$' ||
           character == '.';
  });
}

bool isFormWord(const std::string &name) {
  // `custom` is added by hand because the table lacks it. Directives such as `type` don't count,
  // since without a parenthesis they are read as names.
  return name == "custom" || std::any_of(std::begin(words), std::end(words),
                                         [&](const auto &word) { return name == word.first; });
}

bool FormElement::isPunctuation() const { return kind == Kind::Literal && !isLetter(text[0]); }

std::vector<FormElement> readForm(const std::string &text, const DefinitionLocation &location,
                                  Problems &problems) {
  Reader reader(text, location, problems);
  // A stray ")" stops the reading here, and expectEnd() reports it. After a failure the cursor is
  // at the end, so expectEnd() stays silent.
  std::vector<FormElement> elements = reader.readElements(")");
  reader.expectEnd();
  return elements;
}

// Longer literals don't match, so `->` isn't treated like `>`.
static bool isOneOf(const std::string &literal, const std::string &characters) {
  return literal.size() == 1 && characters.find(literal[0]) != std::string::npos;
}

bool BlankRule::beforeLiteral(const std::string &literal) {
  // Opening brackets depend on what came before: behind a keyword or value `(` gets no blank, as
  // in `f(`, but behind `=` it does, as in `= (`. A comma or closing bracket gets none in either
  // case.
  bool hasBlank = wantsBlank && !isOneOf(literal, isAfterPunctuation ? ">)}]," : "<>(){}[],");
  // Both flags describe the literal just handled, so they may change only after `hasBlank` has
  // used the old ones.
  wantsBlank = !isOneOf(literal, "<({[");
  isAfterPunctuation = !isLetter(literal[0]);
  return hasBlank;
}

bool BlankRule::beforeValue() {
  bool hasBlank = wantsBlank || (isForAttrOrType && !isAfterPunctuation);
  // Behind a value a blank is due by default; the next literal can still refuse it, as `,` does.
  wantsBlank = true;
  isAfterPunctuation = false;
  return hasBlank;
}

void BlankRule::afterLayout(Kind kind) {
  // In an operation `newline` leaves both flags alone, so the element before it still decides
  // about the next blank.
  if (kind == Kind::Newline && !isForAttrOrType)
    return;
  wantsBlank = false;
  // For attributes and types this has to be true, or beforeValue() would add a blank right after
  // `no-space` or `space`.
  isAfterPunctuation = kind != Kind::Space || isForAttrOrType;
}

}  // namespace generator

// Reads generated headers and writes C++ for tests. With the argument "accessors", writes calls of every
// accessor of every operation class and its adaptors, and a list of all interface methods. With "classes",
// writes lists of the classes of operations, attributes and types, and of the enumerations.

#include <algorithm>
#include <fstream>
#include <iostream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "generator/SourceWriter.h"

using generator::SourceWriter;

namespace {

/// A pair of braces: the text before it, its declarations, and the pairs nested in it.
struct Scope {
  // readScope leaves this unset in the scope it returns and the caller fills it in, so it stays
  // empty for the outermost scope.
  std::string head;
  // Includes the heads of nested pairs, so a getter defined inline is found here just like one
  // that is merely declared.
  std::vector<std::string> declarations;
  std::vector<Scope> scopes;
};

std::string readWithoutComments(const std::filesystem::path &path) {
  std::ifstream file(path);
  std::string text;
  // An empty line is fine, since line[0] is then the null character. A file that cannot be opened
  // yields an empty text and so adds no classes.
  for (std::string line; std::getline(file, line);)
    if (line[0] != '#')
      text += line.substr(0, line.find("//")) + "\n";
  return text;
}

// Parses recursively, with `at` shared by all levels. A nested call starts behind the opening
// brace and stops on the closing one without passing it. For "struct A { int getB(); };" the outer
// scope gets a nested scope with the head "struct A " and the declaration " int getB()". Its own
// declarations are "struct A " and, from the last semicolon, an empty string.
Scope readScope(const std::string &text, size_t &at) {
  Scope scope;
  std::string head;
  for (; at < text.size() && text[at] != '}'; ++at) {
    if (text[at] == '{') {
      scope.scopes.push_back(readScope(text, ++at));
      scope.scopes.back().head = head;
    }
    // After a nested pair, `at` is on its closing brace, so the head is stored as a declaration
    // too and cleared for the text that follows.
    if (text[at] == '}' || text[at] == ';') {
      scope.declarations.push_back(head);
      head.clear();
    } else {
      // Line breaks become spaces so that the expressions in visit and addClass also match heads
      // that span several lines.
      head += text[at] == '\n' ? ' ' : text[at];
    }
  }
  return scope;
}

/// Returns the first captured group of the expression for each declaration that matches it.
std::vector<std::string> findNames(const Scope &scope, const std::regex &expression) {
  std::vector<std::string> names;
  std::smatch match;
  for (const std::string &declaration : scope.declarations)
    if (std::regex_search(declaration, match, expression))
      names.push_back(match[1]);
  return names;
}

class Lister {
public:
  void addHeader(const std::filesystem::path &path, const std::string &name) {
    // The sum grows if the header adds an operation, interface, attribute or type. Otherwise the
    // generated source does not include the header.
    size_t at = 0, known = operations.size() + interfaces.size() + attrOrTypes.size();
    visit(readScope(readWithoutComments(path), at), "");
    if (operations.size() + interfaces.size() + attrOrTypes.size() > known)
      headers.insert(name);
  }

  /// Whether the headers were understood: every class has accessors, and there are interfaces.
  bool isComplete() {
    // The lookup with [] inserts an empty list for a missing operation, which is why this method
    // cannot be const.
    return !operations.empty() && !interfaces.empty() && !attrOrTypes.empty() &&
           std::none_of(operations.begin(), operations.end(),
                        [&](const std::string &operation) { return accessors[operation].empty(); });
  }

  std::string writeClasses() {
    SourceWriter out;
    startSource("tests/instances/Classes.h", out);
    out.line("const std::vector<OperationClass> operationClasses = {");
    for (const std::string &operation : operations)
      out.line("  describeOperation<$0>(),", operation);
    out.line("};");
    out.line("const std::vector<AttrOrTypeClass> attrOrTypeClasses = {");
    for (const std::string &attrOrType : attrOrTypes)
      out.line("  describeAttrOrType<$0>(),", attrOrType);
    out.line("};");
    out.line("const std::vector<const EnumerationDescription *> enumerations = {");
    for (const std::string &enumeration : enumerations)
      out.line("  &EnumerationOf<$0>::description,", enumeration);
    out.line("};");
    out.inNamespace("");
    return out.str();
  }

  std::string writeAccessors() {
    SourceWriter out;
    startSource("tests/unverified/Calls.h", out);
    // The specializations of Accessors must precede the table, because taking the address of
    // callAccessors instantiates code that uses them.
    for (const std::string &operation : operations)
      writeAccessors(operation, out);
    out.line("const std::vector<Call> accessorCalls = {");
    for (const std::string &operation : operations)
      out.line("  {\"accessors\", &callAccessors<$0>, $0::getOperationName()},", operation);
    out.line("};");
    out.line("const std::vector<Call> interfaceCalls = {");
    for (const auto &[interface, methods] : interfaces)
      for (const std::string &method : methods)
        out.line("  makeCall<$0, &$0::Concept::$1>(\"$0::$1\"),", interface, method);
    out.line("};");
    out.inNamespace("");
    return out.str();
  }

private:
  void startSource(const char *ownHeader, SourceWriter &out) {
    out.line("#include \"$0\"", ownHeader);
    for (const std::string &header : headers)
      out.line("#include \"$0\"", header);
    out.inNamespace("pyxo::tests");
  }

  void visit(const Scope &scope, const std::string &nameSpace) {
    // The expressions ending in $ must match right before the brace. A class matches only if a
    // colon follows its name, as before a base class. An inner namespace replaces the outer one
    // instead of extending it, so nested names must be written as one, like a::detail.
    static const std::regex nameSpaces("\\bnamespace ([\\w:]+) *$"),
        classes("class (?:\\w+_EXPORT )?(\\w+) *:"), tables("struct (\\w+)InterfaceTraits *$"),
        ofEnumerations("EnumerationOf<([\\w:]+)> *$");
    std::smatch match;
    for (const Scope &inner : scope.scopes) {
      if (std::regex_search(inner.head, match, nameSpaces))
        visit(inner, match[1].str() + "::");
      else if (std::regex_search(inner.head, match, classes))
        addClass(inner, nameSpace, match[1]);
      else if (std::regex_search(inner.head, match, tables))
        methodTables[match[1]] = inner.scopes.front();
      else if (std::regex_search(inner.head, match, ofEnumerations))
        enumerations.push_back(match[1]);
    }
  }

  // Tells the kinds of classes apart by the base template that takes the class itself as first
  // argument: "Op<A," marks A as an operation. An interface needs its method table from visit
  // already, so the traits struct must come before the class.
  void addClass(const Scope &scope, const std::string &nameSpace, const std::string &name) {
    static const std::regex entries("\\(\\*(\\w+)\\)\\("), getters("\\b(get[A-Z]\\w*)\\(\\)");
    if (scope.head.find("OpInterface<" + name + ",") != std::string::npos)
      interfaces[nameSpace + name] = findNames(methodTables[name], entries);
    // Adaptors in a detail namespace are filed beside their operation, where writeAccessors looks
    // them up. The suffix has 8 characters: "pyxo::detail::" becomes "pyxo::".
    std::string owner = nameSpace;
    if (owner.ends_with("detail::"))
      owner.resize(owner.size() - 8);
    accessors[owner + name] = findNames(scope, getters);
    if (scope.head.find("Op<" + name + ",") != std::string::npos)
      operations.push_back(nameSpace + name);
    if (scope.head.find("StorageUserBase<" + name + ",") != std::string::npos)
      attrOrTypes.push_back(nameSpace + name);
  }

  /// Writes calls of all getters without parameters, of the class and of its adaptors.
  void writeAccessors(const std::string &operation, SourceWriter &out) {
    // This is a copy because the getters of the other adaptor are appended, which must not change
    // the stored list.
    std::vector<std::string> ofAdaptors = accessors[operation + "GenericAdaptorBase"];
    const std::vector<std::string> &ofOperands = accessors[operation + "GenericAdaptor"];
    ofAdaptors.insert(ofAdaptors.end(), ofOperands.begin(), ofOperands.end());
    out.line("template <>\nstruct Accessors<$0> {", operation);
    // The parameters are marked as possibly unused because a class without getters gets an empty
    // function body.
    for (const auto &[function, names] :
         {std::pair("call([[maybe_unused]] auto handle)", &accessors[operation]),
          std::pair("callAdaptor([[maybe_unused]] const auto &handle)", &ofAdaptors)}) {
      out.line("  static void $0 {", function);
      for (const std::string &accessor : *names)
        out.line("    readAll(handle.$0());", accessor);
      out.line("  }");
    }
    out.line("};");
  }

  // Being a set, it lists a header once and in sorted order, whatever the order of the arguments.
  std::set<std::string> headers;
  std::vector<std::string> operations, attrOrTypes, enumerations;
  std::map<std::string, std::vector<std::string>> accessors;
  std::map<std::string, std::vector<std::string>> interfaces;
  // Keyed by the name without its namespace, unlike the other maps.
  std::map<std::string, Scope> methodTables;
};

}  // namespace

int main(int count, char **arguments) {
  // A valid call has at least five arguments, counting the program name. A shorter one leaves the
  // list empty and ends in the usage message.
  std::string list = count > 4 ? arguments[1] : "";
  if (list != "accessors" && list != "classes") {
    std::cerr << "usage: " << arguments[0] << " accessors|classes OUTPUT INCLUDE-FOLDER HEADER...\n";
    return 1;
  }
  Lister lister;
  for (int i = 4; i < count; ++i)
    lister.addHeader(arguments[i], std::filesystem::path(arguments[i]).lexically_relative(arguments[3]));
  // Checked before writing, so that headers in an unexpected form stop the program instead of
  // producing lists that silently lack tests.
  if (!lister.isComplete()) {
    std::cerr << "the generated headers are not written as ListAccessors.cpp expects\n";
    return 1;
  }
  generator::writeIfChanged(arguments[2],
                            list == "classes" ? lister.writeClasses() : lister.writeAccessors());
  return 0;
}

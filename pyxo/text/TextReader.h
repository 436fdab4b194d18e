#pragma once

#include <cstdint>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/text/AliasesAndResources.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/ReaderCache.h"
#include "pyxo/text/TokenReader.h"

namespace pyxo::detail {

/// Reads the aliases, attributes and types of a text. All parsers of the text refer to the same reader,
/// because it contains the aliases and resources that were read so far. BuiltinReader.h declares the
/// functions for the attributes and types of the framework; those of dialects are read here.
class TextReader : public TokenReader {
public:
  /// The text must not change or move while it is read, and a zero byte must follow it.
  TextReader(PYXOContext *context, dosk::StringRef name, dosk::StringRef text, SourceBuffer *buffer = nullptr,
             const CompletionRequest *completion = nullptr);

  /// The position of the operation name, attribute or type that is being read.
  SourcePosition nameLocation;

  // Attributes and types.

  /// Returns null after an error. See `AsmParser::parseAttribute` for `expected`.
  Attribute readAttribute(Type expected);
  Type readType();
  /// Returns the result of an earlier read if the same text follows again, which is frequent in programs.
  /// Otherwise, calls `read`. See `ReaderCache::find` for `end` and `length`. In alias definitions, always
  /// calls `read`.
  template <class Handle>
  Handle readOnce(char end, size_t length, dosk::function_ref<Handle()> read);
  /// Whether the next token begins an attribute or type. False for keywords that the framework doesn't
  /// define.
  bool beginsAttribute() const;
  bool beginsType() const { return beginsType(peek(), lookAhead()); }
  /// Whether the next token begins a location of the framework or is the alias of any location.
  bool beginsLocation();
  /// The attribute whose alias is the next token. Null if there is none.
  Attribute peekAlias();

  /// A type that follows an attribute after ":". `begin` is the position of the ":".
  struct TypeSuffix {
    Type type;
    const char *begin = nullptr;
    const char *end = nullptr;
  };
  /// Reads a suffix if the next tokens are a colon and the beginning of a type. Leaves a function type unread
  /// if it may belong to the operation.
  dosk::ParseResult readTypeSuffix(TypeSuffix &suffix);
  /// Finds a suffix at the next token or, if this is a "<", behind the closing bracket. Consumes nothing.
  dosk::ParseResult findTypeSuffix(TypeSuffix &suffix);
  /// Skips a suffix that was already read.
  void skipTypeSuffix(const TypeSuffix &suffix) {
    if (suffix.type && peek().begin == suffix.begin)
      moveTo(suffix.end);
  }

  /// Reads the definitions of aliases at the beginning of the text.
  dosk::ParseResult readAliases();
  /// From now on, finds aliases and resources in `shared` and adds new ones to it. `shared` must outlive the
  /// reader.
  void useNames(AliasesAndResources &shared) { names = &shared; }
  /// Adds to `ProgramSize::impliedSize`. Fails if the program is then too large in proportion to the length
  /// of its text.
  dosk::ParseResult addImpliedSize(uint64_t size, SourcePosition position);
  /// Returns the dialect's handle for a resource. Declares the resource when its key is used for the first
  /// time.
  dosk::FailureOr<AsmDialectResourceHandle> getResourceHandle(Dialect *dialect, dosk::StringRef key,
                                                              SourcePosition position);

  /// Counts a level of nesting as long as the object exists. Each attribute, type and list in a text creates
  /// one, so that no text can exhaust the stack. `isBody`: a body that is written without a prefix such as
  /// `#test.`. It is counted in `bodyDepth` instead of `depth`, because `readTypeSuffix` takes a `depth`
  /// above 1 to mean that it is inside another attribute.
  class NestedLevel {
  public:
    explicit NestedLevel(TextReader &reader, bool isBody = false)
        : reader(reader), depth(isBody ? reader.bodyDepth : reader.depth) {
      ++depth;
    }
    ~NestedLevel() { --depth; }
    NestedLevel(const NestedLevel &) = delete;
    /// Fails if the text is nested too deeply.
    dosk::ParseResult check() { return reader.checkDepth(0); }

  private:
    TextReader &reader;
    unsigned &depth;
  };

  /// The recursive types whose bodies are being read.
  dosk::SmallVector<Type, 4> cyclicTypes;

private:
  template <class Handle>
  using Alias = AliasesAndResources::Alias<Handle>;
  dosk::ParseResult readAlias();
  /// Returns the alias for `value`, with the size and the nesting depth of its text. Must be called directly
  /// after the last token of the definition was read. `aliasedBefore` is the value of
  /// `ProgramSize::impliedSize` before the definition.
  template <class Handle>
  Alias<Handle> measureAlias(dosk::StringRef alias, Handle value, uint64_t aliasedBefore);
  /// Fails if an attribute or type with this number of levels would be nested too deeply here.
  dosk::ParseResult checkDepth(unsigned levels) {
    // The text of an attribute or type may have a few more levels than the attribute or type itself.
    constexpr unsigned mostLevelsOfText = mostLevels + 8;
    unsigned reached = depth + bodyDepth + levels;
    if (reached <= deepestLevel)
      return dosk::success();
    deepestLevel = reached;
    return reached <= mostLevelsOfText ? dosk::success() : emitError("text is nested too deeply");
  }
  /// Consumes the name of the alias. Returns null after an error.
  template <class Handle>
  Handle useAlias(const Alias<Handle> &alias);

  bool beginsType(const Token &first, Lexer rest) const;
  Attribute readDialectAttribute(Type expected);
  /// Reads an attribute whose body may depend on the type behind it, such as `x<1>` in `#test.x<1> : i32`. So
  /// finds the type first, and then reads the body. If only reading the body shows where it ends, reads it
  /// twice: without the type, and then with it.
  Attribute readDialectAttributeWithType(Dialect &dialect, Type expected);
  /// Finds the type behind the body that begins at the next token. Consumes nothing. Recognizes the end of a
  /// body such as `x` or `x<1>`. Behind other bodies, finds only types that `knownSuffixes` contains.
  dosk::ParseResult findTypeBehindBody(TypeSuffix &suffix);
  Attribute readDialectAttributeBody(Dialect &dialect, Type type);
  Type readDialectType();
  /// Reads `#name.` or `!name.`, and returns the dialect with this name. Returns null after an error.
  Dialect *readDialectPrefix();

  unsigned depth = 0;
  unsigned bodyDepth = 0;
  /// The deepest level so far in the current definition of an alias, or in all operations.
  unsigned deepestLevel = 0;
  /// Whether the definitions of aliases have ended and the operations have begun.
  bool isBehindAliases = false;

  std::tuple<ReaderCache<DictionaryAttr>, ReaderCache<FunctionType>> readerCaches;
  AliasesAndResources ownNames;
  AliasesAndResources *names = &ownNames;
  /// Maps the position of an attribute's body to the type suffix behind it. Only for bodies that had to be
  /// read to find their end. Without this map, the time for nested ones would double with each level.
  std::unordered_map<const char *, TypeSuffix> knownSuffixes;
};

}  // namespace pyxo::detail

/*
 * Tests how diagnostics travel from `emitError` through the handlers of the engine, and how they
 * are printed. Handlers are called from the newest to the oldest until one takes the diagnostic,
 * and a `DiagnosticSilence` keeps errors away from the older ones. The first tests log what
 * handlers receive. The later ones print diagnostics with the source line and a mark, and check
 * columns, wide and control characters, and texts that share a file name.
 */
#include "pyxo/ir/Diagnostics.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "dosk/Stream.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/text/Parser.h"

namespace pyxo {
namespace {

class DiagnosticsTest : public testing::Test {
protected:
  /// Creates a handler that appends its name and the diagnostic to `log`. If `takes` is false, the diagnostic
  /// also goes to the next handler.
  DiagnosticEngine::Handler note(std::string name, bool takes) {
    // The name is copied into the handler, because the handler outlives the call of `note`.
    // Success means that the diagnostic was taken, and failure passes it on to the next older
    // handler.
    return [this, name, takes](Diagnostic &diagnostic) {
      log += name + ":" + diagnostic.str() + " ";
      return dosk::success(takes);
    };
  }

  PYXOContext context;
  DiagnosticEngine &engine = context.getDiagEngine();
  Location here = UnknownLoc::get(&context);
  ErrorCounter counter;
  std::string log;
};

TEST_F(DiagnosticsTest, TheNewestHandlerIsCalledFirst) {
  ScopedDiagnosticHandler outer(engine, note("outer", true));
  {
    ScopedDiagnosticHandler middle(engine, note("middle", true));
    ScopedDiagnosticHandler inner(engine, note("inner", false));
    emitError(here, "a");
  }
  emitRemark(here) << "b" << -1 << 'c' << uint8_t(200);
  // "inner" declines the first error and "middle" takes it, so "outer" doesn't see it. The remark
  // comes after both are gone. A `uint8_t` is written as a number, a `char` as a letter. The
  // remark doesn't count as an error, so the counter stays at 1.
  EXPECT_EQ(log, "inner:a middle:a outer:b-1c200 ");
  EXPECT_EQ(counter.getCount(), 1u);
}

TEST_F(DiagnosticsTest, ErasedHandlersAreNotCalled) {
  ScopedDiagnosticHandler middle(engine, note("middle", true));
  DiagnosticEngine::HandlerID gone = engine.registerHandler(note("gone", true));
  ScopedDiagnosticHandler last(engine, [&](Diagnostic &) {
    // The handler erases an older one while the engine is passing the diagnostic along, and then
    // declines. The engine must skip the erased handler and continue with "middle".
    engine.eraseHandler(gone);
    return dosk::failure();
  });
  emitError(here, "a");
  EXPECT_EQ(log, "middle:a ");
}

TEST_F(DiagnosticsTest, IsReportedOnceAndNotBeforeItIsComplete) {
  ScopedDiagnosticHandler handler(engine, note("", true));
  {
    InFlightDiagnostic first = emitError(here, "a");
    EXPECT_TRUE(failed(dosk::LogicalResult(first)));
    // After the move, `moved` alone is responsible for reporting. The explicit `report()` ends
    // this, so the destructors at the end of the scope must not add a second entry to the log.
    InFlightDiagnostic moved = std::move(first);
    moved << "b";
    EXPECT_EQ(log, "");
    moved.report();
    EXPECT_EQ(log, ":ab ");
    InFlightDiagnostic inactive;
    inactive << "nothing";
    EXPECT_TRUE(succeeded(dosk::LogicalResult(inactive)));
  }
  EXPECT_EQ(log, ":ab ");
}

TEST_F(DiagnosticsTest, SilencedErrorsAreNeitherReportedNorCounted) {
  ScopedDiagnosticHandler handler(engine, note("", true));
  {
    DiagnosticSilence silence;
    EXPECT_TRUE(failed(dosk::LogicalResult(emitError(here, "a"))));
  }
  EXPECT_EQ(log, "");
  EXPECT_EQ(counter.getCount(), 0u);
}

/// While an error is silenced, code may print operations. This checks them silently, too.
TEST_F(DiagnosticsTest, SilencesKeepTheirOwnErrors) {
  DiagnosticSilence outer;
  emitError(here, "outer");
  emitWarning(here, "warning");
  {
    DiagnosticSilence inner;
    EXPECT_EQ(inner.getLastError(), "");
    emitError(here, "inner");
    EXPECT_EQ(inner.getLastError(), "inner");
  }
  // The inner silence started without an error and kept its own. The warning didn't replace
  // "outer" either, since only errors are remembered.
  EXPECT_EQ(outer.getLastError(), "outer");
}

TEST_F(DiagnosticsTest, SilencesMayEndInAnyOrder) {
  ScopedDiagnosticHandler handler(engine, note("", true));
  auto silence = std::make_unique<DiagnosticSilence>();
  // Creates the new silence before the old one ends.
  silence = std::make_unique<DiagnosticSilence>();
  emitError(here, "silenced");
  EXPECT_EQ(silence->getLastError(), "silenced");
  silence.reset();
  emitError(here, "reported");
  EXPECT_EQ(log, ":reported ");
}

TEST_F(DiagnosticsTest, OmitsAttributesThatAreTooLong) {
  // A row prints as 100 times "unit" with 99 separators and two brackets: 400 + 198 + 2 = 600
  // characters. 100 rows give 60,000 + 198 + 2 = 60,200, which is still shown. 1000 rows give
  // 602,000, which is not. `doubled` stands for 2^100 rows, so printing must stop early instead of
  // measuring the whole text.
  Attribute row = ArrayAttr::get(&context, std::vector<Attribute>(100, UnitAttr::get(&context)));
  Attribute doubled = row;
  for (int i = 0; i < 100; ++i)
    doubled = ArrayAttr::get(&context, {doubled, doubled});
  struct {
    Attribute value;
    size_t length;
  } cases[] = {
      {ArrayAttr::get(&context, std::vector<Attribute>(100, row)), 60'200},
      {ArrayAttr::get(&context, std::vector<Attribute>(1000, row)), strlen("<<too large>>")},
      {StringAttr::get(&context, std::string(1'000'000, 'a')), strlen("<<too large>>")},
      {doubled, strlen("<<too large>>")},
  };
  for (const auto &test : cases) {
    Diagnostic diagnostic(here, DiagnosticSeverity::Error);
    diagnostic << test.value;
    EXPECT_EQ(diagnostic.str().size(), test.length);
  }
  dosk::raw_buffer_ostream message;
  Diagnostic(FusedLoc::get(&context, {here}, doubled), DiagnosticSeverity::Error).print(message);
  EXPECT_EQ(message.str(), "<<too large>>: error: \n");
  // Only diagnostics omit large attributes. `print` writes the whole text.
  dosk::raw_buffer_ostream stream;
  cases[1].value.print(stream);
  EXPECT_EQ(stream.str().size(), 602'000u);
}

TEST_F(DiagnosticsTest, ShowsTheLineWithItsNotes) {
  SourceBuffer &source = SourceBuffer::add(&context, "file", "first\n\tü second\n");
  Location place = source.at(source.getText().find("second"));
  Diagnostic diagnostic(place, DiagnosticSeverity::Error);
  diagnostic << "wrong";
  diagnostic.attachNote() << "so";
  diagnostic.attachNote(here) << "there";

  std::string text;
  dosk::raw_string_ostream stream(text);
  diagnostic.print(stream);
  // The column counts characters: tab, "ü", space, and then "s" is the fourth, although "ü" has
  // two bytes. The mark line repeats the tab, so it lines up at every tab width. A note without a
  // location takes the one of the error. An unknown location has no line to show.
  EXPECT_EQ(text,
            "file:2:4: error: wrong\n\tü second\n\t  ^\n"
            "file:2:4: note: so\n\tü second\n\t  ^\n"
            "unknown_loc: note: there\n");
}

std::string print(const Diagnostic &diagnostic) {
  std::string text;
  dosk::raw_string_ostream stream(text);
  diagnostic.print(stream);
  return text;
}

TEST_F(DiagnosticsTest, ShowsTheTextThatALocationBelongsTo) {
  SourceBuffer &first = SourceBuffer::add(&context, "file", "first\nsame\n");
  SourceBuffer &second = SourceBuffer::add(&context, "file", "second\nsame\n");
  auto show = [](Location location) { return print(Diagnostic(location, DiagnosticSeverity::Error)); };
  EXPECT_EQ(show(first.at(0)), "file:1:1: error: \nfirst\n^\n");
  EXPECT_EQ(show(second.at(0)), "file:1:1: error: \nsecond\n^\n");
  // A location attribute stores only the file name, which both texts share. So no line can be shown.
  EXPECT_EQ(show(first.at(0).getAttribute()), "file:1:1: error: \n");
}

TEST_F(DiagnosticsTest, ShowsTheRightLineWhileOtherThreadsParse) {
  context.allowUnregisteredDialects();
  context.enableMultithreading();
  std::vector<std::string> shown;
  ScopedDiagnosticHandler handler(engine, [&](Diagnostic &diagnostic) {
    // `shown` has no lock, so this relies on the engine calling the handler for one diagnostic at
    // a time. 4 threads with 500 errors each give 2000 entries.
    shown.push_back(print(diagnostic));
    return dosk::success();
  });
  std::vector<std::thread> threads;
  for (char letter : {'a', 'b', 'c', 'd'})
    threads.emplace_back([this, letter] {
      for (int i = 0; i < 500; ++i)
        EXPECT_FALSE(
            parseSourceText(&context, "file", std::string("\"x.y\"(%") + letter + ") : (i32) -> ()"));
    });
  for (std::thread &thread : threads)
    thread.join();
  EXPECT_EQ(shown.size(), 2000u);
  // The first index is the letter after "value '%" in the message, the second the letter after
  // "(%" in the shown line. They differ if a diagnostic shows the line of another thread's text,
  // since all texts are called "file".
  for (const std::string &text : shown)
    EXPECT_EQ(text[text.find("value '%") + 8], text[text.find("(%") + 2]) << text;
}

TEST_F(DiagnosticsTest, OutlivesATextWithErrors) {
  std::vector<Diagnostic> kept;
  ScopedDiagnosticHandler handler(engine, [&](Diagnostic &diagnostic) {
    kept.push_back(std::move(diagnostic));
    return dosk::success();
  });
  EXPECT_FALSE(parseAttribute(&context, "[1, ?"));
  EXPECT_FALSE(parseSourceText(&context, "file", "%a = \"a.b\"() ({\n"));
  EXPECT_FALSE(parseSourceText(&context, "file", "?"));
  ASSERT_EQ(kept.size(), 3u);
  EXPECT_EQ(print(kept[0]), "attribute or type:1:5: error: expected an attribute\n[1, ?\n    ^\n");
  EXPECT_EQ(print(kept[1]),
            "file:1:16: error: expected '}'\n%a = \"a.b\"() ({\n               ^\n"
            "file:1:15: note: this '{' is still open\n%a = \"a.b\"() ({\n              ^\n");
  EXPECT_EQ(print(kept[2]), "file:1:1: error: expected an operation\n?\n^\n");
}

TEST_F(DiagnosticsTest, PutsTheMarkUnderTheColumnThatATerminalShows) {
  SourceBuffer &source = SourceBuffer::add(&context, "file", "\"漢字 🙂 e\u0301\" ?");
  Location place = source.at(source.getText().find('?'));
  // The "?" is the 11th character, because the accent counts as one. On the screen, the three wide
  // characters take two cells each and the accent none, so 12 cells lie before the mark.
  EXPECT_EQ(print(Diagnostic(place, DiagnosticSeverity::Error)),
            "file:1:11: error: \n\"漢字 🙂 e\u0301\" ?\n            ^\n");
}

TEST_F(DiagnosticsTest, ReplacesControlCharactersWhenPrinted) {
  // The escape character, and U+009B, which terminals treat like escape and "[".
  SourceBuffer &source =
      SourceBuffer::add(&context, "file", std::string("\t\x1B[2J\u009B2J") + '\0' + "?\r\n");
  Diagnostic diagnostic(source.at(source.getText().find('?')), DiagnosticSeverity::Error);
  diagnostic << "\x1B[2J";
  // Each control character is replaced by one visible character, so the mark stands 8 cells behind
  // the tab. The carriage return is not shown.
  EXPECT_EQ(print(diagnostic), "file:1:10: error: \uFFFD[2J\n\t\uFFFD[2J\uFFFD2J\uFFFD?\n\t        ^\n");
}

}  // namespace
}  // namespace pyxo

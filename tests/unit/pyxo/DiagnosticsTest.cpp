#include "pyxo/ir/Diagnostics.h"

#include <gtest/gtest.h>

#include "dosk/Stream.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/SourceBuffer.h"

namespace pyxo {
namespace {

class DiagnosticsTest : public testing::Test {
protected:
  /// A handler that writes down what it sees under its name, and takes it or passes it on.
  DiagnosticEngine::Handler note(std::string name, bool takes) {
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

TEST_F(DiagnosticsTest, LastHandlerIsAskedFirst) {
  ScopedDiagnosticHandler outer(engine, note("outer", true));
  {
    ScopedDiagnosticHandler middle(engine, note("middle", true));
    ScopedDiagnosticHandler inner(engine, note("inner", false));
    (void)emitError(here, "a");
  }
  (void)(emitRemark(here) << "b" << -1 << 'c' << uint8_t(200));
  EXPECT_EQ(log, "inner:a middle:a outer:b-1c200 ");
  EXPECT_EQ(counter.getCount(), 1u);
}

TEST_F(DiagnosticsTest, IsReportedOnceAndOnlyWhenItEnds) {
  ScopedDiagnosticHandler handler(engine, note("", true));
  {
    InFlightDiagnostic first = emitError(here, "a");
    EXPECT_TRUE(failed(dosk::LogicalResult(first)));
    InFlightDiagnostic moved = std::move(first);
    moved << "b";
    EXPECT_EQ(log, "");
    moved.report();
    EXPECT_EQ(log, ":ab ");
    InFlightDiagnostic given = emitError(here, "up");
    given.abandon();
    InFlightDiagnostic inactive;
    inactive << "nothing";
    EXPECT_TRUE(succeeded(dosk::LogicalResult(inactive)));
  }
  EXPECT_EQ(log, ":ab ");
}

TEST_F(DiagnosticsTest, SilenceSwallowsAndDoesNotCount) {
  ScopedDiagnosticHandler handler(engine, note("", true));
  {
    DiagnosticSilence silence;
    EXPECT_TRUE(failed(dosk::LogicalResult(emitError(here, "a"))));
  }
  EXPECT_EQ(log, "");
  EXPECT_EQ(counter.getCount(), 0u);
}

TEST_F(DiagnosticsTest, ShowsTheLineWithItsNotes) {
  SourceBuffer &source = SourceBuffer::add(&context, "file", "first\n\tü second\n");
  Location place = Location::atSource(source.getNumber(), source.getText().find("second"));
  Diagnostic diagnostic(NameLoc::get(StringAttr::get(&context, "name"), place), DiagnosticSeverity::Error);
  diagnostic << "wrong";
  diagnostic.attachNote() << "so";
  diagnostic.attachNote(here) << "there";

  std::string text;
  dosk::raw_string_ostream stream(text);
  diagnostic.print(stream);
  EXPECT_EQ(text,
            "file:2:5: error: wrong\n\tü second\n\t  ^\n"
            "file:2:5: note: so\n\tü second\n\t  ^\n"
            "unknown_loc: note: there\n");
}

}  // namespace
}  // namespace pyxo

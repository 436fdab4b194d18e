/*
 * Checks how values are formatted, whether each kind of stream keeps all bytes, and how the shared
 * outs() and errs() work together. For the latter, the file descriptors are redirected and the
 * text is read back, which shows the order in which it really arrived. Tests that end the process
 * run in a child, whose standard error is compared with a pattern.
 */
#include "dosk/Stream.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "dosk/Process.h"
#include "dosk/SmallVector.h"
#include "dosk/TypeSize.h"

using namespace dosk;

namespace other {

enum class Colour { Red };
// Lies in the namespace of Colour, where argument-dependent lookup finds it, also when a
// std::optional prints its content.
raw_ostream &operator<<(raw_ostream &stream, Colour) { return stream << "red"; }

}  // namespace other

namespace {

/// Redirects standard output and standard error to one temporary file, until the object is destroyed.
class CapturedFiles {
public:
  // The duplicates keep the original targets open. Without them the destructor could not undo the
  // redirection.
  CapturedFiles() : file(std::tmpfile()), output(dup(STDOUT_FILENO)), error(dup(STDERR_FILENO)) {
    // Text that is already buffered must leave before the redirection, or it would end up in the
    // captured file.
    std::fflush(stdout);
    outs().flush();
    // Both descriptors share one open file and thus one offset, so their texts follow each other
    // instead of overwriting each other.
    dup2(fileno(file), STDOUT_FILENO);
    dup2(fileno(file), STDERR_FILENO);
  }
  ~CapturedFiles() {
    // Must come before the redirection ends, so that leftover text goes to the file and not to the
    // real output.
    outs().flush();
    dup2(output, STDOUT_FILENO);
    dup2(error, STDERR_FILENO);
    close(output);
    close(error);
    std::fclose(file);
  }

  std::string getText() const {
    // Seeking to the end yields the size, and pread leaves the offset there, so later output is
    // still appended. Nothing is flushed here: the result shows only what has reached the file.
    std::string text(static_cast<size_t>(lseek(fileno(file), 0, SEEK_END)), '\0');
    EXPECT_EQ(pread(fileno(file), text.data(), text.size(), 0), static_cast<ssize_t>(text.size()));
    return text;
  }

private:
  std::FILE *file;
  int output;
  int error;
};

}  // namespace

TEST(Stream, WritesValuesOfEveryKind) {
  std::string text;
  raw_string_ostream stream(text);
  auto print = [&](const auto &value) {
    text.clear();
    stream << value;
    return text;
  };
  EXPECT_EQ(print('c'), "c");
  EXPECT_EQ(print("text"), "text");
  // The length is given explicitly, because the literal contains a zero byte that must be written
  // like any other.
  EXPECT_EQ(print(std::string("a\0b", 3)).size(), 3u);
  EXPECT_EQ(print(StringRef()), "");
  EXPECT_EQ(print(int8_t(65)), "65") << "an int8_t is printed as a number";
  EXPECT_EQ(print(INT64_MIN), "-9223372036854775808");
  EXPECT_EQ(print(UINT64_MAX), "18446744073709551615");
  EXPECT_EQ(print(true), "1");
  EXPECT_EQ(print(0.1), "0.1");
  EXPECT_EQ(print(0.1f), "0.1");
  EXPECT_EQ(print(other::Colour::Red), "red");
  EXPECT_EQ(print(std::optional(other::Colour::Red)), "red");
  EXPECT_EQ(print(std::optional<int>()), "none");
  text.clear();
  stream.indent(70) << '|';
  EXPECT_EQ(text, std::string(70, ' ') + "|");
}

TEST(Stream, ABufferCanAppendItsOwnText) {
  std::string expected(1000, 'a');
  raw_buffer_ostream stream;
  stream << expected;
  for (int i = 0; i < 4; ++i) {
    // The left operand of `<<` is evaluated first, so str() already includes the 'b': 1000
    // characters become 2002. The text to append belongs to the very buffer that has to grow for
    // it.
    stream << 'b' << stream.str();
    expected += 'b';
    expected += expected;
    ASSERT_EQ(stream.str(), expected);
  }
}

/// Writes pieces that fit into a buffer, pieces that cross its end, and pieces larger than a buffer.
TEST(Stream, EveryStreamKeepsEveryByte) {
  std::string expected, inString;
  raw_string_ostream stringStream(inString);
  raw_buffer_ostream bufferStream;
  std::FILE *file = std::tmpfile();
  {
    // The stream is destroyed at the end of this block, which writes out its buffer before the
    // file is read below.
    raw_fd_ostream fileStream(fileno(file));
    // The sizes run 0, 1, 2, 4, 7, 11, 17 and so on, growing by about half each time.
    for (size_t size = 0; size < 40000; size = size * 3 / 2 + 1) {
      std::string piece(size, static_cast<char>('a' + size % 26));
      expected += piece + std::to_string(size) + '\n';
      for (raw_ostream *stream :
           std::initializer_list<raw_ostream *>{&stringStream, &bufferStream, &fileStream}) {
        *stream << piece << size << '\n';
        // tell() also counts bytes that still wait in a buffer.
        ASSERT_EQ(stream->tell(), expected.size());
      }
      ASSERT_EQ(inString, expected) << "a string stream has no buffer";
      ASSERT_EQ(bufferStream.str(), expected);
    }
  }
  // Has room for one byte more than expected, so that surplus output in the file is noticed.
  std::string inFile(expected.size() + 1, '\0');
  inFile.resize(static_cast<size_t>(pread(fileno(file), inFile.data(), inFile.size(), 0)));
  EXPECT_EQ(inFile, expected);
  std::fclose(file);
}

TEST(Stream, RemembersThatAWriteFailed) {
  // No file has the descriptor -1, so the write fails once the buffer is flushed.
  raw_fd_ostream stream(-1);
  stream << "text";
  stream.flush();
  EXPECT_TRUE(stream.hasError());
}

TEST(Stream, OutputAndErrorsKeepTheirOrder) {
  CapturedFiles files;
  outs() << "output " << 1 << "\n";
  // Nothing flushes outs() explicitly. Writing to errs() has to push out the waiting line first,
  // or "error 2" would precede "output 1".
  errs() << "error " << 2 << "\n";
  outs() << "output 3\n";
  // "output 3" may still be buffered at this point and must come out before the lines that follow.
  leadOutsToErrs(true);
  outs() << "output 4\n";
  EXPECT_EQ(files.getText(), "output 1\nerror 2\noutput 3\noutput 4\n")
      << "output that is redirected to errors needs no flush";
  leadOutsToErrs(false);
  outs() << "output 5";
  outs().flush();
  EXPECT_EQ(files.getText(), "output 1\nerror 2\noutput 3\noutput 4\noutput 5");
}

TEST(Stream, CapturesTheOutputOfOneThread) {
  CapturedFiles files;
  {
    OutsCapture outer;
    outs() << "a\n";
    {
      OutsCapture inner;
      outs() << "b\nc";
      // The unfinished "c" is left out. As the checks below show, it reaches neither the outer
      // capture nor the file.
      EXPECT_EQ(inner.str(), "b\n");
    }
    // The captures belong to the thread that created them, so this line goes to the file.
    std::thread([] { outs() << "d\n"; }).join();
    outs() << "e\n";
    EXPECT_EQ(outer.str(), "a\ne\n");
  }
  outs() << "f\n";
  outs().flush();
  EXPECT_EQ(files.getText(), "d\nf\n");
}

TEST(Stream, StaticObjectsCanWriteWhenTheyAreDestroyed) {
  struct Farewell {
    ~Farewell() { outs() << "so long\nand thanks"; }
  };
  auto run = [] {
    dup2(STDERR_FILENO, STDOUT_FILENO);  // EXPECT_EXIT reads standard error
    static Farewell early;
    outs() << "hello\n";
    // Static objects are destroyed in reverse order, so `late` writes before `early`. The latter
    // was constructed before this function used outs(), yet must still be able to write. Neither
    // text ends its line, hence "thanksso" in the pattern.
    static Farewell late;
    std::exit(0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "^hello\nso long\nand thanksso long\nand thanks$");
}

TEST(Stream, LinesOfThreadsStayWhole) {
  CapturedFiles files;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([i] {
      for (int line = 0; line < 1000; ++line)
        (i % 2 ? outs() : errs()) << "thread " << i << " writes"
                                  << " a line\n";
    });
  for (std::thread &thread : threads)
    thread.join();
  outs().flush();
  std::vector<StringRef> lines;
  std::string text = files.getText();
  lines = splitAtEach(text, "\n");
  // Four threads write 1000 lines each, and the empty piece after the last newline is the 4001st.
  ASSERT_EQ(lines.size(), 4001u);
  lines.pop_back();
  // The length catches a mixture with proper ends: 7 for "thread ", 1 for the digit, and 7 each
  // for " writes" and " a line" make 22.
  for (StringRef line : lines)
    ASSERT_TRUE(line.starts_with("thread ") && line.ends_with(" writes a line") && line.size() == 22) << line;
}

TEST(ProcessDeathTest, NoOutputIsLostAtTheEnd) {
  auto end = [] {
    dup2(STDERR_FILENO, STDOUT_FILENO);
    // The second piece has no newline, so it must be written when the process exits.
    outs() << "a line\nand a piece";
    std::exit(3);
  };
  EXPECT_EXIT(end(), testing::ExitedWithCode(3), "^a line\nand a piece$");
}

TEST(ProcessDeathTest, FatalErrorsSayWhy) {
  auto fail = [] {
    // EXPECT_EXIT reads only standard error. So this redirects standard output to standard error, to check
    // that no output is lost.
    dup2(STDERR_FILENO, STDOUT_FILENO);
    // The pattern below requires this line ahead of the error message, so reporting the error has
    // to flush outs() first.
    outs() << "before\n";
    report_fatal_error("Arguments are not equal", true);
  };
  EXPECT_EXIT(fail(), testing::KilledBySignal(SIGABRT), "^before\nfatal error: Arguments are not equal\n$");
  // A scalable size has no fixed value, so converting it to an integer ends the process, while a
  // fixed size converts to its number.
  EXPECT_DEATH((void)uint64_t(TypeSize::getScalable(8)), "fatal error: ");
  EXPECT_EQ(TypeSize::getFixed(8), 8u);
}

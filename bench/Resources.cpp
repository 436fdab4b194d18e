/*
 * Times how fast text and bytecode with one large resource are read and written, and reports the
 * memory that this adds. The text is built once, on first use, and all but the plain encoder take
 * their input from it. The readers get a fresh context and a fresh copy of the input in each
 * iteration, while the writers read once before the loop and then only repeat the output, which is
 * thrown away.
 */
#include <benchmark/benchmark.h>

#include "bench/Memory.h"
#include "dosk/Base64.h"
#include "host/Session.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/text/Printer.h"

// Measures a constant whose elements are a resource of 100 MB. For comparison, also measures the unavoidable
// work: decoding and encoding the text.

namespace {

// Eight times the element count in the type that `Text` writes: 12500000 * 8 = 100000000. Change
// both together.
constexpr size_t dataSize = 100'000'000;

struct Text {
  Text() {
    std::string bytes(dataSize, '\0');
    // Sets one byte in eight, so that neighboring elements differ: byte 8 becomes 31, byte 16
    // becomes 62, and byte 72 gets 279 cut to 23.
    for (size_t i = 0; i < dataSize; i += 8)
      bytes[i] = static_cast<char>(i / 8 * 31);
    encoded = dosk::encodeBase64(bytes);
    file =
        "\"some.op\"() {value = #test.e1di64_elements<numbers> : tensor<12500000xi64>} : () -> ()\n"
        "resources {test = {numbers = [8, \"" +
        encoded + "\"]}}\n";
  }
  std::string encoded;
  std::string file;
};
const Text &getText() {
  static const Text text;
  return text;
}

/// Reports in megabytes how much memory was added since `memory` was created: resident memory at its peak,
/// and what is still allocated.
void countMemory(benchmark::State &state, const pyxo::bench::MemoryMeter &memory) {
  state.counters["peak"] = static_cast<double>(memory.getPeak()) / 1e6;
  state.counters["held"] = static_cast<double>(memory.getHeld()) / 1e6;
}

/// A stream that discards everything.
struct Nowhere : dosk::raw_ostream {
  void writeSlowly(const char *, size_t size) override { flushed += size; }
};

pyxo::OwnedOperation read(benchmark::State &state, pyxo::PYXOContext &context, std::string text) {
  pyxo::OwnedOperation module = pyxo::parseSourceText(&context, "benchmark", std::move(text));
  if (!module)
    state.SkipWithError("the text is wrong");
  return module;
}

// Counts the decoded bytes and not the longer Base64 text, so that the rates of the benchmarks can
// be compared.
void countBytes(benchmark::State &state) {
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * dataSize));
}

void decodeBase64(benchmark::State &state) {
  const std::string &text = getText().encoded;
  for (auto _ : state) {
    // Plain `new` leaves the bytes unset, so no time goes into clearing them.
    std::unique_ptr<char[]> bytes(new char[dosk::getDecodedBase64Size(text)]);
    benchmark::DoNotOptimize(dosk::decodeBase64(text, bytes.get()));
  }
  countBytes(state);
}

void readText(benchmark::State &state) {
  for (auto _ : state) {
    state.PauseTiming();
    std::string text = getText().file;
    auto context = pyxo::host::makeContext();
    // Starts after the copy of the text and the context exist, so that neither counts as added.
    pyxo::bench::MemoryMeter memory;
    state.ResumeTiming();
    pyxo::OwnedOperation module = read(state, *context, std::move(text));
    // Counted while the module is alive, so `held` includes it. Since the clock runs again before
    // the iteration ends, freeing the module and the context is timed.
    state.PauseTiming();
    countMemory(state, memory);
    state.ResumeTiming();
  }
  countBytes(state);
}

void encodeBase64(benchmark::State &state) {
  std::string bytes(dataSize, 'x');
  for (auto _ : state)
    benchmark::DoNotOptimize(dosk::encodeBase64(bytes));
  countBytes(state);
}

void writeText(benchmark::State &state) {
  auto context = pyxo::host::makeContext();
  pyxo::OwnedOperation module = read(state, *context, getText().file);
  // Starts after reading, so the counters show what printing adds, over all iterations together.
  pyxo::bench::MemoryMeter memory;
  for (auto _ : state) {
    Nowhere stream;
    pyxo::printOperation(module.get(), stream);
  }
  countMemory(state, memory);
  countBytes(state);
}

void writeBytecode(benchmark::State &state) {
  auto context = pyxo::host::makeContext();
  pyxo::OwnedOperation module = read(state, *context, getText().file);
  pyxo::bench::MemoryMeter memory;
  for (auto _ : state) {
    Nowhere stream;
    benchmark::DoNotOptimize(pyxo::writeBytecode(module.get(), stream));
  }
  countMemory(state, memory);
  countBytes(state);
}

void readBytecode(benchmark::State &state) {
  std::string bytes;
  {
    // This block frees the first context and module before the loop; only `bytes` stays.
    auto context = pyxo::host::makeContext();
    pyxo::OwnedOperation module = read(state, *context, getText().file);
    dosk::raw_string_ostream stream(bytes);
    benchmark::DoNotOptimize(pyxo::writeBytecode(module.get(), stream));
  }
  for (auto _ : state) {
    state.PauseTiming();
    std::string copy = bytes;
    auto context = pyxo::host::makeContext();
    pyxo::bench::MemoryMeter memory;
    state.ResumeTiming();
    pyxo::OwnedOperation module = pyxo::readBytecode(std::move(copy), "benchmark", context.get());
    state.PauseTiming();
    countMemory(state, memory);
    state.ResumeTiming();
  }
  countBytes(state);
}

BENCHMARK(decodeBase64)->Unit(benchmark::kMillisecond);
BENCHMARK(readText)->Unit(benchmark::kMillisecond);
BENCHMARK(encodeBase64)->Unit(benchmark::kMillisecond);
BENCHMARK(writeText)->Unit(benchmark::kMillisecond);
BENCHMARK(writeBytecode)->Unit(benchmark::kMillisecond);
BENCHMARK(readBytecode)->Unit(benchmark::kMillisecond);

}  // namespace

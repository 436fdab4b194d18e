// Runs the cases in tests/cases in this process, and reports those whose output differs from the expected
// output.

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <fstream>
#include <thread>

#include "host/Session.h"
#include "tests/runner/CaseRun.h"
#include "tests/runner/CrashNote.h"
#include "tests/runner/Difference.h"

using namespace pyxo::tests;

namespace {

/// A selected case and its result.
struct Job {
  // Both references point into the vector that `chooseJobs` received, so that vector must outlive
  // the jobs and must not grow or shrink while they exist.
  const CaseFile &file;
  Case &test;
  CaseResult result;

  std::string getTitle() const { return file.path + ":" + std::to_string(test.line) + ": " + test.name; }
  bool hasPassed() const { return result.actual == test.expected && result.roundTripFault.empty(); }
};

}  // namespace

/// Selects the cases whose path or name contains one of the words; without words, all cases.
static std::vector<Job> chooseJobs(std::vector<CaseFile> &files, const std::vector<std::string> &words) {
  std::vector<Job> jobs;
  for (CaseFile &file : files) {
    for (Case &test : file.cases) {
      Job job = {file, test, {}};
      // The words are searched for in the whole title, so a word such as `:12:` selects by line
      // number.
      std::string title = job.getTitle();
      if (words.empty() || std::any_of(words.begin(), words.end(), [&](const std::string &word) {
            return title.find(word) != std::string::npos;
          }))
        jobs.push_back(std::move(job));
    }
  }
  return jobs;
}

// Each thread takes the next free index from the shared counter, so no two threads write to the
// same job. The function returns only when all jobs are done, because the destructor of
// `std::jthread` joins. `threads` must be declared after `next`, so that the threads end before
// the counter is destroyed.
static void runAll(std::vector<Job> &jobs) {
  std::atomic<size_t> next = 0;
  std::vector<std::jthread> threads;
  // `hardware_concurrency` may return 0 if the number is unknown; one thread must still run.
  for (unsigned count = std::max(1u, std::thread::hardware_concurrency()); count != 0; --count) {
    threads.emplace_back([&] {
      for (size_t index; (index = next++) < jobs.size();) {
        // `CrashNote` keeps only a pointer to the text, so the title needs a variable that lives
        // longer than the note.
        std::string title = jobs[index].getTitle();
        CrashNote note(title);
        jobs[index].result = runCase(jobs[index].test, jobs[index].file.options);
      }
    });
  }
}

static void report(const Job &job) {
  std::printf("%s\n", job.getTitle().c_str());
  if (job.result.actual != job.test.expected)
    std::printf("%s", escape(describeDifference(job.test.expected, job.result.actual)).c_str());
  if (!job.result.roundTripFault.empty())
    std::printf("%s\n", escape(job.result.roundTripFault).c_str());
  std::printf("\n");
}

// Writes the results into the cases through the references in the jobs, which also changes what
// `getText` returns for their files. Returns how many expectations differed.
static size_t update(std::vector<CaseFile> &files, std::vector<Job> &jobs) {
  size_t count = 0;
  for (Job &job : jobs) {
    count += job.test.expected != job.result.actual;
    job.test.expected = job.result.actual;
  }
  for (const CaseFile &file : files) {
    // Examples in documents are not updated automatically.
    if (!file.path.ends_with(".cases"))
      continue;
    // Compares with the file as it is on disk now, so that a file is only written if its text
    // changes.
    auto before = CaseFile::read(file.path);
    if (succeeded(before) && before->getText() != file.getText())
      std::ofstream(getFullPath(file.path), std::ios::binary) << file.getText();
  }
  return count;
}

int main(int argumentCount, char **argumentValues) {
  std::vector<std::string> words(argumentValues + 1, argumentValues + argumentCount);
  // Removes the option wherever it stands, so that it isn't taken for a word to search for.
  bool isUpdating = std::erase(words, "--update") != 0;
  if (!words.empty() && words.front().starts_with("--")) {
    std::puts(
        "usage: cases [--update] [WORD]...\n\n"
        "Runs the cases with one of the words in their path or name; all without a word.\n"
        "--update writes what came out into their files.");
    // Asking for help is a success with exit code 0; any other leading option ends with 1.
    return words.front() != "--help";
  }

  pyxo::host::registerPasses();
  std::vector<CaseFile> files = readCaseFiles();
  std::vector<Job> jobs = chooseJobs(files, words);
  runAll(jobs);
  // Must come before the failures are counted. Afterwards the expected and actual output agree, so
  // only faults of the round trip still fail.
  if (isUpdating)
    std::printf("%zu expectations updated\n", update(files, jobs));

  size_t failures = 0;
  for (const Job &job : jobs) {
    if (job.hasPassed())
      continue;
    report(job);
    ++failures;
  }
  std::printf("%zu cases, %zu failed\n", jobs.size(), failures);
  // A run without any cases also fails, so that a mistyped word doesn't look like a success.
  return failures != 0 || jobs.empty();
}

#pragma once

#include <functional>

#include "generator/emit/Files.h"

namespace generator {

/// Runs `define`, and returns its definitions as one file. `path` is the path of this file without the
/// extension.
DefinitionFile defineFile(std::string path, const std::function<void()> &define);
/// Runs all definitions that are linked to this program. The files are sorted by name.
std::deque<DefinitionFile> defineAll();

/// The result of `generate`. If there are problems, the files are incomplete and must not be written.
struct Generation {
  std::vector<GeneratedFile> files;
  Problems problems;
};
Generation generate(const std::deque<DefinitionFile> &files, const LibraryDescription &library);

}  // namespace generator

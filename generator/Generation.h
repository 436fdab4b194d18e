#pragma once

#include <functional>

#include "generator/emit/Files.h"

namespace generator {

/// Runs definitions as those of one file; `path` is where it stands, without the extension.
DefinitionFile defineFile(std::string path, const std::function<void()> &define);
/// Runs the definitions that are linked to this program, file by file, in the order of their names.
std::deque<DefinitionFile> defineAll(const LibraryDescription &library);

/// What comes of definitions. Files are worth writing only when there are no problems.
struct Generation {
  std::vector<GeneratedFile> files;
  Problems problems;
};
Generation generate(const std::deque<DefinitionFile> &files, const LibraryDescription &library);

}  // namespace generator

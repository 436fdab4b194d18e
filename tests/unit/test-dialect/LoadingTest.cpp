#include <gtest/gtest.h>
#include <link.h>

#include <string_view>

#ifndef __SANITIZE_ADDRESS__  // With the sanitizer, every library has global constructors.

namespace {

/// Returns the number of functions that the system runs when it loads the library. Returns nothing if the
/// library is not loaded.
std::optional<size_t> countConstructors(std::string_view library) {
  for (const link_map *loaded = _r_debug.r_map; loaded; loaded = loaded->l_next)
    if (std::string_view(loaded->l_name).find(library) != std::string_view::npos)
      for (const ElfW(Dyn) *entry = loaded->l_ld; entry->d_tag != DT_NULL; ++entry)
        if (entry->d_tag == DT_INIT_ARRAYSZ)
          return entry->d_un.d_val / sizeof(void (*)());
  return std::nullopt;
}

/// Global constructors would slow down the start of each program that links the library. In a static library,
/// objects that register themselves could also be lost.
TEST(LoadingTest, LibrariesHaveNoGlobalConstructors) {
  for (const char *library : {"libtest.so", "libpyxo.so", "libdosk.so"})
    // The compiler adds one function to each library.
    EXPECT_EQ(countConstructors(library), 1u)
        << "To see which files construct something: nm " << library << " | grep _GLOBAL__sub_I";
}

}  // namespace

#endif

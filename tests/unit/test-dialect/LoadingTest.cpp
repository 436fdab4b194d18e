#include <gtest/gtest.h>
#include <link.h>

#include <string_view>

#ifndef __SANITIZE_ADDRESS__  // which has functions of its own there

namespace {

/// The number of functions that the system runs when it loads the library; none when it has loaded no such
/// library.
std::optional<size_t> countConstructors(std::string_view library) {
  for (const link_map *loaded = _r_debug.r_map; loaded; loaded = loaded->l_next)
    if (std::string_view(loaded->l_name).find(library) != std::string_view::npos)
      for (const ElfW(Dyn) *entry = loaded->l_ld; entry->d_tag != DT_NULL; ++entry)
        if (entry->d_tag == DT_INIT_ARRAYSZ)
          return entry->d_un.d_val / sizeof(void (*)());
  return std::nullopt;
}

/// A static library would lose what constructs itself, and each program that links it would pay.
TEST(LoadingTest, ConstructNothing) {
  for (const char *library : {"libtest.so", "libpyxo.so", "libdosk.so"})
    // Each has one function of the compiler's.
    EXPECT_EQ(countConstructors(library), 1u)
        << "To see which files construct something: nm " << library << " | grep _GLOBAL__sub_I";
}

}  // namespace

#endif

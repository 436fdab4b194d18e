#pragma once

#include <string>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/Export.h"
#include "dosk/Result.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Bytes as text in the standard alphabet: three bytes to four characters, the last group padded with "=".
DOSK_EXPORT std::string encodeBase64(StringRef bytes);

/// How many bytes a text gives, if it is well-formed.
DOSK_EXPORT size_t getDecodedBase64Size(StringRef text);
/// Decodes into memory that the caller has made room for. Fails on everything that `encodeBase64` would not
/// write.
DOSK_EXPORT LogicalResult decodeBase64(StringRef text, char *bytes);
DOSK_EXPORT LogicalResult decodeBase64(StringRef text, std::vector<char> &bytes);

}  // namespace dosk

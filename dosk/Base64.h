#pragma once

#include <string>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/Export.h"
#include "dosk/Result.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Encodes bytes in the standard alphabet: four characters for three bytes, padded with "=".
DOSK_EXPORT std::string encodeBase64(StringRef bytes);

/// The number of bytes that a well-formed text decodes to.
DOSK_EXPORT size_t getDecodedBase64Size(StringRef text);
/// Decodes into memory of at least `getDecodedBase64Size(text)` bytes. Fails for every text that
/// `encodeBase64` doesn't write.
DOSK_EXPORT LogicalResult decodeBase64(StringRef text, char *bytes);
DOSK_EXPORT LogicalResult decodeBase64(StringRef text, std::vector<char> &bytes);

}  // namespace dosk

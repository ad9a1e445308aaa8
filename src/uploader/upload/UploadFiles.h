// The files of an upload: which must be converted, and which may be deleted.
#pragma once

#include <optional>
#include <string>
#include <utility>

#include "uploader/host/HostContract.h"

struct UploadFile {
  std::u16string originalPath;  // only of a file that is converted
  std::u16string uploadPath;    // the host's file, or the converted one once it is there
  std::u16string message;
  bool converted = false;
  size_t item = 0;  // which of the host's

  const std::u16string& GetSource() const { return converted ? originalPath : uploadPath; }
};

// The host makes larger photos so large.
inline constexpr int kLargestSide = 2048;

// Other formats than the four common ones, and what is too large.
bool NeedsConversion(const HostCallbacks& host, DWORD format, const std::u16string& path);
bool IsTooLarge(const HostCallbacks& host, const std::u16string& path);

// The same under all names of a file. None when it isn't there.
using FileIdentity = std::pair<DWORD, uint64_t>;
std::optional<FileIdentity> GetFileIdentity(const std::u16string& path);

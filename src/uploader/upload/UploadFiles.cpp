#include "uploader/upload/UploadFiles.h"

#include "platform/files/Files.h"
#include "platform/text/Unicode.h"

bool IsTooLarge(const HostCallbacks& host, const std::u16string& path) {
  HostImageInfo info = {};
  host.GetImageInfo(platform::Utf8(path).c_str(), &info);
  return info.width > kLargestSide || info.height > kLargestSide;
}

bool NeedsConversion(const HostCallbacks& host, DWORD format, const std::u16string& path) {
  bool isCommon = format == kHostFormatJpg || format == kHostFormatPng || format == kHostFormatGif ||
                  format == kHostFormatTiff;
  return !isCommon || IsTooLarge(host, path);
}

std::optional<FileIdentity> GetFileIdentity(const std::u16string& path) {
  HANDLE file = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                            OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return std::nullopt;
  BY_HANDLE_FILE_INFORMATION info = {};
  bool isKnown = GetFileInformationByHandle(file, &info);
  CloseHandle(file);
  if (!isKnown) return std::nullopt;
  return FileIdentity(info.dwVolumeSerialNumber, uint64_t{info.nFileIndexHigh} << 32 | info.nFileIndexLow);
}

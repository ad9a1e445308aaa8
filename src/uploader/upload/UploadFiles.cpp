#include "uploader/upload/UploadFiles.h"

#include <sys/stat.h>

#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"

namespace {

constexpr int kLargestSide = 2048;

}  // namespace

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

std::u16string FileNameFromPath(const std::u16string& path) {
  return path.substr(path.find_last_of(u"\\/") + 1);
}

bool FileExists(const std::u16string& path) {
  return GetFileAttributesW(path.c_str()) != INVALID_FILE_ATTRIBUTES;
}

std::optional<FileIdentity> GetFileIdentity(const std::u16string& path) {
  struct stat info;
  if (stat(platform::LocalPath(path).c_str(), &info) != 0) return std::nullopt;
  return FileIdentity(info.st_dev, info.st_ino);
}

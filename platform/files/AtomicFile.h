// The whole content of a file, read or replaced in one step: the old file stays whole until the new one is
// complete.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// None, with the last error set, when the file can't be read to its end, or as far as somebody wants it.
std::optional<std::string> ReadFileContent(const char16_t* path, size_t most = SIZE_MAX);

// Writes a new file beside the old one and renames it over it: a failure (a full disk, a write-protected
// file) answers false with the last error set and keeps the old content. The file keeps its mode, and a link
// still leads to its target.
bool ReplaceFileContent(const char16_t* path, std::string_view content);

// A file that is written under a passing name in the folder of its target (a local path). Only Commit gives
// it the target's name; without it, it is gone in the end. Each step answers false with the last error set.
class StagedFile {
 public:
  explicit StagedFile(std::string target) : m_target(std::move(target)) {}
  ~StagedFile();
  StagedFile(const StagedFile&) = delete;

  bool Create(mode_t mode);
  bool Write(std::string_view bytes);
  bool Commit(bool replace);
  int Descriptor() const { return m_file; }

 private:
  std::string m_target, m_name;
  int m_file = -1;
};

// Renames a local file or folder and never replaces another; false with errno set.
bool RenameWithoutReplacing(const std::string& from, const std::string& to);

}  // namespace platform

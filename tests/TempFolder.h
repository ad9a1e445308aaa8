// A folder of the test's own that goes with it.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/Paths.h"

namespace tests {

struct TempFolder {
  std::string path = (std::filesystem::temp_directory_path() / "test-XXXXXX").native();

  TempFolder() {
    if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder");
  }
  ~TempFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
  }
  TempFolder(const TempFolder&) = delete;

  std::u16string Drive() const { return platform::DrivePath(path); }
};

}  // namespace tests

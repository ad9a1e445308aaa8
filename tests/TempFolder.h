// A folder of the test's own that goes with it, and plain reading and writing for what lies in it.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/files/Paths.h"

namespace tests {

// Owns one folder on disk from construction to destruction; a test declares it as a local and
// builds the paths of its files from path.
struct TempFolder {
  std::string path = (std::filesystem::temp_directory_path() / "test-XXXXXX").native();

  // The initializer of path is only a template: mkdtemp creates the folder and writes its final
  // name over the six X's in the same buffer.
  TempFolder() {
    if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder");
  }
  ~TempFolder() {
    // With an error_code a failed removal isn't thrown, which in a destructor would end the
    // program.
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
  }
  // A copy would remove the same folder while the other object still uses it.
  TempFolder(const TempFolder&) = delete;

  std::u16string Drive() const { return platform::DrivePath(path); }

  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (auto& entry : std::filesystem::directory_iterator(path)) names.push_back(entry.path().filename());
    // A directory is listed in no fixed order, so the names are sorted to be comparable.
    std::sort(names.begin(), names.end());
    return names;
  }
};

inline void WriteText(const std::string& path, const std::string& text) {
  std::ofstream(path, std::ios::binary) << text;
}

inline std::string ReadText(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace tests

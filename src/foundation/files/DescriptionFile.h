// The file "descript.ion" of a folder, which gives each of its files a description of one line. File managers
// share it, so lines and parts of lines that others wrote are kept. All texts in it are narrow; with the OEM
// flag descriptions are stored in the OEM code page.
#pragma once

#include <optional>
#include <string>

#include "foundation/Containers.h"
#include "platform/Types.h"

// The description of the file in its folder's list, an array-new text; null when it has none.
char* ReadFileDescription(const char16_t* path, BOOL oem);

// Null or an empty text takes the description away, and the last one to go takes the list with it. On failure
// the list stays as it was.
BOOL WriteFileDescription(const char16_t* path, const char* description, BOOL hidden, BOOL oem);

// A whole list in memory. Its destructor writes it when something changed.
class DescriptionFile {
 public:
  struct Pair {
    std::string name;
    std::optional<std::string> description;

    // Turned round: the lists are written from Z to A.
    bool operator<(const Pair& other) const;
    bool operator==(const Pair& other) const;
  };

  // The path is that of the list itself. Without `load` it starts empty.
  DescriptionFile(const char16_t* path, BOOL hidden, BOOL oem, BOOL load);
  ~DescriptionFile();
  DescriptionFile(const DescriptionFile&) = delete;

  void SetDescription(const char* name, const char* description);
  void RemoveDescription(const char* name);
  // As stored, and ours until the entry changes; null when there is none.
  const char* GetDescription(const char* name) const;

 private:
  void Load();

  STable<Pair> m_entries;
  std::string m_otherLines;  // those that describe no file, to the letter
  bool m_isModified = false;
  bool m_isUnreadable = false;  // a list is there that we couldn't read, and so mustn't replace
  BOOL m_bHidden, m_bOem;
  std::u16string m_path;
};

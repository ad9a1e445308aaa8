// Files that crashed a decoder. Once the user agrees, no plug-in sees them again, in this process and in
// later ones.
#pragma once

#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/Containers.h"
#include "foundation/registry/RegistryKey.h"
#include "plugins/PlugInRecords.h"

class Quarantine {
 public:
  // The one that there is.
  static Quarantine& Get();

  bool Contains(const IDP_OpenRequestS& request);

  // Which file an open image handle belongs to, so that a crash that only knows the handle can name it.
  void RegisterOpenImage(void* image, const IDP_OpenRequestS& request);
  // Answers that file, or nothing.
  std::u16string UnregisterOpenImage(void* image);

  // Asks whether to add the file, unless nobody is there to answer; true when it was added. No lock is held
  // while the question is shown.
  bool OfferOpenImage(void* image, bool unattended);
  bool OfferFile(const std::u16string& path, bool unattended);

  // Lets the user take files out, and turn all of this off.
  void ShowDialog(HWND parent);

  // What the dialog does. Files are paths in the ANSI code page, as the list holds them; they are removed
  // from the stored list only by Save.
  bool IsEnabled();
  std::vector<std::string> ReadFiles();
  void Remove(const std::string& file);
  void Save(const std::vector<std::string>& removed, bool enabled);

 private:
  void ReadSettings();
  void ReadFileNames();
  void RemoveFileName(const std::string& file);

  std::mutex m_lock;
  bool m_read = false;
  bool m_enabled = true;
  Table<char> m_fileNames;  // full paths in the ANSI code page
  std::unordered_map<void*, std::u16string> m_openImages;
};

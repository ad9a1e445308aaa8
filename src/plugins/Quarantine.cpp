/*
 * Keeps a list of files in the user's registry and checks open requests against it. A second
 * table, only in memory, leads from open image handles to paths, so that an offer made for a
 * handle ends in the same question as one made for a file. One mutex guards both tables and the
 * switch. The private helpers don't take it: their callers must hold it already, and it can't be
 * taken twice. The stored list is read again before each write, because other processes share it.
 */
#include "plugins/Quarantine.h"

#include "foundation/StartOrder.h"
#include "foundation/files/PathHelpers.h"
#include "foundation/text/TextConvert.h"
#include "platform/Errors.h"
#include "platform/dialog/MessageBox.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"
#include "plugins/PlugInTexts.h"

namespace {

constexpr char16_t kSettings[] = u"Software\\QEL Systems\\PlugIns\\V2\\Quarantine";

}  // namespace

START_ORDER(kStartQuarantine) Quarantine g_quarantine;

Quarantine& Quarantine::Get() { return g_quarantine; }

namespace {

// Pictures from memory have names without a folder; they are nobody's file.
bool IsFilePath(const char16_t* path) {
  return path && std::u16string_view(path).find(u'\\') != std::u16string_view::npos;
}

}  // namespace

// The registry is asked at the first use, not while the module loads.
void Quarantine::ReadSettings() {
  // Only the first call reads the switch, so a change made by another process isn't noticed in
  // this one.
  if (m_read) return;
  m_read = true;
  m_enabled = CRegistryKey(HKEY_CURRENT_USER, kSettings).QueryDWORD(u"enable", 1) != 0;
  ReadFileNames();
}

void Quarantine::ReadFileNames() {
  // What can't be read leaves the list of this process as it is.
  Table<char> names;
  if (CRegistryKey(HKEY_CURRENT_USER, kSettings).QueryMultiStringA(u"quarantinedfiles", names) !=
      ERROR_SUCCESS)
    return;
  m_fileNames.DeleteAll();
  m_fileNames.m_bOwnsItems = TRUE;
  for (int i = 0; i < names.m_nCount; ++i) m_fileNames.Add(DuplicateStringA(names.GetAt(i)));
}

bool Quarantine::Contains(const IDP_OpenRequestS& request) {
  std::lock_guard guard(m_lock);
  ReadSettings();
  if (!m_enabled || !IsFilePath(request.name)) return false;
  for (int i = 0; i < m_fileNames.m_nCount; ++i)
    if (_wcsicmp(platform::FromCodePage(CP_ACP, m_fileNames.GetAt(i)).c_str(), request.name) == 0)
      return true;
  return false;
}

void Quarantine::RegisterOpenImage(void* image, const IDP_OpenRequestS& request) {
  if (!image || !IsFilePath(request.name)) return;
  std::lock_guard guard(m_lock);
  // A known handle keeps its first path, so it must be unregistered before its value can stand for
  // another file.
  m_openImages.emplace(image, request.name);
}

std::u16string Quarantine::UnregisterOpenImage(void* image) {
  std::lock_guard guard(m_lock);
  // Looks up and removes in one step; an unknown handle gives an empty path.
  auto entry = m_openImages.extract(image);
  return entry ? std::move(entry.mapped()) : std::u16string();
}

bool Quarantine::OfferOpenImage(void* image, bool unattended) {
  std::u16string path;
  {
    std::lock_guard guard(m_lock);
    auto found = m_openImages.find(image);
    if (found == m_openImages.end()) return false;
    // Copied under the lock, since the entry may be gone by the time the question is answered.
    path = found->second;
  }
  return OfferFile(path, unattended);
}

bool Quarantine::OfferFile(const std::u16string& path, bool unattended) {
  {
    // The lock ends with this block. Held during the question, it would stop each thread that
    // calls Contains until the user answers.
    std::lock_guard guard(m_lock);
    ReadSettings();
    if (!m_enabled || path.empty()) return false;
  }
  std::u16string question = FillText(
      u"The file %s is corrupt and causing plug-in errors. Should this file be added to the quarantine?",
      {FileNameOf(path)});
  if (!unattended && MessageBoxW(nullptr, question.c_str(), u"Unrecoverable Plug-in Error",
                                 MB_YESNO | MB_ICONERROR) != IDYES)
    return false;
  std::lock_guard guard(m_lock);
  ReadFileNames();  // other processes may have added theirs
  // ReadFileNames returns before it sets this when there is no stored list yet, as with the very
  // first file.
  m_fileNames.m_bOwnsItems = TRUE;
  m_fileNames.Add(DuplicateStringA(platform::ToCodePage(CP_ACP, path).c_str()));
  CRegistryKey(HKEY_CURRENT_USER, kSettings).SetMultiStringA(u"quarantinedfiles", m_fileNames);
  return true;
}

bool Quarantine::IsEnabled() {
  std::lock_guard guard(m_lock);
  ReadSettings();
  return m_enabled;
}

std::vector<std::string> Quarantine::ReadFiles() {
  std::lock_guard guard(m_lock);
  ReadFileNames();
  return {m_fileNames.m_pItems.get(), m_fileNames.m_pItems.get() + m_fileNames.m_nCount};
}

void Quarantine::RemoveFileName(const std::string& file) {
  // Takes out one exact match at most. A path that is listed twice needs two calls.
  for (int i = 0; i < m_fileNames.m_nCount; ++i)
    if (m_fileNames.GetAt(i) == file) return m_fileNames.RemoveAt(i);
}

void Quarantine::Remove(const std::string& file) {
  std::lock_guard guard(m_lock);
  RemoveFileName(file);
}

void Quarantine::Save(const std::vector<std::string>& removed, bool enabled) {
  std::lock_guard guard(m_lock);
  ReadFileNames();  // a crash may have added a file since the dialog came up
  // Reading the list again has brought back what Remove took out, so the removals are repeated
  // here.
  for (const std::string& file : removed) RemoveFileName(file);
  m_enabled = enabled;
  CRegistryKey settings(HKEY_CURRENT_USER, kSettings);
  settings.SetMultiStringA(u"quarantinedfiles", m_fileNames);
  settings.SetDWORD(u"enable", enabled);
}

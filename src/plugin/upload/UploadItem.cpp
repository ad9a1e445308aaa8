/*
 * Asks the host for a photo's caption, first under the original path and, if that gives no text,
 * under the converted file's.
 */
#include "plugin/upload/UploadItem.h"

#include "platform/GlobalMemory.h"
#include "platform/Unicode.h"

bool CUploadItem::QueryHostDescription(const std::u16string& file, std::u16string* description) const {
  constexpr DWORD kUtf8Text = 1;
  HostMetadataRequest request = {};
  request.name = "Description";
  int error = m_host->GetMetadataValue(platform::Utf8(file).c_str(), 0, &request);
  if (error || !request.value) return false;
  bool isText = request.type == kUtf8Text;
  if (isText) *description = platform::Utf16(static_cast<const char*>(request.value));
  // The buffer is the caller's to free, whatever its type, but only after the text has been copied
  // out.
  HeapFree(GetProcessHeap(), 0, request.value);
  return isText;
}

bool CUploadItem::GetDescription(std::u16string* description) {
  description->clear();
  QueryHostDescription(m_path, description);
  if (description->empty() && !m_convertedPath.empty()) QueryHostDescription(m_convertedPath, description);
  return true;
}

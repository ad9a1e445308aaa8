#include "uploader/upload/UploadItem.h"

#include <exception>

#include "images/Image.h"
#include "metadata/CameraText.h"
#include "metadata/MetadataSets.h"
#include "platform/GlobalMemory.h"
#include "platform/text/Unicode.h"

bool CUploadItem::QueryHostDescription(const std::u16string& file, std::u16string* description) const {
  constexpr DWORD kUtf8Text = 1;
  HostMetadataRequest request = {};
  request.name = "Description";
  int error = m_host->GetMetadataValue(platform::Utf8(file).c_str(), 0, &request);
  if (error || !request.value) return false;
  bool isText = request.type == kUtf8Text;
  if (isText) *description = platform::Utf16(static_cast<const char*>(request.value));
  HeapFree(GetProcessHeap(), 0, request.value);
  return isText;
}

namespace {

// What stands in the photo itself, never in the JPEG that was made from it.
void ReadCaption(const std::u16string& file, std::u16string* caption, const std::function<bool()>& isWanted) {
  constexpr DWORD kCaption = 0x780002;
  IImage image(file.c_str());
  if (!isWanted()) return;
  if (IptcMetadata* iptc = image.GetIptcMetadata(-1)) JoinIptcValues(iptc->FindItem(kCaption), caption);
  if (IsCameraText(platform::Utf8(*caption))) caption->clear();
}

}  // namespace

bool CUploadItem::GetDescription(std::u16string* description, const std::function<bool()>& isWanted) try {
  description->clear();
  auto isMissing = [&] { return description->empty() && isWanted(); };
  if (isMissing()) QueryHostDescription(m_path, description);
  if (isMissing() && !m_convertedPath.empty()) QueryHostDescription(m_convertedPath, description);
  if (isMissing()) ReadCaption(m_path, description, isWanted);
  return true;
} catch (const std::exception&) {
  return false;
}

void JoinIptcValues(const IptcMetadataItem* item, std::u16string* text) {
  if (!item || item->count < 1) return;
  text->clear();
  for (int i = 0; i < item->count; ++i) {
    if (i) *text += u'\n';
    if (const char* value = item->GetAt(i)) *text += platform::Utf16(value);
  }
}

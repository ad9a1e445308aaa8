// One selected photo and what is written about it.
#pragma once

#include <functional>
#include <string>

#include "uploader/host/HostContract.h"

struct IptcMetadataItem;

class CUploadItem {
 public:
  CUploadItem(const HostCallbacks* host, std::u16string path) : m_host(host), m_path(std::move(path)) {}

  const std::u16string& GetPath() const { return m_path; }
  // The JPEG that the photo was converted to.
  void SetConvertedPath(std::u16string path) { m_convertedPath = std::move(path); }

  // The host's own description, else the caption in the photo's file; empty where there is none. False when
  // the file asks for more memory than there is. Either may take long; then nobody is asked further unless it
  // is still wanted.
  bool GetDescription(
      std::u16string* description, const std::function<bool()>& isWanted = [] { return true; });

 private:
  bool QueryHostDescription(const std::u16string& file, std::u16string* description) const;

  const HostCallbacks* m_host;
  std::u16string m_path, m_convertedPath;
};

// All texts of the item, one on a line; nothing changes without one.
void JoinIptcValues(const IptcMetadataItem* item, std::u16string* text);

// Starts what reads metadata, and makes every text that people would be shown of it.
#pragma once

#include <filesystem>
#include <iterator>

#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifText.h"
#include "platform/Setup.h"
#include "tools/metadata/StartLibrary.h"

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  platform::SetRegistryFile(std::filesystem::temp_directory_path() / "fuzzers.db");
  static CStartedLibrary library;
  PlugInManager::Get().SetHandleExceptions(false);  // a crash is what we look for
  return 0;
}

// Each may be null.
inline void ShowMetadata(const ExifMetadata* exif, const IptcMetadata* iptc, const QelMetadata* fields) {
  char16_t text[300];
  char narrow[300];
  for (int i = 0; exif && i < exif->m_nCount; ++i)
    Exif::FormatToText(*exif->m_pItems[i], text, std::size(text), nullptr);
  for (int i = 0; iptc && i < iptc->m_nCount; ++i) iptc->m_pItems[i]->GetDisplayText(text, std::size(text));
  for (int i = 0; fields && i < fields->m_nCount; ++i)
    fields->m_pItems[i]->GetText(narrow, std::size(narrow));
}

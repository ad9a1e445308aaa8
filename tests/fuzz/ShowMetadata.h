// Starts what reads metadata, and makes every text that people would be shown of it.
#pragma once

#include <memory>

#include "foundation/ResourceStrings.h"
#include "metadata/ExifText.h"
#include "metadata/MetadataList.h"
#include "metadata/MetadataSets.h"
#include "metadata/XmpReader.h"
#include "metadata/xmp/DngXmpSdk.h"
#include "platform/Modules.h"

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  g_hResourceModule = GetModuleHandleW(nullptr);
  const dng_xmp_namespace namespaces[] = {{kHostNamespace, "fennow"}, {}};
  dng_xmp_sdk::InitializeSDK(namespaces);
  return 0;
}

inline void ShowMetadata(MD_MetadataList* list) {
  for (int preferXmp : {0, 1}) {
    ExifMetadata* exif;
    IptcMetadata* iptc;
    QelMetadata* fields;
    ExtractMetadataFromList(list, preferXmp, &exif, &iptc, &fields, 1, preferXmp);
    char16_t text[300];
    char narrow[300];
    for (int i = 0; i < exif->m_nCount; ++i)
      Exif::FormatToText(*exif->m_pItems[i], text, std::size(text), nullptr);
    for (int i = 0; i < iptc->m_nCount; ++i) iptc->m_pItems[i]->GetDisplayText(text, std::size(text));
    for (int i = 0; i < fields->m_nCount; ++i) fields->m_pItems[i]->GetText(narrow, std::size(narrow));
    delete exif;
    delete iptc;
    delete fields;
  }
}

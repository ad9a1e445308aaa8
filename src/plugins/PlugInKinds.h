// The six kinds of plug-in modules, and what sets them apart.
#pragma once

#include <span>

#include "plugins/PlugInRecords.h"

enum PlugInKindMask : DWORD {
  kArchivePlugIns = 1,
  kDevicePlugIns = 2,
  kDecoderPlugIns = 4,
  kEncoderPlugIns = 8,
  kCommandPlugIns = 16,
  kPanePlugIns = 32,
};

enum class PlugInRecordForm {
  Formats,   // FormatRecord, with texts of any length
  Fixed,     // `recordSize` bytes each
  Commands,  // the same, the last bytes only where the record says so
  Panes,     // each as long as it says
};

struct PlugInKind {
  PlugInKindMask mask;
  const char* prefix;  // of all its exports
  const char16_t* cacheKey;
  int failed;   // the answer of a call that is disabled, can't be made or crashes
  int missing;  // the answer of an entry that the module lacks
  WORD cacheVersion;
  PlugInRecordForm form;
  DWORD recordSize;
  // Without the prefix; a bar separates names of which one is enough.
  std::span<const char* const> required;
};

extern const PlugInKind kArchiveKind, kDeviceKind, kDecoderKind, kEncoderKind, kCommandKind, kPaneKind;

// In the order in which a module's kinds are tried.
std::span<const PlugInKind* const> AllPlugInKinds();

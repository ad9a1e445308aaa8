// What the host remembers of a module: its own copy of the records, which nobody changes once it is made.
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "plugins/PlugInKinds.h"

// A format that a decoder or an archiver reads. Texts are in the ANSI code page.
struct IDP_FormatInfoS {
  DWORD first = 0, id = 0;
  std::string description, shortName;
  std::vector<std::string> extensions;  // without dots
  std::string secondText;
  DWORD flags = 0, last = 0;
  std::string note;
  std::vector<GUID> metadataKinds;  // decoders only

  bool HasExtension(const char* extension) const;  // in any case of letters
};

struct PlugInDescription {
  DWORD first = 0, second = 0;
  std::string name;
  DWORD icon = 0;
  std::vector<IDP_FormatInfoS> formats;       // archivers and decoders
  std::vector<std::vector<uint8_t>> records;  // all other kinds, as the module gave them
  DWORD paneValue = 0;                        // panes only: four bytes that the module gave

  template <class Record>
  Record GetRecord(size_t index) const {
    Record record{};
    std::memcpy(&record, records[index].data(), std::min(sizeof record, records[index].size()));
    return record;
  }
};

// Copies what a module of the kind told into an empty description. The record is a PaneInfo for panes, else a
// PlugInInfo. Modules tell of records that aren't there, so this runs under guard; false for lists without an
// end.
bool DescribePlugIn(const PlugInKind& kind, const void* record, PlugInDescription& description);

// Sorts format lists by their short names, in any case of letters.
int CompareFormatShortNames(const char* a, const char* b);

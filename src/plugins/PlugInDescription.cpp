#include "plugins/PlugInDescription.h"

#include <algorithm>

#include "platform/text/Strings.h"

namespace {

// A text in a field of fixed size, which may lack its terminator.
template <size_t size>
std::string TextOf(const char (&field)[size]) {
  return {field, strnlen(field, size - 1)};
}

IDP_FormatInfoS CopyFormat(const FormatRecord& record) {
  IDP_FormatInfoS format;
  format.first = record.first;
  format.id = record.id;
  format.description = TextOf(record.description);
  format.shortName = TextOf(record.shortName);
  for (const char* at = record.extensions; at && *at; at += format.extensions.back().size() + 1) {
    format.extensions.emplace_back(at);
  }
  format.secondText = TextOf(record.secondText);
  format.flags = record.flags;
  format.last = record.last;
  if (record.note) format.note = record.note;
  return format;
}

std::vector<BYTE> CopyBytes(const void* record, size_t size) {
  auto* bytes = static_cast<const BYTE*>(record);
  return {bytes, bytes + size};
}

// Older modules fill only the first part of a command's record.
std::vector<BYTE> CopyCommand(const BYTE* record, size_t size) {
  constexpr size_t kOldSize = 236;
  std::vector<BYTE> copy = CopyBytes(record, record[0] & 1 ? size : kOldSize);
  copy.resize(size);
  return copy;
}

PlugInDescription DescribePane(const PaneInfo& info) {
  PlugInDescription description{.first = info.first,
                                .second = info.second,
                                .name = TextOf(info.name),
                                .icon = info.icon,
                                .paneValue = info.unused};
  for (int i = 0; i < info.count; ++i) {
    DWORD size;
    std::memcpy(&size, info.panes[i], sizeof size);
    description.records.push_back(CopyBytes(info.panes[i], size));
  }
  return description;
}

}  // namespace

PlugInDescription DescribePlugIn(const PlugInKind& kind, const void* record) {
  if (kind.form == PlugInRecordForm::Panes) return DescribePane(*static_cast<const PaneInfo*>(record));
  auto& info = *static_cast<const PlugInInfo*>(record);
  PlugInDescription description{
      .first = info.first, .second = info.second, .name = TextOf(info.name), .icon = info.icon};
  for (int i = 0; i < info.count && info.records; ++i) {
    if (kind.form == PlugInRecordForm::Formats) {
      description.formats.push_back(CopyFormat(static_cast<const FormatRecord*>(info.records)[i]));
      continue;
    }
    auto* bytes = static_cast<const BYTE*>(info.records) + size_t{kind.recordSize} * i;
    bool isCommand = kind.form == PlugInRecordForm::Commands;
    description.records.push_back(isCommand ? CopyCommand(bytes, kind.recordSize)
                                            : CopyBytes(bytes, kind.recordSize));
  }
  return description;
}

bool IDP_FormatInfoS::HasExtension(const char* extension) const {
  return std::any_of(extensions.begin(), extensions.end(),
                     [&](const std::string& known) { return _stricmp(known.c_str(), extension) == 0; });
}

int CompareFormatShortNames(const char* a, const char* b) { return _stricmp(a, b); }

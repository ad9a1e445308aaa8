/*
 * Copies the records that a module hands out into a PlugInDescription, so that nothing in it
 * points into the module's memory. DescribePlugIn picks the layout by the kind's form: panes tell
 * their own sizes, formats are taken apart field by field, and other records are kept as raw
 * bytes. Memory is touched or measured before anything is allocated for it.
 */
#include "plugins/PlugInDescription.h"

#include <algorithm>

#include "platform/text/Strings.h"
#include "plugins/TouchMemory.h"

// A fault in here skips all destructors. So nothing is allocated before what it will hold has been read, and
// all that is known stands in the caller's description already.
namespace {

constexpr ptrdiff_t kLongestList = 0xFFFF;

// A text in a field of fixed size, which may lack its terminator.
template <size_t size>
std::string TextOf(const char (&field)[size]) {
  // The last byte is not looked at: a field of 8 gives at most 7 characters.
  return {field, strnlen(field, size - 1)};
}

bool CopyFormat(const FormatRecord& record, IDP_FormatInfoS& format) {
  format.first = record.first;
  format.id = record.id;
  format.description = TextOf(record.description);
  format.shortName = TextOf(record.shortName);
  // The list is a row of terminated texts that ends with an empty one. For bmp, dib and the end,
  // `at` stands at 0, 4 and 8, which gives two extensions.
  for (const char* at = record.extensions; at && *at; at += format.extensions.back().size() + 1) {
    if (at - record.extensions > kLongestList) return false;
    // Measured first, so that a fault on bad memory comes before the allocation.
    size_t length = std::strlen(at);
    format.extensions.emplace_back(at, length);
  }
  format.secondText = TextOf(record.secondText);
  format.flags = record.flags;
  format.last = record.last;
  if (record.note) format.note = record.note;
  return true;
}

// A module may name any address.
template <class Record>
Record CopyRecord(const void* at) {
  TouchMemory(at, sizeof(Record));
  Record record;
  std::memcpy(&record, at, sizeof record);
  return record;
}

std::vector<uint8_t> CopyBytes(const void* record, size_t size) {
  auto* bytes = static_cast<const uint8_t*>(record);
  TouchMemory(record, size);
  return {bytes, bytes + size};
}

// Older modules fill only the first part of a command's record.
std::vector<uint8_t> CopyCommand(const uint8_t* record, size_t size) {
  constexpr size_t kOldSize = 236;
  // Bit 0 of the first byte marks a full record. Otherwise the short part is copied and resize
  // fills up with zeros, so readers find one size for both.
  std::vector<uint8_t> copy = CopyBytes(record, record[0] & 1 ? size : kOldSize);
  copy.resize(size);
  return copy;
}

template <class Info>
void CopyHead(const Info& info, PlugInDescription& description) {
  description.first = info.first;
  description.second = info.second;
  description.name = TextOf(info.name);
  description.icon = info.icon;
}

void DescribePane(const PaneInfo& info, PlugInDescription& description) {
  CopyHead(info, description);
  description.paneValue = info.unused;
  for (int i = 0; i < info.count; ++i) {
    // The first four bytes of a pane's record hold its size.
    DWORD size;
    std::memcpy(&size, info.panes[i], sizeof size);
    description.records.push_back(CopyBytes(info.panes[i], size));
  }
}

}  // namespace

bool DescribePlugIn(const PlugInKind& kind, const void* record, PlugInDescription& description) {
  if (kind.form == PlugInRecordForm::Panes) {
    DescribePane(CopyRecord<PaneInfo>(record), description);
    return true;
  }
  auto info = CopyRecord<PlugInInfo>(record);
  CopyHead(info, description);
  // A null list or a count below 1 gives no records, and that is still a success.
  for (int i = 0; i < info.count && info.records; ++i) {
    if (kind.form == PlugInRecordForm::Formats) {
      auto format = CopyRecord<FormatRecord>(static_cast<const FormatRecord*>(info.records) + i);
      // The new format is filled in place inside the description, so the caller owns its texts
      // even if a fault cuts the copy short.
      if (!CopyFormat(format, description.formats.emplace_back())) return false;
      continue;
    }
    // Steps by the kind's size: with 300 bytes, record 2 starts at byte 600.
    auto* bytes = static_cast<const uint8_t*>(info.records) + size_t{kind.recordSize} * i;
    bool isCommand = kind.form == PlugInRecordForm::Commands;
    description.records.push_back(isCommand ? CopyCommand(bytes, kind.recordSize)
                                            : CopyBytes(bytes, kind.recordSize));
  }
  return true;
}

bool IDP_FormatInfoS::HasExtension(const char* extension) const {
  return std::any_of(extensions.begin(), extensions.end(),
                     [&](const std::string& known) { return _stricmp(known.c_str(), extension) == 0; });
}

int CompareFormatShortNames(const char* a, const char* b) { return _stricmp(a, b); }

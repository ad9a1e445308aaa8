/*
 * Packs a plug-in's state and description into counted blocks and unpacks them again. The header
 * block comes first, then an info block with the number of records, then one block for each format
 * or record. Reading has to follow the same order on the same buffer: ReadInfoCacheHeader leaves
 * it where ReadInfoCacheDescription goes on. Inside a block the fields have no tags, so each Put
 * needs its Take at the same place and of the same width.
 */
#include "plugins/InfoCache.h"

#include <algorithm>

namespace {

// The five header fields without padding: 2 + 2 + 4 + 8 + 2 bytes.
constexpr size_t kHeaderSize = 18;
constexpr size_t kLongestBlock = 0xFFFF;

// A longer block is refused before anything is written, as its length would be cut to 16 bits:
// 65537 would read back as 1.
bool WriteCountedBlock(CByteBuffer& buffer, std::span<const uint8_t> bytes) {
  if (bytes.size() > kLongestBlock) return false;
  auto length = static_cast<WORD>(bytes.size());
  return buffer.Write(&length, sizeof length) && buffer.Write(bytes.data(), bytes.size());
}

// The next block. One that isn't there whole has null data, which an empty one hasn't.
std::span<const uint8_t> ReadCountedBlock(CByteBuffer& buffer) {
  WORD length;
  if (!buffer.Read(&length, sizeof length)) return {};
  // Taken before Skip moves on, so that the span begins at the block's first byte. Skip fails when
  // fewer than `length` bytes are left.
  std::span<const uint8_t> rest = buffer.Rest();
  return buffer.Skip(length) ? rest.first(length) : std::span<const uint8_t>();
}

template <class Number>
void Put(CByteBuffer& buffer, Number value) {
  buffer.Write(&value, sizeof value);
}

// What is behind the end of the block counts as zero.
template <class Number>
Number Take(CByteBuffer& buffer) {
  Number value{};
  // Using up the remainder keeps later, smaller fields from picking up its bytes: with 3 bytes
  // left a DWORD gives 0, and so does a WORD after it.
  if (!buffer.Read(&value, sizeof value)) buffer.Skip(static_cast<uint32_t>(buffer.Rest().size()));
  return value;
}

// Cuts the text to leave room for a zero and fills up with zeros, so a field of 8 bytes holds at
// most 7 characters.
void PutField(CByteBuffer& buffer, const std::string& text, size_t size) {
  std::string field = text.substr(0, size - 1);
  field.resize(size);
  buffer.Write(field.data(), size);
}

// Tolerates a field that the block's end cuts off, and one without a zero, which gives at most
// `size - 1` characters.
std::string TakeField(CByteBuffer& buffer, size_t size) {
  auto rest = buffer.Rest().first(std::min(size, buffer.Rest().size()));
  std::string text(rest.begin(), std::find(rest.begin(), rest.end(), 0));
  text.resize(std::min(text.size(), size - 1));
  buffer.Skip(static_cast<uint32_t>(rest.size()));
  return text;
}

// A text that can't be read becomes empty, which also ends the loop over the extensions in
// TakeFormat.
std::string TakeText(CByteBuffer& buffer) {
  auto text = buffer.ReadStringA();
  return text ? text.get() : "";
}

void PutFormat(CByteBuffer& buffer, const IDP_FormatInfoS& format, bool isDecoder) {
  Put(buffer, format.first);
  Put(buffer, format.id);
  PutField(buffer, format.description, 40);
  PutField(buffer, format.shortName, 8);
  for (const std::string& extension : format.extensions) buffer.WriteStringA(extension.c_str());
  // An empty text closes the list of extensions. An extension that is empty itself would end it
  // early and shift all that follows.
  Put(buffer, char{0});
  PutField(buffer, format.secondText, 8);
  Put(buffer, format.flags);
  Put(buffer, format.last);
  buffer.WriteStringA(format.note.c_str());
  // The reader must be told the same `isDecoder`, since nothing in the block shows whether kinds
  // follow.
  if (!isDecoder) return;
  Put(buffer, static_cast<int32_t>(format.metadataKinds.size()));
  buffer.Write(format.metadataKinds.data(), format.metadataKinds.size() * sizeof(GUID));
}

IDP_FormatInfoS TakeFormat(std::span<const uint8_t> block, bool isDecoder) {
  CByteBuffer buffer(block);
  IDP_FormatInfoS format;
  format.first = Take<DWORD>(buffer);
  format.id = Take<DWORD>(buffer);
  format.description = TakeField(buffer, 40);
  format.shortName = TakeField(buffer, 8);
  for (std::string text = TakeText(buffer); !text.empty(); text = TakeText(buffer))
    format.extensions.push_back(text);
  format.secondText = TakeField(buffer, 8);
  format.flags = Take<DWORD>(buffer);
  format.last = Take<DWORD>(buffer);
  format.note = TakeText(buffer);
  // The bytes that are there say how many kinds there can be, not the count.
  for (int left = isDecoder ? Take<int32_t>(buffer) : 0; left > 0 && buffer.Rest().size() >= sizeof(GUID);
       --left)
    format.metadataKinds.push_back(Take<GUID>(buffer));
  return format;
}

}  // namespace

// Without a description the value ends after the header. A failure further on leaves the earlier
// blocks in the buffer, so the caller has to discard it.
bool WriteInfoCache(CByteBuffer& buffer, const PlugInKind& kind, const InfoCacheHeader& header,
                    const PlugInDescription* description) {
  CByteBuffer head(kHeaderSize);
  Put(head, header.orderKey);
  Put(head, header.flags);
  Put(head, header.fileSize);
  Put(head, header.fileTime);
  Put(head, header.version);
  if (!WriteCountedBlock(buffer, head.Written())) return false;
  if (!description) return true;

  bool isPane = kind.form == PlugInRecordForm::Panes;
  // One count serves both lists, because the reader takes all blocks as formats or all as records,
  // depending on `kind.form`.
  size_t count = description->formats.size() + description->records.size();
  CByteBuffer info(64);
  if (isPane) Put(info, static_cast<DWORD>(sizeof(PaneInfo)));
  Put(info, description->first);
  Put(info, description->second);
  PutField(info, description->name, 40);
  Put(info, description->icon);
  Put(info, static_cast<int32_t>(count));
  if (isPane) Put(info, description->paneValue);
  if (!WriteCountedBlock(buffer, info.Written())) return false;

  for (const IDP_FormatInfoS& format : description->formats) {
    CByteBuffer packed(256);
    PutFormat(packed, format, kind.mask == kDecoderPlugIns);
    if (!WriteCountedBlock(buffer, packed.Written())) return false;
  }
  return std::all_of(description->records.begin(), description->records.end(),
                     [&](const std::vector<uint8_t>& record) { return WriteCountedBlock(buffer, record); });
}

bool ReadInfoCacheHeader(CByteBuffer& buffer, InfoCacheHeader& header) {
  std::span<const uint8_t> block = ReadCountedBlock(buffer);
  if (!block.data()) return false;
  CByteBuffer head(block);
  header.orderKey = Take<WORD>(head);
  header.flags = Take<WORD>(head);
  header.fileSize = Take<DWORD>(head);
  header.fileTime = Take<uint64_t>(head);
  header.version = Take<WORD>(head);
  return true;
}

// Expects the buffer just behind the header block. The count is checked against the bytes that
// remain before the loop starts: 10 bytes can hold at most 5 records, as even an empty one takes 2
// for its length.
std::shared_ptr<PlugInDescription> ReadInfoCacheDescription(CByteBuffer& buffer, const PlugInKind& kind) {
  std::span<const uint8_t> block = ReadCountedBlock(buffer);
  if (!block.data()) return nullptr;
  bool isPane = kind.form == PlugInRecordForm::Panes;
  CByteBuffer info(block);
  // Panes begin with the size of PaneInfo, which is passed over to reach the fields that all kinds
  // share.
  if (isPane) Take<DWORD>(info);
  auto description = std::make_shared<PlugInDescription>();
  description->first = Take<DWORD>(info);
  description->second = Take<DWORD>(info);
  description->name = TakeField(info, 40);
  description->icon = Take<DWORD>(info);
  auto count = Take<int32_t>(info);
  if (isPane) description->paneValue = Take<DWORD>(info);
  // Each record takes at least its length.
  if (count < 0 || count > static_cast<int64_t>(buffer.Rest().size() / sizeof(WORD))) return nullptr;

  for (int i = 0; i < count; ++i) {
    std::span<const uint8_t> record = ReadCountedBlock(buffer);
    if (!record.data()) return nullptr;
    if (kind.form == PlugInRecordForm::Formats) {
      description->formats.push_back(TakeFormat(record, kind.mask == kDecoderPlugIns));
      continue;
    }
    std::vector<uint8_t> bytes(record.begin(), record.end());
    if (isPane) {
      DWORD size = 0;
      // A pane's record states its own size in its first four bytes. One of 12 bytes that claims
      // 16 is refused, and so is one too short to hold the size, which leaves 0 here.
      if (bytes.size() >= sizeof size) std::memcpy(&size, bytes.data(), sizeof size);
      if (size < sizeof size || size > bytes.size()) return nullptr;
    } else {
      // Other records get the length that their kind prescribes: a shorter one is filled up with
      // zeros, a longer one loses its end.
      bytes.resize(kind.recordSize);
    }
    description->records.push_back(std::move(bytes));
  }
  return description;
}

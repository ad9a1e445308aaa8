/*
 * Turns the bytes of a shortcut into a LinkFile and back. ParseLink checks the fixed header, then
 * walks the parts that its flags announce with one running place: items, location, description,
 * relative path. A part that doesn't fit makes the whole result none. LinkBytes writes in the same
 * order and at the same header fields, so a change to one of the two has to be matched in the
 * other.
 */
#include "platform/shell/LinkFile.h"

#include <algorithm>

#include "platform/ByteReader.h"
#include "platform/ByteWriter.h"
#include "platform/shell/ItemIds.h"
#include "platform/text/CodePages.h"

namespace platform {
namespace {

constexpr size_t kHeaderSize = 76;
constexpr uint8_t kHeaderStart[] = {0x4C, 0, 0,    0, 0x01, 0x14, 0x02, 0, 0, 0,
                                    0,    0, 0xC0, 0, 0,    0,    0,    0, 0, 0x46};

// What the header says of the parts behind it.
constexpr uint32_t kHasItems = 0x01, kHasLocation = 0x02, kHasDescription = 0x04, kHasRelativePath = 0x08,
                   kIsWide = 0x80;

// The location: its size, the size of its header, what it holds, and where. A long header also has wide
// texts.
constexpr size_t kLongHeader = 0x24;
constexpr uint32_t kOnVolume = 1, kOnShare = 2;

// The text whose place stands at `narrow`, or at `wide` if that isn't 0.
std::optional<std::u16string> TextAt(ByteReader part, size_t narrow, size_t wide) {
  if (size_t place = wide ? part.U32(wide).value_or(0) : 0) return part.Text<char16_t>(place);
  auto place = part.U32(narrow);
  auto text = place ? part.Text<char>(*place) : std::nullopt;
  if (!text) return {};
  return FromCodePage(CP_ACP, *text);
}

std::optional<std::u16string> ParseLocation(ByteReader part) {
  auto headerSize = part.U32(4), holds = part.U32(8);
  if (!headerSize || !holds) return {};
  // The wide places stand at 0x1C and 0x20 and take four bytes each, so only a header of at least
  // 0x24 bytes holds both.
  bool isLong = *headerSize >= kLongHeader;
  auto rest = TextAt(part, 0x18, isLong ? 0x20 : 0);
  if (!rest) return {};

  if (*holds & kOnVolume) {
    auto base = TextAt(part, 0x10, isLong ? 0x1C : 0);
    if (!base) return {};
    return *base + *rest;
  }
  if (*holds & kOnShare) {
    auto place = part.U32(0x14);
    // The record runs to the end of the part. The min keeps the difference from wrapping: a place
    // of 200 in a part of 120 bytes gives 120 - 120 = 0.
    auto record =
        place ? part.Part(*place, part.Size() - std::min<size_t>(*place, part.Size())) : std::nullopt;
    if (!record) return {};
    ByteReader share(*record);
    // A name at 0x14 begins just where the wide place would stand, so that field is read only when
    // the name starts further back.
    auto name = TextAt(share, 8, share.U32(8) > 0x14u ? 0x14 : 0);
    if (!name) return {};
    return *name + u'\\' + *rest;
  }
  return u"";
}

// A text that starts with its length, and moves the place behind it.
std::optional<std::u16string> TakeText(ByteReader reader, size_t& place, bool isWide) {
  auto length = reader.U16(place);
  if (!length) return {};
  // The length counts characters, not bytes: a wide text of 5 takes 10 bytes and moves the place
  // by 12.
  auto text = reader.Part(place + 2, *length * (isWide ? 2 : 1));
  if (!text) return {};
  place += 2 + text->size();
  if (!isWide) return FromCodePage(CP_ACP, {reinterpret_cast<const char*>(text->data()), text->size()});
  std::u16string wide(*length, 0);
  std::memcpy(wide.data(), text->data(), text->size());
  return wide;
}

void AddLocation(ByteWriter& out, const std::u16string& path) {
  size_t start = out.Size();
  // Stores how far the part has grown, so each call has to come right before the bytes it points
  // to, and the one for field 0, the total size, last.
  auto place = [&](size_t field) { out.SetU32(start + field, static_cast<uint32_t>(out.Size() - start)); };
  out.Zeros(kLongHeader);
  out.SetU32(start + 4, kLongHeader);
  out.SetU32(start + 8, kOnVolume);

  // With the path "C:\a" the disk's record stands at 36, the narrow path at 53 and its zero at 57,
  // the wide path at 58 and its zero at 66; the size becomes 68.
  place(0x0C);
  out.U32(17);  // a fixed disk without number and name
  out.U32(3);
  out.U32(0);
  out.U32(16);
  out.Zeros(1);
  place(0x10);
  out.Text(ToCodePage(CP_ACP, path));
  place(0x18);  // nothing follows the path: that is the zero behind it
  out.Zeros(1);
  place(0x1C);
  out.Text(path);
  place(0x20);
  out.Zeros(2);
  place(0);
}

}  // namespace

std::optional<LinkFile> ParseLink(std::span<const uint8_t> bytes) {
  ByteReader reader(bytes);
  // Only a whole header lets the comparison and the two unchecked reads below stay within the
  // bytes.
  if (!reader.Part(0, kHeaderSize) ||
      !std::equal(std::begin(kHeaderStart), std::end(kHeaderStart), bytes.data()))
    return {};
  uint32_t has = *reader.U32(20);
  LinkFile link{.attributes = *reader.U32(24)};
  size_t place = kHeaderSize;

  if (has & kHasItems) {
    auto size = reader.U16(place);
    auto part = size ? reader.Part(place + 2, *size) : std::nullopt;
    auto items = part ? CheckedItems(*part) : std::nullopt;
    if (!items) return {};
    link.items.assign(items->begin(), items->end());
    place += 2 + *size;
  }
  if (has & kHasLocation) {
    auto size = reader.U32(place);
    // This size counts its own four bytes, while that of the items leaves out its two, so nothing
    // is added here.
    auto part = size ? reader.Part(place, *size) : std::nullopt;
    auto path = part ? ParseLocation(ByteReader(*part)) : std::nullopt;
    if (!path) return {};
    link.path = *path;
    place += *size;
  }
  for (auto [flag, text] :
       {std::pair{kHasDescription, &link.description}, {kHasRelativePath, &link.relativePath}}) {
    if (!(has & flag)) continue;
    auto found = TakeText(reader, place, has & kIsWide);
    if (!found) return {};
    *text = *found;
  }
  return link;
}

std::optional<std::vector<uint8_t>> LinkBytes(const LinkFile& link) {
  // Both lengths are written in 16 bits, and that of the items includes the closing zero: 65533
  // bytes of items still fit, 65534 don't.
  if (link.items.size() + 2 > 0xFFFF || link.description.size() > 0xFFFF) return {};
  uint32_t has = kHasItems | kIsWide | (link.path.empty() ? 0 : kHasLocation) |
                 (link.description.empty() ? 0 : kHasDescription);
  ByteWriter out;
  out.Add(kHeaderStart, sizeof kHeaderStart);
  out.U32(has);
  out.U32(link.attributes);
  out.Zeros(kHeaderSize - out.Size());
  out.SetU32(60, 1);  // show the target's window as usual

  out.U16(static_cast<uint16_t>(link.items.size() + 2));
  out.Add(link.items.data(), link.items.size());
  out.U16(0);
  if (has & kHasLocation) AddLocation(out, link.path);
  if (has & kHasDescription) {
    out.U16(static_cast<uint16_t>(link.description.size()));
    out.Text(link.description);
  }
  out.U32(0);  // no further blocks
  return out.Take();
}

}  // namespace platform

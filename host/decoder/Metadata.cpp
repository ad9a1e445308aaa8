#include "host/decoder/Metadata.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

#include "metadata/MetadataListItems.h"
#include "platform/text/CodePages.h"
#include "platform/text/Unicode.h"

namespace {

constexpr UINT kWestern = 1252, kChinese = 936;

template <class Item>
using Items = std::vector<std::unique_ptr<Item>>;

// Hands the items over as one chain.
template <class ListItem, class Item>
void Add(MD_MetadataList& list, Items<Item> items) {
  if (items.empty()) return;
  Item* chain = nullptr;
  for (; !items.empty(); items.pop_back()) {
    items.back()->next = chain;
    chain = items.back().release();
  }
  try {
    AddNewItem(list, new ListItem(chain));
  } catch (...) {
    while (chain) delete std::exchange(chain, chain->next);
    throw;
  }
}

// Chinese characters are pairs of bytes that Western texts use for letters with accents. Those seldom meet,
// and then within a word of plain letters.
bool IsChinese(std::string_view text) {
  auto byte = [&](size_t i) { return i < text.size() ? static_cast<BYTE>(text[i]) : BYTE{0}; };
  auto isLetter = [&](size_t i) { return (byte(i) | 0x20) >= 'a' && (byte(i) | 0x20) <= 'z'; };
  bool isSure = false;
  for (size_t i = 0; i < text.size(); ++i) {
    if (byte(i) < 0x80) continue;
    if (byte(i) < 0xA1 || byte(i) > 0xF7 || byte(i + 1) < 0xA1 || byte(i + 1) > 0xFE) return false;
    bool isAlone = byte(i + 2) < 0x80, touchesLetter = (i > 0 && isLetter(i - 1)) || isLetter(i + 2);
    isSure = isSure || !isAlone || !touchesLetter;
    ++i;
  }
  return isSure;
}

constexpr uint16_t kExifDirectory = 34665, kGpsDirectory = 34853, kUserComment = 37510;
constexpr uint16_t kFirstGpsTag = 45056, kGpsTags = 32;

// Where the picture, its parts and other blocks lie in the file: of no use outside it.
constexpr uint16_t kPlaces[] = {
    273,           279,  288, 289, 324, 325, 330, 347, 513, 514, 700, 33723, 34377, 34675, kExifDirectory,
    kGpsDirectory, 40965};

class CExifReader {
 public:
  explicit CExifReader(Bytes block) : m_tiff(block), m_nLeft(block.size()) {}

  Items<ExifMetadataItem> Read(uint32_t directory) {
    Items<ExifMetadataItem> items;
    if (!directory) directory = m_tiff.GetFirstDirectory();
    if (!directory) return items;
    uint32_t exif = 0, gps = 0;
    for (const TiffEntry& entry : m_tiff.ReadDirectory(directory)) {
      if (entry.tag == kExifDirectory) exif = ReadOffset(entry);
      if (entry.tag == kGpsDirectory) gps = ReadOffset(entry);
      AddEntry(items, entry);
    }
    if (exif)
      for (const TiffEntry& entry : m_tiff.ReadDirectory(exif)) AddEntry(items, entry);
    if (gps) {
      for (TiffEntry entry : m_tiff.ReadDirectory(gps)) {
        if (entry.tag >= kGpsTags) continue;
        entry.tag += kFirstGpsTag;
        AddEntry(items, entry);
      }
    }
    return items;
  }

 private:
  uint32_t ReadOffset(const TiffEntry& entry) const {
    uint32_t stored = platform::ByteReader(entry.stored).U32(0).value_or(0);
    return m_tiff.IsBigEndian() ? __builtin_bswap32(stored) : stored;
  }

  void AddEntry(Items<ExifMetadataItem>& items, const TiffEntry& entry) {
    if (std::find(std::begin(kPlaces), std::end(kPlaces), entry.tag) != std::end(kPlaces)) return;
    // Entries that share their bytes could make a small file fill the memory.
    if (entry.stored.size() > m_nLeft) return;
    m_nLeft -= entry.stored.size();

    std::vector<BYTE> values = m_tiff.ReadValues(entry);
    auto item = std::make_unique<ExifMetadataItem>(entry.tag, entry.type);
    if (entry.type == ExifType::Ascii) {
      std::string text = platform::ToCodePage(
          CP_ACP, DecodeText({reinterpret_cast<const char*>(values.data()), values.size()}));
      if (text.empty() || text.back()) text += '\0';
      item->SetValues(entry.type, static_cast<uint32_t>(text.size()), text.data());
    } else {
      if (entry.tag == kUserComment && m_tiff.IsBigEndian()) SwapWideComment(values);
      item->SetValues(entry.type, entry.count, values.data());
    }
    items.push_back(std::move(item));
  }

  static void SwapWideComment(std::vector<BYTE>& comment) {
    constexpr char kWide[8] = "UNICODE";
    if (comment.size() < 8 || !std::equal(kWide, kWide + 8, comment.begin())) return;
    for (size_t i = 8; i + 1 < comment.size(); i += 2) std::swap(comment[i], comment[i + 1]);
  }

  CTiffReader m_tiff;
  size_t m_nLeft;
};

struct Dataset {
  BYTE record, number;
  std::string_view value;
};

std::vector<Dataset> SplitDatasets(std::string_view block) {
  std::vector<Dataset> datasets;
  auto byte = [&](size_t i) { return static_cast<BYTE>(block[i]); };
  while (block.size() >= 5 && byte(0) == 0x1C) {
    size_t size = byte(3) << 8 | byte(4), start = 5;
    if (size & 0x8000) {  // the size has a size
      size_t digits = size & 0x7FFF;
      if (digits > 4 || block.size() < 5 + digits) break;
      size = 0;
      while (start < 5 + digits) size = size << 8 | byte(start++);
    }
    if (size > block.size() - start) break;
    datasets.push_back({byte(1), byte(2), block.substr(start, size)});
    block.remove_prefix(start + size);
  }
  return datasets;
}

// The datasets that describe the picture, in UTF-8.
Items<IptcMetadataItem> ReadIptc(std::string_view block) {
  constexpr BYTE kEnvelope = 1, kApplication = 2, kCharacterSet = 90, kVersion = 0;
  std::vector<Dataset> datasets = SplitDatasets(block);
  bool isLatin1 = std::any_of(datasets.begin(), datasets.end(), [](const Dataset& d) {
    return d.record == kEnvelope && d.number == kCharacterSet &&
           (d.value == "\x1B-A" || d.value == "\x1B.A" || d.value == "\x1B/A");
  });

  std::map<uint32_t, std::vector<std::string>> texts;
  for (const Dataset& d : datasets) {
    if (d.record != kApplication || d.number == kVersion) continue;
    std::u16string text = isLatin1 ? platform::FromCodePage(kWestern, d.value) : DecodeText(d.value);
    texts[d.number << 16 | d.record].push_back(platform::Utf8(text));
  }

  Items<IptcMetadataItem> items;
  for (auto& [key, values] : texts) {
    items.push_back(std::make_unique<IptcMetadataItem>(key));
    items.back()->SetValues(std::vector<std::string_view>(values.begin(), values.end()));
  }
  return items;
}

}  // namespace

std::u16string DecodeText(std::string_view text) {
  std::u16string wide = platform::Utf16(text);
  if (platform::Utf8(wide) == text) return wide;
  return platform::FromCodePage(IsChinese(text) ? kChinese : kWestern, text);
}

void AddMetadata(const MetadataBlocks& blocks, MD_MetadataList& list) {
  Add<CExifMetadataItem>(list, CExifReader(blocks.exif).Read(blocks.exifDirectory));
  Add<CIptcMetadataItem>(list, ReadIptc(blocks.iptc));
  if (!blocks.xmp.empty()) {
    // With its zero; a packet in UTF-16 holds others.
    AddNewItem(list, new CBlobMetadataItem(MetadataType::XmpPacket, blocks.xmp.c_str(),
                                           static_cast<uint32_t>(blocks.xmp.size() + 1)));
  }
}

// show_metadata FILE...: what the module reads from photos, one line for each value: where it stands, its
// type, how many there are, the stored value as "exiv2 -PExgycv" and "exiv2 -PIxycv" print it, and behind a
// bar the text that people are shown. The lines of the camera's private note come last.
//
// show_metadata --xmp FILE >FILE.xmp: all of it as an XMP packet, as a file gets it that keeps nothing else.
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "NoteOffset.h"
#include "StartLibrary.h"
#include "images/Image.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifText.h"
#include "metadata/makernotes/MakerNote.h"
#include "metadata/xmp/MetadataWriter.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"

namespace {

// GPS tags are kept from this number on, apart from the other Exif tags: tag 45058 is printed as
// GPSInfo 0x0002.
constexpr int kFirstGpsTag = 45056;

std::string StoredText(const ExifEntry& item) {
  if (item.type == ExifType::Ascii) return std::string(item.GetAscii());
  std::string all;
  for (uint32_t i = 0; i < item.count; ++i) {
    if (i) all += ' ';
    // std::to_string turns the small integer types into int first, so bytes come out as numbers
    // and not as characters.
    auto put = [&](auto number) { all += std::to_string(number); };
    switch (item.type) {
      case ExifType::Short: put(item.Get<uint16_t>(i)); break;
      case ExifType::Long: put(item.Get<uint32_t>(i)); break;
      case ExifType::SByte: put(item.Get<int8_t>(i)); break;
      case ExifType::SShort: put(item.Get<int16_t>(i)); break;
      case ExifType::SLong: put(item.Get<int32_t>(i)); break;
      case ExifType::Float: put(item.Get<float>(i)); break;
      case ExifType::Double: put(item.Get<double>(i)); break;
      // A fraction takes two numbers in a row: the one at i = 1 is made of numbers 2 and 3.
      case ExifType::Rational:
        put(item.Get<uint32_t>(2 * i)), all += '/', put(item.Get<uint32_t>(2 * i + 1));
        break;
      case ExifType::SRational:
        put(item.Get<int32_t>(2 * i)), all += '/', put(item.Get<int32_t>(2 * i + 1));
        break;
      default: put(item.Get<uint8_t>(i));
    }
  }
  return all;
}

void Show(const ExifMetadata& exif) {
  // The position is the type's number in the Exif standard, so the order must stay: 5 is Rational,
  // 10 is SRational.
  constexpr const char* kTypes[] = {"",          "Byte",   "Ascii", "Short",     "Long",  "Rational", "SByte",
                                    "Undefined", "SShort", "SLong", "SRational", "Float", "Double"};
  char16_t text[1000];
  for (int i = 0; i < exif.m_nCount; ++i) {
    const ExifMetadataItem& item = *exif.m_pItems[i];
    bool isGps = item.tag >= kFirstGpsTag && item.tag < kFirstGpsTag + 32;
    Exif::FormatToText(item, text, std::size(text), nullptr);
    std::printf("0x%04x %-8s %-9s %3u  %s | %s\n", isGps ? item.tag - kFirstGpsTag : item.tag,
                isGps ? "GPSInfo" : "Exif", kTypes[item.type], item.count, StoredText(item).c_str(),
                platform::Utf8(text).c_str());
  }
}

void Show(const IptcMetadata& iptc) {
  char16_t text[4000];
  for (int i = 0; i < iptc.m_nCount; ++i) {
    const IptcMetadataItem& item = *iptc.m_pItems[i];
    // Emptied for each item, so that the text of the one before can't show if the call writes
    // nothing.
    text[0] = 0;
    item.GetDisplayText(text, std::size(text));
    for (int j = 0; j < item.count; ++j) {
      // A missing value is shown as an empty one, since a string_view can't be made from a null
      // pointer.
      std::string_view stored = item.GetAt(j) ? item.GetAt(j) : "";
      // The key's upper half is printed as the tag and its lower half behind the name: 0x00780002
      // gives "0x0078 IPTC 2". `stored` views a C string, so its data ends in the zero that %s
      // needs.
      std::printf("0x%04x IPTC %u   String    %3zu  %s | %s\n", item.key >> 16, item.key & 0xFFFF,
                  stored.size(), stored.data(), platform::Utf8(text).c_str());
    }
  }
}

void Show(const QelMetadata& fields) {
  for (int i = 0; i < fields.m_nCount; ++i) {
    const QelMetadataItem& item = *fields.m_pItems[i];
    for (int j = 0; j < item.count; ++j) std::printf("field %u: %s\n", item.id, item.GetAt(j));
  }
}

void ShowMakerNote(const std::string& path, const ExifMetadata& exif) {
  const ExifMetadataItem* note = exif.FindItem(ExifTag::MakerNote);
  if (!note) return;
  // The note's offsets need its place in the file, so the file is read again, as plain bytes, and
  // searched for the note. If the note isn't found, DecodeMakerNote gets 0.
  std::ifstream stream(path, std::ios::binary);
  const std::string file(std::istreambuf_iterator<char>(stream), {});
  Table<char16_t> names, values;
  DecodeMakerNote(&exif, FindNoteOffset(file, *note), names, values);
  for (int i = 0; i < names.m_nCount; ++i)
    std::printf("note %s: %s\n", platform::Utf8(names.GetAt(i)).c_str(),
                platform::Utf8(values.GetAt(i)).c_str());
}

void ShowPacket(IImage& image) {
  MD_MetadataList *list = image.GetMetadataList(-1, 0, nullptr), *written;
  WriteMetadataToList(list, 0, nullptr, nullptr, nullptr, 0, 0, 1, &written, 0, 0, 0, 0);
  // fputs leaves percent signs in the packet alone and adds no line end. The packet is printed
  // while its list still stands, so the Release calls must stay behind this.
  if (const char* packet = GetXmpPacketFromMetadataList(written, nullptr)) std::fputs(packet, stdout);
  written->Release();
  list->Release();
}

bool ShowFile(const std::string& path, bool asPacket) {
  IImage image(platform::DrivePath(std::filesystem::absolute(path).native()).c_str());
  ExifMetadata* exif = image.GetExifMetadata(-1);
  // Missing Exif data stands for a file that can't be read, which main reports and counts.
  if (!exif) return false;
  // Leaves before the lists are shown, so that standard output holds the packet alone.
  if (asPacket) {
    ShowPacket(image);
    return true;
  }
  Show(*exif);
  Show(*image.GetIptcMetadata(-1));
  Show(*image.GetQelMetadata(-1));
  ShowMakerNote(path, *exif);
  return true;
}

}  // namespace

int main(int count, char** arguments) {
  CStartedLibrary library;
  const bool asPacket = count > 1 && std::strcmp(arguments[1], "--xmp") == 0;
  const int first = asPacket ? 2 : 1;
  int failures = 0;
  for (int i = first; i < count; ++i) {
    // `count` includes the program itself, so names are printed from two files on, with an empty
    // line ahead of all but the first.
    if (!asPacket && count > 2) std::printf("%s%s\n", i > 1 ? "\n" : "", arguments[i]);
    if (ShowFile(arguments[i], asPacket)) continue;
    std::fprintf(stderr, "%s: no picture that can be read\n", arguments[i]);
    ++failures;
  }
  // The exit code is 1 however many files failed.
  return failures != 0;
}

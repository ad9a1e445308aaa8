/*
 * Finds out whose maker note a photo has, reads the note's directory and turns its entries into
 * two tables of names and values. The make text selects rows of kMakes, and the first bytes of the
 * note select one of that make's forms, which tells where the directory is, what offsets count
 * from and which function adds the lines. Decode does this for each matching make in turn, all
 * adding to the same tables. On request it also builds a blob from just those entries that gave
 * lines.
 */
#include "metadata/makernotes/MakerNote.h"

#include <algorithm>
#include <exception>
#include <string>
#include <utility>

#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifText.h"
#include "metadata/makernotes/Canon.h"
#include "metadata/makernotes/Casio.h"
#include "metadata/makernotes/Epson.h"
#include "metadata/makernotes/Fujifilm.h"
#include "metadata/makernotes/Minolta.h"
#include "metadata/makernotes/Nikon.h"
#include "metadata/makernotes/NoteBlob.h"
#include "metadata/makernotes/NoteReader.h"
#include "metadata/makernotes/NoteRow.h"
#include "metadata/makernotes/Olympus.h"
#include "metadata/makernotes/Panasonic.h"
#include "metadata/makernotes/Pentax.h"
#include "metadata/makernotes/Samsung.h"
#include "metadata/makernotes/Sony.h"
#include "platform/ByteReader.h"
#include "platform/text/Strings.h"

namespace {

using namespace std::string_view_literals;

// What the lines of one note depend on.
struct Context {
  // Only Canon's function uses these.
  const ExifMetadata* photoEntries;
  std::u16string_view model;
  uint32_t littleEndian;
  HMODULE module;
  // Each line puts its name in one table and its value in the other. Decode watches the count of
  // names to see whether an entry gave a line.
  Table<char16_t>&names, &values;
};

using AddLines = void (*)(const ExifMetadataItem& entry, const Context& note);

template <auto GetName, auto FormatValue>
void AddLine(const ExifMetadataItem& entry, const Context& note) {
  // The value comes first, and the name is looked up only for an entry that has one. Without both
  // there is no line.
  auto value = FormatValue(entry, note.module, note.littleEndian);
  auto name = value ? GetName(entry, note.module) : std::nullopt;
  if (name) AddNoteLine(note.names, note.values, *name, *value);
}

void AddCanonLines(const ExifMetadataItem& entry, const Context& note) {
  ExpandCanonEntry(entry, note.names, note.values, note.module, note.photoEntries, note.littleEndian);
}

void AddEpsonLines(const ExifMetadataItem& entry, const Context& note) {
  ExpandEpsonEntry(entry, note.names, note.values, note.module, note.littleEndian);
}

void AddSonyLines(const ExifMetadataItem& entry, const Context& note) {
  constexpr uint16_t kCameraInfo = 0x0010, kCameraSettings = 0x0114;
  // These two tags unfold into several lines that depend on the model; the rest give one line at
  // most.
  if (entry.tag == kCameraSettings)
    ExpandSonyCameraSettings(entry, note.model, note.names, note.values, note.module);
  else if (entry.tag == kCameraInfo)
    ExpandSonyCameraInfo(entry, note.model, note.names, note.values, note.module);
  else
    AddLine<GetSonyTagName, FormatSonyTagValue>(entry, note);
}

void AddPanasonicLines(const ExifMetadataItem& entry, const Context& note) {
  if (entry.tag == 0x000F)
    ExpandPanasonicAfMode(entry, note.model, note.names, note.values, note.module, note.littleEndian);
  else if (entry.tag == 0x002C)
    ExpandPanasonicContrastMode(entry, note.model, note.names, note.values, note.module, note.littleEndian);
  else
    AddLine<GetPanasonicTagName, FormatPanasonicTagValue>(entry, note);
}

void AddSamsungLines(const ExifMetadataItem& entry, const Context& note) {
  if (entry.tag == 0x0021)
    ExpandSamsungPictureWizard(entry, note.names, note.values, note.module, note.littleEndian);
  else
    AddLine<GetSamsungTagName, FormatSamsungTagValue>(entry, note);
}

void AddPentaxLines(const ExifMetadataItem& entry, const Context& note) {
  // Doesn't go through AddLine, because the value depends on the model, which AddLine doesn't hand
  // on.
  if (auto value = FormatPentaxTagValue(entry, note.model, note.module, note.littleEndian))
    AddNoteLine(note.names, note.values, *GetPentaxTagName(entry, note.module), *value);
}

void AddMinoltaLines(const ExifMetadataItem& entry, const Context& note) {
  // Entries with other tags add no line and so don't get into the blob either.
  if (entry.tag == 1 || entry.tag == 3 || entry.tag == 0x0F00)
    ExpandMinoltaCameraSettings(entry, note.module, note.names, note.values);
}

// Where a note's offsets count from.
enum class Origin { File, Note, EmbeddedTiff };

// In place of the directory's offset: the note tells it, or has no directory.
constexpr uint32_t kToldByNote = UINT32_MAX - 1, kNoDirectory = UINT32_MAX;

// Notes that begin with the header. One without a function for its entries is left alone.
struct Form {
  // An empty header fits every note, so such a form must be the last of its make.
  std::string_view header;
  // Counts from the start of the note, whatever the origin of the other offsets is.
  uint32_t ifdOffset = 0;
  AddLines addLines = nullptr;
  Origin origin = Origin::File;
  bool strict = false;
};

struct Make {
  MakerNoteMake make;
  bool (*matches)(std::u16string_view text, std::u16string_view name);
  std::u16string_view name;
  std::span<const Form> forms;  // the first one that fits; a note of none of them is refused
};

bool Begins(std::u16string_view text, std::u16string_view name) { return text.starts_with(name); }
bool Contains(std::u16string_view text, std::u16string_view name) { return text.find(name) != text.npos; }

bool BeginsInAnyCase(std::u16string_view text, std::u16string_view name) {
  // The size is compared first, so that the comparison stays within the text.
  return text.size() >= name.size() && _wcsnicmp(text.data(), name.data(), name.size()) == 0;
}
// Some of Samsung's cameras were Pentax's.
bool BeginsOrIsSamsung(std::u16string_view text, std::u16string_view name) {
  return Begins(text, name) || BeginsInAnyCase(text, u"SAMSUNG");
}

constexpr Form kCanon[] = {{"", 0, AddCanonLines}};
constexpr Form kCasio[] = {{"", 0, AddLine<GetCasioTagName, FormatCasioTagValue>, Origin::File, true}};
constexpr Form kEpson[] = {{"", 8, AddEpsonLines}};
// The note holds the offset of its directory itself, see GetIfdOffset.
constexpr Form kFujifilm[] = {
    {"", kToldByNote, AddLine<GetFujifilmTagName, FormatFujifilmTagValue>, Origin::Note, true}};
constexpr Form kMinolta[] = {{"", 0, AddMinoltaLines}};
// The longer headers must come before "Nikon\0", which would fit their notes too. The sv suffix
// keeps the zeros inside the headers; a plain literal would end at the first one.
constexpr Form kNikon[] = {
    {"Nikon\0\1"sv, 8, AddLine<GetNikonTagNameV1, FormatNikonTagValueV1>},
    {"Nikon\0\2"sv, 18, AddLine<GetNikonTagName, FormatNikonTagValue>, Origin::EmbeddedTiff},
    {"Nikon\0"sv, 0, AddLine<GetNikonTagName, FormatNikonTagValue>},
    {"", 0, AddLine<GetNikonTagName, FormatNikonTagValue>, Origin::File, true}};
constexpr Form kOlympus[] = {{"OLYMP\0"sv, 8, AddLine<GetOlympusTagName, FormatOlympusTagValue>}};
constexpr Form kPanasonic[] = {{"Panasonic\0"sv, 12, AddPanasonicLines}};
// The last form accepts every other note without reading it. Samsung's notes need it: their make
// text matches Pentax too, and a refusal here would make the whole result 0.
constexpr Form kPentax[] = {{"AOC\0"sv, 6, AddPentaxLines}, {"PENTAX \0"sv, 10, AddPentaxLines}, {""}};
// Notes that begin with "AOC" are passed over here and left to Pentax, whose row also matches
// Samsung's make text.
constexpr Form kSamsung[] = {
    {"AOC"}, {"STMN", kNoDirectory, AddSamsungLines}, {"", 0, AddSamsungLines, Origin::Note}};
constexpr Form kSony[] = {
    {"SONY CAM", 12, AddSonyLines}, {"SONY DSC", 12, AddSonyLines}, {"", 0, AddSonyLines}};

// Every row that matches is decoded, in this order, not just the first one.
constexpr Make kMakes[] = {
    {MakerNoteMake::Samsung, BeginsInAnyCase, u"SAMSUNG", kSamsung},
    {MakerNoteMake::Panasonic, Begins, u"Panasonic", kPanasonic},
    {MakerNoteMake::Sony, Begins, u"SONY", kSony},
    {MakerNoteMake::Epson, Contains, u"EPSON", kEpson},
    {MakerNoteMake::Olympus, Begins, u"OLYMPUS", kOlympus},
    {MakerNoteMake::Nikon, Begins, u"NIKON", kNikon},
    {MakerNoteMake::Casio, Begins, u"CASIO", kCasio},
    {MakerNoteMake::Fujifilm, Begins, u"FUJIFILM", kFujifilm},
    {MakerNoteMake::Canon, Begins, u"Canon", kCanon},
    {MakerNoteMake::Minolta, Begins, u"Minolta Co., Ltd.", kMinolta},
    {MakerNoteMake::Pentax, BeginsOrIsSamsung, u"PENTAX", kPentax},
};

// The position of the note's first byte, counted from where its offsets count. An embedded TIFF
// begins 10 bytes into the note, so the note begins at -10; that is also why Nikon's directory is
// at 18, behind the 8 bytes of the TIFF header.
int32_t GetBase(Origin origin, int32_t noteOffset) {
  constexpr int32_t kEmbeddedAt = 10;
  return origin == Origin::File ? noteOffset : origin == Origin::EmbeddedTiff ? -kEmbeddedAt : 0;
}

uint32_t GetIfdOffset(const Form& form, std::span<const uint8_t> note) {
  if (form.ifdOffset != kToldByNote) return form.ifdOffset;
  // A note too short for the offset has no directory, and an offset above 65536 is replaced by 0:
  // 12 stays 12, 70000 becomes 0.
  const auto offset = platform::ByteReader(note).U32(8);
  return !offset ? kNoDirectory : *offset > 65536 ? 0 : *offset;
}

struct Result {
  MakerNoteMake* make;
  // Set only when both blob pointers are there, so Decode may write through them.
  bool collect;
  uint8_t** blob;
  uint32_t* blobSize;
};

bool Decode(const Make& make, std::span<const uint8_t> bytes, int32_t noteOffset, Context& note,
            const Result& result) {
  const std::string_view start(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const auto form = std::find_if(make.forms.begin(), make.forms.end(),
                                 [&](const Form& form) { return start.starts_with(form.header); });
  // False makes the caller give up the whole note; true without lines, as below, lets it go on to
  // the next make.
  if (form == make.forms.end()) return false;
  if (!form->addLines) return true;

  const int32_t base = GetBase(form->origin, noteOffset);
  const uint32_t ifdOffset = GetIfdOffset(*form, bytes);
  ExifMetadata entries, collected;
  // The collected items still belong to `entries`; owning them here too would free them twice.
  collected.m_bOwnsItems = FALSE;
  if (!ReadMakerNoteIfd(bytes.data(), base, ifdOffset, static_cast<uint32_t>(bytes.size()), entries,
                        note.littleEndian, form->strict))
    return false;
  for (int i = 0; i < entries.m_nCount; ++i) {
    const int before = note.names.m_nCount;
    form->addLines(*entries.m_pItems[i], note);
    if (note.names.m_nCount > before) collected.Add(entries.m_pItems[i]);
  }
  if (result.collect) {
    // The pointer is cleared as the old blob is freed, so it doesn't dangle if building the new
    // one throws.
    delete[] std::exchange(*result.blob, nullptr);  // two makes can match one text
    // Only Nikon's notes with a header hand their base on. Fujifilm's directory offset came out of
    // the note, so 0 is passed in its place.
    const bool isNikonWithHeader = make.make == MakerNoteMake::Nikon && !form->header.empty();
    BuildMakerNoteBlob(bytes.data(), note.littleEndian, collected, isNikonWithHeader ? base : 0,
                       form->ifdOffset == kToldByNote ? 0 : ifdOffset, result.blob, result.blobSize);
  }
  // Reached only by a form that has read its entries, so a Samsung note read as Pentax's is
  // reported as Pentax.
  if (result.make) *result.make = make.make;
  return true;
}

}  // namespace

// The make text must not be null, the model may be. The result tells whether `names` holds any
// line, so the tables should come in empty. After a failure the result is 0, but lines added
// before it stay in the tables.
int DecodeMakerNoteData(const ExifMetadata* entries, const uint8_t* note, uint32_t noteSize,
                        const char16_t* makeText, const char16_t* modelText, int32_t base,
                        uint32_t initialOrder, HMODULE resourceModule, Table<char16_t>& names,
                        Table<char16_t>& values, MakerNoteMake* makeOut, int collect, uint8_t** blobOut,
                        uint32_t* blobSizeOut) try {
  if (blobOut) *blobOut = nullptr;
  if (blobSizeOut) *blobSizeOut = 0;
  std::u16string_view model = modelText ? modelText : u"";
  while (model.ends_with(u' ')) model.remove_suffix(1);  // cameras fill their names up
  Context context{entries, model, initialOrder, resourceModule, names, values};
  const Result result{makeOut, collect && blobOut && blobSizeOut, blobOut, blobSizeOut};
  // There is no break after a match, because a Samsung text has to reach the Pentax row as well.
  for (const Make& make : kMakes)
    if (make.matches(makeText, make.name) && !Decode(make, {note, noteSize}, base, context, result)) return 0;
  return names.m_nCount > 0;
} catch (const std::exception&) {  // no memory
  return 0;
}

int DecodeMakerNoteEx(const ExifMetadata* entries, int32_t noteOffset, Table<char16_t>& names,
                      Table<char16_t>& values, HMODULE resourceModule, MakerNoteMake* makeOut,
                      uint32_t initialOrder, int collect, uint8_t** blobOut, uint32_t* blobSizeOut) {
  // Set before the first return, so the tables own their texts even when there is no note.
  names.m_bOwnsItems = values.m_bOwnsItems = TRUE;
  if (blobOut) *blobOut = nullptr;
  if (blobSizeOut) *blobSizeOut = 0;
  if (!entries) return 0;
  const ExifMetadataItem *note = entries->FindItem(ExifTag::MakerNote),
                         *make = entries->FindItem(ExifTag::Make), *model = entries->FindItem(ExifTag::Model);
  // Without a make there is no way to choose a form.
  if (!note || !make) return 0;
  // The model starts out empty because a photo may have none; the make is known to be there.
  char16_t makeText[32], modelText[32] = {};
  Exif::FormatToText(*make, makeText, std::size(makeText), resourceModule);
  if (model) Exif::FormatToText(*model, modelText, std::size(modelText), resourceModule);
  return DecodeMakerNoteData(entries, note->GetValuePointer(), static_cast<uint32_t>(note->GetSize()),
                             makeText, modelText, noteOffset, initialOrder, resourceModule, names, values,
                             makeOut, collect, blobOut, blobSizeOut);
}

int DecodeMakerNote(const ExifMetadata* entries, int32_t noteOffset, Table<char16_t>& names,
                    Table<char16_t>& values) {
  return DecodeMakerNoteEx(entries, noteOffset, names, values, nullptr, nullptr, 1, 0, nullptr, nullptr);
}

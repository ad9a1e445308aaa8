// The settings that Sony's cameras pack into one value, in three layouts.
#include "metadata/makernotes/Sony.h"

namespace {

// Each row pairs a stored code with its text, given by number or, as in kIso, in words. The tables
// that end in A, B or C belong to different layouts and can't be merged, because one code may have
// two meanings: 5 is 37976 here, but 38201 in kDriveB.
constexpr NoteTexts kDriveA = {{1, 37973},  {2, 37974},  {4, 37975},  {5, 37976},  {6, 38192},
                               {7, 37977},  {10, 38193}, {11, 38194}, {18, 37978}, {24, 37979},
                               {25, 37980}, {40, 38195}, {41, 38196}};
constexpr NoteTexts kDriveB = {{1, 37973}, {2, 37974},  {4, 37975}, {5, 38201},
                               {7, 37977}, {10, 38193}, {11, 38202}};
constexpr NoteTexts kDriveC = {{16, 37973},  {33, 37974},  {34, 37978},  {48, 38219},  {81, 37975},
                               {82, 38201},  {113, 38220}, {117, 38221}, {145, 37979}, {146, 38195},
                               {192, 38193}, {209, 38222}, {210, 38223}, {211, 38224}, {212, 38225},
                               {213, 38226}, {214, 38227}};
constexpr NoteTexts kFocusMode = {{0, 35422}, {1, 37888}, {2, 37889}, {3, 37937}};
constexpr NoteTexts kFocusArea = {{0, 37948}, {1, 37949}, {2, 37939}};
constexpr NoteTexts kMetering = {{1, 35534}, {2, 37938}, {4, 37939}};
// The speed doubles with every eight steps: 48 is 100, 56 is 200 and 80 is 1600. 0 stands outside
// this scale and has a text of its own.
constexpr NoteTexts kIso = {{0, 35343},   {48, u"100"}, {56, u"200"},
                            {64, u"400"}, {72, u"800"}, {80, u"1600"}};
constexpr NoteTexts kDynamicRange = {{0, 35436}, {1, 35474}, {2, 37912}, {3, 37940}};
constexpr NoteTexts kStyleA = {{1, 35474},  {2, 37865},  {3, 35448},  {4, 35416},  {5, 35540},
                               {6, 37857},  {8, 35351},  {9, 35550},  {11, 37867}, {12, 37868},
                               {13, 37869}, {14, 37870}, {15, 37960}, {16, 35459}};
constexpr NoteTexts kStyleB = {{16, 35474}, {32, 37865}, {64, 35448}, {80, 35416}, {96, 35351}, {160, 35540}};
constexpr NoteTexts kColorSpaceA = {{0, 37962}, {1, 37963}};
constexpr NoteTexts kColorSpaceB = {{1, 38216},  {16, 38217}, {17, 35525},
                                    {18, 35466}, {19, 38218}, {20, 35528}};
constexpr NoteTexts kZone = {{1, 35474},   {2, 37865},   {3, 35448},   {4, 35416},   {5, 35540},
                             {7, 38197},   {8, 35351},   {9, 35550},   {11, 37867},  {129, 37987},
                             {130, 37988}, {131, 37989}, {132, 38198}, {133, 38199}, {134, 38200}};
constexpr NoteTexts kProgramA = {{0, 35343},  {1, 35422},  {2, 35452},  {3, 37942},  {4, 37943},
                                 {8, 37944},  {9, 37945},  {16, 35448}, {17, 35473}, {18, 35540},
                                 {19, 35539}, {20, 35416}, {21, 35420}, {35, 37946}};
constexpr NoteTexts kProgramB = {
    {1, 35452},   {2, 37942},   {3, 37943},   {4, 35422},   {5, 37861},   {16, 35343},  {17, 37946},
    {18, 37862},  {49, 35448},  {50, 35416},  {51, 35420},  {52, 35473},  {53, 35540},  {54, 37871},
    {55, 37857},  {56, 37859},  {57, 37863},  {64, 38203},  {65, 38204},  {80, 37858},  {96, 37860},
    {128, 38205}, {129, 38206}, {130, 38207}, {131, 38208}, {132, 38209}, {133, 37908}, {134, 38210},
    {135, 38211}, {136, 38212}, {137, 38213}, {138, 38214}};
constexpr NoteTexts kOffOn = {{0, 35436}, {1, 35437}};
constexpr NoteTexts kRotation = {{0, 37965}, {1, 37966}, {2, 37967}};
constexpr NoteTexts kQualityA = {{1, 35417}, {2, 35426}, {3, 35468}};
// Two codes lead to one text: 21 and 25 both show what kQualityA has under 1.
constexpr NoteTexts kQualityB = {{21, 35417}, {25, 35417}, {22, 35426},
                                 {26, 35426}, {23, 35468}, {27, 35468}};
constexpr NoteTexts kAspect = {{4, u"3:2"}, {8, u"16:9"}};
constexpr NoteTexts kImageQualityA = {{0, 35529},  {2, 37969},  {16, 37971}, {32, 35382},
                                      {34, 37847}, {35, 37970}, {48, 35474}};
constexpr NoteTexts kImageQualityB = {{2, 35529}, {4, 37847}, {6, 35382}, {7, 35474}};
constexpr NoteTexts kExposureStep = {{33, u"1/3 EV"}, {50, u"1/2 EV"}};
constexpr NoteTexts kFocusPoint = {{1, 35359}, {2, 35482}, {3, 37951}, {4, 35456},  {5, 37952}, {6, 35353},
                                   {7, 37954}, {8, 35418}, {9, 37955}, {10, 37956}, {11, 37957}};
constexpr NoteTexts kNumber = {{kAnyOther, u"%d"}};
// Puts a plus before values above zero. The number comes here after ShowWord, so a stored 13 shows
// as +3 and a stored 7 as -3.
constexpr NoteTexts kAdjustment = {{kAboveZero, u"+%d"}, {kAnyOther, u"%d"}};

// The number of the setting's name serves as the mark: Expand passes over the row with this name
// unless the model is DSLR-A700. The other rows of kWords1 hold for all six models that share it.
constexpr uint16_t kOnlyOfA700 = 37972;

// Positions count words of two bytes, so position 4 lies in bytes 8 and 9. The rows with
// kAdjustment, at 28 to 31 and 34, have to agree with the positions that ShowWord lowers; moving
// or adding one means changing both.
constexpr NoteSetting kWords1[] = {
    {4, 35524, kDriveA},
    {6, kOnlyOfA700, kNumber},
    {16, 35395, kFocusMode},
    {17, 37947, kFocusArea},
    {18, 35339, kFocusPoint},
    {21, 35427, kMetering},
    {22, 35410, kIso},
    {24, 37910, kDynamicRange},
    {25, 37958, kNumber},
    {26, 37961, kStyleA},
    {28, 35461, kAdjustment},
    {29, 35366, kAdjustment},
    {30, 35457, kAdjustment},
    {31, 37997, kAdjustment},
    {34, 37852, kAdjustment},
    {35, 35388, kColorSpaceA},
    {40, 37982, {{0, u"AF"}, {1, 37983}}},
    {41, 37984, {{0, 35343}, {1, 35436}}},
    {42, 37985, {{0, 35437}, {1, 35436}}},
    {43, 37923, kOffOn},
    {44, 37924, kNumber},
    {45, 37959, kZone},
};

// Much the same settings as in kWords1, but at other positions. This table needs ShowStored:
// position 31 holds a color space here, and ShowWord would turn its stored 1 into -9, which has no
// text.
constexpr NoteSetting kWords2[] = {
    {15, 35395, kFocusMode},
    {16, 37947, kFocusArea},
    {17, 35339, kFocusPoint},
    {19, 35427, kMetering},
    {20, 35410, kIso},
    {22, 37910, kDynamicRange},
    {23, 37958, kNumber},
    {24, 37961, kStyleA},
    {25, 35461, {{kAnyOther, u"+%d"}}},
    {26, 35366, {{kAnyOther, u"+%d"}}},
    {27, 35457, {{kAnyOther, u"+%d"}}},
    {31, 35388, kColorSpaceA},
    {37, 37923, kOffOn},
    {38, 37924, kNumber},
    {39, 37959, kZone},
};

// These positions hold for both groups in kAlphas, so they form a layout of their own that comes
// after kWords1 or kWords2.
constexpr NoteSetting kLaterWords[] = {
    {60, 37941, kProgramA}, {61, 37905, kOffOn},  {63, 37964, kRotation},      {77, 35395, kFocusMode},
    {84, 37968, kQualityA}, {85, 37996, kAspect}, {86, 35453, kImageQualityA}, {88, 37981, kExposureStep},
};
// Apart from kLaterWords because only the models in kLaterAlphas have it.
constexpr NoteSetting kLastWord[] = {{126, 35524, kDriveB}};

// Positions count single bytes here, and some codes differ from those in the words although the
// setting has the same name: 37888 is 17 at position 6, but 1 in kFocusMode. Positions 16 to 18
// are those to which ShowByte gives a sign.
constexpr NoteSetting kBytes[] = {
    {2, 35410, kIso},
    {5, 37941, kProgramB},
    {6, 35395, {{17, 37888}, {18, 37889}, {19, 37937}, {32, 35422}}},
    {7, 35427, kMetering},
    {9, 37968, kQualityB},
    {10, 37996, kAspect},
    {11, 35453, kImageQualityB},
    {12, 37910, {{1, 35436}, {16, 37990}, {17, 37991}}},
    {13, 37958, kNumber},
    {15, 37961, kStyleB},
    {16, 35366, kNumber},
    {17, 35457, kNumber},
    {18, 35461, kNumber},
    {32, 35388, kColorSpaceB},
    {36, 37947, {{1, 37948}, {2, 37939}, {3, 37949}, {4, 38228}}},
    {37, 37923, {{1, 35436}, {16, 35437}}},
    {38, 37924, {{16, 35419}, {19, 35343}}},
    {45, 37932, {{kAnyOther, 35436}}},
    {52, 35524, kDriveC},
    {53, 37933, {{1, 35436}, {16, 35437}, {255, 37851}}},
};

// Not to be replaced by kFocusPoint: the codes 3, 5, 7 and 9 have other texts there, and 0 and 12
// to 15 are missing.
constexpr NoteTexts kInfoFocusPoint = {
    {0, 35343}, {1, 35359}, {2, 35482},  {3, 38156},  {4, 35456},  {5, 38160},  {6, 35353},  {7, 38159},
    {8, 35418}, {9, 38155}, {10, 37956}, {11, 37957}, {12, 37992}, {13, 37993}, {14, 37994}, {15, 37995}};
constexpr NoteSetting kInfo[] = {
    {28, 35339, kInfoFocusPoint},
    {29, 35395, {{0, 35422}, {1, u"AF-S"}, {2, u"AF-C"}, {3, u"AF-A"}}},
};

// Adjustments are stored with 10 added in the layout of words, and with a sign bit in that of bytes.
int ShowWord(uint16_t position, int stored) {
  // At position 28 a stored 10 gives 0, 13 gives 3 and 7 gives -3.
  return (position >= 28 && position <= 31) || position == 34 ? stored - 10 : stored;
}
int ShowByte(uint16_t position, int stored) {
  // The high bit is the sign and the rest the amount: 131 gives 128 - 131 = -3, while 3 stays 3
  // and 128 gives 0. This isn't two's complement; a cast to a signed byte would make -125 of 131.
  return position >= 16 && position <= 18 && stored >= 128 ? 128 - stored : stored;
}
// Takes a position just to fit the pointer in Layout.
int ShowStored(uint16_t, int stored) { return stored; }

// The order matters, since the two spans below cut this list after its sixth name. A name put in
// among the first six would push DSLR-A900 into the later group, and its values would be read
// through kWords2.
constexpr std::u16string_view kAlphas[] = {u"DSLR-A200", u"DSLR-A300", u"DSLR-A350", u"DSLR-A700",
                                           u"DSLR-A850", u"DSLR-A900", u"DSLR-A330", u"DSLR-A230",
                                           u"DSLR-A290", u"DSLR-A380", u"DSLR-A390"};
constexpr auto kFirstAlphas = std::span(kAlphas).first(6), kLaterAlphas = std::span(kAlphas).subspan(6);
constexpr std::u16string_view kSmallCameras[] = {
    u"SLT-A33",   u"SLT-A35", u"SLT-A55", u"SLT-A55V", u"DSLR-A450", u"DSLR-A500", u"DSLR-A550", u"DSLR-A560",
    u"DSLR-A580", u"NEX-3",   u"NEX-3C",  u"NEX-5",    u"NEX-5C",    u"NEX-C3",    u"NEX-VG10E"};
constexpr std::u16string_view kInfoCameras[] = {u"SLT-A33",   u"DSLR-A35",  u"DSLR-A55",  u"DSLR-A55V",
                                                u"DSLR-A450", u"DSLR-A500", u"DSLR-A550", u"DSLR-A560",
                                                u"DSLR-A580", u"NEX-3",     u"NEX-3C",    u"NEX-5",
                                                u"NEX-5C",    u"NEX-C3",    u"NEX-VG10E"};

struct Layout {
  std::span<const NoteSetting> settings;
  // Bytes in each setting, 1 or 2. It is also the unit in which the positions count.
  int width;
  // Turns the stored number into the one that is looked up in the texts or printed.
  int (*show)(uint16_t position, int stored);
  std::span<const std::u16string_view> models;
};

// A model may stand under several layouts, which apply in this order: DSLR-A900 gets kWords1 and
// kLaterWords, DSLR-A230 gets kWords2, kLaterWords and kLastWord, and SLT-A33 just kBytes. The
// settings of a model thus come by rising position.
constexpr Layout kSettingsLayouts[] = {
    {kWords1, 2, ShowWord, kFirstAlphas},  {kWords2, 2, ShowStored, kLaterAlphas},
    {kLaterWords, 2, ShowStored, kAlphas}, {kLastWord, 2, ShowStored, kLaterAlphas},
    {kBytes, 1, ShowByte, kSmallCameras},
};
constexpr Layout kInfoLayouts[] = {{kInfo, 1, ShowStored, kInfoCameras}};

// Words are big-endian in all notes.
std::optional<int> ReadSetting(const NoteValue& value, int width, size_t position) {
  // Position 22 with a width of 2 means bytes 44 and 45; 0x00 and 0x40 there make 64, which kIso
  // shows as 400. Reading single bytes keeps the result free of any byte order that the value
  // itself is read with.
  auto first = value.Get<uint8_t>(position * width), second = value.Get<uint8_t>(position * width + 1);
  if (width == 1) return first;
  // Where the second byte exists the first does too, so one test covers both. A value that ends
  // within a word gives nothing for it.
  return second ? std::optional(*first << 8 | *second) : std::nullopt;
}

void Expand(std::span<const Layout> layouts, const ExifMetadataItem& entry, std::u16string_view model,
            Table<char16_t>& names, Table<char16_t>& values, HMODULE module) {
  const NoteValue value(entry, 1);
  for (const Layout& layout : layouts) {
    // The whole name has to be equal; a model that no layout lists adds nothing. The loop goes on
    // after a match, because a later layout may list the same model.
    if (std::find(layout.models.begin(), layout.models.end(), model) == layout.models.end()) continue;
    for (const NoteSetting& setting : layout.settings) {
      if (setting.name == kOnlyOfA700 && model != u"DSLR-A700") continue;
      // A short value loses just the settings that lie beyond its end.
      if (auto stored = ReadSetting(value, layout.width, setting.position)) {
        // The span holds this one row, handed over with its own position, so no other row of the
        // layout can answer for it.
        AddNoteSetting({&setting, 1}, setting.position, layout.show(setting.position, *stored), names, values,
                       module);
      }
    }
  }
}

}  // namespace

void ExpandSonyCameraSettings(const ExifMetadataItem& entry, std::u16string_view modelText,
                              Table<char16_t>& names, Table<char16_t>& values, HMODULE module) {
  Expand(kSettingsLayouts, entry, modelText, names, values, module);
}

void ExpandSonyCameraInfo(const ExifMetadataItem& entry, std::u16string_view modelText,
                          Table<char16_t>& names, Table<char16_t>& values, HMODULE module) {
  Expand(kInfoLayouts, entry, modelText, names, values, module);
}

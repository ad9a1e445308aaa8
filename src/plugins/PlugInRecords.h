// The records that cross the border to plug-in modules. A module builds against this header alone.
//
// Every entry answers 0 for success and a negative number for a failure. Codes below -999 are the module's
// own: it words them in its GetError entry.
#pragma once

#include <cstddef>

#include "imaging/core/Progress.h"
#include "platform/gdi/BitmapHeaders.h"
#include "platform/gdi/Metafiles.h"

class CRAWRenderParams;
class MD_MetadataList;

// An identifier of four characters, the first in the lowest byte.
constexpr DWORD FormatId(const char (&text)[5]) {
  return static_cast<uint8_t>(text[0]) | static_cast<uint8_t>(text[1]) << 8 |
         static_cast<uint8_t>(text[2]) << 16 | static_cast<DWORD>(static_cast<uint8_t>(text[3])) << 24;
}

// What each module's Init entry receives. Texts are in the ANSI code page.
struct PlugInHostInfo {
  DWORD flags;
  char hostText1[32];
  uint8_t unused[8];
  char hostText2[16];
};
static_assert(sizeof(PlugInHostInfo) == 60);

// What a module tells of itself. `records` leads to `count` records of its kind.
struct PlugInInfo {
  DWORD first, second;
  char name[40];
  DWORD icon;  // its index in the module's file
  int32_t count;
  void* records;
};
static_assert(sizeof(PlugInInfo) == 64);

// A pane module has a record of its own, with its size in front and an array of pointers behind.
struct PaneInfo {
  DWORD size, first, second;
  char name[40];
  DWORD icon;
  int32_t count;
  DWORD unused;
  void** panes;  // each begins with its own size
};
static_assert(sizeof(PaneInfo) == 72);

// A format that a decoder or an archiver reads.
struct FormatRecord {
  DWORD first, id;
  char description[40], shortName[8];
  const char* extensions;  // without dots, each terminated, ended by an empty one
  char secondText[8];
  DWORD flags, last;
  const char* note;
};
static_assert(sizeof(FormatRecord) == 88);

// A format that an encoder writes.
struct IEP_FormatInfoS {
  DWORD first, id;
  char description[40], shortName[8], extension[8];
  DWORD last;
};
static_assert(sizeof(IEP_FormatInfoS) == 68);

struct DeviceRecord {
  DWORD first;
  char model[40];
  DWORD second, third;
};
static_assert(sizeof(DeviceRecord) == 52);

inline constexpr DWORD IDP_OPEN_MEMORY = 1;  // the bytes are in memory; the name is no file's

struct IDP_OpenRequestS {
  DWORD flags;
  const char16_t* name;
  const uint8_t* data;
  DWORD size;
  // Asks for the first `count` bytes to be there; tells how many are.
  int32_t (*available)(void* context, DWORD count, DWORD* outAvailable);
  void* context;
};
static_assert(sizeof(IDP_OpenRequestS) == 48);

// Flags in: 0x40 the caller takes a list of metadata kinds, which it frees. Flags out: 0x40 stays when there
// is one; bit 0 for files that can hold several pages.
struct IDP_ImageInfoS {
  DWORD flags, formatId, width, height, bits, samples;
  int32_t pageCount, kindCount;
  HGLOBAL kinds;  // GUIDs
};
static_assert(sizeof(IDP_ImageInfoS) == 40);

// Flags in: 0x800 as 0x40 above. Flags out: 0x02 a grey page, 0x10 one that can be drawn at any size.
struct IDP_PageInfoS {
  DWORD flags, width, height, bits, samples;
  uint8_t unread[44];
  int32_t kindCount;
  HGLOBAL kinds;
};
static_assert(sizeof(IDP_PageInfoS) == 80);

struct IDP_DecodeParamsS {
  DWORD flags, page;
  uint8_t zero[16];
  DWORD width, height;  // the picture may be larger, never smaller
  uint64_t kind;
  FilterProgressCallback progress;
  void* progressContext;
  const char16_t* developSettings;
};
static_assert(sizeof(IDP_DecodeParamsS) == 64);

// How the samples of a raw picture lie.
struct IDP_RawSensorS {
  int32_t scaleFactor, blackLevel, colorPlanes, whiteLevel;
  uint32_t patternCode;  // 0 for whole pixels
  int32_t decimation, columnDecimation;
  int32_t halfSizeLevel;  // the picture has 1 / 2^n of the size
};

// What a decoder for raw pictures tells besides the pixels. What only has a number for a name (`values2`) is
// passed on as it is.
struct IDP_RawDecodeInfoS {
  // Which of the parts hold something: 0x01 the text, 0x02 the factors, 0x04 the sensor (and the multipliers,
  // with 0x80), 0x08 the second values, the texts and the third value, 0x10 rotation and flip, 0x20 the
  // fourth values, 0x40 the parameters.
  DWORD parts;
  const char16_t* rawText;  // settings that came with the picture
  float factors[4];         // the white as the camera saw it
  uint8_t unread1[192];
  IDP_RawSensorS sensor;
  DWORD values2[5];
  char16_t text1[255], text2[255], text3[256];
  uint8_t unread2[32];
  DWORD value3, unread4;
  int32_t rotation;  // in degrees
  int32_t flip;
  DWORD values4[4];
  uint8_t unread3[48];
  const CRAWRenderParams* renderParams;
  double multipliers[4];
};
static_assert(offsetof(IDP_RawDecodeInfoS, rawText) == 8 && offsetof(IDP_RawDecodeInfoS, factors) == 16 &&
              offsetof(IDP_RawDecodeInfoS, sensor) == 224 && offsetof(IDP_RawDecodeInfoS, values2) == 256 &&
              offsetof(IDP_RawDecodeInfoS, text1) == 276 && offsetof(IDP_RawDecodeInfoS, text2) == 786 &&
              offsetof(IDP_RawDecodeInfoS, text3) == 1296 && offsetof(IDP_RawDecodeInfoS, value3) == 1840 &&
              offsetof(IDP_RawDecodeInfoS, rotation) == 1848 &&
              offsetof(IDP_RawDecodeInfoS, values4) == 1856 &&
              offsetof(IDP_RawDecodeInfoS, renderParams) == 1920 &&
              offsetof(IDP_RawDecodeInfoS, multipliers) == 1928);

struct IDP_DecodeResultS {
  uint64_t flags;
  HGLOBAL dib;  // a packed bitmap
  HENHMETAFILE metafile;
  uint8_t unread[16];
  const IDP_RawDecodeInfoS* raw;  // the decoder's; read at once
};
static_assert(sizeof(IDP_DecodeResultS) == 48);

// In which order a page's pixels come when they come in steps: rows from the top or from the bottom, columns
// from the left or from the right, or rows that tell their place. Further flags are those of
// IDP_DecodeResultS, shifted up by 8.
inline constexpr DWORD IDP_ROWS_DOWN = 0x01, IDP_ROWS_UP = 0x02, IDP_COLUMNS_RIGHT = 0x04,
                       IDP_COLUMNS_LEFT = 0x08, IDP_SINGLE_ROWS = 0x10;

struct IDP_DecodeStartInfoS {
  DWORD flags;
  uint8_t unread[16];
  int32_t width, height, bits;  // of what is delivered
  int32_t colorCount;
  RGBQUAD colors[256];
};
static_assert(sizeof(IDP_DecodeStartInfoS) == 1060);

struct IDP_DecodeStepS {
  int32_t result;  // negative for a failure
  RECT area;       // one row or column of what is delivered
  uint8_t unread[4];
  const void* pixels;
  // Both pairs tell how far the work has come: of this page, and of all the file's pages.
  int32_t done, total, allDone, allTotal;
};
static_assert(sizeof(IDP_DecodeStepS) == 48);

struct IDP_ColorProfileRequestS {
  DWORD flags;
  const char16_t* fileName;
  DWORD value;
};
static_assert(sizeof(IDP_ColorProfileRequestS) == 24);

// Where an encoder writes to, and what it is told. Only the places are fixed; the modules give them meaning.
struct IEP_TargetS {
  DWORD first, second;
  const char16_t* name;
};
static_assert(sizeof(IEP_TargetS) == 16);

struct IEP_BufferTargetS {
  DWORD first, second;
  const char16_t* name;
  uint64_t third, fourth;
};
static_assert(sizeof(IEP_BufferTargetS) == 32);

struct IEP_EncodeInfoS {
  DWORD first;
  uint64_t second, third;
  DWORD fourth;
  uint64_t fifth, sixth;
  DWORD seventh, eighth, ninth;
  const char16_t* text1;
  uint64_t tenth;
  const char16_t* text2;
  uint64_t eleventh;
};
static_assert(sizeof(IEP_EncodeInfoS) == 96);

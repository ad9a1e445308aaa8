// Numbers, colours, fonts and whole sections in INI files. A missing value reads as the one that the caller
// names.
#pragma once

#include <span>

#include "foundation/Containers.h"
#include "platform/Types.h"
#include "platform/gdi/LogFont.h"

BOOL WriteIniInteger(const char16_t* section, const char16_t* key, int value, const char16_t* file);

// Reads numbers with blanks between them; those that are missing are 0. FALSE when there is nothing to read.
BOOL ReadIniNumbers(const char16_t* section, const char16_t* key, std::span<int> numbers,
                    const char16_t* file);

BOOL WriteIniColor(const char16_t* section, const char16_t* key, COLORREF color, const char16_t* file);
COLORREF ReadIniColor(const char16_t* section, const char16_t* key, COLORREF missing, const char16_t* file);

// Height, weight, italics and face are stored; the rest comes from `missing`.
BOOL WriteIniFont(const char16_t* section, const char16_t* key, const LOGFONTW& font, const char16_t* file);
LOGFONTW ReadIniFont(const char16_t* section, const char16_t* key, const LOGFONTW& missing,
                     const char16_t* file);

// The table holds texts of the form key=value, and owns those that were read. FALSE when the section has
// none.
BOOL WriteIniSection(const char16_t* section, const Table<char16_t>& lines, const char16_t* file);
BOOL ReadIniSection(const char16_t* section, Table<char16_t>& lines, const char16_t* file);

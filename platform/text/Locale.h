// Numbers and dates as the user writes them. There is one locale, the user's, so every LCID stands for it.
// Calls with a buffer answer the characters written with the terminator, or with a size of 0 the room it
// takes; 0 is a failure.
#pragma once

#include "platform/Types.h"

inline constexpr LCID LOCALE_USER_DEFAULT = 0x400;

// The language in the low ten bits, the country above them.
LANGID GetUserDefaultLangID();

inline constexpr DWORD LOCALE_SDECIMAL = 0x0E;
inline constexpr DWORD LOCALE_STHOUSAND = 0x0F;
inline constexpr DWORD LOCALE_SGROUPING = 0x10;
inline constexpr DWORD LOCALE_ILZERO = 0x12;
inline constexpr DWORD LOCALE_SSHORTDATE = 0x1F;
inline constexpr DWORD LOCALE_STIMEFORMAT = 0x1003;
inline constexpr DWORD LOCALE_IDEFAULTANSICODEPAGE = 0x1004;
inline constexpr DWORD LOCALE_INEGNUMBER = 0x1010;
int GetLocaleInfoW(LCID locale, DWORD item, char16_t* buffer, int size);

struct NUMBERFMTW {
  UINT NumDigits;  // behind the point
  UINT LeadingZero;
  UINT Grouping;  // how many digits stand together, 0 for all of them
  const char16_t* lpDecimalSep;
  const char16_t* lpThousandSep;
  UINT NegativeOrder;
};
// For whole numbers: NumDigits 0 and NegativeOrder 1 ("-1"), the value "-" and digits. Others are refused.
int GetNumberFormatW(LCID locale, DWORD flags, const char16_t* value, const NUMBERFMTW* format,
                     char16_t* buffer, int size);

// The picture is as in LOCALE_SSHORTDATE and LOCALE_STIMEFORMAT.
int GetDateFormatW(LCID locale, DWORD flags, const SYSTEMTIME* date, const char16_t* picture,
                   char16_t* buffer, int size);
int GetTimeFormatW(LCID locale, DWORD flags, const SYSTEMTIME* time, const char16_t* picture,
                   char16_t* buffer, int size);

// Reads a date, with or without a time, in the user's order or with the year first. The result counts days
// since the end of 1899.
inline constexpr HRESULT DISP_E_TYPEMISMATCH = static_cast<HRESULT>(0x80020005);
HRESULT VarDateFromStr(const char16_t* text, LCID locale, ULONG flags, double* date);
BOOL VariantTimeToSystemTime(double date, SYSTEMTIME* result);

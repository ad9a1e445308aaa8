// How the user writes numbers and dates.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// The defaults are those of the United States. A picture has d, M and y for the date, h (12 hours), H, m, s
// and tt (AM or PM) for the time; a doubled letter has a leading zero, and yyyy is the whole year.
struct UserLocale {
  std::u16string decimal = u".", thousands = u",";
  std::u16string grouping = u"3;0";  // digits in each group from the right; a 0 repeats the last one
  std::u16string shortDate = u"M/d/yyyy", time = u"h:mm:ss tt";
  std::u16string am = u"AM", pm = u"PM";
};

// From LC_ALL, LC_NUMERIC, LC_TIME and LANG, read once, unless SetUserLocale came first.
const UserLocale& TheUserLocale();

// The picture for a strftime format; `otherwise` when the format has names of days or months, a time zone or
// words.
std::u16string PictureFromFormat(std::u16string_view format, std::u16string_view otherwise);

}  // namespace platform

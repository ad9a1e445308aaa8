/*
 * Fills a text in one pass over the format, so percent signs within an argument are never read as
 * places to fill.
 */
#include "plugins/PlugInTexts.h"

std::u16string FillText(const std::u16string& format, const std::vector<std::u16string>& arguments) {
  std::u16string text;
  auto argument = arguments.begin();
  for (size_t at = 0; at < format.size(); ++at) {
    std::u16string_view rest = std::u16string_view(format).substr(at);
    if (rest.starts_with(u"%%")) {
      text += u'%';
      ++at;
      continue;
    }
    size_t length = rest.starts_with(u"%s") || rest.starts_with(u"%S")     ? 2
                    : rest.starts_with(u"%hs") || rest.starts_with(u"%ls") ? 3
                                                                           : 0;
    // A place for which no argument is left is copied as it stands, and arguments left over are
    // dropped.
    if (length && argument != arguments.end()) {
      text += *argument++;
      at += length - 1;
    } else {
      text += format[at];
    }
  }
  return text;
}

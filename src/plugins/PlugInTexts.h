// The numbers of the plug-in manager's texts, and how they are filled.
#pragma once

#include <string>
#include <vector>

enum PlugInText {
  kTextSuccess = 6742,
  kTextUnknownError = 6743,
  kTextPlugInCrashed = 6753,  // host, module
  kTextAllFormats = 6766,
  kTextQuarantineFile = 6769,
  kTextQuarantineFolder = 6770,
};

// Puts the arguments in the places of %s, %S, %hs and %ls, in order, and makes one % of two. All else stays
// as it is: texts come from resources and controls, and must never reach a printf.
std::u16string FillText(const std::u16string& format, const std::vector<std::u16string>& arguments);

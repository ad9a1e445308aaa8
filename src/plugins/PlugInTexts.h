// How the plug-in manager's texts are filled.
#pragma once

#include <string>
#include <vector>

// Puts the arguments in the places of %s, %S, %hs and %ls, in order, and makes one % of two. All else stays
// as it is: texts come from resources and controls, and must never reach a printf.
std::u16string FillText(const std::u16string& format, const std::vector<std::u16string>& arguments);

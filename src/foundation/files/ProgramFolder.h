#pragma once

#include <string>

// Where the host program lies, with a backslash at the end: what hosts bring along is looked for there.
std::u16string GetProgramFolder();

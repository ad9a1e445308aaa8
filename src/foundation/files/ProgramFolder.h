// Where the host program lies: what hosts bring along is looked for there.
#pragma once

#include <string>

// With a backslash at the end.
std::u16string GetProgramFolder();

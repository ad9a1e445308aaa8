// Whole numbers that local contrast is tuned with while somebody works on it. As a rule there is no such
// file.
#pragma once

#include <cstdint>

inline constexpr char16_t kTuningFile[] = u"C:\\tmp\\Fennow.ini";

// `missing` without the file, without the key, and when somebody else has put the file there: its folder is
// open to all users.
uint32_t ReadTuningValue(const char16_t* section, const char16_t* key, uint32_t missing,
                         const char16_t* file = kTuningFile);

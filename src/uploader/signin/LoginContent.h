// The page that the sign-in begins with, and where it leads.
#pragma once

#include <string>

#include "platform/Types.h"

inline constexpr char16_t kSignInResultPath[] = u"/connect/login_success.html";

std::u16string GetLoginContentFolder();
// 1 when the page is there, or was written now.
int PrepareLoginContent(std::u16string* page);
// Never replaces a file.
int WriteResourceToNewFile(HMODULE module, int number, const char16_t* type, const std::u16string& path);
// The local page with the service's sign-in as the next one.
std::u16string BuildLoginUrl();

// Whole files: new names, safe replacement, their time and size.
#pragma once

#include <string>

#include "platform/Types.h"

// Folders count, too.
bool FileExists(const std::u16string& path);

// The path itself, or with the first free number ("photo_2.jpg"). The separator is "_" when 0 is passed. With
// `prefix` a name is taken when any file name begins with it. `out` holds MAX_PATH characters; null when the
// name doesn't fit there.
char16_t* MakeUniqueFileName(const char16_t* path, char16_t* out, char16_t separator, BOOL prefix);

// Moves the source to the target. The old target is kept as a backup until that has worked, and comes back
// when it hasn't. 0 also when only the backup couldn't be deleted.
BOOL SafeReplaceFile(const char16_t* target, const char16_t* source);

// Writes the module's RT_RCDATA resource of that number. On failure an existing file stays as it was.
BOOL WriteResourceToFile(HMODULE module, WORD number, const char16_t* path);

BOOL CreateTempFileInTempFolder(char16_t* out, const char16_t* prefix);

// Both results may be null.
BOOL GetFileTimeAndSize(const char16_t* path, FILETIME* lastWrite, int64_t* size);

// For interfaces that take narrow paths: new text in the ANSI code page, freed with delete[].
char* GetAnsiShortPath(const char16_t* path);

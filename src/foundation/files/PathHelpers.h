// Work on paths as text. Buffers hold MAX_PATH characters unless a size is passed. What doesn't fit is never
// cut: a path that is changed in place stays as it was, any other result is empty.
#pragma once

#include <string>
#include <string_view>

#include "platform/Types.h"

// What stands behind the last separator, and before it; "C:\" keeps its own. A path without one is all name.
std::u16string FileNameOf(std::u16string_view path);
std::u16string FolderOf(std::u16string_view path);

// `more` may be null; exactly one backslash joins the two.
void CopyPathAppend(char16_t* destination, const char16_t* source, const char16_t* more);
// Without the last component; a root keeps its backslash.
void CopyPathRemoveFileSpec(const char16_t* source, char16_t* destination);

// What stands behind the dot of the last component; null without a dot.
const char16_t* FindExtension(const char16_t* path);
// Extensions compare without regard to case, with or without their dot.
BOOL HasExtension(const char16_t* path, const char16_t* extension);
// The new extension comes without a dot; null or an empty one removes the old.
void ReplaceExtensionW(const char16_t* source, const char16_t* extension, char16_t* destination);
void ReplaceExtensionA(const char* source, const char* extension, char* destination);
// Does nothing without a source or an extension, or when the result doesn't fit.
void AppendExtensionW(const char16_t* source, const char16_t* extension, char16_t* destination, int size);
void AppendExtensionA(const char* source, const char* extension, char* destination, int size);

// Adds or removes one backslash. Answers 92 when one was added, 0 when there was one to keep or to remove,
// the last byte when there was none to remove, 2 when that belongs to a character of two bytes; `add` for an
// empty path.
int AdjustTrailingBackslashA(char* path, BOOL add);

// Cuts the path to its drive or share. 0 for an empty path.
BOOL GetRootWithBackslashW(char16_t* path);
BOOL GetRootWithBackslashA(char* path);
// Only "C:\" and "\\server\share\" are roots, the backslash included.
BOOL IsRootFolderPath(const char16_t* path);
// 0 for a root, which has no parent.
BOOL GetParentFolderPath(char16_t* path);
// Gives "\a\" for "C:\a" and "a\" for "\\server\share\a". The path gets a backslash at its end.
BOOL StripDriveOrServer(char16_t* path, char16_t* out);

// Splits at the last backslash, or with mode -1 at the first one (behind the server of a share). Without a
// backslash all is the name, with mode -1 the folder.
void SplitPathW(const char16_t* path, char16_t* folder, char16_t* name, int mode);
void SplitPathA(const char* path, char* folder, char* name, int mode);

// What stands between double quotes, or up to the first one. 0 when it was cut to fit.
BOOL CopyUnquoted(const char16_t* source, char16_t* destination, int size);

// Puts the full name in place of each short one ("PROGRA~1"). 0 when a component doesn't exist.
BOOL ExpandToLongPath(const char16_t* path, char16_t* out);

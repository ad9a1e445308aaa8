/*
 * Carries out the rename of one file through MoveFileW and turns its last error into the result.
 */
#include "platform/files/FileOperation.h"

#include <string_view>

#include "platform/Errors.h"
#include "platform/files/Files.h"

namespace {

// For "a" the character at index 2 must be the zero that ends the list.
bool IsOneName(const char16_t* list) { return list && *list && !list[std::u16string_view(list).size() + 1]; }

}  // namespace

int SHFileOperationW(SHFILEOPSTRUCTW* operation) {
  if (operation->wFunc != FO_RENAME || !IsOneName(operation->pFrom) || !IsOneName(operation->pTo))
    return ERROR_INVALID_PARAMETER;
  return MoveFileW(operation->pFrom, operation->pTo) ? 0 : static_cast<int>(GetLastError());
}

#include "platform/text/SystemMessages.h"

#include <algorithm>
#include <string>

#include "platform/Errors.h"

namespace {

constexpr struct {
  DWORD code;
  std::u16string_view text;
} kMessages[] = {
    {ERROR_SUCCESS, u"No error occurred.\r\n"},
    {ERROR_FILE_NOT_FOUND, u"The file was not found.\r\n"},
    {ERROR_PATH_NOT_FOUND, u"The folder was not found.\r\n"},
    {ERROR_TOO_MANY_OPEN_FILES, u"Too many files are open.\r\n"},
    {ERROR_ACCESS_DENIED, u"Access was denied.\r\n"},
    {ERROR_INVALID_HANDLE, u"The handle is not valid.\r\n"},
    {ERROR_NOT_ENOUGH_MEMORY, u"There is not enough memory.\r\n"},
    {ERROR_NOT_SAME_DEVICE, u"The file cannot be moved to another disk.\r\n"},
    {ERROR_NO_MORE_FILES, u"There are no more files.\r\n"},
    {ERROR_WRITE_PROTECT, u"The disk is write-protected.\r\n"},
    {ERROR_GEN_FAILURE, u"A device does not work.\r\n"},
    {ERROR_SHARING_VIOLATION, u"The file is in use by another program.\r\n"},
    {ERROR_NOT_SUPPORTED, u"This is not supported.\r\n"},
    {ERROR_BAD_NETPATH, u"The network path was not found.\r\n"},
    {ERROR_FILE_EXISTS, u"The file exists already.\r\n"},
    {ERROR_INVALID_PARAMETER, u"A parameter is not valid.\r\n"},
    {ERROR_DISK_FULL, u"The disk is full.\r\n"},
    {ERROR_INSUFFICIENT_BUFFER, u"The buffer is too small.\r\n"},
    {ERROR_INVALID_NAME, u"The name is not valid.\r\n"},
    {ERROR_MOD_NOT_FOUND, u"The module was not found.\r\n"},
    {ERROR_PROC_NOT_FOUND, u"The module lacks a function.\r\n"},
    {ERROR_DIR_NOT_EMPTY, u"The folder is not empty.\r\n"},
    {ERROR_ALREADY_EXISTS, u"There is a file of this name already.\r\n"},
    {ERROR_MORE_DATA, u"There is more data.\r\n"},
    {ERROR_NO_MORE_ITEMS, u"There are no more items.\r\n"},
    {ERROR_DIRECTORY, u"The name of the folder is not valid.\r\n"},
    {ERROR_CANTWRITE, u"The registry could not be written.\r\n"},
    {ERROR_INVALID_FLAGS, u"The flags are not valid.\r\n"},
    {ERROR_NO_UNICODE_TRANSLATION, u"The text holds a character that cannot be converted.\r\n"},
    {ERROR_CLIPBOARD_NOT_OPEN, u"The clipboard is not open.\r\n"},
    {ERROR_RESOURCE_TYPE_NOT_FOUND, u"The module holds no resource of this type.\r\n"},
    {ERROR_RESOURCE_NAME_NOT_FOUND, u"The module holds no resource of this name.\r\n"},
};

constexpr DWORD ERROR_MR_MID_NOT_FOUND = 317;

DWORD Write(std::u16string_view text, char16_t* buffer, DWORD size) {
  if (text.size() >= size) return platform::Fail(ERROR_INSUFFICIENT_BUFFER, 0u);
  buffer[text.copy(buffer, size)] = 0;
  return static_cast<DWORD>(text.size());
}

}  // namespace

DWORD FormatMessageW(DWORD flags, const void* source, DWORD code, DWORD, char16_t* buffer, DWORD size,
                     void* arguments) {
  constexpr std::u16string_view kNumber = u"%1!d!";
  if (!buffer) return platform::Fail(ERROR_INVALID_PARAMETER, 0u);
  if (flags == (FORMAT_MESSAGE_FROM_STRING | FORMAT_MESSAGE_ARGUMENT_ARRAY) && source && arguments) {
    std::u16string text = static_cast<const char16_t*>(source);
    std::string number = std::to_string(static_cast<int>(*static_cast<DWORD_PTR*>(arguments)));
    if (size_t at = text.find(kNumber); at != text.npos)
      text.replace(at, kNumber.size(), std::u16string(number.begin(), number.end()));
    return Write(text, buffer, size);
  }
  if (!(flags & FORMAT_MESSAGE_FROM_SYSTEM)) return platform::Fail(ERROR_INVALID_PARAMETER, 0u);
  auto found =
      std::find_if(std::begin(kMessages), std::end(kMessages), [&](auto& row) { return row.code == code; });
  if (found == std::end(kMessages)) return platform::Fail(ERROR_MR_MID_NOT_FOUND, 0u);
  return Write(found->text, buffer, size);
}

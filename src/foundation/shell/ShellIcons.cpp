#include "foundation/shell/ShellIcons.h"

#include "platform/files/Files.h"
#include "platform/shell/FileIcons.h"

HIMAGELIST GetSystemImageList(BOOL isSmall) {
  SHFILEINFOW info;
  UINT flags = SHGFI_SYSICONINDEX | (isSmall ? SHGFI_SMALLICON : 0);
  return reinterpret_cast<HIMAGELIST>(SHGetFileInfoW(u"C:\\", 0, &info, sizeof(info), flags));
}

int GetGenericFileIconIndex() {
  static const int s_index = [] {
    SHFILEINFOW info = {.iIcon = -1};
    SHGetFileInfoW(u".*", FILE_ATTRIBUTE_NORMAL, &info, sizeof(info),
                   SHGFI_SYSICONINDEX | SHGFI_USEFILEATTRIBUTES);
    return info.iIcon;
  }();
  return s_index;
}

HICON ExtractFileIcon(const char16_t* file, int index, BOOL isLarge) {
  HICON icon = nullptr;
  ExtractIconExW(file, index, isLarge ? &icon : nullptr, isLarge ? nullptr : &icon, 1);
  return icon;
}

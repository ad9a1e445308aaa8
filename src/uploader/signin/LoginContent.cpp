#include "uploader/signin/LoginContent.h"

#include "foundation/files/Files.h"
#include "foundation/files/Folders.h"
#include "foundation/text/ResourceStrings.h"
#include "platform/files/Files.h"
#include "platform/files/UserFolders.h"
#include "platform/modules/Resources.h"
#include "resources/UploaderNumbers.h"
#include "uploader/service/ServiceSettings.h"

std::u16string GetLoginContentFolder() {
  char16_t folder[MAX_PATH];
  bool isKnown = SHGetFolderPathW(nullptr, CSIDL_LOCAL_APPDATA, nullptr, 0, folder) == S_OK;
  return (isKnown ? std::u16string(folder) : u"C:") + u"\\QEL Systems\\Facebook";
}

int WriteResourceToNewFile(HMODULE module, int number, const char16_t* type, const std::u16string& path) {
  HRSRC resource = FindResourceW(module, MAKEINTRESOURCEW(number), type);
  if (!resource) return 0;
  HANDLE file = CreateFileW(path.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return 0;
  DWORD size = SizeofResource(module, resource), written = 0;
  bool isWritten = WriteFile(file, LockResource(LoadResource(module, resource)), size, &written, nullptr);
  CloseHandle(file);
  if (isWritten && written == size) return 1;
  DeleteFileW(path.c_str());  // half a page would stay for ever
  return 0;
}

int PrepareLoginContent(std::u16string* page) {
  std::u16string folder = GetLoginContentFolder() + u"\\Content";
  *page = folder + u"\\facebook-page-loading.htm";
  if (FileExists(*page)) return 1;
  CreateFolderWithMessage(folder.c_str(), TRUE);
  HMODULE module = g_hResourceModule;
  int hasPage = WriteResourceToNewFile(module, IDR_LOADING_PAGE, RT_HTML, *page);
  int hasImage = WriteResourceToNewFile(module, IDR_FADE_IMAGE, u"GIF", folder + u"\\dark-fade.gif");
  return hasPage && hasImage;
}

std::u16string BuildLoginUrl() {
  std::u16string page;
  PrepareLoginContent(&page);
  const ServiceSettings& service = GetServiceSettings();
  if (service.webHost.empty()) return page;  // an address without a host would lead somewhere all the same
  return page + u"?GOTO_URL=https://" + service.webHost + u"/dialog/oauth?client_id=" + service.clientId +
         u"&redirect_uri=https://" + service.webHost + kSignInResultPath +
         u"&response_type=token&display=popup&scope=user_photos,publish_actions";
}

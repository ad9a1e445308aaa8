#include "host/program/MemoryRun.h"

#include <cstdio>

#include "host/program/HostFunctions.h"
#include "host/program/MemoryUser.h"
#include "host/program/UploaderModule.h"
#include "host/service/PhotoService.h"
#include "platform/dialog/MessageBox.h"
#include "platform/window/Windows.h"
#include "resources/UploaderNumbers.h"

bool UploadInMemory(CUploaderModule& uploader, PhotoService& service,
                    const std::vector<std::string>& photos) {
  constexpr char kAlbum[] = "来自命令行";
  CSelection selection(photos);
  platform::MemoryDesktop desktop;
  service.SetSignIn(SignIn::Grant);  // nobody is there to press the button
  CMemoryUser user(desktop);
  user.patience = std::chrono::minutes(10);  // large photos take their time
  std::string summary;
  bool isAllPictures = true;
  for (size_t i = 0; i < photos.size(); ++i) {
    if (selection.GetItems()[i].format) continue;
    std::printf("%s is no picture that can be uploaded\n", photos[i].c_str());
    isAllPictures = false;
  }
  if (!isAllPictures) user.Click(IDOK);  // the uploader says so, too
  user.Click(IDC_NEW_ALBUM).Type(IDC_ALBUM_NAME, kAlbum).Choose(IDC_AUDIENCE, "仅自己").Click(IDC_UPLOAD);
  user.Do("wait for the end", [&] {
    summary = user.Find(IDC_SUMMARY) ? user.GetText(IDC_SUMMARY) : "";
    return !summary.empty();
  });
  user.Click(IDC_STOP);
  uploader.Upload(nullptr, selection.GetItems(), GetHostFunctions());

  if (summary.empty()) return false;
  std::printf("%s\n", summary.c_str());
  size_t arrived = 0;
  if (auto albums = service.GetAlbums(); !albums.empty()) {
    const ServiceAlbum& album = albums.back();
    std::printf("%s: %s\n", album.name.c_str(), album.folder.c_str());
    for (const ServicePhoto& photo : album.photos) std::printf("  %s\n", photo.file.c_str());
    arrived = album.photos.size();
  }
  return arrived == photos.size();
}

// How long a photo of 200 MB takes to the service on this machine, beside the curl command with the same
// form.
#include <cstdlib>
#include <fstream>
#include <string>

#include "bench/Compare.h"
#include "host/program/OwnService.h"
#include "host/program/Settings.h"
#include "host/service/PhotoService.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"
#include "uploader/service/FacebookAPI.h"
#include "uploader/service/ServiceSettings.h"

int main() {
  tests::TempFolder folder;
  platform::SetRegistryFile(folder.path + "/registry.db");
  PhotoService service(folder.path + "/service");
  service.Start();
  StoreSettings(SettingsFor(service));
  ReloadServiceSettings();

  constexpr int kMegabytes = 200;
  const std::string photo = folder.path + "/photo.jpg";
  std::ofstream(photo, std::ios::binary) << std::string(size_t{kMegabytes} << 20, 'x');
  std::u16string token = platform::Utf16(service.GetToken());
  FacebookAPI api(InternetOpenW(u"bench", INTERNET_OPEN_TYPE_PRECONFIG, nullptr, nullptr, 0));
  FacebookAlbum album;
  album.name = u"bench";
  if (api.CreateAlbum(token, &album) != kServiceOk) abort();

  auto ours = [&] {
    if (api.UploadPhoto(token, album.id, platform::Utf16(photo), u"", nullptr) != kServiceOk) abort();
    service.TakeRequests();
  };
  std::string command = "curl -sf --http1.1 -H Expect: --cacert " + service.GetCertificateFile() +
                        " -F 'source=@" + photo + ";type=image/jpeg' 'https://" + service.GetHost() + "/" +
                        platform::Utf8(album.id) + "/photos?access_token=" + service.GetToken() +
                        "' >/dev/null";
  auto curl = [&] {
    if (std::system(command.c_str()) != 0) abort();
    service.TakeRequests();
  };
  bench::Compare({"upload 200 MB over HTTPS", kMegabytes, "MB/s", ours, "curl", curl});
}

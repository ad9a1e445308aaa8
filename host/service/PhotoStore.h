// The albums and photos that the service keeps: a folder for each album, with its photos as they came and
// what was said about them in album.json. They are found again at the next start.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ServicePhoto {
  std::string name;     // as it was sent
  std::string message;  // what the user wrote to it
  std::string file;     // where it lies
};

struct ServiceAlbum {
  std::string id;  // given by the service
  std::string name, description, location;
  std::string privacy = "EVERYONE", type = "normal";
  bool canUpload = true;
  std::vector<ServicePhoto> photos = {};
  std::string folder = {};  // given by the service
};

class CPhotoStore {
 public:
  explicit CPhotoStore(std::string folder);

  std::vector<ServiceAlbum> GetAlbums() const;
  std::optional<ServiceAlbum> FindAlbum(const std::string& id) const;
  // Gives the album's identifier.
  std::string AddAlbum(ServiceAlbum album);
  // Gives the photo's identifier; throws when it can't be kept.
  std::string AddPhoto(const std::string& album, ServicePhoto photo, std::string_view content);

 private:
  std::string m_strFolder;
  mutable std::mutex m_lock;
  std::vector<ServiceAlbum> m_albums;
};

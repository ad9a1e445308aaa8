// The albums and photos that the service keeps: a folder for each album, with its photos as they came and
// what was said about them in album.json. They are found again at the next start.
#pragma once

#include <mutex>
#include <optional>
#include <stdexcept>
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

// Another service keeps its albums there. Two would write over each other's lists.
struct FolderInUse : std::runtime_error {
  explicit FolderInUse(const std::string& folder) : runtime_error(folder + " belongs to another service") {}
};

class CPhotoStore {
 public:
  // Throws FolderInUse.
  explicit CPhotoStore(std::string folder);
  ~CPhotoStore();
  CPhotoStore(const CPhotoStore&) = delete;

  std::vector<ServiceAlbum> GetAlbums() const;
  std::optional<ServiceAlbum> FindAlbum(const std::string& id) const;
  // Gives the album's identifier.
  std::string AddAlbum(ServiceAlbum album);
  // Gives the photo's identifier; throws when it can't be kept.
  std::string AddPhoto(const std::string& album, ServicePhoto photo, std::string_view content);

 private:
  std::string m_strFolder;
  int m_inUse = -1;  // a locked file
  mutable std::mutex m_lock;
  std::vector<ServiceAlbum> m_albums;
};

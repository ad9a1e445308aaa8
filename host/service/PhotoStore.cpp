#include "host/service/PhotoStore.h"

#include <fcntl.h>
#include <json/json.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>
#include <stdexcept>

namespace fs = std::filesystem;

namespace {

// What is kept of an album, besides its photos.
constexpr struct {
  const char* key;
  std::string ServiceAlbum::*field;
} kAlbumFields[] = {{"id", &ServiceAlbum::id},
                    {"name", &ServiceAlbum::name},
                    {"description", &ServiceAlbum::description},
                    {"location", &ServiceAlbum::location},
                    {"privacy", &ServiceAlbum::privacy},
                    {"type", &ServiceAlbum::type}};

// Names come from outside: nothing in them leads to another folder or hides the file.
std::string MakeFileName(std::string_view name, const char* otherwise) {
  name.remove_prefix(name.find_last_of("/\\") + 1);
  std::string result;
  for (char c : name)
    if (static_cast<unsigned char>(c) >= ' ' && c != 127) result += c;
  result.erase(0, result.find_first_not_of(". "));
  constexpr size_t kLongest = 120;  // with a number it is still a name on every disk
  if (result.size() > kLongest) {
    std::string type = fs::path(result).extension();
    if (type.size() > 10) type.clear();
    size_t end = kLongest - type.size();
    while (end > 0 && (result[end] & 0xC0) == 0x80) --end;  // not within a character
    result = result.substr(0, end) + type;
  }
  return result.empty() ? otherwise : result;
}

// The name, or the first with a number that isn't taken: "a.jpg", "a (2).jpg".
fs::path FindFreeName(const fs::path& wanted) {
  fs::path path = wanted;
  for (int i = 2; fs::exists(fs::symlink_status(path)); ++i)
    path.replace_filename(wanted.stem().native() + " (" + std::to_string(i) + ")" +
                          wanted.extension().native());
  return path;
}

void WriteFile(const fs::path& path, std::string_view content) {
  std::ofstream file(path, std::ios::binary);
  file.write(content.data(), static_cast<std::streamsize>(content.size()));
  file.close();
  if (file) return;
  std::error_code ignored;
  fs::remove(path, ignored);
  throw std::runtime_error("can't write " + path.native());
}

void WriteAlbum(const ServiceAlbum& album) {
  Json::Value root;
  for (auto& [key, field] : kAlbumFields) root[key] = album.*field;
  root["can_upload"] = album.canUpload;
  root["photos"] = Json::arrayValue;
  for (auto& photo : album.photos) {
    Json::Value& entry = root["photos"].append({});
    entry["file"] = fs::path(photo.file).filename().native();
    entry["name"] = photo.name;
    entry["message"] = photo.message;
  }
  Json::StreamWriterBuilder style;
  style["emitUTF8"] = true;
  // Whole or not at all.
  fs::path fresh = fs::path(album.folder) / ".album.json";  // no photo's name begins with a dot
  WriteFile(fresh, Json::writeString(style, root) + "\n");
  fs::rename(fresh, fs::path(album.folder) / "album.json");
}

ServiceAlbum ReadAlbum(const fs::path& folder) {
  Json::Value root;
  std::ifstream file(folder / "album.json");
  file >> root;
  ServiceAlbum album = {.folder = folder};
  for (auto& [key, field] : kAlbumFields) album.*field = root[key].asString();
  album.canUpload = root["can_upload"].asBool();
  for (auto& entry : root["photos"])
    album.photos.push_back({.name = entry["name"].asString(),
                            .message = entry["message"].asString(),
                            .file = folder / fs::path(entry["file"].asString()).filename()});
  return album;
}

}  // namespace

CPhotoStore::CPhotoStore(std::string folder) : m_strFolder(std::move(folder)) {
  fs::create_directories(m_strFolder);
  m_inUse = open((m_strFolder + "/.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (flock(m_inUse, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
    close(m_inUse);
    throw FolderInUse(m_strFolder);
  }
  for (auto& entry : fs::directory_iterator(m_strFolder)) {
    if (!fs::exists(entry.path() / "album.json")) continue;
    try {
      m_albums.push_back(ReadAlbum(entry.path()));
    } catch (const std::exception&) {
      // A file that the user has changed: the album stays where it is and isn't offered.
    }
  }
  std::sort(m_albums.begin(), m_albums.end(), [](auto& a, auto& b) { return a.folder < b.folder; });
}

CPhotoStore::~CPhotoStore() { close(m_inUse); }

std::vector<ServiceAlbum> CPhotoStore::GetAlbums() const {
  std::lock_guard guard(m_lock);
  return m_albums;
}

std::optional<ServiceAlbum> CPhotoStore::FindAlbum(const std::string& id) const {
  std::lock_guard guard(m_lock);
  auto album = std::find_if(m_albums.begin(), m_albums.end(), [&](auto& a) { return a.id == id; });
  return album == m_albums.end() ? std::nullopt : std::optional(*album);
}

std::string CPhotoStore::AddAlbum(ServiceAlbum album) {
  std::lock_guard guard(m_lock);
  // Whoever knows the number sees the album's page, so nobody may guess it.
  std::random_device random;
  uint64_t number = (uint64_t{random()} << 32 | random()) % 900'000'000'000'000'000 + 100'000'000'000'000'000;
  album.id = std::to_string(number);
  std::string name = album.name;  // no path, whatever stands in it
  for (char separator : {'/', '\\'}) std::replace(name.begin(), name.end(), separator, '-');
  album.folder = FindFreeName(fs::path(m_strFolder) / MakeFileName(name, "album"));
  fs::create_directory(album.folder);
  WriteAlbum(album);
  return m_albums.emplace_back(std::move(album)).id;
}

std::string CPhotoStore::AddPhoto(const std::string& id, ServicePhoto photo, std::string_view content) {
  std::lock_guard guard(m_lock);
  auto album = std::find_if(m_albums.begin(), m_albums.end(), [&](auto& a) { return a.id == id; });
  if (album == m_albums.end()) throw std::runtime_error("no such album");
  photo.file = FindFreeName(fs::path(album->folder) / MakeFileName(photo.name, "photo"));
  WriteFile(photo.file, content);
  album->photos.push_back(std::move(photo));
  WriteAlbum(*album);
  return id + "_" + std::to_string(album->photos.size());
}

// Sends a photo, piece by piece.
#include <chrono>
#include <memory>
#include <new>
#include <thread>
#include <utility>

#include "platform/files/Files.h"
#include "platform/files/SettledFile.h"
#include "platform/text/Unicode.h"
#include "uploader/service/FacebookAPI.h"
#include "uploader/service/MultipartBody.h"

namespace {

constexpr size_t kPiece = 10240;

struct PhotoBytes {
  std::unique_ptr<char[]> data;
  size_t size = 0;
};

// All of it, or false. Files of 4 GB and more are none for the service.
bool ReadOnce(const std::u16string& path, PhotoBytes& photo) {
  HANDLE file = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return false;
  LARGE_INTEGER size = {};
  DWORD read = 0;
  bool isRead = GetFileSizeEx(file, &size) && size.QuadPart < UINT32_MAX;
  try {
    if (isRead) photo.size = static_cast<size_t>(size.QuadPart);
    photo.data = std::make_unique_for_overwrite<char[]>(photo.size);
    isRead = isRead && ReadFile(file, photo.data.get(), static_cast<DWORD>(photo.size), &read, nullptr) &&
             read == photo.size;
  } catch (const std::bad_alloc&) {
    isRead = false;
  }
  CloseHandle(file);
  return isRead;
}

// Not half a photo that another program is just saving.
bool ReadWhole(const std::u16string& path, IFacebookUploadCallback* watcher, PhotoBytes& photo) {
  auto isWanted = [&] {
    int cancel = 0, pause = 0;
    if (watcher) watcher->QueryState(path, &cancel, &pause);
    return !cancel;
  };
  return platform::ReadSettled(
      path.c_str(), [&] { return ReadOnce(path, photo); }, isWanted);
}

}  // namespace

// Sends the three parts and lets the watcher steer.
class FacebookAPI::Transfer {
 public:
  Transfer(GraphRequest& request, IFacebookUploadCallback* watcher, const std::u16string& file, int fileSize,
           uint64_t total)
      : m_request(request), m_watcher(watcher), m_file(file), m_fileSize(fileSize), m_left(total) {}

  bool IsCancelled() const { return m_isCancelled; }

  // Before anything is sent: whether to begin at all.
  bool MayBegin() {
    return Ask([&](int* cancel, int* pause) { m_watcher->QueryState(m_file, cancel, pause); });
  }

  bool Send(const char* data, size_t size, bool isFile) {
    for (size_t at = 0; at < size; at += kPiece) {
      size_t count = std::min(kPiece, size - at);
      if (!m_request.Write(data + at, static_cast<DWORD>(count))) return false;
      if (isFile) m_sent += static_cast<unsigned>(count);
      m_left -= count;
      // Once all is out the service may have taken it, and only its answer tells.
      if (!Report() && m_left) return false;
    }
    return true;
  }

  bool Report() {
    return Ask([&](int* cancel, int* pause) { m_watcher->OnProgress(m_sent, m_fileSize, cancel, pause); });
  }

  // The display reaches its end, whatever came of it.
  void Finish() {
    m_sent = static_cast<unsigned>(m_fileSize);
    int cancel = 0, pause = 0;
    if (m_watcher && !m_isCancelled) m_watcher->OnProgress(m_sent, m_fileSize, &cancel, &pause);
  }

 private:
  // Waits for as long as the watcher wants a pause.
  template <class Question>
  bool Ask(Question question) {
    while (m_watcher) {
      int cancel = 0, pause = 0;
      question(&cancel, &pause);
      if (cancel) m_isCancelled = true;
      if (cancel || !pause) break;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return !m_isCancelled;
  }

  GraphRequest& m_request;
  IFacebookUploadCallback* m_watcher;
  const std::u16string& m_file;
  const int m_fileSize;
  uint64_t m_left;
  unsigned m_sent = 0;
  bool m_isCancelled = false;
};

int FacebookAPI::UploadPhoto(std::u16string token, std::u16string album, std::u16string file,
                             std::u16string message, IFacebookUploadCallback* callback) {
  PhotoBytes photo;
  if (!ReadWhole(file, callback, photo)) {
    m_strLastErrorMessage = file;
    return kFileUnreadable;
  }
  const std::string boundary = MakeMultipartBoundary();
  const std::string head = BuildMultipartHead(boundary, message, file), tail = BuildMultipartTail(boundary);
  const uint64_t total = head.size() + photo.size + tail.size();
  if (total > UINT32_MAX) {
    m_strLastErrorMessage = file;
    return kFileUnreadable;
  }
  // An earlier photo's complaint isn't this one's, should it fail.
  std::u16string earlier = std::exchange(m_strLastErrorMessage, {});

  GraphRequest request(m_session, u"POST",
                       u"/" + EscapePathPart(album) + u"/photos?access_token=" + EscapeQueryValue(token));
  if (!request.AddHeader(u"Content-type: multipart/form-data; boundary=" + platform::Utf16(boundary)))
    return kNoConnection;
  Transfer transfer(request, callback, file, static_cast<int>(photo.size), total);
  if (!transfer.MayBegin()) return kServiceRefused;
  if (!request.BeginBody(static_cast<DWORD>(total))) return kNoConnection;

  int result = kNoConnection;
  if (transfer.Send(head.data(), head.size(), false) && transfer.Send(photo.data.get(), photo.size, true) &&
      transfer.Send(tail.data(), tail.size(), false)) {
    int status = request.GetStatus();
    bool isAnswer = GraphRequest::IsReadable(status) && (status < 300 || status >= 400);
    result = isAnswer ? Judge(status, request.ReadReply()) : int{kServiceRefused};
  } else if (transfer.IsCancelled()) {
    result = kServiceRefused;
  }
  if (result == kServiceOk) m_strLastErrorMessage = std::move(earlier);
  transfer.Finish();
  return result;
}

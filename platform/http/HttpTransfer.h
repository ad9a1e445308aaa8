// One request and its answer, where the caller pushes the body.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <vector>

#include "platform/Types.h"

namespace platform {

struct HttpRequestLine {
  std::string verb, host, target, agent;  // the host with its port
  std::vector<std::string> headers;
};

// What servers have agreed on with us before: up to TLS 1.2 it spares the next connection a round trip.
class TlsSessions {
 public:
  TlsSessions();
  ~TlsSessions() { curl_share_cleanup(m_share); }
  TlsSessions(const TlsSessions&) = delete;
  TlsSessions& operator=(const TlsSessions&) = delete;
  operator CURLSH*() const { return m_share; }

 private:
  std::mutex m_lock;
  CURLSH* m_share = curl_share_init();
};

class HttpTransfer {
 public:
  // Another thread may set `isCancelled`: then whatever waits comes back, and nothing works any more.
  HttpTransfer(const HttpRequestLine& request, const TlsSessions& known,
               const std::atomic<bool>& isCancelled);
  ~HttpTransfer() { Drop(); }
  HttpTransfer(const HttpTransfer&) = delete;
  HttpTransfer& operator=(const HttpTransfer&) = delete;

  // False when the server can't be reached or trusted, or takes no request.
  bool SendAll();
  bool SendHeaders(int64_t bodySize);
  bool Write(const void* data, size_t size);
  // 0 when none came.
  int WaitForStatus();
  // The number of bytes; 0 at the end, -1 when the answer breaks off.
  int64_t Read(void* buffer, size_t size);

 private:
  using Clock = std::chrono::steady_clock;

  void Prepare(const std::string& address, bool hasOwnTarget);
  void Drop();
  // Lets the connection work until `isEnough`, or until nothing more can come.
  template <class Condition>
  void RunUntil(Condition isEnough);
  bool IsTooLate() const;
  bool IsBodySent() const;
  bool Redirect();

  static size_t GivePiece(char* buffer, size_t, size_t size, void* transfer);
  static size_t TakeHeader(char* line, size_t, size_t size, void* transfer);
  static size_t TakeBody(char* data, size_t, size_t size, void* transfer);

  const HttpRequestLine m_request;
  const TlsSessions& m_known;
  const std::atomic<bool>& m_isCancelled;
  CURLM* m_multi = nullptr;
  CURL* m_easy = nullptr;
  curl_slist* m_headers = nullptr;

  int64_t m_bodySize = -1;
  const char* m_piece = nullptr;
  size_t m_pieceLeft = 0;
  bool m_isAskingForMore = false;

  int m_status = 0;
  bool m_isAnswering = false;
  std::string m_answer;
  size_t m_read = 0;
  bool m_isOver = false;
  CURLcode m_result = CURLE_OK;
  Clock::time_point m_lastSign;
};

}  // namespace platform

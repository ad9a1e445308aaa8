/*
 * Carries one HTTPS request through libcurl's multi interface on the caller's own thread, so that
 * the body can be pushed and the answer pulled with plain waiting calls. The constructor readies
 * the handles; then comes either SendAll, or SendHeaders and Write until the body is through, and
 * after these WaitForStatus and Read. The waiting is done in RunUntil, where curl calls GivePiece,
 * TakeHeader and TakeBody, which leave their news in members for the waiting condition to look at.
 */
#include "platform/http/HttpTransfer.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

#include "platform/Setup.h"
#include "platform/web/TrustedCertificates.h"

namespace platform {

namespace {

constexpr int kMostRedirections = 10;

// The first is read in Prepare and counts from the next connection on, the second at each check,
// so that it reaches transfers under way.
std::atomic<int> s_connectTimeout = 60'000, s_silenceTimeout = 120'000;

}  // namespace

void SetHttpTimeouts(int connectMilliseconds, int silenceMilliseconds) {
  s_connectTimeout = connectMilliseconds;
  s_silenceTimeout = silenceMilliseconds;
}

TlsSessions::TlsSessions() {
  auto lock = [](CURL*, curl_lock_data, curl_lock_access, void* own) {
    static_cast<std::mutex*>(own)->lock();
  };
  auto unlock = [](CURL*, curl_lock_data, void* own) { static_cast<std::mutex*>(own)->unlock(); };
  curl_share_setopt(m_share, CURLSHOPT_LOCKFUNC, +lock);
  curl_share_setopt(m_share, CURLSHOPT_UNLOCKFUNC, +unlock);
  curl_share_setopt(m_share, CURLSHOPT_USERDATA, &m_lock);
  curl_share_setopt(m_share, CURLSHOPT_SHARE, CURL_LOCK_DATA_SSL_SESSION);
}

namespace {

// The name alone, without the port.
std::string HostOf(const std::string& address) {
  CURLU* parts = curl_url();
  char* host = nullptr;
  if (curl_url_set(parts, CURLUPART_URL, address.c_str(), 0) == CURLUE_OK)
    curl_url_get(parts, CURLUPART_HOST, &host, 0);
  std::string name = host ? host : "";
  curl_free(host);
  curl_url_cleanup(parts);
  return name;
}

}  // namespace

HttpTransfer::HttpTransfer(const HttpRequestLine& request, const TlsSessions& known,
                           const std::atomic<bool>& isCancelled)
    : m_request(request), m_known(known), m_isCancelled(isCancelled) {
  Prepare("https://" + request.host + "/", true);
}

// A connection of its own for each request: one that was kept may be dead, and what was sent on it is lost.
void HttpTransfer::Prepare(const std::string& address, bool hasOwnTarget) {
  Drop();
  m_multi = curl_multi_init();
  m_easy = curl_easy_init();
  m_status = 0;
  m_isAnswering = false;
  m_answer.clear();
  m_isOver = false;
  m_result = CURLE_OK;

  auto set = [&](CURLoption option, auto value) { curl_easy_setopt(m_easy, option, value); };
  set(CURLOPT_URL, address.c_str());
  // Given apart from the address, the target isn't tidied up by curl. After a redirection the
  // address brings its target with it.
  if (hasOwnTarget) set(CURLOPT_REQUEST_TARGET, m_request.target.c_str());
  set(CURLOPT_PROTOCOLS_STR, "https");
  set(CURLOPT_HTTP_VERSION, long{CURL_HTTP_VERSION_1_1});
  set(CURLOPT_USERAGENT, m_request.agent.c_str());
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_TCP_NODELAY, 1L);
  set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
  // No limit for all of it: the user may pause an upload for as long as he likes.
  set(CURLOPT_CONNECTTIMEOUT_MS, long{s_connectTimeout});
  // Else dropping the connection waits for the look-up of its name.
  set(CURLOPT_QUICK_EXIT, 1L);
  set(CURLOPT_SHARE, static_cast<CURLSH*>(m_known));
  auto trusted = GetTrustedCertificates();
  if (auto own = trusted.find(HostOf(address)); own != trusted.end())
    set(CURLOPT_CAINFO, own->second.c_str());

  m_headers = curl_slist_append(nullptr, "Expect:");  // it would cost a second for each photo
  for (const std::string& header : m_request.headers)
    m_headers = curl_slist_append(m_headers, header.c_str());
  set(CURLOPT_HTTPHEADER, m_headers);
  set(CURLOPT_HEADERFUNCTION, &TakeHeader);
  set(CURLOPT_HEADERDATA, this);
  set(CURLOPT_WRITEFUNCTION, &TakeBody);
  set(CURLOPT_WRITEDATA, this);
  set(CURLOPT_READFUNCTION, &GivePiece);
  set(CURLOPT_READDATA, this);
}

// The easy handle has to leave the multi handle before either is cleaned up, and the list goes
// last, as curl only points to it. The members are null afterwards, so that Prepare can call this
// on a new object and again for a redirection.
void HttpTransfer::Drop() {
  if (m_multi) curl_multi_remove_handle(m_multi, m_easy);
  curl_easy_cleanup(std::exchange(m_easy, nullptr));
  curl_multi_cleanup(std::exchange(m_multi, nullptr));
  curl_slist_free_all(std::exchange(m_headers, nullptr));
}

size_t HttpTransfer::GivePiece(char* buffer, size_t, size_t size, void* transfer) {
  auto& self = *static_cast<HttpTransfer*>(transfer);
  if (self.m_pieceLeft == 0) {
    self.m_isAskingForMore = true;
    return CURL_READFUNC_PAUSE;
  }
  size_t count = std::min(size, self.m_pieceLeft);
  std::memcpy(buffer, self.m_piece, count);
  self.m_piece += count;
  self.m_pieceLeft -= count;
  self.m_lastSign = Clock::now();
  return count;
}

size_t HttpTransfer::TakeHeader(char* line, size_t, size_t size, void* transfer) {
  auto& self = *static_cast<HttpTransfer*>(transfer);
  long status = 0;
  curl_easy_getinfo(self.m_easy, CURLINFO_RESPONSE_CODE, &status);
  if (status < 200) return size;  // an interim answer
  // From the first line of the real answer on, RunUntil no longer renews m_lastSign, so that
  // IsTooLate measures the whole answer from here.
  if (!std::exchange(self.m_isAnswering, true)) self.m_lastSign = Clock::now();
  // The status counts once all headers are there.
  bool isEnd = size <= 2 && (line[0] == '\r' || line[0] == '\n');
  if (isEnd) self.m_status = static_cast<int>(status);
  return size;
}

size_t HttpTransfer::TakeBody(char* data, size_t, size_t size, void* transfer) {
  static_cast<HttpTransfer*>(transfer)->m_answer.append(data, size);
  return size;
}

// An answer has one limit for all of it: byte by byte it could go on for ever.
bool HttpTransfer::IsTooLate() const {
  // Zero until the TLS handshake is done; up to then curl's own connection timeout is in charge.
  curl_off_t connected = 0;
  curl_easy_getinfo(m_easy, CURLINFO_APPCONNECT_TIME_T, &connected);
  return connected && Clock::now() - m_lastSign > std::chrono::milliseconds(s_silenceTimeout);
}

template <class Condition>
void HttpTransfer::RunUntil(Condition isEnough) {
  // Each wait before the answer gets the full time, for a pause between two calls is the caller's.
  if (!m_isAnswering) m_lastSign = Clock::now();
  while (!m_isOver) {
    int running = 0;
    curl_multi_perform(m_multi, &running);
    int left = 0;
    // The transfer's own end is looked for first, so that a cancellation in the same round doesn't
    // cover its result.
    if (CURLMsg* message = curl_multi_info_read(m_multi, &left)) {
      m_result = message->data.result;
      m_isOver = true;
    } else if (m_isCancelled || IsTooLate()) {
      m_result = m_isCancelled ? CURLE_ABORTED_BY_CALLBACK : CURLE_OPERATION_TIMEDOUT;
      m_isOver = true;
    }
    if (m_isOver || isEnough()) return;
    // Wakes at least every 100 ms to see a cancellation or a timeout, which no socket reports.
    curl_multi_poll(m_multi, nullptr, 0, 100, nullptr);
  }
}

bool HttpTransfer::IsBodySent() const {
  curl_off_t sent = 0;
  curl_easy_getinfo(m_easy, CURLINFO_SIZE_UPLOAD_T, &sent);
  return sent >= m_bodySize;
}

// Only a GET goes on elsewhere, and only where it is safe.
bool HttpTransfer::Redirect() {
  char* found = nullptr;
  curl_easy_getinfo(m_easy, CURLINFO_REDIRECT_URL, &found);
  // A copy, because the text belongs to the handle that Prepare is about to drop.
  std::string address = found ? found : "";
  if (m_status < 300 || m_status > 399 || !address.starts_with("https://")) return false;
  Prepare(address, false);
  return true;
}

bool HttpTransfer::SendAll() {
  if (m_request.verb != "GET") return SendHeaders(0);
  // `i` counts the redirections followed: with 10 allowed, the eleventh answer is returned as it
  // is, even if it points elsewhere.
  for (int i = 0;; ++i) {
    curl_easy_setopt(m_easy, CURLOPT_HTTPGET, 1L);
    curl_multi_add_handle(m_multi, m_easy);
    RunUntil([&] { return m_status != 0; });
    if (m_status == 0) return false;
    if (i == kMostRedirections || !Redirect()) return true;
  }
}

bool HttpTransfer::SendHeaders(int64_t bodySize) {
  m_bodySize = bodySize;
  curl_easy_setopt(m_easy, CURLOPT_POST, 1L);
  curl_easy_setopt(m_easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t{bodySize});
  // With this set curl doesn't ask GivePiece for a body, so that the wait below ends with the
  // status alone.
  if (bodySize == 0) curl_easy_setopt(m_easy, CURLOPT_POSTFIELDS, "");
  curl_multi_add_handle(m_multi, m_easy);
  RunUntil([&] { return m_isAskingForMore || m_status != 0; });
  return m_isAskingForMore || m_status != 0;
}

bool HttpTransfer::Write(const void* data, size_t size) {
  // A server that has answered already wants no more. Its answer is what counts.
  if (m_status != 0) return true;
  if (m_isOver) return false;
  // Not copied: curl reads from the caller's memory, so this may not return before the piece is
  // used up or given up.
  m_piece = static_cast<const char*>(data);
  m_pieceLeft = size;
  m_isAskingForMore = false;
  curl_easy_pause(m_easy, CURLPAUSE_CONT);
  // For 100 bytes written as 60 and 40, curl asks for more after the 60. After the 40 it has all
  // it was promised and doesn't ask, so the count of sent bytes must end the wait.
  RunUntil([&] { return m_status != 0 || (m_pieceLeft == 0 && (m_isAskingForMore || IsBodySent())); });
  m_pieceLeft = 0;
  return m_status != 0 || m_isAskingForMore || (!m_isOver && IsBodySent());
}

int HttpTransfer::WaitForStatus() {
  if (m_status == 0) RunUntil([&] { return m_status != 0; });
  return m_status;
}

int64_t HttpTransfer::Read(void* buffer, size_t size) {
  if (m_read == m_answer.size()) {
    // No further ahead than the caller is: nobody knows how much will come.
    m_answer.clear();
    m_read = 0;
    // Returns at once when the transfer is over. What came before the end has been handed out by
    // then, so a break shows only after the last good bytes.
    RunUntil([&] { return !m_answer.empty(); });
  }
  size_t count = std::min(size, m_answer.size() - m_read);
  if (count == 0) return m_result == CURLE_OK ? 0 : -1;
  std::memcpy(buffer, m_answer.data() + m_read, count);
  m_read += count;
  return static_cast<int64_t>(count);
}

}  // namespace platform

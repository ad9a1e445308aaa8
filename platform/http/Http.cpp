/*
 * Offers the WinINet calls on top of HttpTransfer. Session, connection and request are objects
 * behind handles, and each holds its owner, so closing an outer handle doesn't pull it away from
 * an inner one. A request gathers its line and headers first; sending creates the transfer, which
 * the calls for writing, status and reading then use. Before that, those calls fail with
 * ERROR_INVALID_HANDLE.
 */
#include "platform/http/Http.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <atomic>

#include "platform/Handles.h"
#include "platform/http/HttpTransfer.h"
#include "platform/text/Unicode.h"

using namespace platform;

namespace {

// All transfers below a session get the same store of TLS sessions.
struct Session : Object {
  std::string agent;
  TlsSessions known;
};

// Only remembers where to go; making one opens no connection to the server.
struct Connection : Object {
  std::shared_ptr<Session> session;
  std::string host;
};

struct Request : Object {
  std::shared_ptr<Connection> connection;
  HttpRequestLine line;
  // Atomic because the handle may be closed in one thread while another is in a transfer. It
  // stands before the transfer, to which it is passed, and so is destroyed after it.
  std::atomic<bool> isClosed = false;
  std::unique_ptr<HttpTransfer> transfer;

  // Sending again replaces the earlier transfer, and with it the earlier answer.
  HttpTransfer& Start() {
    transfer = std::make_unique<HttpTransfer>(line, connection->session->known, isClosed);
    return *transfer;
  }
};

// At the end of the process OpenSSL would free what transfers still use, whose threads go on until the last
// moment. Its very first call decides that, and somebody may need it before there is a session.
[[gnu::constructor]] void KeepSslToTheEnd() { OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr); }

constexpr DWORD kNoConnection = 12029;  // what callers of these functions know

// Compares the names before the colon, whatever their case: "Accept: a" and "ACCEPT: b" are the
// same header. Lines without a colon match nothing. As both colons must stand at the same place, b
// is long enough for the comparison.
bool IsSameHeader(const std::string& a, const std::string& b) {
  size_t name = a.find(':');
  return name != a.npos && name == b.find(':') &&
         std::equal(a.begin(), a.begin() + static_cast<ptrdiff_t>(name), b.begin(),
                    [](char x, char y) { return std::tolower(x) == std::tolower(y); });
}

std::shared_ptr<Request> SentRequest(HINTERNET handle) {
  auto request = FromHandle<Request>(handle);
  return request && request->transfer ? request : Fail(ERROR_INVALID_HANDLE, nullptr);
}

}  // namespace

HINTERNET InternetOpenW(const char16_t* agent, DWORD, const char16_t*, const char16_t*, DWORD) {
  // Runs once, at the first call, even if several threads come together. A failure is remembered
  // and fails all later calls too.
  static const CURLcode s_started = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (s_started != CURLE_OK) return Fail(ERROR_GEN_FAILURE, nullptr);
  auto session = std::make_shared<Session>();
  session->agent = Utf8(agent);
  return NewHandle<HINTERNET>(std::move(session));
}

HINTERNET InternetConnectW(HINTERNET session, const char16_t* host, WORD port, const char16_t*,
                           const char16_t*, DWORD, DWORD, DWORD_PTR) {
  auto owner = FromHandle<Session>(session);
  if (!owner || !host || !*host) return Fail(owner ? ERROR_INVALID_NAME : ERROR_INVALID_HANDLE, nullptr);
  auto connection = std::make_shared<Connection>();
  connection->session = std::move(owner);
  connection->host = Utf8(host);
  // A host that names a port keeps it: "a.example:8080" stays, while "a.example" with port 443
  // becomes "a.example:443".
  if (connection->host.find(':') == std::string::npos) connection->host += ":" + std::to_string(port);
  return NewHandle<HINTERNET>(std::move(connection));
}

HINTERNET HttpOpenRequestW(HINTERNET connection, const char16_t* verb, const char16_t* target,
                           const char16_t*, const char16_t*, const char16_t**, DWORD, DWORD_PTR) {
  auto owner = FromHandle<Connection>(connection);
  if (!owner) return nullptr;
  auto request = std::make_shared<Request>();
  std::string host = owner->host;
  // The usual port isn't named to the server.
  if (host.ends_with(":443")) host.resize(host.size() - 4);
  // Must be filled before the owner is moved away below. Only ":443" has been cut off; ":8443"
  // doesn't end with it and stays.
  request->line = {Utf8(verb), host, Utf8(target), owner->session->agent, {}};
  request->connection = std::move(owner);
  return NewHandle<HINTERNET>(std::move(request));
}

BOOL HttpAddRequestHeadersW(HINTERNET handle, const char16_t* header, DWORD length, DWORD) {
  auto request = FromHandle<Request>(handle);
  if (!request) return FALSE;
  // A length of all ones means that the text ends at its null character.
  std::string line = Utf8(length == ~0u ? std::u16string(header) : std::u16string(header, length));
  // One call adds one header; a line break, even at the end, is refused, as it would begin another
  // line of the request.
  if (line.find_first_of("\r\n") != line.npos) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  // The last one set wins: "Accept: b" removes an earlier "accept: a", so no name is there twice.
  std::erase_if(request->line.headers, [&](const std::string& old) { return IsSameHeader(old, line); });
  request->line.headers.push_back(std::move(line));
  return TRUE;
}

BOOL HttpSendRequestW(HINTERNET handle, const char16_t*, DWORD, void*, DWORD) {
  auto request = FromHandle<Request>(handle);
  // Whatever goes wrong while sending is reported as the one error callers know.
  return request && (request->Start().SendAll() || Fail(kNoConnection, FALSE));
}

BOOL HttpSendRequestExW(HINTERNET handle, INTERNET_BUFFERSW* in, INTERNET_BUFFERSW*, DWORD, DWORD_PTR) {
  auto request = FromHandle<Request>(handle);
  // Announces the size of the body, 0 without a buffer record. The body follows through
  // InternetWriteFile, and HttpEndRequestW waits for the answer.
  return request && (request->Start().SendHeaders(in ? in->dwBufferTotal : 0) || Fail(kNoConnection, FALSE));
}

BOOL InternetWriteFile(HINTERNET handle, const void* data, DWORD size, DWORD* written) {
  auto request = SentRequest(handle);
  *written = 0;
  // All or nothing: the count is either the full size or 0.
  if (!request || !request->transfer->Write(data, size)) return FALSE;
  *written = size;
  return TRUE;
}

BOOL HttpEndRequestW(HINTERNET handle, INTERNET_BUFFERSW*, DWORD, DWORD_PTR) {
  auto request = SentRequest(handle);
  return request && request->transfer->WaitForStatus() != 0;
}

BOOL HttpQueryInfoW(HINTERNET handle, DWORD what, void* buffer, DWORD* size, DWORD*) {
  auto request = SentRequest(handle);
  // The status code as a number is the only thing that can be asked for, and the buffer must have
  // room for it.
  if (!request || what != (HTTP_QUERY_STATUS_CODE | HTTP_QUERY_FLAG_NUMBER) || *size < sizeof(DWORD))
    return FALSE;
  int status = request->transfer->WaitForStatus();
  // A status of 0 means that no answer came, so the caller's buffer is left alone.
  if (status == 0) return FALSE;
  *static_cast<DWORD*>(buffer) = static_cast<DWORD>(status);
  return TRUE;
}

BOOL InternetReadFile(HINTERNET handle, void* buffer, DWORD size, DWORD* read) {
  auto request = SentRequest(handle);
  *read = 0;
  // A missing request counts like a failed read. A count of 0 is still a success, which callers of
  // this function take as the end of the data.
  int64_t count = request ? request->transfer->Read(buffer, size) : -1;
  if (count < 0) return FALSE;
  *read = static_cast<DWORD>(count);
  return TRUE;
}

BOOL InternetCloseHandle(HINTERNET handle) {
  // This reference keeps the object alive until the function returns, even after the handle is
  // gone.
  auto object = FindObject(handle);
  bool isOurs = dynamic_cast<Session*>(object.get()) || dynamic_cast<Connection*>(object.get()) ||
                dynamic_cast<Request*>(object.get());
  if (!isOurs) return Fail(ERROR_INVALID_HANDLE, FALSE);
  // Set before the handle goes, so that a call still busy with the request in another thread,
  // which holds its own reference, can learn of it.
  if (auto* request = dynamic_cast<Request*>(object.get())) request->isClosed = true;
  TakeObject(handle);
  return TRUE;
}

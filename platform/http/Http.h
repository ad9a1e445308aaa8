// Requests to web servers, over TLS alone: a session, a connection to a host, a request on it. Every call
// waits, on the thread that makes it. Certificates are always verified.
#pragma once

#include <string>

#include "platform/Types.h"

using HINTERNET = struct InternetHandle*;

inline constexpr DWORD INTERNET_OPEN_TYPE_PRECONFIG = 0;
inline constexpr WORD INTERNET_DEFAULT_HTTPS_PORT = 443;
inline constexpr DWORD INTERNET_SERVICE_HTTP = 3;
inline constexpr DWORD INTERNET_FLAG_RELOAD = 0x80000000;
inline constexpr DWORD INTERNET_FLAG_SECURE = 0x00800000;
inline constexpr DWORD INTERNET_FLAG_NO_UI = 0x00000200;
inline constexpr DWORD HTTP_ADDREQ_FLAG_ADD = 0x20000000;
inline constexpr DWORD HTTP_ADDREQ_FLAG_REPLACE = 0x80000000;
inline constexpr DWORD HTTP_QUERY_STATUS_CODE = 19;
inline constexpr DWORD HTTP_QUERY_FLAG_NUMBER = 0x20000000;

struct INTERNET_BUFFERSW {
  DWORD dwStructSize;
  INTERNET_BUFFERSW* Next;
  const char16_t* lpcszHeader;
  DWORD dwHeadersLength, dwHeadersTotal;
  void* lpvBuffer;
  DWORD dwBufferLength, dwBufferTotal;
  DWORD dwOffsetLow, dwOffsetHigh;
};
static_assert(sizeof(INTERNET_BUFFERSW) == 56);

// The agent is what servers are told. The proxy is the environment's.
HINTERNET InternetOpenW(const char16_t* agent, DWORD accessType, const char16_t* proxy,
                        const char16_t* bypass, DWORD flags);
// Nothing is sent yet. The host may bring its own port: "localhost:8443".
HINTERNET InternetConnectW(HINTERNET session, const char16_t* host, WORD port, const char16_t* user,
                           const char16_t* password, DWORD service, DWORD flags, DWORD_PTR context);
// The target goes out byte for byte.
HINTERNET HttpOpenRequestW(HINTERNET connection, const char16_t* verb, const char16_t* target,
                           const char16_t* version, const char16_t* referrer, const char16_t** acceptTypes,
                           DWORD flags, DWORD_PTR context);
// One header, without its line end. It takes the place of one with the same name.
BOOL HttpAddRequestHeadersW(HINTERNET request, const char16_t* header, DWORD length, DWORD flags);

// Sends a request without a body and waits for the answer's first line. A GET follows redirections.
BOOL HttpSendRequestW(HINTERNET request, const char16_t* headers, DWORD headersLength, void* body,
                      DWORD bodyLength);

// Connects and sends the headers; the body of dwBufferTotal bytes follows piece by piece.
BOOL HttpSendRequestExW(HINTERNET request, INTERNET_BUFFERSW* in, INTERNET_BUFFERSW* out, DWORD flags,
                        DWORD_PTR context);
// Waits until the piece is on its way. What a server doesn't want any more, since it has answered already, is
// dropped.
BOOL InternetWriteFile(HINTERNET request, const void* data, DWORD size, DWORD* written);
BOOL HttpEndRequestW(HINTERNET request, INTERNET_BUFFERSW* buffers, DWORD flags, DWORD_PTR context);

// Only the status, as a number. FALSE when no answer came.
BOOL HttpQueryInfoW(HINTERNET request, DWORD what, void* buffer, DWORD* size, DWORD* index);
// TRUE and no bytes at the end.
BOOL InternetReadFile(HINTERNET request, void* buffer, DWORD size, DWORD* read);
// Breaks off what isn't finished. A call on another thread that waits for the server comes back at once.
BOOL InternetCloseHandle(HINTERNET handle);

namespace platform {

// Trusts the server's own certificate, a PEM file, for this host name besides those that the system trusts.
void TrustCertificate(const std::string& host, const std::string& pemFile);

}  // namespace platform

// One request to the photo service, closed again when the object goes.
#pragma once

#include <string>

#include "platform/Http.h"

// Closes a handle of the network.
class InternetHolder {
 public:
  explicit InternetHolder(HINTERNET handle) : m_handle(handle) {}
  ~InternetHolder() {
    if (m_handle) InternetCloseHandle(m_handle);
  }
  InternetHolder(const InternetHolder&) = delete;
  InternetHolder& operator=(const InternetHolder&) = delete;
  operator HINTERNET() const { return m_handle; }

 private:
  HINTERNET m_handle;
};

class GraphRequest {
 public:
  GraphRequest(HINTERNET session, const char16_t* verb, const std::u16string& target);

  // Each false when there is no connection.
  bool Send();
  bool AddHeader(const std::u16string& header);
  bool BeginBody(DWORD size);
  bool Write(const char* data, DWORD size);

  // 500 when no answer came.
  int GetStatus();
  static bool IsReadable(int status) { return status >= 200 && status <= 499; }
  std::string ReadReply();

 private:
  InternetHolder m_connection, m_request;
  bool m_hasBody = false;
};

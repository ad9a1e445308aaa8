// A small HTTPS server on this machine, with a certificate of its own for "localhost".
#pragma once

#include <map>
#include <string>

#include "tests/TempFolder.h"

typedef struct _GSocketService GSocketService;
typedef struct _GTlsCertificate GTlsCertificate;
typedef struct _GSocketConnection GSocketConnection;

namespace tests {

class LocalSite {
 public:
  // The answers by path, whole: "HTTP/1.1 302 Found\r\nLocation: ...".
  explicit LocalSite(std::map<std::string, std::string> answers);
  ~LocalSite();
  LocalSite(const LocalSite&) = delete;

  std::string GetAddress(const std::string& path, const std::string& host = "localhost") const;
  std::string GetCertificateFile() const { return m_folder.path + "/site.pem"; }

 private:
  static int OnVisit(GSocketService*, GSocketConnection* connection, void*, LocalSite* site);

  TempFolder m_folder;
  std::map<std::string, std::string> m_answers;
  GTlsCertificate* m_certificate = nullptr;
  GSocketService* m_service;
  int m_port = 0;
};

// A page with this in its body.
std::string Page(const std::string& body);

}  // namespace tests

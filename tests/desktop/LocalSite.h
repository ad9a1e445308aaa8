// A small HTTPS server on this machine, with a certificate of its own for "localhost".
#pragma once

#include <map>
#include <string>

#include "tests/TempFolder.h"

typedef struct _GSocketService GSocketService;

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
  TempFolder m_folder;
  GSocketService* m_service;
  int m_port;
};

// A page with this in its body.
std::string Page(const std::string& body);

}  // namespace tests

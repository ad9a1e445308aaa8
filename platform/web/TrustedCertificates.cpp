/*
 * Keeps one table of certificate files by host name for the whole process, behind a lock.
 */
#include "platform/web/TrustedCertificates.h"

#include <mutex>

#include "platform/http/Http.h"

namespace platform {

namespace {

std::mutex s_lock;

std::map<std::string, std::string>& Certificates() {
  static auto* certificates = new std::map<std::string, std::string>;
  return *certificates;
}

}  // namespace

void TrustCertificate(const std::string& host, const std::string& pemFile) {
  std::lock_guard guard(s_lock);
  Certificates()[host] = pemFile;
}

// Answers a copy, so callers can walk it without holding the lock.
std::map<std::string, std::string> GetTrustedCertificates() {
  std::lock_guard guard(s_lock);
  return Certificates();
}

}  // namespace platform

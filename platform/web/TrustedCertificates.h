// Certificates that are trusted for one host name each, besides those of the system.
#pragma once

#include <map>
#include <string>

namespace platform {

// Host name to PEM file, as set until now.
std::map<std::string, std::string> GetTrustedCertificates();

}  // namespace platform

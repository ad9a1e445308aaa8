// Which photo service the uploader is to talk to, as the user's file says.
#pragma once

#include <string>

struct HostSettings {
  std::string apiHost, webHost, clientId;       // "host" or "host:port"
  std::string trustedHost, trustedCertificate;  // may stay empty
};

// Where the file lies; it need not be there.
std::string GetSettingsFile();

// False when there is no such file. Throws when it lacks a value that must be there.
bool ReadSettings(const std::string& file, HostSettings& settings);

// Puts them where the uploader looks.
void StoreSettings(const HostSettings& settings);

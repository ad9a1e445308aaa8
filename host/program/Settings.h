// Which photo service the uploader is to talk to, as the user's file says.
#pragma once

#include <string>

#include "uploader/service/ServiceSettings.h"

// Where the file lies; it need not be there.
std::string GetSettingsFile();

// False when there is no such file. Throws when it lacks a value that must be there, or names no host.
bool ReadSettings(const std::string& file, ServiceSettings& settings);

// Puts them where the uploader looks.
void StoreSettings(const ServiceSettings& settings);

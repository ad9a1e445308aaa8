// The photo service that runs inside the host program when the user has named no other.
#pragma once

#include <memory>
#include <string>

#include "uploader/service/ServiceSettings.h"

class PhotoService;

// With these the uploader talks to it, whoever has started it.
ServiceSettings SettingsFor(const PhotoService& service);

// On this machine, with a registry and albums for its runs alone: no other service's token gets there.
// Programs that run at the same time each have their own.
std::unique_ptr<PhotoService> StartOwnService(const std::string& dataFolder);

// Which file holds the registry, and what happens when it is damaged.
#pragma once

#include <memory>
#include <string>

namespace platform {

class RegistryStore;

// The store of the file in use, opened when first asked for. A damaged file is set aside under another name
// and reported, and a new one is begun. Throws a RegistryError when the file can't be opened.
std::shared_ptr<RegistryStore> CurrentRegistry();

// The user's own folder that it lies in, as a local path without a slash at its end. It is there once the
// registry was opened. Throws as CurrentRegistry does.
std::string GetRegistryFolder();

}  // namespace platform

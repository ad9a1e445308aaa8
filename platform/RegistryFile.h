// Which file holds the registry, and what happens when it is damaged.
#pragma once

#include <memory>

namespace platform {

class RegistryStore;

// The store of the file in use, opened when first asked for. A damaged file is set aside under another name
// and reported, and a new one is begun. Throws a RegistryError when the file can't be opened.
std::shared_ptr<RegistryStore> CurrentRegistry();

}  // namespace platform

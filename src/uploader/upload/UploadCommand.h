// One run of the uploader, from the host's call to its end.
#pragma once

#include <vector>

#include "uploader/host/HostContract.h"

void RunUploadCommand(const HostCommandRecord& command);

// Whether there were any that the host can't read.
bool RemoveUnsupportedItems(std::vector<HostItem>& items);

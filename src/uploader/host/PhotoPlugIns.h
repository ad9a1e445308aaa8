// The host's own modules that open photos, for their captions.
#pragma once

#include "uploader/host/HostContract.h"

void StartPlugIns(const HostStartRecord& start, HMODULE resources);

// An upload without a screen: the same dialogs in memory, with a script in the user's place.
#pragma once

#include <string>
#include <vector>

class CUploaderModule;
class PhotoService;

// Signs in, makes an album, uploads, and prints what arrived. False when not all photos did.
bool UploadInMemory(CUploaderModule& uploader, PhotoService& service, const std::vector<std::string>& photos);

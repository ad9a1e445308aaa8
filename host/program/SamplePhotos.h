// Photos for those who have none at hand.
#pragma once

#include <string>
#include <vector>

// Makes them in the folder unless they are there, and answers their paths.
std::vector<std::string> MakeSamplePhotos(const std::string& folder);

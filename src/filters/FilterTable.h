// The filters that worker threads build anew for their strips of a picture.
#pragma once

#include <memory>

class CImageFilter;

// Null for a number that no such filter has.
std::unique_ptr<CImageFilter> MakeFilter(int id);

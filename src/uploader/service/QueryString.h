// How values become part of an address.
#pragma once

#include <map>
#include <string>

// Sorted by key, as they go out.
using RequestParameters = std::map<std::u16string, std::u16string>;

std::u16string BuildQueryString(const RequestParameters& parameters);
std::u16string EscapeQueryValue(const std::u16string& value);
// Everything but letters, digits and "-._~", for a part of a path.
std::u16string EscapePathPart(const std::u16string& part);

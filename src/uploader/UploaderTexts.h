// The uploader's texts from the module's resources.
#pragma once

#include <initializer_list>
#include <string>

#include "platform/Types.h"
#include "resources/UploaderNumbers.h"

// Empty for a number without a text.
std::u16string LoadUploaderText(UINT number);
// With numbers in the places "%1!d!", "%2!d!" and so on.
std::u16string LoadUploaderText(UINT number, std::initializer_list<int> values);

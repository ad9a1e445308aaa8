#include "metadata/CameraText.h"

#include <regex>

bool IsCameraText(std::string_view text) {
  constexpr size_t kLongest = 100;  // comparing takes memory for each character
  static const std::regex kTexts(
      "(([A-Z]+ ){0,2}DIGITAL CAMERA|[A-Za-z]+ DSC( picture)?|DCF 1\\.0|<(Digimax|KENOX) .*>|DSC[0-9]{5}|"
      "[^ ]+\\.(JPG|GPR))?");
  text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
  return text.size() <= kLongest && std::regex_match(text.begin(), text.end(), kTexts);
}

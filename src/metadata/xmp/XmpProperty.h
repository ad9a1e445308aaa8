// Names of XMP properties.
#pragma once

#include <exempi/xmpconsts.h>

#include <string_view>

// Properties of the host's own.
inline constexpr char kHostNamespace[] = "http://fennow.example/iptc/1.0/";

// A property by its usual name, such as "dc:title". The prefix gives the namespace; an unknown one doesn't
// compile.
struct XmpProperty {
  const char* nameSpace = nullptr;
  const char* name = nullptr;

  constexpr XmpProperty() = default;
  constexpr XmpProperty(const char* nameSpace, const char* name) : nameSpace(nameSpace), name(name) {}
  consteval XmpProperty(const char* name) : nameSpace(FindNamespace(name)), name(name) {}

  explicit operator bool() const { return name; }

 private:
  static consteval const char* FindNamespace(std::string_view name) {
    constexpr struct {
      std::string_view prefix;
      const char* nameSpace;
    } kNamespaces[] = {
        {"dc:", NS_DC},
        {"xmp:", NS_XAP},
        {"xmpRights:", NS_XAP_RIGHTS},
        {"photoshop:", NS_PHOTOSHOP},
        {"tiff:", NS_TIFF},
        {"exif:", NS_EXIF},
        {"aux:", NS_EXIF_AUX},
        {"Iptc4xmpCore:", NS_IPTC4XMP},
        {"fennow:", kHostNamespace},
    };
    for (auto& row : kNamespaces)
      if (name.starts_with(row.prefix)) return row.nameSpace;
    throw "unknown prefix";
  }
};

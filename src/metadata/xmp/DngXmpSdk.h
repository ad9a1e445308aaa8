// XMP packets, read and written through the packaged toolkit.
#pragma once

#include <memory>
#include <stdexcept>

#include "metadata/DngString.h"
#include "metadata/xmp/XmpProperty.h"

struct _Xmp;

class dng_exception : public std::runtime_error {
  using runtime_error::runtime_error;
};

struct dng_xmp_namespace {
  const char* uri;
  const char* prefix;
};

class dng_xmp_sdk {
 public:
  // Registers the namespaces, which end with an empty one, before a packet can take their prefixes.
  static void InitializeSDK(const dng_xmp_namespace* namespaces);
  // Packets that are still in use stay readable.
  static void TerminateSDK();

  // Throws dng_exception when the packet can't be read, and while the toolkit isn't started. Without a packet
  // there are no properties. One that is too complex to be read is written as it was, unless something is
  // set.
  void Parse(std::string_view packet);

  bool Exists(const XmpProperty& property) const;
  void Remove(const XmpProperty& property);

  // All false, with nothing changed, when the property is missing or has another form. Arrays and structures
  // have an empty text.
  bool GetString(const XmpProperty& property, dng_string& text) const;
  bool GetStringList(const XmpProperty& property, dng_string_list& list) const;
  bool GetAltLangDefault(const XmpProperty& property, dng_string& text) const;
  bool GetStructField(const XmpProperty& structure, const XmpProperty& field, dng_string& text) const;

  // What the property holds in another form goes; a structure keeps its other fields, and a text its other
  // languages. They throw dng_exception while the toolkit isn't started.
  void SetString(const XmpProperty& property, const dng_string& text);
  void SetStringList(const XmpProperty& property, const dng_string_list& list, bool isBag);
  void SetAltLangDefault(const XmpProperty& property, const dng_string& text);
  void SetStructField(const XmpProperty& structure, const XmpProperty& field, const dng_string& text);
  void DeleteStructField(const XmpProperty& structure, const XmpProperty& field);

  // True once something was parsed or set, also when all of it is gone again.
  bool HasMeta() const { return m_pPacket != nullptr; }
  // Without a wrapper; empty without metadata.
  std::string Serialize() const;

 private:
  struct Free {
    void operator()(_Xmp* packet) const;
  };

  void Start();
  void PrepareToSet(const XmpProperty& property, uint32_t form);

  std::shared_ptr<void> m_toolkit;  // runs as long as the packet needs it
  std::unique_ptr<_Xmp, Free> m_pPacket;
  std::string m_unread;
};

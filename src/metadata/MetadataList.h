// The list in which decoder and encoder modules exchange metadata with the library. A list made in one module
// is used and released in another, so its order of operations is fixed. List and items are counted, start
// with one reference and belong to one thread at a time.
#pragma once

#include <vector>

#include "platform/Types.h"

// What an item holds, and so what its GetData points to. Blobs begin with their size (u32).
namespace MetadataType {
inline constexpr GUID
    // Chains of items
    Qel{0xA9FA7EA2, 0xC613, 0x42F3, {0x88, 0x45, 0xD1, 0x5B, 0x96, 0x45, 0x40, 0x15}},
    Exif{0x51493775, 0xA5B1, 0x4CA7, {0xBB, 0x31, 0x7C, 0x46, 0x85, 0x6D, 0x35, 0xB9}},
    Iptc{0x0FE63733, 0x3850, 0x4A82, {0x82, 0x59, 0x3D, 0x71, 0x76, 0xD8, 0x5D, 0xEA}},
    Media{0x304286F5, 0xB866, 0x43C8, {0xA3, 0x5C, 0x4C, 0x13, 0x09, 0xC8, 0xE0, 0xFD}},
    // A text with its zero
    XmpPacket{0x3B66F00F, 0x4AD0, 0x11D9, {0xB0, 0x8F, 0x00, 0xE0, 0x18, 0x76, 0x3F, 0x3C}},
    // A number that says whether XMP may replace the IPTC datasets: missing, 0 or -1 lets it
    IptcPrecedence{0x166112C6, 0xDDC4, 0x4260, {0x98, 0xD4, 0x65, 0x4A, 0xC4, 0x59, 0x3B, 0x0D}},
    // Blobs whose meaning their makers know
    EmbeddedFile{0x71E96A15, 0x9A0D, 0x400A, {0x90, 0xDA, 0x32, 0x35, 0x1F, 0xC2, 0x0C, 0x82}},
    PrimaryText{0x1FA6DDAE, 0x02FF, 0x4E86, {0x9D, 0xAA, 0x64, 0xB7, 0xE4, 0x25, 0x33, 0x39}},
    SecondaryText{0x0CC3BF24, 0x0281, 0x11DB, {0x96, 0x2A, 0x00, 0xE0, 0x81, 0x61, 0x16, 0x5F}},
    Record{0x5BE48C5C, 0xC927, 0x4C9E, {0xB6, 0x7B, 0x3F, 0xBA, 0xC1, 0x9C, 0xA4, 0x60}},
    AuxiliaryBlob{0x5374B17D, 0xFDBE, 0x4355, {0x82, 0xCB, 0xBA, 0x0D, 0x9A, 0x85, 0xEC, 0x4F}},
    // Asked for, and read by nobody here
    Reserved{0xC8C66AF9, 0xD8AC, 0x4DAC, {0x82, 0xB5, 0x05, 0x75, 0xD7, 0xD4, 0xEB, 0x38}};
}  // namespace MetadataType

class MD_MetadataItem {
 public:
  virtual GUID* GetTypeId(GUID* out) = 0;
  virtual void* GetData() = 0;
  virtual void Release() = 0;
  virtual DWORD AddRef() = 0;
  virtual ~MD_MetadataItem() = default;
};

class MD_MetadataList {
 public:
  virtual int GetCount() = 0;
  // With a reference for the caller; null outside the list.
  virtual MD_MetadataItem* GetItem(int index) = 0;
  // Takes a reference of its own and replaces items of the same type; answers the index.
  virtual int Add(MD_MetadataItem* item) = 0;
  virtual void RemoveType(const GUID& type) = 0;
  virtual void RemoveAt(int index) = 0;
  virtual void Release() = 0;
  virtual DWORD AddRef() = 0;
  virtual ~MD_MetadataList() = default;
};

// Ends with its last Release, which lets go of the items.
class CMetadataList final : public MD_MetadataList {
 public:
  int GetCount() override { return static_cast<int>(m_items.size()); }
  MD_MetadataItem* GetItem(int index) override;
  // Plug-ins call it within a guarded call, through which nothing may be thrown.
  int Add(MD_MetadataItem* item) noexcept override;
  void RemoveType(const GUID& type) override;
  void RemoveAt(int index) override;
  void Release() override;
  DWORD AddRef() override { return ++m_nReferences; }

 private:
  std::vector<MD_MetadataItem*> m_items;
  int m_nReferences = 1;
};

// The items of an exchange list. What GetData answers stays valid while somebody holds a reference.
#pragma once

#include <memory>
#include <utility>

#include "metadata/MetadataItems.h"
#include "metadata/MetadataList.h"

// Adds a new item, and leaves it to the list.
inline void AddNewItem(MD_MetadataList& list, MD_MetadataItem* item) {
  list.Add(item);
  item->Release();
}

class CMetadataItem : public MD_MetadataItem {
 public:
  CMetadataItem(const CMetadataItem&) = delete;
  CMetadataItem& operator=(const CMetadataItem&) = delete;

  GUID* GetTypeId(GUID* out) override {
    *out = m_type;
    return out;
  }
  void Release() override {
    if (--m_nReferences == 0) delete this;
  }
  DWORD AddRef() override { return ++m_nReferences; }

 protected:
  explicit CMetadataItem(const GUID& type) : m_type(type) {}

 private:
  const GUID m_type;
  int m_nReferences = 1;
};

template <class Item, const GUID& kType>
class CChainMetadataItem final : public CMetadataItem {
 public:
  // Takes the chain over.
  explicit CChainMetadataItem(Item* chain) : CMetadataItem(kType), m_pChain(chain) {}
  // Copies the set, in reverse order.
  explicit CChainMetadataItem(const MetadataSet<Item>& set) : CChainMetadataItem(set.ToChain()) {}
  ~CChainMetadataItem() override {
    while (m_pChain) delete std::exchange(m_pChain, m_pChain->next);
  }

  void* GetData() override { return m_pChain; }

 private:
  Item* m_pChain;
};

using CExifMetadataItem = CChainMetadataItem<ExifMetadataItem, MetadataType::Exif>;
using CMediaMetadataItem = CChainMetadataItem<MediaMetadataItem, MetadataType::Media>;
using CIptcMetadataItem = CChainMetadataItem<IptcMetadataItem, MetadataType::Iptc>;
using CQelMetadataItem = CChainMetadataItem<QelMetadataItem, MetadataType::Qel>;

// A size (u32) and as many bytes.
class CBlobMetadataItem : public CMetadataItem {
 public:
  CBlobMetadataItem(const GUID& type, const void* bytes, uint32_t size);

  void* GetData() override { return m_pBlock.get(); }

 protected:
  explicit CBlobMetadataItem(const GUID& type) : CMetadataItem(type) {}

  std::unique_ptr<uint8_t[]> m_pBlock;
};

// The whole content of a file. Without data when the file can't be read or is too large for a blob.
class CFileMetadataItem final : public CBlobMetadataItem {
 public:
  CFileMetadataItem(const GUID& type, const char16_t* fileName);
};

class CStringMetadataItem final : public CBlobMetadataItem {
 public:
  CStringMetadataItem(const GUID& type, const char* text);

  const char* GetString() const { return reinterpret_cast<const char*>(m_pBlock.get() + 4); }
};

class CDWORDMetadataItem final : public CBlobMetadataItem {
 public:
  CDWORDMetadataItem(const GUID& type, uint32_t value) : CBlobMetadataItem(type, &value, sizeof(value)) {}

  uint32_t GetValue() const { return reinterpret_cast<const uint32_t*>(m_pBlock.get())[1]; }
};

// A record that begins with its own size.
class CImageResolutionMetadata final : public CBlobMetadataItem {
 public:
  CImageResolutionMetadata(const GUID& type, const uint32_t* record)
      : CBlobMetadataItem(type, record, record[0]) {}
};

// The size and two values.
inline void InitImageResolutionRecord(uint32_t* record) {
  record[0] = 12;
  record[1] = record[2] = 0;
}

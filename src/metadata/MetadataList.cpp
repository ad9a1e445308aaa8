#include "metadata/MetadataList.h"

#include <new>

MD_MetadataItem* CMetadataList::GetItem(int index) {
  if (index < 0 || index >= GetCount()) return nullptr;
  m_items[index]->AddRef();
  return m_items[index];
}

int CMetadataList::Add(MD_MetadataItem* item) noexcept {
  // Room first, so that nothing is lost without it.
  try {
    m_items.push_back(nullptr);
    m_items.pop_back();
  } catch (const std::bad_alloc&) {
    return -1;
  }
  item->AddRef();
  GUID type;
  RemoveType(*item->GetTypeId(&type));
  m_items.push_back(item);
  return GetCount() - 1;
}

void CMetadataList::RemoveType(const GUID& type) {
  for (int i = GetCount() - 1; i >= 0; --i) {
    GUID own;
    if (*m_items[i]->GetTypeId(&own) == type) RemoveAt(i);
  }
}

void CMetadataList::RemoveAt(int index) {
  if (index < 0 || index >= GetCount()) return;
  m_items[index]->Release();
  m_items.erase(m_items.begin() + index);
}

void CMetadataList::Release() {
  if (--m_nReferences) return;
  for (MD_MetadataItem* item : m_items) item->Release();
  delete this;
}

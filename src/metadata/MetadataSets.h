// The metadata of one image page, in the order of its keys. Several items may share a key.
#pragma once

#include <memory>
#include <utility>

#include "foundation/Containers.h"
#include "metadata/MetadataItems.h"

template <class Item>
class MetadataSet : public STable<Item> {
 public:
  MetadataSet() { this->m_bOwnsItems = TRUE; }
  // Copies the chain, which may be null.
  explicit MetadataSet(const Item* chain) : MetadataSet() {
    for (; chain; chain = chain->next) AddCopy(*chain);
    this->Sort();
  }

  // The first one of the key, or null.
  Item* FindItem(uint32_t key) const {
    for (int i = 0; i < this->m_nCount; ++i)
      if (this->m_pItems[i]->GetKey() == key) return this->m_pItems[i];
    return nullptr;
  }

  // Takes the item over, puts it behind those of its key and answers where.
  int AddSorted(Item* item) { return this->Insert(item); }

  // All items as a chain that stays theirs, valid until the set changes; null for an empty set.
  Item* LinkItems() {
    Item* next = nullptr;
    for (int i = this->m_nCount - 1; i >= 0; --i) {
      this->m_pItems[i]->next = next;
      next = this->m_pItems[i];
    }
    return next;
  }

  // Copies of all items for the caller, the last one first.
  Item* ToChain() const {
    MetadataSet copies;
    for (int i = 0; i < this->m_nCount; ++i) copies.AddCopy(*this->m_pItems[i]);
    copies.m_bOwnsItems = FALSE;
    Item* head = nullptr;
    for (int i = 0; i < copies.m_nCount; ++i)
      copies.m_pItems[i]->next = std::exchange(head, copies.m_pItems[i]);
    return head;
  }

  MetadataSet* Clone() const {
    auto clone = std::make_unique<MetadataSet>();
    for (int i = 0; i < this->m_nCount; ++i) clone->AddCopy(*this->m_pItems[i]);
    clone->Sort();
    return clone.release();
  }

 private:
  void AddCopy(const Item& item) {
    auto copy = std::make_unique<Item>(item);
    this->Add(copy.get());
    copy.release();
  }
};

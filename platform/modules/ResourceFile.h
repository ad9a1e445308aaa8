// The resources that a module's file carries in its section ".resources": records in the published form of a
// compiled script, one after the other. They are read from the file, so the module need not be loaded.
#pragma once

#include <compare>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/Types.h"

namespace platform {

// A type or a name: a number, or a text that compares without regard to case.
struct ResourceName {
  WORD number = 0;
  std::u16string text;

  bool Is(const char16_t* name) const;
  // Texts come before numbers.
  auto operator<=>(const ResourceName&) const = default;
};

struct Resource {
  ResourceName type, name;
  const BYTE* data = nullptr;
  DWORD size = 0;
};

class ResourceFile {
 public:
  // Of a file without the section, or one that is no module, there is nothing to find.
  static ResourceFile Read(const std::string& localPath);

  // Takes the records up to the first that is damaged.
  explicit ResourceFile(std::vector<BYTE> records);
  ResourceFile(ResourceFile&&) = default;

  const Resource* Find(const char16_t* type, const char16_t* name) const;
  // Those of a type by their names; null behind the last one.
  const Resource* FindByIndex(const char16_t* type, size_t index) const;
  // Whether the pointer is one that Find gave out.
  bool Holds(const Resource* resource) const;

 private:
  std::vector<BYTE> m_records;
  std::vector<Resource> m_resources;
  std::unordered_map<uint32_t, size_t> m_numbered;  // those whose type and name are numbers
};

}  // namespace platform

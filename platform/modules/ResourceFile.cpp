/*
 * Takes the ".resources" section out of a 64-bit ELF file and makes its records searchable by type
 * and name. Read hands the section's bytes to the constructor, which walks them once and notes
 * where each record's data lies. The resources point into those bytes, so they are valid only as
 * long as the bytes stay in place. A file that can't be read gives an empty set, and a damaged
 * record ends the walk but keeps those before it.
 */
#include "platform/modules/ResourceFile.h"

#include <elf.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <string_view>

#include "platform/ByteReader.h"
#include "platform/text/CaseFold.h"

namespace platform {
namespace {

class LocalFile {
 public:
  // O_NONBLOCK keeps the opening of a pipe from waiting for a writer. Anything but a regular file
  // keeps the size 0, so no bytes can be read from it.
  explicit LocalFile(const std::string& path)
      : m_file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {
    struct stat info;
    if (m_file >= 0 && fstat(m_file, &info) == 0 && S_ISREG(info.st_mode)) m_size = info.st_size;
  }
  LocalFile(const LocalFile&) = delete;
  ~LocalFile() {
    if (m_file >= 0) close(m_file);
  }

  // Empty when the file does not hold all of it.
  std::vector<BYTE> Part(uint64_t offset, uint64_t size) const {
    // Subtracting avoids the overflow that offset + size could have. In a file of 100 bytes, 20
    // from offset 90 are refused, as only 10 are left. This also bounds the allocation by the
    // file's size.
    if (offset > m_size || size > m_size - offset) return {};
    std::vector<BYTE> bytes(size);
    // pread may deliver less than asked for; 0 means that the file has become shorter since it was
    // opened.
    for (size_t done = 0; done < size;) {
      ssize_t got = pread(m_file, bytes.data() + done, size - done, offset + done);
      if (got <= 0) return {};
      done += got;
    }
    return bytes;
  }

 private:
  int m_file;
  uint64_t m_size = 0;
};

std::vector<BYTE> ReadSection(const LocalFile& file, std::string_view wanted) {
  std::vector<BYTE> start = file.Part(0, sizeof(Elf64_Ehdr));
  auto header = ByteReader(start).Get<Elf64_Ehdr>(0);
  if (!header || std::memcmp(header->e_ident, ELFMAG, SELFMAG) != 0 ||
      header->e_ident[EI_CLASS] != ELFCLASS64 || header->e_shentsize != sizeof(Elf64_Shdr))
    return {};

  std::vector<BYTE> table = file.Part(header->e_shoff, uint64_t{header->e_shnum} * sizeof(Elf64_Shdr));
  auto sectionAt = [&](size_t index) {
    return ByteReader(table).Get<Elf64_Shdr>(index * sizeof(Elf64_Shdr));
  };
  auto nameSection = sectionAt(header->e_shstrndx);
  // Part answers the whole table or nothing, so once this entry is found, the loop may use every
  // index below e_shnum without a check.
  if (!nameSection) return {};
  std::vector<BYTE> names = file.Part(nameSection->sh_offset, nameSection->sh_size);

  for (size_t i = 0; i < header->e_shnum; ++i) {
    auto section = sectionAt(i);
    // One byte more than the name, for its terminator: a section called ".resources2" must not
    // match.
    auto name = ByteReader(names).Part(section->sh_name, wanted.size() + 1);
    // A section of type SHT_NOBITS has no bytes in the file to read.
    if (name && std::memcmp(name->data(), wanted.data(), wanted.size()) == 0 && name->back() == 0)
      return section->sh_type == SHT_NOBITS ? std::vector<BYTE>{}
                                            : file.Part(section->sh_offset, section->sh_size);
  }
  return {};
}

// Both numbers must fit into 16 bits: type 10 and name 101 give 0xA0065.
uint32_t GetKey(uintptr_t type, uintptr_t name) { return static_cast<uint32_t>(type << 16 | name); }

// A name is 0xFFFF and a number, or a text with its terminator. Moves `at` behind it.
std::optional<ResourceName> ReadName(const ByteReader& reader, size_t& at) {
  ResourceName name;
  auto unit = reader.U16(at);
  if (unit == 0xFFFF) {
    auto number = reader.U16(at + 2);
    if (!number) return {};
    name.number = *number;
    at += 4;
    return name;
  }
  for (; unit && *unit != 0; unit = reader.U16(at)) {
    name.text += static_cast<char16_t>(*unit);
    at += 2;
  }
  at += 2;
  // The unit is missing only where the bytes ended before a terminator.
  return unit ? std::optional(name) : std::nullopt;
}

}  // namespace

bool ResourceName::Is(const char16_t* other) const {
  // A number matches only a name without text, and a text is compared regardless of case.
  if (IS_INTRESOURCE(other)) return text.empty() && number == reinterpret_cast<uintptr_t>(other);
  return !text.empty() && FoldCase(text) == FoldCase(other);
}

ResourceFile ResourceFile::Read(const std::string& localPath) {
  return ResourceFile(ReadSection(LocalFile(localPath), ".resources"));
}

ResourceFile::ResourceFile(std::vector<BYTE> records) : m_records(std::move(records)) {
  ByteReader reader(m_records);
  for (size_t at = 0; at < m_records.size();) {
    auto dataSize = reader.U32(at), headerSize = reader.U32(at + 4);
    // The two sizes themselves take 8 bytes of the header, so a smaller one is damaged; this also
    // makes sure that the walk moves on.
    if (!dataSize || !headerSize || *headerSize < 8) return;
    auto data = reader.Part(at + *headerSize, *dataSize);
    if (!data) return;
    size_t nameAt = at + 8;
    auto type = ReadName(reader, nameAt);
    auto name = type ? ReadName(reader, nameAt) : std::nullopt;
    if (!name || nameAt > at + *headerSize) return;
    // emplace keeps the first of two records with the same numbers, the one that a search in order
    // would find too.
    if (type->text.empty() && name->text.empty())
      m_numbered.emplace(GetKey(type->number, name->number), m_resources.size());
    m_resources.push_back({*type, *name, data->data(), *dataSize});
    // Records start at multiples of 4: a header of 32 and data of 5 bytes lead on by 40. The sum
    // is made in size_t, so it doesn't wrap at 32 bits.
    at += (size_t{*headerSize} + *dataSize + 3) & ~size_t{3};
  }
}

const Resource* ResourceFile::Find(const char16_t* type, const char16_t* name) const {
  if (IS_INTRESOURCE(type) && IS_INTRESOURCE(name)) {
    auto found =
        m_numbered.find(GetKey(reinterpret_cast<uintptr_t>(type), reinterpret_cast<uintptr_t>(name)));
    return found == m_numbered.end() ? nullptr : &m_resources[found->second];
  }
  for (const Resource& resource : m_resources)
    if (resource.type.Is(type) && resource.name.Is(name)) return &resource;
  return nullptr;
}

const Resource* ResourceFile::FindByIndex(const char16_t* type, size_t index) const {
  std::vector<const Resource*> found;
  for (const Resource& resource : m_resources)
    if (resource.type.Is(type)) found.push_back(&resource);
  // The index counts in the order of names, not in that of the file.
  std::ranges::sort(found, {}, &Resource::name);
  return index < found.size() ? found[index] : nullptr;
}

bool ResourceFile::Holds(const Resource* resource) const {
  // Compares addresses only and doesn't read through the pointer, which may be stale. One below
  // the start wraps to a huge distance and fails the first test; the remainder rules out addresses
  // inside an entry.
  const uintptr_t distance =
      reinterpret_cast<uintptr_t>(resource) - reinterpret_cast<uintptr_t>(m_resources.data());
  return distance < m_resources.size() * sizeof(Resource) && distance % sizeof(Resource) == 0;
}

}  // namespace platform

// The bytes of one image as one block of memory, wherever they lie. A source may be opened and closed many
// times; its owner sees to it that one thread at a time uses it.
#pragma once

#include <string>

#include "imaging/core/PixelMemory.h"
#include "platform/Types.h"

class ImageSource {
 public:
  ImageSource() = default;
  virtual ~ImageSource() = default;
  ImageSource(const ImageSource&) = delete;
  ImageSource& operator=(const ImageSource&) = delete;

  virtual bool Open() { return true; }
  virtual void Close() {}
  // Of the open source; true also for files that don't begin with a mark for their byte order.
  virtual bool IsIntelByteOrder() const { return true; }
  // A path, unless the bytes come from memory.
  virtual const char16_t* GetName(bool* /*isInMemory*/ = nullptr) const { return nullptr; }
  virtual void SetName(const char16_t* /*name*/) {}

  const uint8_t* GetData() const { return m_data; }
  DWORD GetSize() const { return m_size; }
  DWORD GetAvailable() const { return m_available; }
  // Whether there are so many bytes.
  bool EnsureAvailable(DWORD count) noexcept;

 protected:
  void SetBytes(const void* data, DWORD size);

 private:
  const uint8_t* m_data = nullptr;
  DWORD m_size = 0, m_available = 0;
};

// A file, or a region of one, as it is when it is opened. A shortcut stands for the file that it leads to.
class FileImageSource final : public ImageSource {
 public:
  // A size of 0 goes to the end of the file.
  FileImageSource(const char16_t* path, DWORD offset, DWORD size);

  bool Open() override;
  void Close() override;
  bool IsIntelByteOrder() const override { return m_isIntelByteOrder; }
  const char16_t* GetName(bool* isInMemory = nullptr) const override;
  void SetName(const char16_t* name) override { m_path = name ? name : u""; }

 private:
  bool Read(HANDLE file);

  std::u16string m_path;
  const DWORD m_offset, m_regionSize;
  PixelBlock m_bytes;
  bool m_isIntelByteOrder = true;
};

// A block of the caller's, which outlives the source.
class MemoryImageSource final : public ImageSource {
 public:
  MemoryImageSource(const char16_t* name, const void* data, DWORD size);

  const char16_t* GetName(bool* isInMemory = nullptr) const override;

 private:
  const std::u16string m_name;
};

// Raw data that a module carries.
class ResourceImageSource final : public ImageSource {
 public:
  ResourceImageSource(const char16_t* name, HMODULE module, const char16_t* resource);

  bool Open() override;
  void Close() override { SetBytes(nullptr, 0); }
  const char16_t* GetName(bool* isInMemory = nullptr) const override;

 private:
  const std::u16string m_name;
  const HMODULE m_module;
  const char16_t* const m_resource;  // a name, or a number in the form of one
};

// What an open request carries for the decoder; the context is the source.
int32_t ImageSourceAvailableCallback(void* source, DWORD count, DWORD* available) noexcept;

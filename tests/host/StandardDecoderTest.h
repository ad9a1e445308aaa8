// Pictures opened through the host's standard module, which the manager finds beside the test program.
#pragma once

#include <gtest/gtest.h>

#include <optional>

#include "metadata/MetadataList.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"
#include "tools/metadata/StartLibrary.h"

inline std::string ReadPicture(const std::string& name) {
  return tests::ReadText(std::string(PICTURES) + "/" + name);
}

class StandardDecoderTest : public testing::Test {
 protected:
  StandardDecoderTest() {
    platform::SetRegistryFile(folder.path + "/registry.db");
    library.emplace();
  }
  ~StandardDecoderTest() override {
    library.reset();
    platform::SetRegistryFile("");
  }

  // Puts a picture into the folder and answers its path.
  std::u16string Copy(const std::string& name) {
    tests::WriteText(folder.path + "/" + name, ReadPicture(name));
    return folder.Drive() + u'\\' + platform::Utf16(name);
  }

  tests::TempFolder folder;
  std::optional<CStartedLibrary> library;
  PlugInManager& manager = PlugInManager::Get();
};

// An open picture; its bytes are held here.
class CPicture {
 public:
  CPicture(PlugInManager& manager, const std::string& name, std::string bytes) : m_bytes(std::move(bytes)) {
    std::u16string path = u"C:\\" + platform::Utf16(name);
    m_pDecoder = manager.FindDecoderForFile({.name = path.c_str(),
                                             .data = reinterpret_cast<const BYTE*>(m_bytes.data()),
                                             .size = static_cast<DWORD>(m_bytes.size())},
                                            nullptr, &m_pImage);
  }
  ~CPicture() {
    if (m_pDecoder) m_pDecoder->CloseImage(m_pImage);
  }
  CPicture(const CPicture&) = delete;

  explicit operator bool() const { return m_pDecoder; }

  IDP_ImageInfoS GetInfo(DWORD flags = 0) {
    IDP_ImageInfoS info{.flags = flags};
    EXPECT_EQ(m_pDecoder->CallForImage(IDP_GetImageInfo, m_pImage, &info), 0);
    return info;
  }
  int GetPageInfo(DWORD page, IDP_PageInfoS& info) {
    return m_pDecoder->CallForImage(IDP_GetPageInfo, m_pImage, page, &info);
  }
  int Decode(IDP_DecodeParamsS params, IDP_DecodeResultS& result) {
    return m_pDecoder->CallForImage(IDP_PageDecode, m_pImage, &params, &result);
  }
  // Empty when it fails.
  CDIBHandle Decode(const IDP_DecodeParamsS& params) {
    IDP_DecodeResultS result{};
    if (Decode(params, result) != 0) return {};
    return CDIBFactory::GetInstance()->CreateFromGlobal(result.dib, false);
  }
  std::shared_ptr<MD_MetadataList> ReadMetadata(DWORD page = 0) {
    std::shared_ptr<MD_MetadataList> list(new CMetadataList, [](auto* all) { all->Release(); });
    m_pDecoder->Call(IDP_GetMetadataList, m_pImage, page, 0u, uint64_t{0}, list.get());
    return list;
  }

 private:
  const std::string m_bytes;
  ID_PlugIn* m_pDecoder = nullptr;
  void* m_pImage = nullptr;
};

#include "plugins/PlugInKinds.h"

namespace {

constexpr const char* kArchiveEntries[] = {"Init",         "GetPlugInInfo",  "OpenArchive",
                                           "CloseArchive", "GetArchiveInfo", "FileDecode"};
constexpr const char* kDeviceEntries[] = {"Init",         "GetPlugInInfo", "Connect",
                                          "Disconnect",   "GetDirInfo",    "FreeDirInfo",
                                          "FreeFileInfo", "GetFileInfo",   "GetFile"};
constexpr const char* kDecoderEntries[] = {"Init",       "GetPlugInInfo", "OpenImage|OpenImageW",
                                           "CloseImage", "GetImageInfo",  "GetPageInfo",
                                           "PageDecode"};
constexpr const char* kEncoderEntries[] = {"Init", "GetPlugInInfo", "GetValidPixelFormats",
                                           "ImageEncode|ImageEncodeW"};
constexpr const char* kCommandEntries[] = {"Init", "GetPlugInInfo", "InvokeCommand"};
constexpr const char* kPaneEntries[] = {"Init", "GetPlugInInfo", "StartPane"};

}  // namespace

using Form = PlugInRecordForm;

const PlugInKind kArchiveKind{kArchivePlugIns, "AMP_", u"AMP",         -12, -7, 100,
                              Form::Formats,   0,      kArchiveEntries};
const PlugInKind kDeviceKind{kDevicePlugIns, "DCP_", u"DCP", -2, -7, 100, Form::Fixed, 52, kDeviceEntries};
const PlugInKind kDecoderKind{kDecoderPlugIns, "IDP_", u"IDP",         -14, -4, 200,
                              Form::Formats,   0,      kDecoderEntries};
const PlugInKind kEncoderKind{kEncoderPlugIns, "IEP_", u"IEP",         -12, -4, 100,
                              Form::Fixed,     68,     kEncoderEntries};
const PlugInKind kCommandKind{kCommandPlugIns, "CXP_", u"CXP",         -11, -4, 100,
                              Form::Commands,  276,    kCommandEntries};
const PlugInKind kPaneKind{kPanePlugIns, "PXP_", u"PXP", -6, -4, 100, Form::Panes, 0, kPaneEntries};

std::span<const PlugInKind* const> AllPlugInKinds() {
  static constexpr const PlugInKind* kinds[] = {&kArchiveKind, &kCommandKind, &kDeviceKind,
                                                &kDecoderKind, &kEncoderKind, &kPaneKind};
  return kinds;
}

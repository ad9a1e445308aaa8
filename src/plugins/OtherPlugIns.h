// The exports of archive, device, command and pane modules. The manager lists and loads them as it does all
// others; beyond that only archives are opened and error texts asked for.
#pragma once

#include "plugins/PlugIn.h"

// Each constant binds an export's name to a list of types. The types must match what the modules
// really export: a plain exported name carries none, so neither compiler nor linker would notice a
// difference. The string has to match to the letter, too. As inline constants they can stand in a
// header that many sources include.
inline constexpr PlugInEntry<int32_t, char*, DWORD> AMP_GetError{"AMP_GetError"};
inline constexpr PlugInEntry<void*, void*> AMP_OpenArchive{"AMP_OpenArchive"};
inline constexpr PlugInEntry<void*, void*> AMP_CloseArchive{"AMP_CloseArchive"};
inline constexpr PlugInEntry<void*, void*> AMP_GetArchiveInfo{"AMP_GetArchiveInfo"};
// Records are passed as plain `void*`, so the compiler accepts a pointer to anything; the caller
// has to see to the right record and order.
inline constexpr PlugInEntry<void*, void*, void*> AMP_FileDecode{"AMP_FileDecode"};
inline constexpr PlugInEntry<void*, void*, void*, void*> AMP_FileDecodeStart{"AMP_FileDecodeStart"};
inline constexpr PlugInEntry<void*, void*> AMP_FileDecodeStep{"AMP_FileDecodeStep"};
inline constexpr PlugInEntry<void*> AMP_FileDecodeStop{"AMP_FileDecodeStop"};
inline constexpr PlugInEntry<void*, void*> AMP_CreateArchive{"AMP_CreateArchive"};
inline constexpr PlugInEntry<void*, void*> AMP_DeleteFiles{"AMP_DeleteFiles"};
inline constexpr PlugInEntry<void*, void*> AMP_RenameFiles{"AMP_RenameFiles"};
inline constexpr PlugInEntry<void*, void*, void*, void*> AMP_AddFiles{"AMP_AddFiles"};
// Here a DWORD comes first, where the other archive calls, apart from the error text, begin with a
// pointer.
inline constexpr PlugInEntry<DWORD, void*, void*> AMP_GetDefaultAddParams{"AMP_GetDefaultAddParams"};
inline constexpr PlugInEntry<DWORD, void*, void*> AMP_ShowAddParamsDialog{"AMP_ShowAddParamsDialog"};

// The same types as AMP_GetError, a number, a buffer and a DWORD, under the device modules'
// prefix.
inline constexpr PlugInEntry<int32_t, char*, DWORD> DCP_GetError{"DCP_GetError"};
inline constexpr PlugInEntry<void*, void*> DCP_Connect{"DCP_Connect"};
inline constexpr PlugInEntry<void*> DCP_Disconnect{"DCP_Disconnect"};
inline constexpr PlugInEntry<void*, void*, void*> DCP_GetDirInfo{"DCP_GetDirInfo"};
inline constexpr PlugInEntry<void*> DCP_FreeDirInfo{"DCP_FreeDirInfo"};
inline constexpr PlugInEntry<void*> DCP_FreeFileInfo{"DCP_FreeFileInfo"};
inline constexpr PlugInEntry<void*, DWORD, DWORD, void*> DCP_GetFileInfo{"DCP_GetFileInfo"};
// Takes the same types as DCP_GetFileStart below, so mixing up the two would compile.
inline constexpr PlugInEntry<void*, DWORD, void*> DCP_GetFile{"DCP_GetFile"};
inline constexpr PlugInEntry<void*, DWORD, void*> DCP_GetFileStart{"DCP_GetFileStart"};
inline constexpr PlugInEntry<void*, void*> DCP_GetFileStep{"DCP_GetFileStep"};
inline constexpr PlugInEntry<void*> DCP_GetFileStop{"DCP_GetFileStop"};
inline constexpr PlugInEntry<void*, DWORD> DCP_DeleteFile{"DCP_DeleteFile"};
inline constexpr PlugInEntry<void*, void*> DCP_TakePicture{"DCP_TakePicture"};
inline constexpr PlugInEntry<void*, void*> DCP_TakePictureConfig{"DCP_TakePictureConfig"};

inline constexpr PlugInEntry<void*, void*> CXP_InvokeCommand{"CXP_InvokeCommand"};

inline constexpr PlugInEntry<void*> PXP_StartPane{"PXP_StartPane"};
inline constexpr PlugInEntry<void*, void*> PXP_PreTranslateMessage{"PXP_PreTranslateMessage"};

// The four classes here differ only in the kind that they hand to PlugIn. They add no state or
// methods, so whatever works on a PlugIn works on them.
class AM_PlugIn : public PlugIn {
 public:
  // The path is taken by value and moved on, which spares a copy for a temporary. `explicit` keeps
  // a mere string from turning into a plug-in.
  explicit AM_PlugIn(std::u16string path) : PlugIn(kArchiveKind, std::move(path)) {}
};
class DC_PlugIn : public PlugIn {
 public:
  explicit DC_PlugIn(std::u16string path) : PlugIn(kDeviceKind, std::move(path)) {}
};
class CX_PlugIn : public PlugIn {
 public:
  explicit CX_PlugIn(std::u16string path) : PlugIn(kCommandKind, std::move(path)) {}
};
class PX_PlugIn : public PlugIn {
 public:
  // A kind that doesn't belong to the class would still compile, so a new class needs its own
  // constant here.
  explicit PX_PlugIn(std::u16string path) : PlugIn(kPaneKind, std::move(path)) {}
};

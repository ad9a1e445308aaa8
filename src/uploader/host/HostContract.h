// The records that go between the host and this module, byte for byte, and the host's own functions.
#pragma once

#include <cstddef>

#include "platform/Types.h"
#include "plugins/PlugInRecords.h"

// What the host says of itself.
struct HostStartRecord {
  DWORD unread;
  char identity[40];
  char secondIdentity[1];  // goes on up to its zero
};
static_assert(offsetof(HostStartRecord, secondIdentity) == 44);

struct PlugInCommand {
  DWORD flags;  // bit 0: the record has its tail, from shortName on
  DWORD unknown48;
  uint8_t zero[64];
  char name[40], menuText[40], description[80];
  DWORD zero2;
  char shortName[36];
  DWORD unknown64;
};
static_assert(sizeof(PlugInCommand) == 276);

// The module hands its commands to the host in a PlugInInfo.

// The first letters of a format's name, the first one in the lowest byte. Others are formats that the host
// can read, and 0 is one that it can't.
inline constexpr DWORD kHostFormatJpg = 0x47504A, kHostFormatPng = 0x474E50, kHostFormatGif = 0x464947,
                       kHostFormatTiff = 0x46464954;

struct HostItem {
  uint8_t unread[8];
  const char* path;  // in the ANSI code page
  DWORD format;
  uint8_t unread2[12];
};
static_assert(sizeof(HostItem) == 32 && offsetof(HostItem, format) == 16);

struct HostImageInfo {
  DWORD unread;
  int width, height;
  uint8_t unread2[16];
};
static_assert(sizeof(HostImageInfo) == 28);

struct HostThumbnailRequest {
  uint64_t kind;  // 3
  DWORD width, height;
  HGLOBAL bitmap;  // a packed bitmap, the caller's from then on
  uint8_t unread[16];
};
static_assert(sizeof(HostThumbnailRequest) == 40);

struct HostMetadataRequest {
  uint64_t zero;
  const char* name;
  void* value;  // on the process heap, the caller's from then on
  DWORD unread;
  DWORD type;  // 1: a text in UTF-8
};
static_assert(sizeof(HostMetadataRequest) == 32 && offsetof(HostMetadataRequest, type) == 28);

// Goes on while it answers something else than 0.
using HostProgress = int (*)(void* context, ...);

// Paths are in the ANSI code page. All but GetImageInfo answer 0 for success. Every function may be called
// from any thread.
struct HostCallbacks {
  void* unused0[5];
  int (*GetImageInfo)(const char* path, HostImageInfo* info);
  void* unused48;
  int (*GetThumbnail)(const char* path, HostThumbnailRequest* request);
  void* unused64[5];
  int (*GetMetadataValue)(const char* path, int zero, HostMetadataRequest* request);
  void* unused112[6];
  // Writes a JPEG no larger than the two limits, and its path, which has room for 260 characters.
  int (*ConvertToJpeg)(const char* path, const DWORD* limits, int zero, char* written, HostProgress progress,
                       void* context);
};
static_assert(offsetof(HostCallbacks, GetImageInfo) == 40 && offsetof(HostCallbacks, GetThumbnail) == 56 &&
              offsetof(HostCallbacks, GetMetadataValue) == 104 &&
              offsetof(HostCallbacks, ConvertToJpeg) == 160);

struct HostCommandRecord {
  uint8_t unread[8];
  int count;
  DWORD unread2;
  const HostItem* items;
  HWND window;  // owns the dialogs
  HostCallbacks callbacks;
};
static_assert(offsetof(HostCommandRecord, items) == 16 && offsetof(HostCommandRecord, callbacks) == 32);

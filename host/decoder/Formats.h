// The formats that this module knows, for its decoder and its encoder face.
#pragma once

#include <span>

#include "host/decoder/PictureFile.h"

struct Format {
  DWORD id;
  const char *name, *description, *extensions;  // as FormatRecord has them
  std::string_view signature, otherSignature;
  std::unique_ptr<CPictureFile> (*open)(Bytes file);
  std::span<const GUID> metadata;  // the kinds that such files can hold
};

std::span<const Format> GetFormats();
// Null for an id of others.
const Format* FindFormat(DWORD id);
// By the file's first bytes; null for files of other formats.
const Format* FindFormat(Bytes file);

// Answers for both faces.
int GetMetadataKinds(DWORD formatId, int32_t* count, const GUID** kinds);
int GetErrorText(int32_t code, char* text, DWORD size);

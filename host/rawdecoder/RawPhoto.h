// One photo as the sensor saw it, read with the packaged library for raw files. What the host's development
// makes of it goes along: pattern, white balance and colours of the camera.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "develop/render/RAWRenderParams.h"
#include "host/rawdecoder/RawStream.h"
#include "plugins/PlugInRecords.h"

class CRawPhoto {
 public:
  // Throws CFailure for files of other kinds. Whoever opens it keeps the bytes.
  explicit CRawPhoto(std::span<const BYTE> file);

  // Of the upright picture, as callers show it.
  DWORD GetWidth() const { return static_cast<DWORD>(IsTurned() ? m_size.cy : m_size.cx); }
  DWORD GetHeight() const { return static_cast<DWORD>(IsTurned() ? m_size.cx : m_size.cy); }
  DWORD GetFormatId() const { return m_formatId; }

  // The picture lies as the sensor does, mirrored ones upside down. What the result says of it lasts until
  // the next decode.
  void Decode(const IDP_DecodeParamsS& params, IDP_DecodeResultS& result);

 private:
  class Levels;

  libraw_data_t& Data() const { return m_library->imgdata; }
  bool IsTurned() const { return m_rotation % 180 != 0; }
  bool IsMosaic() const { return Data().idata.filters != 0 && Data().rawdata.raw_image; }
  int GetColor(int row, int column) const;  // 0 to 2; rows count from the top
  // Where the picture has that row, which counts from the first one stored.
  int FindStored(int row) const { return m_isMirrored ? row : m_height - 1 - row; }
  int CountPlanes() const;
  std::span<const uint16_t> GetSamples(int row) const;
  uint32_t GetPatternCode() const;  // as the host names it; 0 for whole pixels
  void AlignSixBySix();
  void OpenLibrary();
  void CheckWork(int result);
  void Unpack();
  void FindWhite();
  void ReadColors();
  void Stretch(bool isHalf);

  void WriteMosaicRow(const Levels& levels, int row, uint16_t* pixels) const;
  void WriteHalfRow(const Levels& levels, int row, uint16_t* pixels) const;  // a pixel for each 2 x 2 cells
  void WritePlainRow(const Levels& levels, int row, uint16_t* pixels) const;
  void WriteStretchedRow(int row, uint16_t* pixels) const;

  RawStream<LibRaw_buffer_datastream> m_stream;
  std::unique_ptr<LibRaw> m_library;  // large; null after a failure
  DWORD m_formatId = 0;
  int m_left = 0, m_top = 0, m_width = 0, m_height = 0;  // what is used of the picture on the sensor
  SIZE m_size = {};                                      // of the picture that is made of it
  int m_rotation = 0;                                    // in degrees, clockwise
  bool m_isMirrored = false, m_isOblong = false;
  bool m_isUnpacked = false;

  IDP_RawDecodeInfoS m_info = {};
  CRAWRenderParams m_renderParams;
  std::u16string m_curves;
};

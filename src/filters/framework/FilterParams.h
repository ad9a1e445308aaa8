// What every filter is told besides its own settings, and how a filter's parameter class is made.
#pragma once

#include <memory>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

struct FilterSettings {
  bool m_bAllowThreads = true;   // the runner may split the work into strips
  bool m_bConvertFormat = true;  // the runner may convert the source to a format that the filter knows
  CDIBHandle m_dibOutput;        // where a filter that works on bands of rows writes
  int m_nFirstRow = 0;           // the band, in memory order; 0 and 0 mean the whole image
  int m_nEndRow = 0;
  FilterProgressCallback m_pfnProgress = nullptr;
  void* m_pProgressContext = nullptr;
  double m_dProgressStart = 0;  // this run's share of a larger job
  double m_dProgressEnd = 1;
  int m_nReserved1 = 0;
  bool m_bInPlace = false;  // the result may take the source's memory
  float m_fPixelScale = 1;  // for sizes that are given in pixels
  int m_nReserved2 = 0;

  bool operator==(const FilterSettings&) const = default;

  operator Progress() const { return {m_pfnProgress, m_pProgressContext, m_dProgressStart, m_dProgressEnd}; }
  void ReportTo(const Progress& progress) {
    m_pfnProgress = progress.callback, m_pProgressContext = progress.context;
    m_dProgressStart = progress.start, m_dProgressEnd = progress.end;
  }
};

class CFilterParams : public FilterSettings {
 public:
  virtual ~CFilterParams() = default;

  // Back to the defaults; a class's own fields stay unless it says otherwise.
  virtual void Reset() { static_cast<FilterSettings&>(*this) = {}; }
  virtual bool IsEqual(const CFilterParams* other) const { return *this == *other; }
  virtual std::unique_ptr<CFilterParams> Clone() const = 0;

 protected:
  CFilterParams() = default;
  CFilterParams(const CFilterParams&) = default;
  CFilterParams& operator=(const CFilterParams&) = default;
};

// The base of a parameter class: `Fields` is a record with defaults and a comparison, and all else follows.
//   struct GammaFields { double m_dGamma = 1; bool operator==(const GammaFields&) const = default; };
//   class CGammaParams : public TFilterParams<CGammaParams, GammaFields> {
//    public:
//     using TFilterParams::TFilterParams;  // CGammaParams params({.m_dGamma = 2.2});
//   };
// Two objects are equal when these fields are, whoever listens to their progress.
template <class Params, class Fields>
class TFilterParams : public CFilterParams, public Fields {
 public:
  using FieldsRecord = Fields;

  TFilterParams() = default;
  explicit TFilterParams(const Fields& fields) : Fields(fields) {}

  // For records that hold a parameter object.
  bool operator==(const TFilterParams& other) const { return IsEqual(&other); }

  bool IsEqual(const CFilterParams* other) const override {
    auto* same = dynamic_cast<const Params*>(other);
    return same && static_cast<const Fields&>(*this) == static_cast<const Fields&>(*same);
  }
  std::unique_ptr<CFilterParams> Clone() const override {
    return std::make_unique<Params>(static_cast<const Params&>(*this));
  }

 protected:
  void ResetFields() { static_cast<Fields&>(*this) = {}; }
};

// For classes that count two requests as the same only when all of their settings are.
template <class Params, class Fields>
class TStrictParams : public TFilterParams<Params, Fields> {
 public:
  using TFilterParams<Params, Fields>::TFilterParams;

  bool IsEqual(const CFilterParams* other) const override {
    return CFilterParams::IsEqual(other) && TFilterParams<Params, Fields>::IsEqual(other);
  }
};

// Values that cross between a control and who hosts it: texts that know their length, blocks of bytes, and
// the variant that holds any of them.
#pragma once

#include "platform/Com.h"

using VARTYPE = WORD;
using VARIANT_BOOL = int16_t;
using BSTR = char16_t*;
struct SAFEARRAY;
struct IDispatch;

inline constexpr VARTYPE VT_EMPTY = 0, VT_I4 = 3, VT_BSTR = 8, VT_DISPATCH = 9, VT_BOOL = 11, VT_VARIANT = 12;
inline constexpr VARTYPE VT_UI1 = 17, VT_ARRAY = 0x2000, VT_BYREF = 0x4000;
inline constexpr VARIANT_BOOL VARIANT_TRUE = -1, VARIANT_FALSE = 0;

struct VARIANT {
  VARTYPE vt;
  WORD wReserved1, wReserved2, wReserved3;
  union {
    LONG lVal;
    VARIANT_BOOL boolVal;
    BSTR bstrVal;
    IDispatch* pdispVal;
    SAFEARRAY* parray;
    VARIANT* pvarVal;
    VARIANT_BOOL* pboolVal;
    uint64_t m_room[2];
  };
};
static_assert(sizeof(VARIANT) == 24);

inline constexpr HRESULT DISP_E_MEMBERNOTFOUND = static_cast<HRESULT>(0x80020003);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = static_cast<HRESULT>(0x80020005);
inline constexpr HRESULT DISP_E_UNKNOWNNAME = static_cast<HRESULT>(0x80020006);

// A copy of the text, or null.
BSTR SysAllocString(const char16_t* text);
void SysFreeString(BSTR text);

// Frees the text or the bytes that it holds.
HRESULT VariantClear(VARIANT* value);
// Numbers, texts and nothing become texts; callers ask for no other type.
HRESULT VariantChangeType(VARIANT* result, const VARIANT* value, WORD flags, VARTYPE type);

// Zeroed bytes; callers make arrays of no other type than VT_UI1.
SAFEARRAY* SafeArrayCreateVector(VARTYPE type, LONG lowerBound, ULONG count);
HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data);
HRESULT SafeArrayUnaccessData(SAFEARRAY* array);

// Arguments come last first.
struct DISPPARAMS {
  VARIANT* rgvarg;
  LONG* rgdispidNamedArgs;
  UINT cArgs, cNamedArgs;
};

inline constexpr LONG DISPID_UNKNOWN = -1;
inline constexpr WORD DISPATCH_METHOD = 1;

// Calls by number. Nobody here describes types or exceptions.
struct ITypeInfo;
struct EXCEPINFO;
struct IDispatch : IUnknown {
  static constexpr GUID kIid{0x00020400, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT GetTypeInfoCount(UINT* count) = 0;
  virtual HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) = 0;
  virtual HRESULT GetIDsOfNames(const GUID& reserved, char16_t** names, UINT count, LCID locale,
                                LONG* ids) = 0;
  virtual HRESULT Invoke(LONG id, const GUID& reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                         VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) = 0;
};
inline constexpr GUID IID_IDispatch = IDispatch::kIid;

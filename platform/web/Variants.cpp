/*
 * Makes and frees the values of a VARIANT on the C heap. Texts carry a hidden head before the
 * pointer that callers see, so they must go back through SysFreeString and not through free. Byte
 * arrays are plain blocks without a head, which VariantClear frees directly.
 */
#include "platform/web/Variants.h"

#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/text/Unicode.h"

// The length in bytes stands in the four before the text, as receivers expect.
constexpr size_t kHead = 8;

BSTR SysAllocString(const char16_t* text) {
  if (!text) return nullptr;
  auto bytes = static_cast<uint32_t>(std::u16string_view(text).size() * sizeof(char16_t));
  // For a text of two characters: 8 + 4 + 2 = 14 bytes, with the length 4 at offset 4 and the text
  // at 8.
  auto* block = static_cast<char*>(std::malloc(kHead + bytes + sizeof(char16_t)));
  if (!block) return nullptr;
  std::memcpy(block + kHead - sizeof(bytes), &bytes, sizeof(bytes));
  std::memcpy(block + kHead, text, bytes + sizeof(char16_t));
  return reinterpret_cast<BSTR>(block + kHead);
}

void SysFreeString(BSTR text) {
  if (text) std::free(reinterpret_cast<char*>(text) - kHead);
}

HRESULT VariantClear(VARIANT* value) {
  if (value->vt == VT_BSTR) SysFreeString(value->bstrVal);
  if (value->vt == (VT_ARRAY | VT_UI1)) std::free(value->parray);
  if (value->vt == VT_DISPATCH && value->pdispVal) value->pdispVal->Release();
  *value = {};
  return S_OK;
}

HRESULT VariantChangeType(VARIANT* result, const VARIANT* value, WORD, VARTYPE type) {
  std::u16string text;
  if (value->vt == VT_BSTR && value->bstrVal)
    text = value->bstrVal;
  else if (value->vt == VT_I4)
    text = platform::Utf16(std::to_string(value->lVal));
  else if (value->vt != VT_EMPTY && value->vt != VT_BSTR)
    return DISP_E_TYPEMISMATCH;
  if (type != VT_BSTR) return DISP_E_TYPEMISMATCH;
  BSTR copy = SysAllocString(text.c_str());
  if (!copy) return E_OUTOFMEMORY;
  // Cleared only now, so a failure leaves the result as it was, and result and value may be the
  // same. The result must hold a valid variant beforehand, as its old content is freed.
  VariantClear(result);
  result->vt = VT_BSTR;
  result->bstrVal = copy;
  return S_OK;
}

SAFEARRAY* SafeArrayCreateVector(VARTYPE type, LONG, ULONG count) {
  // The extra byte gives even an empty array a block of its own, since null means failure.
  return type == VT_UI1 ? static_cast<SAFEARRAY*>(std::calloc(count + size_t{1}, 1)) : nullptr;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data) {
  *data = array;
  return S_OK;
}

HRESULT SafeArrayUnaccessData(SAFEARRAY*) { return S_OK; }

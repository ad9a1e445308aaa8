// Hears the browser's events, which come as calls by number, and makes them calls of the window's handlers.
#pragma once

#include "platform/web/Variants.h"

class CWebApp;

class CEventSink final : public IDispatch {
 public:
  explicit CEventSink(CWebApp* owner) : m_pOwner(owner) {}  // with one reference
  // Nobody is told any more.
  void ForgetOwner() { m_pOwner = nullptr; }

  HRESULT QueryInterface(const GUID& iid, void** object) override;
  ULONG AddRef() override { return ++m_cRef; }
  ULONG Release() override;
  HRESULT GetTypeInfoCount(UINT*) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, char16_t**, UINT, LCID, LONG* ids) override {
    *ids = DISPID_UNKNOWN;
    return DISP_E_UNKNOWNNAME;
  }
  // An event whose arguments aren't what they should be is passed over.
  HRESULT Invoke(LONG event, const GUID&, LCID, WORD, DISPPARAMS* parameters, VARIANT*, EXCEPINFO*,
                 UINT*) override;

 private:
  ~CEventSink() = default;

  ULONG m_cRef = 1;
  CWebApp* m_pOwner;
};

/*
 * Receives the browser's events through IDispatch and passes each known one to the matching
 * handler of the owner. Invoke picks the event by its number, checks the count and types of the
 * arguments, and only then unpacks them. The object counts its own references and may outlive the
 * owner, which therefore has to call ForgetOwner before it goes.
 */
#include "ui/browser/EventSink.h"

#include <initializer_list>

#include "platform/web/BrowserControl.h"
#include "ui/browser/WebApp.h"

namespace {

// The browser passes these by reference: a pointer to a whole VARIANT, and a pointer to a flag
// that the handler may set.
constexpr VARTYPE kValue = VT_BYREF | VT_VARIANT, kFlag = VT_BYREF | VT_BOOL;

}  // namespace

HRESULT CEventSink::QueryInterface(const GUID& iid, void** object) {
  if (!object) return E_POINTER;
  *object = iid == IID_IDispatch || iid == IID_IUnknown ? this : nullptr;
  if (!*object) return E_NOINTERFACE;
  AddRef();
  return S_OK;
}

ULONG CEventSink::Release() {
  ULONG left = --m_cRef;
  if (!left) delete this;
  return left;
}

HRESULT CEventSink::Invoke(LONG event, const GUID&, LCID, WORD, DISPPARAMS* parameters, VARIANT*, EXCEPINFO*,
                           UINT*) {
  // The browser may still hold a reference after the owner has gone, so late events end here.
  if (!m_pOwner) return S_OK;
  // They come last first.
  auto argument = [&](UINT index) -> const VARIANT& {
    // With two arguments, number 0 is rgvarg[1] and number 1 is rgvarg[0]. Use it only after has()
    // succeeded, as the index would otherwise wrap.
    return parameters->rgvarg[parameters->cArgs - 1 - index];
  };
  auto has = [&](std::initializer_list<VARTYPE> types) {
    if (!parameters || parameters->cArgs != types.size()) return false;
    UINT index = 0;
    for (VARTYPE type : types) {
      const VARIANT& value = argument(index++);
      // Types must match exactly, nothing is converted. Flag pointers may not be null, since
      // handlers write through them; a null VARIANT pointer does pass, so handlers have to test
      // for it.
      if (value.vt != type || (type == kFlag && !value.pboolVal)) return false;
    }
    return true;
  };
  switch (event) {
    case DISPID_STATUSTEXTCHANGE:
      if (has({VT_BSTR})) m_pOwner->OnStatusTextChange(argument(0).bstrVal);
      break;
    case DISPID_DOWNLOADCOMPLETE: m_pOwner->OnDownloadComplete(); break;
    case DISPID_COMMANDSTATECHANGE:
      if (has({VT_I4, VT_BOOL})) m_pOwner->OnCommandStateChange(argument(0).lVal, argument(1).boolVal);
      break;
    case DISPID_DOWNLOADBEGIN: m_pOwner->OnDownloadBegin(); break;
    case DISPID_PROPERTYCHANGE:
      if (has({VT_BSTR})) m_pOwner->OnPropertyChange(argument(0).bstrVal);
      break;
    case DISPID_TITLECHANGE:
      if (has({VT_BSTR})) m_pOwner->OnTitleChange(argument(0).bstrVal);
      break;
    case DISPID_BEFORENAVIGATE2:
      if (has({VT_DISPATCH, kValue, kValue, kValue, kValue, kValue, kFlag}))
        m_pOwner->OnBeforeNavigate2(argument(0).pdispVal, argument(1).pvarVal, argument(2).pvarVal,
                                    argument(3).pvarVal, argument(4).pvarVal, argument(5).pvarVal,
                                    argument(6).pboolVal);
      break;
    case DISPID_NAVIGATECOMPLETE2:
      if (has({VT_DISPATCH, kValue}))
        m_pOwner->OnNavigateComplete2(argument(0).pdispVal, argument(1).pvarVal);
      break;
    case DISPID_WINDOWCLOSING:
      if (has({VT_BOOL, kFlag})) m_pOwner->OnWindowClosing(argument(0).boolVal, argument(1).pboolVal);
      break;
    case DISPID_NAVIGATEERROR:
      if (has({VT_DISPATCH, kValue, kValue, kValue, kFlag}))
        m_pOwner->OnNavigateError(argument(0).pdispVal, argument(1).pvarVal, argument(2).pvarVal,
                                  argument(3).pvarVal, argument(4).pboolVal);
      break;
    default: break;
  }
  // Unknown and malformed events succeed as well, so the browser sees no error from the sink.
  return S_OK;
}

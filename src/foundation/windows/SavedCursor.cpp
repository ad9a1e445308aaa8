#include "foundation/windows/SavedCursor.h"

#include "platform/gdi/LoadImages.h"
#include "platform/window/Input.h"

CSavedCursor::CSavedCursor(HCURSOR shown) : m_hSaved(SetCursor(shown)) {}
CSavedCursor::~CSavedCursor() { RestoreSavedCursor(*this); }

void RestoreSavedCursor(const CSavedCursor& saved) {
  SetCursor(saved.m_hSaved ? saved.m_hSaved : LoadCursorW(nullptr, IDC_ARROW));
}

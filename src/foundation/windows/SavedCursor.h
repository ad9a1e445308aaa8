// The cursor that was there before another one was shown for a while.
#pragma once

#include "platform/Types.h"

class CSavedCursor {
 public:
  explicit CSavedCursor(HCURSOR shown);
  ~CSavedCursor();
  CSavedCursor(const CSavedCursor&) = delete;
  CSavedCursor& operator=(const CSavedCursor&) = delete;

  HCURSOR m_hSaved;
};

// The arrow when there was none.
void RestoreSavedCursor(const CSavedCursor& saved);

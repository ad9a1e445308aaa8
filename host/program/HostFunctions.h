// What the host does for its plug-ins: it tells of the user's photos and converts them.
#pragma once

#include <string>
#include <vector>

#include "uploader/host/HostContract.h"

HostCallbacks GetHostFunctions();

// Photos in the form in which a plug-in's command gets them.
class CSelection {
 public:
  explicit CSelection(const std::vector<std::string>& photos);
  // What copies of photos have needed beside themselves goes, too.
  ~CSelection();
  CSelection(const CSelection&) = delete;

  const std::vector<HostItem>& GetItems() const { return m_items; }

 private:
  std::vector<std::string> m_paths;
  std::vector<HostItem> m_items;
};

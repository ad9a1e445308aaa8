// The numbers of the plug-in manager's texts, dialogs and controls. Texts of result codes have theirs in the
// table that is searched for them.
#pragma once

enum PlugInText {
  IDS_UNKNOWN_ERROR = 6743,
  IDS_PLUG_IN_CRASHED = 6753,  // host, module
  IDS_ALL_FORMATS = 6766,
  IDS_QUARANTINED_FILE = 6769,
  IDS_QUARANTINED_FOLDER = 6770
};

enum PlugInDialog { IDD_QUARANTINE = 6700 };

enum QuarantineControl { IDC_QUARANTINED_FILES = 6724, IDC_REMOVE_FILE = 6725, IDC_QUARANTINE_ON = 6726 };

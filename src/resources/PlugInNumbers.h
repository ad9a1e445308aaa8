// The numbers of the plug-in manager's texts, dialogs and controls. Texts of result codes have theirs in the
// table that is searched for them.
#pragma once

enum PlugInText {
  IDS_DEPTH_UNKNOWN = 3212,
  IDS_DEPTH_HIGH = 3214,
  IDS_DEPTH_TRUE = 3216,
  IDS_DEPTH_GREY = 3219,
  IDS_DEPTH_GREY_HIGH = 3221,
  IDS_DEPTH_GREY_TRUE = 3223,
  IDS_DEPTH_GREY_LEVELS = 3225,  // their number
  IDS_UNKNOWN_ERROR = 6743,
  IDS_PLUG_IN_CRASHED = 6753,  // host, module
  IDS_ALL_FORMATS = 6766,
  IDS_QUARANTINED_FILE = 6769,
  IDS_QUARANTINED_FOLDER = 6770
};

enum PlugInDialog { IDD_QUARANTINE = 6700 };

enum QuarantineControl { IDC_QUARANTINED_FILES = 6724, IDC_REMOVE_FILE = 6725, IDC_QUARANTINE_ON = 6726 };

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
  IDS_FILE_COLUMN = 6730,
  IDS_NAME_COLUMN = 6732,
  IDS_FORMATS_COLUMN = 6734,
  IDS_CHOOSE_PLUG_IN_FOLDER = 6738,
  IDS_PLUG_IN_FOLDER_CHANGED = 6739,
  IDS_UNKNOWN_ERROR = 6743,
  IDS_PLUG_IN_CRASHED = 6753,  // host, module
  IDS_ALL_FORMATS = 6766,
  IDS_PLUG_INS = 6767,
  IDS_QUARANTINED_FILE = 6769,
  IDS_QUARANTINED_FOLDER = 6770
};

enum PlugInDialog {
  IDD_QUARANTINE = 6700,
  IDD_PLUG_IN_CRASHED = 6701,
  IDD_ARCHIVERS = 6702,
  IDD_LOADING_PLUG_IN = 6703,
  IDD_COMMANDS = 6704,
  IDD_DEVICES = 6705,
  IDD_DECODERS = 6706,
  IDD_ENCODERS = 6707,
  IDD_PANES = 6709
};

enum PlugInIcon { IDI_PLUG_IN = 6729 };  // for modules without one

// On every page of the manager; the last one only on that of the decoders.
enum PlugInPageControl {
  IDC_PLUG_INS = 6710,
  IDC_PLUG_IN_SETTINGS = 6711,
  IDC_PLUG_IN_UP = 6714,
  IDC_PLUG_IN_DOWN = 6715,
  IDC_PLUG_IN_FOLDER = 6716,
  IDC_CHANGE_FOLDER = 6717,
  IDC_PLUG_IN_HELP = 6723,
  IDC_IGNORE_EXTENSION = 6771
};

// Of a module that crashed or is being loaded.
enum PlugInBoxControl {
  IDC_CRASHED_PATH = 6718,
  IDC_CRASH_TEXT = 6719,
  IDC_DISABLE_FOR_GOOD = 6720,
  IDC_PLUG_IN_ICON = 6721,
  IDC_LOADING_TEXT = 6722,
  IDC_LOADING_FOLDER = 6727,
  IDC_LOADING_FILE = 6728
};

enum QuarantineControl { IDC_QUARANTINED_FILES = 6724, IDC_REMOVE_FILE = 6725, IDC_QUARANTINE_ON = 6726 };

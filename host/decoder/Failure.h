// How the module's inside gives up: the entries turn it into the number that callers get.
#pragma once

struct CFailure {
  enum Code {
    NotInSteps = -8,
    NoSuchPage = -9,
    Cancelled = -11,
    NoProfile = -16,
    // The module's own numbers; IDP_GetError and IEP_GetError word them.
    ForeignFile = -1001,
    DamagedFile = -1002,
    TooLarge = -1003,
    NotWritten = -1004,
  } code;
};

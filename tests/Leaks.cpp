// What the leak checker leaves out: the font library keeps what it has read until the process ends.
extern "C" const char* __lsan_default_suppressions();
const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

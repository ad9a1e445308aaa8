// What the sanitizers leave out.
extern "C" {
const char* __lsan_default_suppressions();
const char* __asan_default_options();
const char* __tsan_default_suppressions();
const char* __tsan_default_options();
}

// The font library keeps what it has read until the process ends. Lists of modules that lie are left alone,
// since their items can't be released.
const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n"
         "leak:ID_PlugIn::ReadMetadataList\n";
}

// The text libraries guard their data in ways that the thread sanitizer can't see.
const char* __tsan_default_suppressions() {
  return "called_from_lib:libcairo.so\n"
         "called_from_lib:libfontconfig.so\n"
         "called_from_lib:libgdk_pixbuf-2.0.so\n"
         "called_from_lib:libglib-2.0.so\n"
         "called_from_lib:libgobject-2.0.so\n"
         "called_from_lib:libpango-1.0.so\n"
         "called_from_lib:libpangocairo-1.0.so\n"
         "called_from_lib:libpangoft2-1.0.so\n";
}

// Blocks that are too large for any machine are refused, as they are without the sanitizers. Their guess at
// the size of what libraries of loaded modules keep for each thread is far off. Forked children start
// threads, too.
const char* __asan_default_options() { return "allocator_may_return_null=1:intercept_tls_get_addr=0"; }

const char* __tsan_default_options() {
  return "allocator_may_return_null=1:intercept_tls_get_addr=0:die_after_fork=0";
}

// Settings that the sanitizers ask the program for, so that a test runs by hand as it does under ctest.

extern "C" const char* __lsan_default_suppressions() {
    // A file chooser that is closed while it reads its folder leaves a few bytes behind.
    return "leak:libfontconfig\nleak:libgio\n";
}

extern "C" const char* __lsan_default_options() {
    return "print_suppressions=0";
}

extern "C" const char* __ubsan_default_options() {
    return "print_stacktrace=1";
}

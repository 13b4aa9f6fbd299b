/// Tables of classes, fonts and the user's defaults, which stay until the end. They are named here and not in
/// lsan.supp, since the build runs these programs, too, to ask for their tests.
extern "C" const char* __lsan_default_suppressions() {  // NOLINT(bugprone-reserved-identifier)
  return "leak:libobjc\nleak:libgnustep-base\nleak:libfontconfig\nleak:libdbus\n";
}

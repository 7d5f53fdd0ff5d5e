// What the address sanitizer asks a program for at its start.
extern "C" const char* __asan_default_options() {
  return "allocator_may_return_null=1"                      // one test asks for more memory than there is
         ":abort_on_error=1:handle_segv=2:handle_sigfpe=2"  // after its report of a crash, main.cpp names the test
         ":external_symbolizer_path=/usr/bin/addr2line";    // names functions and lines
}

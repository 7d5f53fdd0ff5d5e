// What the address sanitizer asks a program for at its start.
extern "C" const char* __asan_default_options() {
  return "allocator_may_return_null=1"                    // one test asks for more memory than there is
         ":external_symbolizer_path=/usr/bin/addr2line";  // names functions and lines
}

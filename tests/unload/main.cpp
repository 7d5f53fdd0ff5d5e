// Loads, uses and unloads a plug-in that brings the library with it.
#include <dlfcn.h>
#include <malloc.h>

#include <cstdio>
#include <cstdlib>

int main(int, char** arguments) {
  const auto use = [&](const char* function) {
    void* const plugin = dlopen(arguments[1], RTLD_NOW);
    if (!plugin) std::exit(std::puts(dlerror()));
    reinterpret_cast<void (*)()>(dlsym(plugin, function))();
    dlclose(plugin);
  };
  use("MakePicture");
  if (mallinfo2().hblkhd > 1 << 20) return std::puts("The memory of a picture stayed behind");
  for (int i = 0; i < 20; ++i) use("UseThreadPool");
}

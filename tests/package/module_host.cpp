// Opens the libraries that it is given, each with its symbols kept local, and runs the last one.
#include <dlfcn.h>

#include <cstdio>

int main(int count, char** paths) {
  void* library = nullptr;
  for (int i = 1; i < count; ++i) {
    library = dlopen(paths[i], RTLD_NOW);
    if (library == nullptr) {
      std::fprintf(stderr, "%s\n", dlerror());
      return 1;
    }
  }
  return reinterpret_cast<int (*)()>(dlsym(library, "RunService"))();
}

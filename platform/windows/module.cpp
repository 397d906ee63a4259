/*
 * Finds a function in a module that lies in the same directory as the library.
 */
#include "platform/windows/module.h"

#include <dlfcn.h>

#include <string>

namespace {

std::string folderOfLibrary() {
    Dl_info library{};
    if (!dladdr(reinterpret_cast<void*>(&moduleSymbol), &library) || !library.dli_fname) return "";
    const std::string path = library.dli_fname;
    const std::size_t end = path.rfind('/');
    // The slash is kept. Without a directory, dlopen() gets a bare name and searches its usual
    // paths.
    return end == path.npos ? "" : path.substr(0, end + 1);
}

}  // namespace

void* moduleSymbol(const char* file, const char* name) {
    void* const module = dlopen((folderOfLibrary() + file).c_str(), RTLD_NOW | RTLD_LOCAL);
    return module ? dlsym(module, name) : nullptr;
}

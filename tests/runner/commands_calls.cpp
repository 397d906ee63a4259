// The command `compare-calls`, which compares three lists of functions: those that the headers declare, those that the
// library exports, and those that programs can call by name.
#include "orvex/calls.h"
#include "orvex/methods.h"
#include "orvex/testing.h"
#include "tests/command.h"
#include "tests/runner/session.h"

#include <dlfcn.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <string>

namespace {

using Names = std::set<std::string>;

Names exported() {
    Dl_info library{};
    dladdr(reinterpret_cast<void*>(&vxCallByName), &library);
    const std::string command = "nm -D --defined-only '" + std::string(library.dli_fname) + "'";
    std::istringstream symbols(outputOf(command));
    Names names;
    // Names that begin with an underscore come from the C++ library.
    for (std::string address, kind, name; symbols >> address >> kind >> name;)
        if (kind == "T" && name[0] != '_') names.insert(name);
    if (names.empty()) throw CaseFailure("the names in the library cannot be read");
    return names;
}

// Returns the functions that the public headers declare. Each declaration begins a line with ORVEX_API.
Names declared() {
    Names names;
    for (const auto& header : std::filesystem::directory_iterator("include/orvex")) {
        std::ifstream file(header.path());
        for (std::string line; std::getline(file, line);) {
            const std::string head = line.substr(0, line.find('('));
            if (head.starts_with("ORVEX_API ") && head != line) names.insert(head.substr(head.find_last_of(" *") + 1));
        }
    }
    return names;
}

Names callable() {
    Names names;
    orvexCallNames([](void* to, const char* name) { static_cast<Names*>(to)->insert(name); }, &names);
#define VX_METHOD(name, ...) \
    if (!names.erase(#name)) throw CaseFailure("the method " #name " cannot be called");
    VX_METHOD_LIST(VX_METHOD)
#undef VX_METHOD
    return names;
}

Answer compareCalls(Session&, const Command&) {
    const Names inLibrary = exported(), inTable = callable();
    Answer answer;
    for (const std::string& name : declared())
        if (!inLibrary.contains(name)) answer.push_back(name + " is declared, but no ORVEX_FUNCTION defines it");
    for (const std::string& name : inLibrary)
        if (!inTable.contains(name)) answer.push_back(name + " cannot be called by name");
    for (const std::string& name : inTable)
        if (!inLibrary.contains(name)) answer.push_back(name + " is not exported");
    return answer;
}

const CommandRow rows[] = {{"compare-calls", compareCalls}};

}  // namespace

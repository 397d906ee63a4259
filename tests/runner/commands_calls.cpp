// Which functions can be called by name, compared with what the library exports.
#include "orvex/calls.h"
#include "orvex/methods.h"
#include "orvex/testing.h"
#include "tests/command.h"
#include "tests/runner/session.h"

#include <dlfcn.h>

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
    // What the C++ library leaves there begins with an underline.
    for (std::string address, kind, name; symbols >> address >> kind >> name;)
        if (kind == "T" && name[0] != '_') names.insert(name);
    if (names.empty()) throw CaseFailure("the names in the library cannot be read");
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
    for (const std::string& name : inLibrary)
        if (!inTable.contains(name)) answer.push_back(name + " cannot be called by name");
    for (const std::string& name : inTable)
        if (!inLibrary.contains(name)) answer.push_back(name + " is not exported");
    return answer;
}

const CommandRow rows[] = {{"compare-calls", compareCalls}};

}  // namespace

#include "engine/web/html/client_script.h"

namespace {

MakeClientScript* maker = nullptr;

}  // namespace

void useClientScript(MakeClientScript* make) { maker = make; }

std::unique_ptr<ClientScript> clientScriptFor(const ScriptPage& page) {
    return maker ? maker(page) : std::make_unique<ClientScript>();
}

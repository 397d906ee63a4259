/*
 * One process-wide function pointer decides who shows help: while it is null, reports fall back to
 * the desktop and showOwnHelp() returns 0.
 */
#include "engine/window/help.h"

#include "engine/model/life.h"
#include "orvex/help.h"
#include "platform/files/desktop.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

namespace {
VX_HELP_FUNC ownHelp = nullptr;
}

void vxSetHelpFunc(VX_HELP_FUNC function) { ownHelp = function; }

int vxShowHelp(VX_INSTANCE& instance, const Text& topic) {
    const HelpSettings& help = instance.help;
    if (help.file.empty()) return 0;
    // Only a definite false from isShown() gives 0; an unknown outcome counts as shown.
    if (!ownHelp) return openOnDesktop(toUtf8(help.file)).isShown().value_or(true) ? 1 : 0;
    // Copy the texts, because the program may change them.
    const Text file = help.file, asked = topic.given() ? topic : help.topic;
    const int answer = ownHelp(instance.handle, file.c_str(), help.command, asked.c_str());
    checkPinned();
    return answer;
}

bool hasOwnHelp() { return ownHelp != nullptr; }

int showOwnHelp(std::uintptr_t about, int topic) {
    constexpr int topicIsNumber = 1;
    // Topic 7 goes out as the text "7" with an empty file name.
    return ownHelp ? ownHelp(about, u"", topicIsNumber, decimalText(topic).c_str()) : 0;
}

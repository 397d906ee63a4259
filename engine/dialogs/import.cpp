// Asks a person for the file to import.
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/messages/messages.h"
#include "engine/window/help.h"
#include "engine/window/window.h"
#include "platform/windows/file_dialog.h"

std::optional<Text> vxRunImportDialog(VX_INSTANCE& instance) {
    constexpr int title = 161, types = 164;
    if (!canAsk(instance)) return {};
    FileRequest file = {.title = vxFormatMessage(title),
                        .owner = topLevelOf(windowOf(instance)),
                        .writes = false,
                        .types = fileTypes(vxMessageText(types), u'\t')};
    if (!instance.help.file.empty()) file.help = [&] { vxShowHelp(instance, instance.help.importFile); };
    const Operation operation(instance);
    const std::optional<ChosenFile> chosen = askFile(file);
    checkPinned();
    return chosen ? std::optional(chosen->path) : std::nullopt;
}

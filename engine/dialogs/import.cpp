// Asks a person for the file to import.
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/messages/messages.h"

std::optional<Text> vxRunImportDialog(VX_INSTANCE& instance) {
    constexpr int title = 161, types = 164;
    if (!canAsk(instance)) return {};
    const auto chosen = askFile(instance,
                                {.title = vxFormatMessage(title),
                                 .writes = false,
                                 .types = fileTypes(vxMessageText(types), u'\t'),
                                 .property = u"PIMPORTDLG"},
                                &instance.help.importFile);
    return chosen ? std::optional(chosen->path) : std::nullopt;
}

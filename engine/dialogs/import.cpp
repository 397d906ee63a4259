// The dialog that asks the user for the file to import.
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/messages/messages.h"

std::optional<Text> runImportDialog(VX_INSTANCE& instance) {
    if (!canAsk(instance)) return {};
    // Besides the choice, askFile() checks that the report still exists, and throws if it was
    // destroyed while the user was choosing.
    const auto chosen = askFile(instance,
                                {.title = vxFormatMessage(MessageName::selectImportFile),
                                 .writes = false,
                                 .types = fileTypes(messageTemplate(MessageName::importTypes), u'\t'),
                                 .property = u"PIMPORTDLG"},
                                &instance.help.importFile);
    // Callers need only the path; std::nullopt means that no file was chosen.
    return chosen ? std::optional(chosen->path) : std::nullopt;
}

/*
 * Gives the lower layers one object through which they open the dialogs, and translates the answer
 * of each dialog into the result that the interface promises.
 */
#include "engine/dialogs/dialogs.h"

#include "engine/data/query/query_mode.h"
#include "engine/dialogs/dialog.h"
#include "engine/export/save_as.h"
#include "engine/window/dialogs.h"

void joinDialogs() {
    // The object is static because it stays in use after joinDialogs() has returned.
    static struct : ReportDialogs {
        std::optional<GivenArguments> askArguments(VX_INSTANCE& instance) override {
            return vxPromptRetrievalArgs(instance);
        }
        bool askCriteria(VX_INSTANCE& instance) override {
            const CriteriaAnswer answer = runQueryDialog(instance, CriteriaColumns::marked);
            // The criteria take effect only if the user has confirmed them. `refused` also returns
            // true, because nobody has cancelled anything.
            if (answer == CriteriaAnswer::given) queryState(instance).added = queryState(instance).asked;
            return answer != CriteriaAnswer::cancelled;
        }
        std::optional<Text> askSort(VX_INSTANCE& instance) override { return vxRunSortDialog(instance); }
        std::optional<Text> askFilter(VX_INSTANCE& instance) override { return runFilterDialog(instance); }
        bool askSaveAs(VX_INSTANCE& instance, SaveRequest& request) override {
            const std::optional<SaveRequest> chosen = runSaveDialog(instance, request);
            // After Cancel, the request of the caller keeps its old values.
            if (chosen) request = *chosen;
            return chosen.has_value();
        }
        std::optional<Text> askDocument(VX_INSTANCE& instance) override {
            if (!canAsk(instance)) return {};
            const auto chosen =
                askFile(instance, {.title = vxFormatMessage(MessageName::insertDocument), .writes = false});
            return chosen ? std::optional(chosen->path) : std::nullopt;
        }
        bool askPrint(VX_INSTANCE& instance, bool isForDocument) override {
            // A report that cannot ask gets true here without a dialog. vxRunPrintDialog() would
            // return false, which the caller could not tell from Cancel.
            return !canAsk(instance) || vxRunPrintDialog(instance, isForDocument);
        }
    } dialogs;
    useReportDialogs(dialogs);
}

#include "engine/dialogs/dialogs.h"

#include "engine/window/dialogs.h"

void joinDialogs() {
    static struct : ReportDialogs {
        std::optional<GivenArguments> askArguments(VX_INSTANCE& instance) override {
            return vxPromptRetrievalArgs(instance);
        }
        std::optional<Text> askSort(VX_INSTANCE& instance) override { return vxRunSortDialog(instance); }
        std::optional<Text> askFilter(VX_INSTANCE& instance) override { return vxRunFilterDialog(instance); }
    } dialogs;
    useReportDialogs(dialogs);
}

std::optional<Text> vxRunExprDialog(VX_INSTANCE&, WindowHandle, const Text&) { return {}; }

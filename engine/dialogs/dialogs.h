// The dialogs of a report, for example for its filter, its sort order and printing.
//
// Some of their lists are small reports. The dialog creates these with the exported functions and handles their events,
// as a program would. The base class of the dialogs is in dialog.h.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/expr/compile.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <functional>
#include <optional>

// Makes reportDialogs() (engine/window/dialogs.h) return these dialogs, so that code in lower layers can open them.
// vxCreateWindow() calls joinDialogs() for each window that it creates, but only the first call has an effect.
void joinDialogs();

// These functions open a dialog. They return std::nullopt if the user cancels or cannot be asked (see canAsk()).
std::optional<GivenArguments> vxPromptRetrievalArgs(VX_INSTANCE& instance);
std::optional<Text> runFilterDialog(VX_INSTANCE& instance);
std::optional<Text> vxRunSortDialog(VX_INSTANCE& instance);  // for example "salary d name a "
std::optional<struct SaveRequest> runSaveDialog(VX_INSTANCE& instance, const struct SaveRequest& request);
std::optional<Text> runImportDialog(VX_INSTANCE& instance);  // the path of the file

// Dialogs that ask for a file with the data of a chart, to write or to read it. They return std::nullopt if the user
// cancels, or if `owner` is a hidden window.
struct ChartFile {
    Text path;
    int format = 0, encoding = 0;  // as for BGR_SaveAs() (orvex/graph.h)
    bool withHeadings = false;
};
std::optional<ChartFile> grSaveAsDialog(WindowHandle owner, bool withHeadings);
std::optional<Text> grImportFileDialog(WindowHandle owner);

// The window procedure of the fields in the dialog for retrieval arguments. It handles the keys that move the focus to
// another field.
std::intptr_t argumentKeys(WindowHandle field, unsigned message, std::uintptr_t word, std::intptr_t value);

// Lets the user choose other columns, rows and values for a crosstab. Returns 1 if the crosstab was rebuilt, otherwise
// 0.
int crosstabDialog(VX_INSTANCE& instance);

// These functions open a dialog, and store the choices of the user in the report. Its definition does not count as
// modified. They return false if the user cancels. vxRunPrintDialog() also does so if the user cannot be asked.
bool vxRunPrintDialog(VX_INSTANCE& instance, bool isForDocument);
bool runPrinterDialog(VX_INSTANCE& instance, WindowHandle owner);

// What the dialog for expressions accepts
struct ExpressionRules {
    Text title;
    bool mayBeEmpty = false, mustBeTrueOrFalse = false;
    // Compiles the text that the user has typed. By default, the text can use the names of the report.
    std::function<CompiledExpr(const Text&)> read = {};
};
// Lets the user edit an expression, in front of the window `owner`. Returns a null text if the user has emptied the
// field, and std::nullopt if the user cancels or the report suppresses messages.
std::optional<Text> vxRunExprDialog(VX_INSTANCE& instance, WindowHandle owner, const Text& expression,
                                    const ExpressionRules& rules = {});

// `refused` means that the user cannot be asked, or that the report takes no criteria (see takesCriteria()). In the
// second case, the user sees a message.
enum class CriteriaAnswer : std::uint8_t { given, cancelled, refused };
// The columns of the grid: only those with criteria.dialog=yes in the definition, or all. Computed columns and large
// objects are always left out.
enum class CriteriaColumns : std::uint8_t { marked, all };
// Shows a grid in which the user types criteria, as in query mode. They say which rows to retrieve, and are stored in
// QueryState::asked.
CriteriaAnswer runQueryDialog(VX_INSTANCE& instance, CriteriaColumns columns);

// Handles the messages of a window of the program that contains a grid for criteria; see VX_RQXcritDlgProc() in
// orvex/criteria.h.
std::intptr_t criteriaPage(WindowHandle page, unsigned message, std::uintptr_t word, std::intptr_t value);

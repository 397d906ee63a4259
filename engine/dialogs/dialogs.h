// What people are asked in windows of their own.
//
// Lists in these dialogs are reports themselves, and the dialog is their program: it uses them by what include/orvex
// offers. dialog.h has what all dialogs share.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/expr/compile.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <functional>
#include <optional>

// Answers for the rooms that need people. Called for every window of a report; only the first call matters.
void joinDialogs();

// Nothing: somebody cancelled, or nobody can be asked.
std::optional<GivenArguments> vxPromptRetrievalArgs(VX_INSTANCE& instance);
std::optional<Text> runFilterDialog(VX_INSTANCE& instance);
std::optional<Text> vxRunSortDialog(VX_INSTANCE& instance);  // "salary d name a "
std::optional<struct SaveRequest> runSaveDialog(VX_INSTANCE& instance, const struct SaveRequest& request);
std::optional<Text> runImportDialog(VX_INSTANCE& instance);  // the name of a file

// Files for the data of a chart, asked over its window
struct ChartFile {
    Text path;
    int format = 0, encoding = 0;  // by the numbers of orvex/graph.h
    bool withHeadings = false;
};
std::optional<ChartFile> grSaveAsDialog(WindowHandle owner, bool withHeadings);
std::optional<Text> grImportFileDialog(WindowHandle owner);

// The keys of a field in the dialog of the retrieval arguments
std::intptr_t argumentKeys(WindowHandle field, unsigned message, std::uintptr_t word, std::intptr_t value);

// Other columns, rows and values for a crosstab: 1 when it was made again.
int crosstabDialog(VX_INSTANCE& instance);

// These change the settings of the report, which counts as unchanged all the same. False: cancelled.
bool vxRunPrintDialog(VX_INSTANCE& instance, bool isForDocument);
bool runPrinterDialog(VX_INSTANCE& instance, WindowHandle owner);

// Another text for an expression, over another dialog. An empty one that was accepted is not given.
struct ExpressionRules {
    Text title;
    bool mayBeEmpty = false, mustBeTrueOrFalse = false;
    std::function<CompiledExpr(const Text&)> read = {};  // none: with the names of the report
};
std::optional<Text> vxRunExprDialog(VX_INSTANCE& instance, WindowHandle owner, const Text& expression,
                                    const ExpressionRules& rules = {});

// Criteria for a retrieve, typed into a grid like that of query mode. The QueryState keeps them. Refused: nobody can be
// asked, or the select takes none, which people are told.
enum class CriteriaAnswer : std::uint8_t { given, cancelled, refused };
enum class CriteriaColumns : std::uint8_t { marked, all };
CriteriaAnswer runQueryDialog(VX_INSTANCE& instance, CriteriaColumns columns);

// The criteria in a page of a program's window, by the messages of orvex/criteria.h.
std::intptr_t criteriaPage(WindowHandle page, unsigned message, std::uintptr_t word, std::intptr_t value);

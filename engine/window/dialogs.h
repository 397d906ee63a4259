// What only a person can tell. The room of the dialogs answers; until it joins, everybody cancels.
#pragma once

#include "engine/data/database/retrieve.h"
#include "platform/text/text.h"

#include <optional>

struct SaveRequest;  // engine/export

struct ReportDialogs {
    virtual ~ReportDialogs() = default;
    virtual std::optional<GivenArguments> askArguments(VX_INSTANCE&) { return {}; }
    virtual bool askCriteria(VX_INSTANCE&) { return true; }           // false: cancelled; see DataAsksWindow
    virtual std::optional<Text> askSort(VX_INSTANCE&) { return {}; }  // as sortBy reads it
    virtual std::optional<Text> askFilter(VX_INSTANCE&) { return {}; }
    virtual bool askSaveAs(VX_INSTANCE&, SaveRequest&) { return false; }  // file, format and encoding
    virtual std::optional<Text> askDocument(VX_INSTANCE&) { return {}; }  // the file to put into an empty item
    virtual bool askPrint(VX_INSTANCE&) { return true; }  // true also where nobody can be asked: the settings hold
};
ReportDialogs& reportDialogs();
void useReportDialogs(ReportDialogs& dialogs);

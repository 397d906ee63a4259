// What people are told, and what only they can tell. The room of the dialogs asks them; until it joins, everybody
// cancels.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/messages/messages.h"
#include "platform/text/text.h"

#include <optional>

struct SaveRequest;  // engine/export

// Tells people something, unless the report or its program wants silence. The caption is the title of the report.
void vxMessageBox(VX_INSTANCE& instance, const Text& message, MessageName otherwise = MessageName::orvexError);
Text captionOf(const VX_INSTANCE& instance,
               MessageName otherwise = MessageName::orvexError);  // for a report without a title

struct ReportDialogs {
    virtual ~ReportDialogs() = default;
    virtual std::optional<GivenArguments> askArguments(VX_INSTANCE&) { return {}; }
    virtual bool askCriteria(VX_INSTANCE&) { return true; }           // false: cancelled; see DataWindowDelegate
    virtual std::optional<Text> askSort(VX_INSTANCE&) { return {}; }  // as sortBy reads it
    virtual std::optional<Text> askFilter(VX_INSTANCE&) { return {}; }
    virtual bool askSaveAs(VX_INSTANCE&, SaveRequest&) { return false; }  // file, format and encoding
    virtual std::optional<Text> askDocument(VX_INSTANCE&) { return {}; }  // the file to put into an empty item
    // True also where nobody can be asked: the settings hold. A document of the program has a printer already.
    virtual bool askPrint(VX_INSTANCE&, bool /*isForDocument*/) { return true; }
};
ReportDialogs& reportDialogs();
void useReportDialogs(ReportDialogs& dialogs);

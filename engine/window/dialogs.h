// Message boxes, and questions to the user. engine/dialogs implements the questions. Without it, the defaults apply.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/messages/messages.h"
#include "platform/text/text.h"

#include <optional>

struct SaveRequest;  // engine/export

// Shows a message, unless messages are suppressed (VX_INSTANCE::suppressesMessages()). The caption is the title of the
// report, or `otherwise` if it has none.
void vxMessageBox(VX_INSTANCE& instance, const Text& message, MessageName otherwise = MessageName::orvexError);
Text captionOf(const VX_INSTANCE& instance,
               MessageName otherwise = MessageName::orvexError);  // the caption of vxMessageBox()

struct ReportDialogs {
    virtual ~ReportDialogs() = default;
    virtual std::optional<GivenArguments> askArguments(VX_INSTANCE&) { return {}; }
    virtual bool askCriteria(VX_INSTANCE&) { return true; }           // false if cancelled; see DataWindowDelegate
    virtual std::optional<Text> askSort(VX_INSTANCE&) { return {}; }  // in the form that sortBy() reads
    virtual std::optional<Text> askFilter(VX_INSTANCE&) { return {}; }
    virtual bool askSaveAs(VX_INSTANCE&, SaveRequest&) { return false; }  // asks for file, format and encoding
    virtual std::optional<Text> askDocument(VX_INSTANCE&) { return {}; }  // asks which file to insert as a document
    // Returns false if cancelled. If the user cannot be asked, returns true, and the settings of the report apply.
    // `isForDocument` means that the program prints into a document that it has opened. Such a document can contain
    // several reports, and has a printer already.
    virtual bool askPrint(VX_INSTANCE&, bool /*isForDocument*/) { return true; }
};
ReportDialogs& reportDialogs();
void useReportDialogs(ReportDialogs& dialogs);

// Settings of a whole report. The initial values are the defaults of the definition language.
#pragma once

#include "platform/text/text.h"

struct PrintSettings {
    Text documentName, printerName, fileName, pageRange;
    int marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;
    int orientation = 0, paperSize = 0, paperSource = 0, copies = 1, quality = 0, color = 0, duplex = 0, scale = 0;
    int pageRangeInclude = 0;
    int columns = 1, columnsWidth = 0;
    int pagesOnSheet() const { return columns > 1 ? columns : 1; }  // each newspaper column counts as a page
    int customPageWidth = 0, customPageLength = 0;
    bool preview = false;
    bool previewIsOurs = false;  // the engine has set `preview`, so definitions are written without it
    void previewAnyway() { previewIsOurs |= !preview, preview = true; }
    bool previewButtons = false, buttons = false, collate = true, prompt = false;
    bool previewRulers = false, previewFits = false;  // previewFits: the zoom follows the window
    bool canUseDefaultPrinter = false, overridePrintJob = false, clipText = false;
    friend bool operator==(const PrintSettings&, const PrintSettings&) = default;
};

struct LabelSettings {
    Text name;
    int width = 0, height = 0, rows = 0, rowsSpacing = 0, columns = 0, columnsSpacing = 0;
    int ellipseWidth = 0, ellipseHeight = 0;
    bool topDown = false, sheet = false;
    int shape = 6;
};

// The help of a report. A help button opens `file`, unless the program shows the help itself (vxSetHelpFunc()). The
// program then also gets the topic of the dialog, or `topic` if that is not set.
struct HelpSettings {
    Text file;
    int command = 0;
    Text topic, importFile, retrieveArgument, retrieveCriteria, saveAs, crosstab, filter, sort, sortExpression;
};

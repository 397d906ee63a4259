// What a report shows as plain text: a line for each line of objects, a field for each object.
#pragma once

#include "engine/export/save_as.h"

struct AsciiForm {
    Text separator, quote, lineEnd;  // behind each field, around it, behind each line
    bool keepsLineBreaks = false;    // of values; else each becomes a blank
};

Status vxSaveAsAsciiInstance(VX_INSTANCE& instance, const SaveTask& task, const AsciiForm& form);

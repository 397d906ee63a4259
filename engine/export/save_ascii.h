// Saves the texts of a report as a plain text file. Objects at the same height make a line, with a field for each.
#pragma once

#include "engine/export/save_as.h"

struct AsciiForm {
    Text separator, quote, lineEnd;  // after each field, around it, after each line
    bool keepsLineBreaks = false;    // line breaks in fields; otherwise each becomes a space
};

Status vxSaveAsAsciiInstance(VX_INSTANCE& instance, const SaveTask& task, const AsciiForm& form);

// Reports saved as files.
//
// A format is a row of the table in save_as.cpp: its number, its names and who writes it. Formats that hold the rows of
// the table go through platform/tables; the others hold what the report shows.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/text/encoding.h"

#include <string>

// As hosts ask for it: see orvex/save.h for the numbers.
struct SaveRequest {
    Text fileName;
    int format = 0;
    int encoding = 0;
};

// Asks a person for what the request leaves open. The number of rows written, or 1 for some formats.
Expected<int> vxSaveAsInstance(VX_INSTANCE& instance, SaveRequest request);
bool canSaveAs(int format);

Encoding encodingCalled(int number);  // UTF-16 for a number that is none

// What the writer of a format is given.
struct SaveTask {
    std::string path;
    bool hasHeaders = false;
    Encoding encoding = Encoding::utf16LittleEndian;
};
using SaveReport = Expected<int>(VX_INSTANCE& instance, const SaveTask& task);

SaveReport vxSavePdf;

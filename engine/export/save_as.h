// Reports saved as files.
//
// A format is a row of the table in save_as.cpp: its number, its names and who writes it. Formats that hold the rows of
// the table go through platform/tables; the others hold what the report shows.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/text/encoding.h"

#include <span>
#include <string>
#include <string_view>

// As hosts ask for it: see orvex/save.h for the numbers.
struct SaveRequest {
    Text fileName;
    int format = 0;
    int encoding = 0;

    static constexpr int usualFormats = 999;  // a person chooses among those that most programs read
};

// Asks a person for what the request leaves open. The number of rows written, or 1 for some formats.
Expected<int> vxSaveAsInstance(VX_INSTANCE& instance, SaveRequest request);

Encoding encodingCalled(int number);  // UTF-16 for a number that is none

// What the writer of a format is given.
struct SaveTask {
    std::string path;
    bool hasHeaders = false;
    Encoding encoding = Encoding::utf16LittleEndian;
};
using SaveReport = Expected<int>(VX_INSTANCE& instance, const SaveTask& task);

struct SaveFormat {
    int number;
    SaveReport* save;
    std::u16string_view name, patterns;  // for people; without a name only programs know the format
    struct {
        bool headers = false;    // of the columns, if wanted
        bool encoding = false;   // can be chosen
        bool isUsual = false;    // also in the short list
        bool needsEdit = false;  // nothing is written while the text in the edit is refused
    } traits{};
};
std::span<const SaveFormat> saveFormats();  // in the order in which people see them

SaveReport vxSavePdf;

// Lets vxDescribe return reports as HTML, XML and XSL-FO. Once is enough for all reports.
void connectExportDelegates();

// Saves reports as files.
//
// Each format of vxOpSaveAs() is a row of the table in save_as.cpp, with its number, its names and the function that
// writes it. Formats such as worksheets and CSV are written by platform/tables.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/text/encoding.h"

#include <span>
#include <string>
#include <string_view>

// The arguments of vxOpSaveAs(). See orvex/save.h for the numbers.
struct SaveRequest {
    Text fileName;
    int format = 0;
    int encoding = 0;

    static constexpr int usualFormats = 999;  // the user chooses from a short list of usual formats
};

// Saves a report as a file. If the request leaves the file name or the format open, a report in a window asks the user.
// Returns the number of rows, or 1 for some formats (see vxOpSaveAs()).
Expected<int> vxSaveAsInstance(VX_INSTANCE& instance, SaveRequest request);

// Returns the encoding with this number, or UTF-16 for an unknown number.
Encoding encodingCalled(int number);

// Where and how to save a report, for the function that writes the chosen format
struct SaveTask {
    std::string path;
    bool hasHeaders = false;
    Encoding encoding = Encoding::utf16LittleEndian;
};
using SaveReport = Expected<int>(VX_INSTANCE& instance, const SaveTask& task);

struct SaveFormat {
    int number;
    SaveReport* save;
    std::u16string_view name, patterns;  // for the dialog; without a name only programs can choose the format
    struct {
        bool headers = false;    // the user can choose whether the names of the columns come first
        bool encoding = false;   // the user can choose the encoding
        bool isUsual = false;    // also in the short list of usual formats
        bool needsEdit = false;  // nothing is written if acceptEdit() returns false
    } traits{};
};
std::span<const SaveFormat> saveFormats();  // in the order in which the dialog shows them

SaveReport vxSavePdf;

// Lets vxDescribe return reports as HTML, XML and XSL-FO. One call is enough for all reports.
void connectExportDelegates();

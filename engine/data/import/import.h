// Reads files and texts as rows of texts, with classes that derive from CVX_ImportData.
//
// A report converts these texts to values (engine/edit/import.h), a chart to its data.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/text/text.h"
#include "platform/values/number_text.h"

#include <cstdint>
#include <memory>
#include <vector>

enum class ImportSource : std::uint8_t { file, text, clipboard };
enum class ImportFormat : std::uint8_t { text, csv, dbase, xml };

struct ImportedValue {
    Text text;       // not given() for null
    int column = 0;  // the column of the report, if the source names one
};
using ImportedRow = std::vector<ImportedValue>;

class CVX_ImportData {
public:
    virtual ~CVX_ImportData() = default;
    virtual Status Open() = 0;
    virtual Status NextRow(ImportedRow& row) = 0;  // returns noMoreRows at the end

    // Whether the source names the column of each value. Then it makes no sense to import a range of columns.
    virtual bool namesColumns() const { return false; }
    virtual NumberForm numbers() const { return NumberForm::regional; }
};

struct ImportPlace {
    ImportSource source = ImportSource::file;
    ImportFormat format = ImportFormat::text;
    Text name;            // the name of the file, or the text itself
    int firstTarget = 1;  // the first column of the report that may be filled
};

// Returns an importer for the format. For XML, it uses the template that the definition of the report names. Without a
// template, it usually takes the values of the document in their order.
std::unique_ptr<CVX_ImportData> newImporter(const ImportPlace& place, VX_INSTANCE* instance = nullptr);
std::unique_ptr<CVX_ImportData> newTextImporter(const ImportPlace& place);
std::unique_ptr<CVX_ImportData> newDbaseImporter(const ImportPlace& place);
std::unique_ptr<CVX_ImportData> newXmlImporter(const ImportPlace& place, VX_INSTANCE* instance);

// Where the values of a report lie in the records of its image.
//
// A row gives the place of one attribute, or of several that lie one behind the other, by the names that definitions
// use. Reading and writing are loops over the rows; what is more than an attribute (bands, lists, columns) stands in
// the code beside them. Only these tables know offsets and flag bits.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/column_object.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum class As : std::uint8_t {
    value,   // names the block of an expression
    text,    // names the block of a text
    letter,  // the only character of a text
    links,   // names the block of a link with its arguments
    number8,
    number16,
    number32,
    plain16,  // numbers that stay as they lie there when the image comes from a machine with another byte order
    plain32,
    font,    // names the block of a font, whose attributes begin with the name
    part,    // the rows of another table, from here on and with this beginning of their names
    behind,  // the record has no room for it: it stands in the appendix of the image
};

struct Field {
    int offset;
    As as;
    std::string_view names;       // with blanks between them; "-" leaves room
    std::uint32_t bits = 0;       // set in the number there …
    int when = 1;                 // … when the attribute has this value
    const Field* rows = nullptr;  // of a part
    std::size_t rowCount = 0;

    constexpr Field(int at, As form, std::string_view attributes, std::uint32_t ofBits = 0, int forValue = 1)
        : offset(at), as(form), names(attributes), bits(ofBits), when(forValue) {}
    template <std::size_t count>
    constexpr Field(int at, std::string_view prefix, const Field (&part)[count])
        : offset(at), as(As::part), names(prefix), rows(part), rowCount(count) {}
};

// The rows of a kind of record, with their attributes found.
class RecordLayout {
public:
    struct Place {
        int offset;
        As as;
        const AttributeEntry* entry;  // none for a font,
        const AttributeGroup* font;   // which is a group of attributes
        std::uint32_t bits;
        int when;
    };

    RecordLayout(const AttributeTable& table, std::span<const Field> fields);
    std::span<const Place> places() const { return places_; }

private:
    void add(std::span<const Field> fields, int offset, const std::string& prefix);

    const Schema& schema_;
    std::vector<Place> places_;
};

// All of a report, its table and its rich text is found from the report.
const RecordLayout& reportLayout();
const RecordLayout& tableLayout();
const RecordLayout& richTextLayout();
const RecordLayout& descriptorLayout();  // of a column in the table
const RecordLayout& bandLayout();
const RecordLayout& fontLayout();

struct ObjectLayout {
    int size;
    RecordLayout layout;
    int aggregateRun;  // charts, crosstabs and documents know there which aggregates are theirs; 0 for the others
};
const RecordLayout& objectLayout();  // what all kinds have
const ObjectLayout& objectLayout(ObjectKind kind);

// How a column is edited: the options stand with the column, the rest in a record of its own.
struct EditStyleLayout {
    std::uint32_t bit;
    std::size_t index;  // in AnyEditStyle
    AnyEditStyle (*make)();
    int size;  // of the record; 0 for none
    RecordLayout options, record;
};
std::span<const EditStyleLayout> editStyleLayouts();  // the first whose bit is set holds
constexpr int inkSize = 20;
const RecordLayout& inkLayout();        // its record belongs to one style …
const RecordLayout& inkBehindLayout();  // … and stands in the appendix for the others

// Settings of web pages, each a record that the report names
struct SettingsLayout {
    int offset;  // in the report
    int size;
    const AttributeGroup* group;
    RecordLayout layout;
};
std::span<const SettingsLayout> settingsLayouts();

// How documents are exported and imported
const RecordLayout& xmlExportLayout();
const RecordLayout& pdfExportLayout();
const RecordLayout& xhtmlExportLayout();
const RecordLayout& xmlImportLayout();

// Where the attributes of a report are in its image, which is its stored binary form (blocks.h). The block of a band,
// an object or another part of the report is called a record.
//
// The tables in layout.cpp have a row for each attribute, or for several attributes that follow each other: the offset
// in the record, and the names of the attributes. Reading and writing are loops over these rows. What is more than an
// attribute (bands, lists, columns) has code of its own.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/column_object.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// How a record contains an attribute. A BlockId is the number of another block, which has the value.
enum class As : std::uint8_t {
    value,   // the BlockId of an expression
    text,    // the BlockId of a text
    letter,  // a text of one character, which is in the record itself
    links,   // the BlockId of a hyperlink and its arguments
    number8,
    number16,
    number32,
    plain16,  // numbers whose bytes are never swapped, even if the image has another byte order
    plain32,
    font,    // the BlockId of a font; Field::names is the prefix of the font's attributes, such as "font."
    part,    // the fields in Field::rows; their offsets and names are added to those of this field
    behind,  // in the appendix of the image, because the record has no space for it
};

struct Field {
    int offset;
    As as;
    // The attributes that follow each other from this offset on, separated by spaces. "-" stands for a position in the
    // record that no attribute uses.
    std::string_view names;
    std::uint32_t bits = 0;  // the flags that are set if the attribute has the value `when`
    int when = 1;
    const Field* rows = nullptr;  // for As::part: the fields of the part
    std::size_t rowCount = 0;

    constexpr Field(int at, As form, std::string_view attributes, std::uint32_t ofBits = 0, int forValue = 1)
        : offset(at), as(form), names(attributes), bits(ofBits), when(forValue) {}
    template <std::size_t count>
    constexpr Field(int at, std::string_view prefix, const Field (&part)[count])
        : offset(at), as(As::part), names(prefix), rows(part), rowCount(count) {}
};

// The fields of one kind of record. The constructor finds the attribute for each name in Field::names.
class RecordLayout {
public:
    struct Place {
        int offset;
        As as;
        const AttributeEntry* entry;  // null for a font
        const AttributeGroup* font;   // the attributes of a font, otherwise null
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

// reportLayout(), tableLayout() and richTextLayout() are for records that contain attributes of the report itself. So
// the report is the `owner` that ReportWriter::fill() and ReportReader::read() need for them.
const RecordLayout& reportLayout();
const RecordLayout& tableLayout();
const RecordLayout& richTextLayout();
const RecordLayout& descriptorLayout();  // for a column of the table
const RecordLayout& bandLayout();
const RecordLayout& fontLayout();

struct ObjectLayout {
    int size;
    RecordLayout layout;
    // The offset at which charts, crosstabs and OLE objects store which aggregates are theirs. 0 for other kinds.
    int aggregateRun;
};
const RecordLayout& objectLayout();  // for the attributes that objects of all kinds have
const ObjectLayout& objectLayout(ObjectKind kind);

// How an edit style is stored. Its options are in the record of the column. Its other settings are in a record of their
// own.
struct EditStyleLayout {
    std::uint32_t bit;
    std::size_t index;  // position in AnyEditStyle
    AnyEditStyle (*make)();
    int size;  // of the record; 0 for none
    RecordLayout options, record;
};
// Returns the layouts of all edit styles. A stored column has the first style in this list whose bit is set in its
// record.
std::span<const EditStyleLayout> editStyleLayouts();
constexpr int inkSize = 20;
// The ink settings of a column with the edit style InkEdit, in a record of their own.
const RecordLayout& inkLayout();
// The ink settings of columns with other edit styles. They are in the appendix of the image (As::behind).
const RecordLayout& inkBehindLayout();

// The settings of web pages are in several groups, such as "htmltable.". Each group is stored in a record of its own.
struct SettingsLayout {
    int offset;  // in the record of the report
    int size;
    const AttributeGroup* group;
    RecordLayout layout;
};
std::span<const SettingsLayout> settingsLayouts();

const RecordLayout& xmlExportLayout();
const RecordLayout& pdfExportLayout();
const RecordLayout& xhtmlExportLayout();
const RecordLayout& xmlImportLayout();

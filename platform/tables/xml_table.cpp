/*
 * Builds the whole document in memory and saves it at the end. The constructor makes the root and
 * the element names, add() appends one element per row, and finish() writes the file, so errors in
 * writing show only there.
 */
#include "platform/tables/formats.h"
#include "platform/xml/xml.h"

namespace {

// Writes elements such as <fruits><fruits_row><name>Apple</name>. Names that XML does not allow are replaced by others,
// such as "column1".
class XmlTable final : public TableFile {
public:
    explicit XmlTable(const NewTable& table) : table_(table) {
        const std::u16string name(isXmlName(table.name) ? table.name.view() : u"data");
        row_ = Text(name + u"_row");
        root_ = document_.makeRoot(name);
        document_.version = u"1.0";
        for (std::size_t i = 0; i < table.columns.size(); ++i) {
            std::u16string column = u"column";
            column += static_cast<char16_t>(u'1' + i % 9);
            names_.push_back(isXmlName(table.columns[i].name) ? table.columns[i].name : Text(column));
        }
    }

    bool add(std::span<const DatabaseValue> row) override {
        const XmlNode element = root_.addElement(row_);
        // The index is shared with table_.columns and names_, so a row must not have more values
        // than the table has columns. A value without text still gets its element.
        for (std::size_t i = 0; i < row.size(); ++i) {
            std::u16string text;
            appendNeutral(text, row[i], table_.columns[i].type);
            element.addElement(names_[i]).addText(text);
        }
        return true;
    }
    bool finish() override { return document_.SaveFile(table_.path, u"UTF-8", true); }

private:
    // A copy, because add() and finish() need the column types and the path after the constructor
    // has returned.
    const NewTable table_;
    CvxXML document_;
    XmlNode root_;
    Text row_;
    std::vector<Text> names_;
};

}  // namespace

std::unique_ptr<TableFile> createXmlTable(const NewTable& table) { return std::make_unique<XmlTable>(table); }

#include "engine/graph/import.h"

#include "engine/graph/data.h"
#include "platform/text/encoding.h"
#include "platform/xml/xml.h"

#include <algorithm>

namespace {

// Lines of values. A value in quotes may hold separators, line ends and doubled quotes.
ImportedRows split(std::u16string_view text, char16_t separator) {
    ImportedRows rows;
    std::vector<Text> row;
    std::u16string value;
    bool isQuoted = false, wasQuoted = false;
    const auto endValue = [&] {
        row.emplace_back(value);
        value.clear();
        wasQuoted = false;
    };
    const auto endRow = [&] {
        if (row.empty() && value.empty() && !wasQuoted) return;
        endValue();
        rows.push_back(std::exchange(row, {}));
    };
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char16_t unit = text[at];
        if (isQuoted) {
            const bool isDoubled = unit == u'"' && at + 1 < text.size() && text[at + 1] == u'"';
            if (unit == u'"' && !isDoubled)
                isQuoted = false;
            else
                value += unit;
            at += isDoubled;
        } else if (unit == u'"' && value.empty() && !wasQuoted) {
            isQuoted = wasQuoted = true;
        } else if (unit == separator) {
            endValue();
        } else if (unit == u'\n') {
            endRow();
        } else if (unit != u'\r') {
            value += unit;
        }
    }
    endRow();
    return rows;
}

// Each element in the root is a row, and each element in it a value.
std::optional<ImportedRows> rowsOfXml(std::u16string_view text) {
    CvxXML document;
    if (!document.LoadText(text)) return {};
    ImportedRows rows;
    for (XmlNode row = document.root().firstChild(); row; row = row.next()) {
        if (row.kind() != XmlNode::Kind::element) continue;
        std::vector<Text>& values = rows.emplace_back();
        for (XmlNode value = row.firstChild(); value; value = value.next())
            if (value.kind() == XmlNode::Kind::element) values.push_back(value.text());
    }
    return rows;
}

bool add(CgrGraph& graph, const Text& name, const Text& category, const Text& value) {
    const std::optional<Value> x = grValueFromText(category, graph.axis(categoryAxis).dataType);
    const std::optional<Value> y = grValueFromText(value, graph.axis(valueAxis).dataType);
    return x && y && grInsertItemValues(graph, *graph.seriesAt(grAddSeries(graph, name, 0)), 0, *x, *y) > 0;
}

}  // namespace

std::optional<ImportedRows> grRowsIn(std::u16string_view text, int form) {
    switch (form) {
        case VX_IMPORT_TEXT:
            return split(text, u'\t');
        case VX_IMPORT_CSV:
            return split(text, u',');
        case VX_IMPORT_XML:
            return rowsOfXml(text);
        default:
            return {};
    }
}

std::optional<ImportedRows> grRowsInFile(const std::string& path, int form) {
    TextFile file(path);
    std::u16string text;
    TextFile::Outcome outcome = TextFile::Outcome::more;
    while (file.isOpen() && outcome == TextFile::Outcome::more) outcome = file.read(text);
    return outcome == TextFile::Outcome::end ? grRowsIn(text, form) : std::nullopt;
}

int grImport(CgrGraph& graph, const ImportedRows& rows, const VX_GRAPH_IMPORT& range) {
    constexpr int badValue = -2;
    constexpr char16_t endOfFile = 26;
    const auto from = static_cast<std::size_t>(std::max(range.firstRow, 1) - 1);
    const auto column = static_cast<std::size_t>(std::max(range.firstColumn, 1) - 1);
    const std::size_t end =
        range.lastRow > 0 ? std::min(rows.size(), static_cast<std::size_t>(range.lastRow)) : rows.size();
    int count = 0;
    for (std::size_t row = from; row < end; ++row, ++count) {
        const auto valueAt = [&](std::size_t place) {
            return column + place < rows[row].size() ? rows[row][column + place] : Text(u"");
        };
        if (valueAt(0).view().starts_with(endOfFile)) break;
        if (!add(graph, valueAt(0), valueAt(1), valueAt(2))) return badValue;
    }
    return count;
}

#include "select.h"

#include "orvex/database.h"
#include "orvex/info.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "report.h"
#include "select_star.h"
#include "text.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <regex>
#include <string_view>
#include <vector>

namespace {

// The style for vxSyntaxFromSQL(). It contains the font of the headings, because columns are made at least as wide as
// their headings. With alignment=-1, each heading is aligned like its column.
constexpr const char16_t* looks =
    u"style(type=grid header_top_margin=5 header_bottom_margin=4 detail_top_margin=3 detail_bottom_margin=3) "
    u"column(font.height=-9) text(font.height=-9 font.weight=700 alignment=-1) "
    u"orvex(units=1 print.margin.left=48 print.margin.right=48 print.margin.top=48 print.margin.bottom=48)";

// With updatekeyinplace, a row whose key has changed is updated, and never deleted and inserted again.
constexpr const char* settings = "orvex.footer.height=46 orvex.selected.mouse=no orvex.table.updatekeyinplace=yes";

constexpr struct {
    const char* text;
    int action;
    bool changesRows;
} buttons[] = {
    {"S&ort", 8, false}, {"&Filter", 9, false}, {"&Print", 15, false},
    {"&New", 11, true},  {"&Delete", 10, true}, {"&Save", 13, true},
};

// Types of columns, as vxGetColumnType() returns them
enum ColumnType {
    textColumn = 1,
    datetimeColumn = 3,
    dateColumn = 4,
    timeColumn = 5,
    decimalColumn = 10,
    longColumn = 12,
    ulongColumn = 13,
};

// Edit masks for dates and times. With a mask they look the same in every region, and no part of them disappears when
// the user clicks into the field.
constexpr struct {
    ColumnType type;
    const char* mask;
    int width;
} masks[] = {
    {datetimeColumn, "yyyy-mm-dd hh:mm:ss", 130}, {dateColumn, "yyyy-mm-dd", 74}, {timeColumn, "hh:mm:ss", 58}};

std::string attribute(const char* name, const std::string& value) {
    return std::string(" ") + name + "=" + quoted(value);
}
std::string attribute(const char* name, const char16_t* value, std::u16string_view usual = {}) {
    return value && value != usual ? attribute(name, utf8Of(value)) : std::string();
}

const auto* maskOf(const VX_INFO_COLUMNDEF& column) {
    const auto* const mask = std::ranges::find(masks, column.type, [](const auto& each) { return each.type; });
    return mask == std::end(masks) ? nullptr : mask;
}

bool isText(const VX_INFO_COLUMNDEF& column) { return column.type == textColumn; }
bool isLong(const VX_INFO_COLUMNDEF& column) { return column.type == decimalColumn && column.decimals == 0; }
bool isWhole(const VX_INFO_COLUMNDEF& column) {
    return isLong(column) || column.type == longColumn || column.type == ulongColumn;
}

// Returns the width of a column. `usual` is the width that the library has chosen. A number with hidden digits would be
// taken for another number. So whole numbers of type decimal get enough space for 13 digits. Short texts can be
// numbers, too, such as product codes, so they get enough space for digits up to their maximum length. Long texts are
// limited, so that other columns are visible.
int widthFor(const VX_INFO_COLUMNDEF& column, int usual) {
    // Widths in pixels: of a digit, of the space beside a text, and of thirteen digits with a minus.
    constexpr int digit = 7, beside = 4, ofThirteenDigits = 98;
    constexpr int longestCode = 20, maxOfText = 280, widestLetter = 10;
    if (const auto* const mask = maskOf(column)) return std::max(usual, mask->width);
    if (isLong(column)) return std::max(usual, ofThirteenDigits);
    if (!isText(column)) return usual;
    if (column.length <= longestCode) return std::max(usual, column.length * digit + beside);
    const int heading = static_cast<int>(std::u16string_view(column.name).size()) * widestLetter;
    return std::min(usual, std::max(maxOfText, heading));
}

// Returns the validation rule for a column in which a part of a value could be lost: the decimals that the user types
// for a whole number, or the further lines of a text. It is empty for all other columns.
std::string ruleFor(const VX_INFO_COLUMNDEF& column) {
    if (isWhole(column)) return "gettext() = '' or mod(number(gettext()), 1) = 0";
    // While the user edits a text, the field shows only its first line. So refuse a single line that replaces several
    // lines, because the user may not know about the other lines. Even a column for short texts can have several lines,
    // as in an address.
    if (isText(column)) return "pos(gettext(), char(10)) > 0 or not pos(" + utf8Of(column.name) + ", char(10)) > 0";
    return {};
}

std::string numberOf(const VX_INFO_COLUMNDEF& column) { return "#" + std::to_string(column.id); }

template <class Object>
std::string placeOf(const Object& object) {
    return attribute("x", object.x) + attribute("y", object.y) + attribute("width", object.width) +
           attribute("height", object.height) + attribute("alignment", object.alignment, u"0");
}

// Allows whole numbers of 64 bits in all integer columns of SQLite. Even if the table has only short numbers now, it
// may get product codes of 13 digits later.
void widenIntegers(std::u16string& syntax) {
    constexpr std::u16string_view narrow = u"column=(type=long ", wide = u"column=(type=decimal(0) ";
    for (std::size_t at = 0; (at = syntax.find(narrow, at)) != syntax.npos;) syntax.replace(at, narrow.size(), wide);
}

struct Connection {
    VX_HANDLE handle;
    ~Connection() { vxTransDisconnect(handle); }
};

// The report that the library generates for a select. vxDescribe() would return a definition with all attributes of
// each object, so definition() writes a short line for each object instead.
class GeneratedReport {
public:
    explicit GeneratedReport(const std::u16string& syntax) {
        char16_t error[512] = {};
        report_ = vxCompile(syntax.c_str(), error, nullptr, nullptr);
        if (!report_) throw Problem(sentenceIn(utf8Of(error)));
        vxInfoBegin(report_, &context_);
        vxInfoTable(&context_, &table_);
        VX_INFO_COLUMNDEF column;
        for (int found = vxInfoGetFirstColumn(&context_, &column); found;
             found = vxInfoGetNextColumn(&context_, &column))
            columns_.push_back(column);
        for (const VX_INFO_COLUMNDEF& each : columns_) {
            const std::string width = numberOf(each) + ".width";
            change(width + "=" + std::to_string(widthFor(each, std::stoi(described(width)))));
            const std::string rule = ruleFor(each);
            if (table_.canupdate && !each.validation && !rule.empty())
                change(numberOf(each) + ".validation=" + quoted(rule));
        }
    }
    ~GeneratedReport() {
        vxInfoEnd(&context_);
        vxFree(report_);
    }
    GeneratedReport(const GeneratedReport&) = delete;
    GeneratedReport& operator=(const GeneratedReport&) = delete;

    std::string definition() {
        std::string changes = settings, objects;
        if (table_.update) changes += " orvex.print.documentname=" + quoted(withoutQuotes(utf8Of(table_.update)));
        VX_INFO_REGION band;
        for (int found = vxInfoRegionFirst(&context_, &band); found; found = vxInfoRegionNext(&context_, &band))
            for (VX_GOB* object = vxInfoGetFirstObject(&context_); object; object = vxInfoGetNextObject(&context_)) {
                const bool isHeading = vxInfoGetObjectType(&context_, object) == VX_KIND_TEXT;
                objects += isHeading ? heading(object, changes) : field(object, changes);
            }
        objects += buttonLines();
        change(changes);
        return described("orvex.syntax") + objects;
    }

private:
    std::string heading(const VX_GOB* object, std::string& changes) {
        VX_INFO_TEXT text;
        vxInfoText(&context_, object, &text);
        changes += " destroy " + utf8Of(text.name);
        // A single "&" would underline the next character, so double it.
        std::u16string shown = text.text ? text.text : u"";
        for (std::size_t at = 0; (at = shown.find(u'&', at)) != shown.npos; at += 2) shown.insert(at, 1, u'&');
        return "text(band=header" + attribute("text", shown.c_str()) + placeOf(text) + " font.weight=\"700\")\n";
    }

    std::string field(const VX_GOB* object, std::string& changes) {
        VX_INFO_COLUMN field;
        vxInfoColumn(&context_, object, &field);
        changes += " destroy " + utf8Of(field.name);
        const VX_INFO_COLUMNDEF& column = columns_.at(field.id - 1);
        const std::string order = described(numberOf(column) + ".tabsequence");
        std::string line = "column(band=detail id=" + std::to_string(field.id) + placeOf(field);
        const auto* const mask = maskOf(column);
        line += mask ? attribute("editmask.mask", std::string(mask->mask))
                     : attribute("format", field.format, u"[general]");
        if (order == "0") return line + ")\n";
        line += " tabsequence=" + order;
        if (field.limit > 0) line += " edit.limit=" + std::to_string(field.limit);
        if (isText(column)) line += " edit.autohscroll=yes";
        if (column.key) line += " protect=\"0~tif(isrownew(),0,1)\"";
        return line + ")\n";
    }

    std::string buttonLines() {
        std::string lines;
        int x = 4;
        for (const auto& [text, action, changesRows] : buttons) {
            if (changesRows && !table_.canupdate) continue;
            lines += "button(band=footer" + attribute("text", std::string(text)) + attribute("x", std::to_string(x)) +
                     R"( y="10" width="80" height="26")" + attribute("action", std::to_string(action)) +
                     " enabled=yes)\n";
            x += 90;
        }
        return lines;
    }

    void change(const std::string& what) { vxStgFree(report_, vxModify(report_, utf16Of(what).c_str())); }
    std::string described(const std::string& what) const {
        const char16_t* const answer = vxDescribe(report_, utf16Of(what).c_str());
        const std::string text = utf8Of(answer);
        vxStgFree(report_, answer);
        return text;
    }

    VX_HANDLE report_ = 0;
    VX_INFO_CONTEXT context_ = {};
    VX_INFO_TABLE table_ = {};
    std::vector<VX_INFO_COLUMNDEF> columns_;
};

}  // namespace

bool isSelect(const std::string& word) {
    static const std::regex select(R"(\s*select\s)", std::regex::icase);
    std::error_code isNoName;
    return std::regex_search(word, select, std::regex_constants::match_continuous) &&
           !std::filesystem::exists(word, isNoName);
}

std::u16string definitionOf(const std::string& select, const std::string& database) {
    const Connection connection{openDatabase(database)};
    std::u16string syntax = syntaxWithoutPictures(select, connection.handle, looks);
    if (std::filesystem::is_regular_file(database)) widenIntegers(syntax);
    return utf16Of(GeneratedReport(syntax).definition());
}

void writeNewFile(const std::string& fileName, const std::u16string& definition) {
    std::FILE* const file = std::fopen(fileName.c_str(), "wx");
    if (!file && errno == EEXIST) throw Problem(fileName + " already exists. Choose another name.");
    const std::string text = utf8Of(definition);
    const bool isWritten = file && std::fwrite(text.data(), 1, text.size(), file) == text.size();
    if (!file || std::fclose(file) != 0 || !isWritten) throw Problem(fileName + " cannot be written.");
}

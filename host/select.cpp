#include "select.h"

#include "orvex/database.h"
#include "orvex/info.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/syntax.h"
#include "report.h"
#include "text.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <string_view>
#include <vector>

namespace {

constexpr const char16_t* looks =
    u"style(type=grid header_top_margin=5 header_bottom_margin=4 detail_top_margin=3 detail_bottom_margin=3) "
    u"text(font.weight=700) "  // headings are measured as they are shown
    u"orvex(units=1 print.margin.left=48 print.margin.right=48 print.margin.top=48 print.margin.bottom=48)";

// A key that a program changes goes into its row; deleting that and inserting another would lose what refers to it.
constexpr const char* settings = "orvex.footer.height=46 orvex.selected.mouse=no orvex.table.updatekeyinplace=yes";

constexpr struct {
    const char* text;
    int action;
    bool changesRows;
} buttons[] = {
    {"S&ort", 8, false}, {"&Filter", 9, false}, {"&Print", 15, false},
    {"&New", 11, true},  {"&Delete", 10, true}, {"&Save", 13, true},
};

// Days and times are the same on each desktop, and a click takes no part of them away.
constexpr struct {
    int type;
    const char* mask;
    int width;
} masks[] = {{3, "yyyy-mm-dd hh:mm:ss", 130}, {4, "yyyy-mm-dd", 74}, {5, "hh:mm:ss", 58}};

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
std::string numberOf(const VX_INFO_COLUMNDEF& column) { return "#" + std::to_string(column.id); }

template <class Object>
std::string placeOf(const Object& object) {
    return attribute("x", object.x) + attribute("y", object.y) + attribute("width", object.width) +
           attribute("height", object.height) + attribute("alignment", object.alignment, u"0");
}

// What the engine says of a select, without the select
std::string sentenceIn(const std::string& said) {
    if (const std::size_t start = said.find("data type ("); start != said.npos) {
        const std::size_t name = start + 11;
        return "The column " + said.substr(name, said.rfind(')') - name) +
               " holds pictures or documents. Name the others in the select.";
    }
    return "The rows cannot be read: " + said.substr(0, said.find_first_of("\r\n"));
}

struct Connection {
    VX_HANDLE handle;
    ~Connection() { vxTransDisconnect(handle); }
};

// The report that the engine makes of a select. Its objects tell all that there is to say; people want a line for each.
class GeneratedReport {
public:
    GeneratedReport(VX_HANDLE connection, const std::string& select) {
        char16_t error[512] = {};
        const char16_t* const syntax = vxSyntaxFromSQL(connection, utf16Of(select).c_str(), nullptr, looks, error);
        if (syntax) report_ = vxCompile(syntax, error, nullptr, nullptr);
        vxSyntaxFree(syntax);
        if (!report_) throw Problem(sentenceIn(utf8Of(error)));
        vxInfoBegin(report_, &context_);
        vxInfoTable(&context_, &table_);
        VX_INFO_COLUMNDEF column;
        for (int found = vxInfoGetFirstColumn(&context_, &column); found;
             found = vxInfoGetNextColumn(&context_, &column))
            columns_.push_back(column);
        for (const VX_INFO_COLUMNDEF& each : columns_) {
            const std::string width = numberOf(each) + ".width";  // a long heading has made it larger
            if (const auto* mask = maskOf(each); mask && std::stoi(described(width)) < mask->width)
                change(width + "=" + std::to_string(mask->width));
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
        if (table_.update) changes += " orvex.print.documentname=" + quoted(utf8Of(table_.update));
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
        return "text(band=header" + attribute("text", text.text) + placeOf(text) + " font.weight=\"700\")\n";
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
        if (order != "0") line += " tabsequence=" + order;
        if (order != "0" && column.key) line += " protect=\"0~tif(isrownew(),0,1)\"";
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
    constexpr std::string_view select = "select";
    const auto isSameLetter = [](char a, unsigned char b) { return a == std::tolower(b); };
    const bool begins = std::ranges::equal(select, word.substr(0, select.size()), isSameLetter);
    std::error_code isNoName;
    return begins && word.size() > select.size() && std::isspace(static_cast<unsigned char>(word[select.size()])) &&
           !std::filesystem::exists(word, isNoName);
}

std::u16string definitionOf(const std::string& select, const std::string& database) {
    const Connection connection{openDatabase(database)};
    return utf16Of(GeneratedReport(connection.handle, select).definition());
}

void writeNewFile(const std::string& fileName, const std::u16string& definition) {
    std::FILE* const file = std::fopen(fileName.c_str(), "wx");
    if (!file && errno == EEXIST) throw Problem(fileName + " is there already. Choose another name.");
    const std::string text = utf8Of(definition);
    const bool isWritten = file && std::fwrite(text.data(), 1, text.size(), file) == text.size();
    if (!file || std::fclose(file) != 0 || !isWritten) throw Problem(fileName + " cannot be written.");
}

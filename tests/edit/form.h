// A report with one field to type into, either in a form or in a rich text report.
#pragma once

#include "engine/edit/edit.h"
#include "engine/model/rich_text.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/report.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"
#include "tests/person.h"

#include <cstdlib>
#include <string>
#include <variant>

inline constexpr const char* refused = "refused";

class DesktopIn {
public:
    explicit DesktopIn(const char* name) {
        setenv("LC_ALL", name, 1);
        useSettings(u"");
    }
    ~DesktopIn() {
        setenv("LC_ALL", "C.UTF-8", 1);
        useSettings(u"");
    }
    DesktopIn(const DesktopIn&) = delete;
    DesktopIn& operator=(const DesktopIn&) = delete;
};

// Returns a value as a text, or "null". The value is a std::variant.
template <class Each>
std::string told(const Each& value, ColumnType type) {
    if (const auto* moment = std::get_if<VX_DATETIME>(&value)) {
        const std::string text = toUtf8(plainText(*moment, partsOf(type)));
        return text.substr(0, text.find(":000000"));
    }
    if (const auto* number = std::get_if<double>(&value)) return toUtf8(plainText(*number));
    if constexpr (requires { std::get_if<VX_DECIMAL>(&value); })
        if (const auto* exact = std::get_if<VX_DECIMAL>(&value)) return toUtf8(plainText(*exact));
    const auto* text = std::get_if<Text>(&value);
    return text && text->given() ? toUtf8(*text) : "null";
}

class OpenForm {
public:
    struct Field {
        // Type of the column, its edit style, and more attributes of the column in the table.
        std::string type, look = {}, column = {};
    };
    OpenForm(const Field& field, const std::string& values, bool isLetter = false) {
        countBoxes();
        frame_ = vxMakeWindow(u"", 400, 200, vxDefaultProcedure);
        const std::string bands =
            isLetter
                ? R"(orvex(units=1 processing=7) detail(text="{\rtf1 {\field{\*\fldinst MERGEFIELD a}{\fldrslt x}}}"))"
                : "orvex(units=1) detail(height=20)";
        const std::string definition =
            "release 10; " + bands + " table(column=(type=" + field.type + R"( name=a dbname="a" )" + field.column +
            ")) data(" + values + R"() column(band=detail id=1 x="0" y="0" width="250" height="18" tabsequence=10 )" +
            field.look + ")";
        const VX_HANDLE compiled = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        report_ = vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 400, 200, frame_, 1, nullptr, compiled);
        vxShowWindow(frame_, 1);
        vxSetFocus(report_);
        orvexWait(0);
    }
    ~OpenForm() { vxDestroyWindow(frame_); }
    OpenForm(const OpenForm&) = delete;
    OpenForm& operator=(const OpenForm&) = delete;

    std::string seen() const {  // The text in the field. Empty in a rich text report if nothing was typed.
        VX_INSTANCE& instance = *reportIn(report_);
        if (instance.richTextView) return toUtf8(instance.richTextView->typedText().value_or(Text(u"")));
        const WindowHandle edit = editControl(instance);
        return edit ? toUtf8(windowText(edit)) : std::string();
    }
    void goToRow(int row) const { vxOpScrollToRow(report_, row); }
    // Leaves the field. Returns the value that the row has afterwards, or `refused` if a message was shown.
    std::string entered(int row = 0) const {
        orvexPressKey("Tab");
        return countBoxes() > 0 ? refused : stored(row);
    }
    std::string stored(int row = 0) const {
        const RowSet& rows = *reportIn(report_)->rows.set;
        return told(rows.value(rows.rows()[row], 1), rows.type(1));
    }

private:
    VX_HANDLE frame_ = 0, report_ = 0;
};

inline void press(std::initializer_list<const char*> keys) {
    for (const char* const key : keys) orvexPressKey(key);
}

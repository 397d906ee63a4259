// What people write means the same in every mask that has room for it, whether they type it, paste it or write it into
// a letter: each is the value that was meant, or the message.
#include "orvex/control.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <string>

namespace {

constexpr const char* refused = "refused";

constexpr const char16_t* regions[] = {
    u"[intl]\nsDecimal=.\nsThousand=,\nsShortDate=m/d/yy",
    u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.mm.yy",
    u"[intl]\nsDecimal=,\nsThousand=\u202F\nsShortDate=dd/mm/yyyy",
    u"[intl]\nsDecimal=.\nsThousand=\u2019\nsShortDate=dd.mm.yyyy",
};

enum class Way { typed, pasted, inLetter };

class Form {
public:
    Form(const std::string& type, const std::string& mask, Way way) {
        frame_ = vxMakeWindow(u"", 400, 200, vxDefaultProcedure);
        const std::string bands =
            way == Way::inLetter
                ? R"(orvex(units=1 processing=7) detail(text="{\rtf1 {\field{\*\fldinst MERGEFIELD a}{\fldrslt x}}}"))"
                : "orvex(units=1) detail(height=20)";
        const std::string definition =
            "release 10; " + bands + " table(column=(type=" + type + R"( name=a dbname="a")) data(null))" +
            R"(column(band=detail id=1 x="0" y="0" width="150" height="18" tabsequence=10 editmask.mask=")" + mask +
            "\")";
        const VX_HANDLE compiled = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        report_ = vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 400, 200, frame_, 1, nullptr, compiled);
        vxShowWindow(frame_, 1);
        vxSetFocus(report_);
        orvexWait(0);
    }
    ~Form() { vxDestroyWindow(frame_); }
    Form(const Form&) = delete;
    Form& operator=(const Form&) = delete;

    std::string stored(const std::string& type) const {
        const std::u16string expression = type == "date"     ? u"string(a, 'yyyy-mm-dd')"
                                          : type == "time"   ? u"string(a, 'hh:mm:ss')"
                                          : type == "number" ? u"string(a * 100, '0')"
                                                             : u"a";
        const char16_t* const text = vxDescribe(report_, (u"evaluate(\"" + expression + u"\", 1)").c_str());
        const std::string value = toUtf8(text);
        vxStgFree(report_, text);
        return value;
    }

private:
    VX_HANDLE frame_ = 0, report_ = 0;
};

std::string entered(const char* type, const char* mask, const std::string& text, Way way) {
    const auto countBoxes = [] {
        int count = 0;
        orvexShownBoxes([](void* to, const char16_t*, const char16_t*) { ++*static_cast<int*>(to); }, &count);
        return count;
    };
    countBoxes();
    const Form form(type, mask, way);
    if (way == Way::pasted)
        setClipboardText(fromUtf8(text)), orvexPressKey("Ctrl+V");
    else
        orvexType(fromUtf8(text).c_str());
    orvexPressKey("Tab");
    return countBoxes() > 0 ? refused : form.stored(type);
}

}  // namespace

TEST(Masks, takeWhatWasMeantOrRefuseIt) {
    constexpr const char *amount = "#,##0.00", *phone = "(###) ###-####", *date = "mm/dd/yy";
    const struct {
        const char *type, *mask, *text;
        const char* meant[4];  // in each region; numbers in hundredths
    } cases[] = {
        {"number", amount, "12.50", {"1250", "1250", "1250", "1250"}},
        {"number", amount, "12,50", {refused, "1250", "1250", refused}},
        {"number", amount, "1,234.50", {"123450", refused, refused, refused}},
        {"number", amount, "1.234,50", {refused, "123450", refused, refused}},
        {"number", amount, "1 234 567.50", {"123456750", "123456750", "123456750", "123456750"}},
        {"number", amount, "1'234.50", {"123450", "123450", "123450", "123450"}},
        {"number", amount, "1.500", {"150", "150000", "150", "150"}},
        {"number", amount, "(12.50)", {"-1250", "-1250", "-1250", "-1250"}},
        {"number", amount, "12.50-", {"-1250", "-1250", "-1250", "-1250"}},
        {"number", amount, "12.50 EUR", {"1250", "1250", "1250", "1250"}},
        {"number", amount, "12 pcs", {refused, refused, refused, refused}},
        {"number", amount, "5-18", {refused, refused, refused, refused}},
        {"number", "0.0%", "7.5%", {"8", "8", "8", "8"}},
        {"number", "##0", "1250", {refused, refused, refused, refused}},
        {"date", date, "5/18/1996", {"1996-05-18", "1996-05-18", "1996-05-18", "1996-05-18"}},
        {"date", date, "May 18, 1996", {"1996-05-18", "1996-05-18", "1996-05-18", "1996-05-18"}},
        {"date", date, "2/30/24", {refused, refused, refused, refused}},
        {"date", "dd.mm.yyyy", "04.05.2024", {"2024-05-04", "2024-05-04", "2024-05-04", "2024-05-04"}},
        {"time", "h:mm am/pm", "9:30 pm", {"21:30:00", "21:30:00", "21:30:00", "21:30:00"}},
        {"time", "hh:mm", "12:75", {refused, refused, refused, refused}},
        {"char(14)", phone, "212 555-1234", {"2125551234", "2125551234", "2125551234", "2125551234"}},
        {"char(14)", phone, "+49 170 5551234", {refused, refused, refused, refused}},
        {"char(14)",
         "#############",
         "4 006381 333931",
         {"4006381333931", "4006381333931", "4006381333931", "4006381333931"}},
    };
    withoutDisplay([&] {
        for (std::size_t region = 0; region < std::size(regions); ++region) {
            useSettings(regions[region]);
            for (const auto& [type, mask, text, meant] : cases)
                for (const Way way : {Way::typed, Way::pasted, Way::inLetter})
                    EXPECT_EQ(entered(type, mask, text, way), meant[region])
                        << text << " in " << mask << ", region " << region << ", way " << static_cast<int>(way);
        }
        useSettings(u"");
    });
}

// Tests the scripts of web pages. The scripts run in a small simulated browser. The tests type there as a user would.
#include "engine/model/life.h"
#include "engine/web/script/client_model.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "orvex/web.h"
#include "platform/db/db.h"
#include "platform/settings/settings.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"
#include "tests/edit/corrections.h"
#include "tests/edit/typed_values.h"
#include "tests/given_number.h"
#include "tests/web_script/browser.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <random>

namespace {

using Text16 = std::u16string;

// The report that most tests use. Columns are numbered in the order of the table: 1 line, 2
// product, 3 quantity, 4 price, 5 since, 6 state, 7 photo. Expected texts such as (3 0 '5') and
// script expressions such as htmlvx.rows[0][3] depend on this order. At first the amounts are 3 *
// 1.50 = 4.50 and 4 * 2000.00 = 8000.00. The second product contains a quote and "</script>",
// which would break the page if they were written into a script as they are.
constexpr const char16_t* orderLines =
    u"release 10; orvex(units=1) header(height=9) detail(height=30) summary(height=9)"
    uR"(table(column=(type=long key=yes update=yes name=line dbname="line"))"
    uR"( column=(type=char(20) update=yes name=product dbname="product"))"
    u" column=(type=long update=yes name=quantity dbname=\"quantity\" validation=\"long(gettext()) > 0\""
    uR"( validationmsg="'At least one piece is ordered.'"))"
    uR"( column=(type=decimal(2) update=yes name=price dbname="price"))"
    uR"( column=(type=date update=yes name=since dbname="since"))"
    u" column=(type=char(1) update=yes name=state dbname=\"state\" values=\"open\tO/closed\tC/\")"
    uR"( column=(type=blob name=photo dbname="photo"))"
    uR"( update="lines" updatewhere=0 sort="line A "))"
    uR"(data(1, "Plum", 3, 1.50, 2007-01-31, "O", 2, "O'Neil ~"</script>", 4, 2000.00, null, "C"))"
    uR"(column(name=quantity band=detail id=3 x="1" y="1" width="9" height="9" tabsequence=10)"
    u" edit.required=yes)"
    uR"(column(name=product band=detail id=2 x="1" y="1" width="9" height="9" tabsequence=15)"
    uR"( editmask.mask="AA-##"))"
    uR"(column(name=price band=detail id=4 x="1" y="1" width="9" height="9" tabsequence=20 format="#,##0.00"))"
    uR"(column(name=since band=detail id=5 x="1" y="1" width="9" height="9" tabsequence=30)"
    uR"( format="d. mmmm yyyy" editmask.mask="mm/dd/yyyy" editmask.useformat=yes))"
    uR"(column(name=state band=detail id=6 x="1" y="1" width="9" height="9" tabsequence=40)"
    u" edit.codetable=yes edit.validatecode=yes)"
    u"compute(name=amount band=detail expression=\"quantity * price\" x=\"1\" y=\"1\" width=\"9\" height=\"9\""
    uR"( format="#,##0.00"))"
    uR"(compute(name=more band=detail expression="quantity - quantity[-1]" x="1" y="1" width="9" height="9"))"
    u"compute(name=note band=detail expression=\"if(amount > 10, 'much', 'little')\" x=\"1\" y=\"1\" width=\"9\""
    uR"( height="9"))"
    uR"_(compute(name=total band=summary expression="sum(quantity)" x="1" y="1" width="9" height="9"))_"
    uR"(button(name=save band=header text="Save" action="13" x="1" y="1" width="9" height="9"))";

// The simulated browser. Each control has the event handlers that the page contains for it. Messages to the user and
// requests to the server are printed.
constexpr const char16_t* browser =
    uR"js(
var controls = {}, window = globalThis;
function control(name, events, type) {
    controls[name] = { name: name, type: type || "text", value: "", events: events, style: {}, focus: function () {} };
}
var document = {
    heard: {}, addEventListener: function (event, hear) { this.heard[event] = hear; },
    htmlvx_dataForm: { elements: controls },
    htmlvx_submitForm: { htmlvx_action: {}, htmlvx_context: {}, submit: function () {
        console.log(this.htmlvx_action.value + " " + this.htmlvx_context.value);
    } }
};
var later = setTimeout;
window.setTimeout = function (what, time) { if (time < 1000) later(what, time); }; // nobody waits for more
function alert(message) { console.log("alert: " + message); }
function fire(name, event) {
    var found = new RegExp(event + "=\"([^\"]*)\"").exec(controls[name].events);
    if (found) return eval("(function (event) {" + found[1].replace(/&quot;/g, "\"") + "})").call(controls[name]);
}
function type(name, text) {
    fire(name, "onFocus");
    controls[name].value = text;
    fire(name, "onChange");
    fire(name, "onBlur");
}
function show() {
    var texts = [];
    for (var i = 0; i < arguments.length; i++) texts.push(controls[arguments[i]].value);
    console.log(texts.join(" | "));
}
)js";

Text16 markupOf(VX_HANDLE report) {
    const char16_t* html = vxDescribe(report, u"orvex.data.html");
    Text16 markup = html;
    // The text was copied into `markup` before, because `html` must not be used after it is freed.
    vxStgFree(report, html);
    return markup;
}

// Joins the contents of all script elements in the order of the page. The search is for tags in
// capitals, so a "</script>" in small letters within the data does not end a script here.
Text16 scriptsIn(const Text16& markup) {
    Text16 scripts;
    for (std::size_t at = 0; (at = markup.find(u"<SCRIPT", at)) != markup.npos;) {
        const std::size_t start = markup.find(u'>', at) + 1;
        // The next search starts at the end tag. If there is no end tag, `at` becomes npos: the
        // rest of the markup is taken, and the loop ends.
        at = markup.find(u"</SCRIPT>", start);
        scripts += markup.substr(start, at - start);
    }
    return scripts;
}

// Returns a script with the simulated browser and a complete page. Each element with a name and events is a control.
Text16 browserWith(const Text16& markup) {
    Text16 controls;
    for (std::size_t at = 0; (at = markup.find(u" NAME=\"", at)) != markup.npos;) {
        // The 7 is the length of ` NAME="`, so `start` is the first character of the name. For `
        // NAME="price_0" onChange="..."`, `end` is the quote after price_0.
        const std::size_t start = at += 7, end = markup.find(u'"', start);
        // `rest` goes from the end of the name to the next ">". So handlers are found only if they
        // stand after the name in the tag and contain no ">" themselves.
        const Text16 rest = markup.substr(end, markup.find(u">", end) - end);
        if (rest.find(u" onClick=") != rest.npos || rest.find(u" onChange=") != rest.npos)
            controls += u"control(\"" + markup.substr(start, end - start) + u"\", \"" + scriptText(rest) + u"\");\n";
    }
    // The order matters: the browser defines control(), these calls make the controls, and only
    // then do the scripts of the page run, which can look for their fields.
    return browser + controls + scriptsIn(markup);
}

// Owns a compiled report and the client model that writes its scripts, without making the HTML of
// the page. Tests change the report through instance(), append steps to scripts(), and give the
// result to runScript().
class Page {
public:
    explicit Page(CvxWebGenArgs settings = {}, const char16_t* definition = orderLines) {
        char16_t error[256] = {};
        report_ = vxCompile(definition, error, nullptr, nullptr);
        // A definition with a mistake must stop the test here with the message of the compiler.
        // Otherwise later failures would hide the cause.
        if (vxInstanceInit(report_) != 1) throw std::runtime_error(toUtf8(error));
        page_ = std::move(settings);
        // Each page is an input form with scripts, whatever the test passes. The fixed generation
        // 17 is the number that stands in the expected contexts, as in "(htmlvx 0)(17 ". These
        // values are set before the model is made from them.
        page_.inputForm = page_.javaScript40 = true;
        page_.generationId = 17;
        model_ = std::make_unique<ClientModel>(instance(), page_, PageRows{0, 2});
    }
    ~Page() { vxFree(report_); }

    // The reference is valid as long as the page exists, because the destructor frees the report.
    VX_INSTANCE& instance() const { return *findInstance(report_); }
    ClientModel& model() const { return *model_; }

    // Returns the scripts of the whole page for the simulated browser. The page has a control for each button, field
    // and computed field.
    Text16 scripts() const {
        // The rows are read at the time of the call. So a test that inserts, deletes or changes
        // rows must do so before it calls scripts().
        Text16 code = model_->WritePageScript().code, controls;
        const int rows = instance().rows.set->count();
        for (int row = 0; row < rows; ++row) code += model_->WriteRowCreation(row).code;
        forEachObject(instance(), [&](VX_GOB& object) {
            // A button has one control with its plain name, such as save. Fields and computed
            // fields get one control for each row, such as quantity_0 and quantity_1, if the model
            // defines them for the browser.
            if (object.kind == ObjectKind::button)
                controls += control(object, -1, {.section = "ButtonEvents", .action = u"Update"});
            for (int row = 0; row < rows && model_->isDefined(object); ++row)
                controls += control(object, row, {.section = "InputEvents", .row = row});
        });
        code += model_->WriteControlCompletion(u"htmlvx_dataForm").code;
        // The controls come before the code of the page, and the completion of the controls comes
        // last, after the rows have been created.
        return browser + controls + code;
    }

private:
    // Writes one call of control() for the simulated browser. A negative row means that the name
    // gets no number. `element` is a copy, so setting its object does not affect the caller.
    Text16 control(const VX_GOB& object, int row, ClientElement element) const {
        element.object = &object;
        Text16 name(object.name.view());
        if (row >= 0) appendNumber(name += u'_', row);
        // The handlers are a text within a script, so scriptText() must escape their quotes.
        // fire() later finds a handler in this text by its name, such as onChange="...".
        return u"control(\"" + name + u"\", \"" + scriptText(model_->eventsOf(element)) + u"\");\n";
    }

    VX_HANDLE report_ = 0;
    CvxWebGenArgs page_;
    std::unique_ptr<ClientModel> model_;
};

}  // namespace

TEST(ClientPage, computesAndChecksWhatTheUserTypes) {
    useSettings(u"");
    const Page page;
    // With quantity 5, the first amount is 5 * 1.50 = 7.50, which is not above 10, so the note is
    // "little". The second row shows 4 - 5 = -1, because it refers to the row before it. In the
    // request, the product has lost the hyphen of its mask, and "closed" has become its code C.
    // Quantity and state of the second row are missing there, because they end with the values
    // they had at the start.
    std::string said = runScript(page.scripts() +
                                 uR"(
type("quantity_0", "5");
show("quantity_0", "amount_0", "note_0", "more_1");
type("price_1", "1,000.5");
show("price_1", "amount_1", "note_1");
type("quantity_1", "0");
type("quantity_1", "");
type("quantity_1", "x");
type("quantity_1", "4");
type("since_0", "2/28/2007");
show("since_0");
type("product_0", "AB-12");
show("product_0");
type("state_0", "closed");
type("state_1", "lost");
type("state_1", "C");
show("state_0", "state_1");
fire("save", "onClick");
)");
    // The identifier and the signature stand next to each other, so one erase() from "(p" to the
    // end of the signature removes both. The 2 covers the characters "')".
    const std::size_t mark = said.find("(p"), end = said.find("')", said.find("(Seal '"));
    // If the signature is missing, `end` is npos, and the length for erase() would be meaningless.
    ASSERT_NE(end, said.npos) << said;
    // Both the identifier of the browser tab and the signature of the changes differ in each run.
    said.erase(mark, end + 2 - mark);
    EXPECT_EQ(said, R"(5 | 7.50 | little | -1
1,000.50 | 4,002.00 | much
alert: At least one piece is ordered.
alert: Value required for this item.
alert: Item 'x' does not pass the validation test.
28. February 2007
AB-12
alert: Item 'lost' does not pass the validation test.
closed | closed
Update (htmlvx 0)(17 (Columns 7 '47ccd048')) ((ModifyRow 0 ((1 0 '1')) ((2 0 'AB12')(3 0 '5')(5 0 '2007-02-28')(6 0 'C')))(ModifyRow 1 ((1 0 '2')) ((4 0 '1000.5')))(Row 1)(CurrentRow 1)(CurrentCol 6))
)");
}

// On a slow connection, the fields can be there for seconds before their rows arrive. What the user types is kept until
// then. If one value is wrong, the values after it wait until the user has corrected it.
TEST(ClientPage, keepsWhatIsTypedBeforeTheRowsArrive) {
    useSettings(u"");
    CvxWebGenArgs settings;
    settings.isXhtml = true;
    Text16 scripts = Page(settings).scripts();
    // The steps go in just before the first row is created. At this point the controls and the
    // report object exist, but no rows. If the text is not found, insert() throws, and the test
    // fails.
    scripts.insert(scripts.find(u"htmlvx.rows[0] ="),
                   uR"(
type("quantity_0", "5");
type("price_0", "2,500.5");
type("quantity_1", "x");
type("price_1", "7");
fire("save", "onClick");
)");
    const std::string said = runScript(scripts +
                                       uR"(
show("quantity_0", "price_0", "amount_0", "amount_1");
fire("save", "onClick");
type("quantity_1", "3");
show("price_1", "amount_1");
fire("save", "onClick");
)");
    // The output before the first "Update" has one alert and two lines. So neither the save before
    // the rows arrived nor the save with the wrong 'x' sent anything. The 7 that was typed as a
    // price waits behind the 'x'. It is accepted once the quantity is 3, which gives 3 * 7 =
    // 21.00.
    EXPECT_EQ(said.substr(0, said.find("Update")),
              "alert: Item 'x' does not pass the validation test.\n"
              "5 | 2,500.50 | 12,502.50 | \n"
              "7.00 | 21.00\n");
    // The request contains what was typed before the rows arrived, as well as the corrected
    // quantity.
    EXPECT_NE(
        said.find("(ModifyRow 0 ((1 0 '1')) ((3 0 '5')(4 0 '2500.5')))(ModifyRow 1 ((1 0 '2')) ((3 0 '3')(4 0 '7')))"),
        said.npos)
        << said;
}

// Dates can contain words, full stops after the numbers, or marks for the direction of writing.
TEST(ClientPage, readsTheDateFormatsOfManyLanguages) {
    // The value is copied, because setenv() can make the pointer from getenv() invalid. An empty
    // copy means that the variable is removed again at the end.
    const std::string before = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "";
    for (const char* language :
         {"ar_EG", "bg_BG", "ca_ES", "fa_IR", "he_IL", "hr_HR", "hu_HU", "ko_KR", "lv_LV", "vi_VN", "zh_CN"}) {
        setenv("LC_ALL", language, 1);
        useSettings(u"");
        // Only texts that are not read back as the same date are printed, so no output means
        // success. The dates are objects, so they must be compared as strings. Day 5 could also be
        // a month, so in each month except May, an exchange of day and month gives another date
        // and is noticed.
        EXPECT_EQ(runScript(Page().scripts() + uR"(
for (var month = 0; month < 12; month++) {
    var date = new VX_DateClass(125, month, 5), both = new VX_DatetimeClass2(date, new VX_TimeClass(20, 15, 30, 0));
    var texts = [VX_FormatDate("[shortdate]", date), VX_FormatDate("[longdate]", date)];
    for (var i = 0; i < 2; i++) if (String(VX_DateParse(texts[i])) != String(date)) console.log(texts[i]);
    if (String(VX_DatetimeParse(String(both))) != String(both)) console.log(String(both));
}
)"),
                  "")
            << language;
    }
    // Both the environment and the settings are shared by all tests of the program, so both are
    // put back.
    before.empty() ? unsetenv("LC_ALL") : setenv("LC_ALL", before.c_str(), 1);
    useSettings(u"");
}

TEST(ClientPage, distinguishesThousandsAndDecimalSeparators) {
    // The point separates thousands here, but people also type it as a decimal separator. "1.500"
    // has three digits after it and is read as 1500. "12.50" has only two, and "0.125" begins with
    // a zero, so both are read as decimals. The field then shows two digits, so 0.125 becomes
    // 0,13.
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    EXPECT_EQ(runScript(Page().scripts() + uR"(
var texts = ["1.500", "1.500,25", "12.50", "0.125", "1,5"];
for (var i = 0; i < texts.length; i++) {
    type("price_1", texts[i]);
    show("price_1");
}
)"),
              "1.500,00\n1.500,25\n12,50\n0,13\n1,50\n");
    // The next tests expect the usual separators.
    useSettings(u"");
}

// The user can type a value in the form in which the field shows it. The page refuses values that a window would
// refuse. Otherwise the server would refuse them, together with all other values of the request.
TEST(ClientPage, readsTextsInTheFormatOfTheirField) {
    useSettings(u"");
    // Each case becomes a column of its own in one report with one row, so a single run of Node.js
    // tries them all. `column` describes the column, and `object` the field that shows it. `value`
    // is what the row must contain afterwards, as the script prints it, or "refused" if the page
    // must show a message.
    const struct {
        const char *column, *object, *typed, *value;
    } cases[] = {
        {"type=date", "editmask.mask=\"dd.mm.yyyy\"", "1.2.2003", "2/1/03"},
        {"type=date", "editmask.mask=\"dd.mm.yyyy\"", "01022003", "2/1/03"},
        {"type=date", "editmask.mask=\"dd.mm.yyyy\"", "2003-02-01", "2/1/03"},
        {"type=date", "editmask.mask=\"dd.mm.yyyy\"", "31.2.2003", "refused"},
        {"type=date", "editmask.mask=\"dd.mm.yy\"", "08.05.4", "5/8/04"},
        {"type=date", "editmask.mask=\"yyyy-mm-dd\"", "2/1/03", "2/1/03"},
        {"type=date", "editmask.mask=\"yyyy-mm-dd\"", "02-01-03", "refused"},
        {"type=date", "editmask.mask=\"mm/yyyy\"", "5/2003", "5/3/03"},
        {"type=date", "edit.format=\"yy/mm/dd\"", "03/04/05", "4/5/03"},
        {"type=date", "edit.format=\"d mmm yyyy\"", "4 May 2003", "5/4/03"},
        {"type=date", "", "2/1/03", "2/1/03"},
        {"type=datetime", "editmask.mask=\"dd.mm.yyyy\"", "1.2.2003", "2/1/03 04:05:06"},
        {"type=datetime", "editmask.mask=\"dd.mm.yyyy hh:mm\"", "1.2.2003", "2/1/03"},
        {"type=datetime", "editmask.mask=\"dd.mm.yyyy hh:mm\"", "01022003 8.30", "2/1/03 08:30:00"},
        {"type=datetime", "editmask.mask=\"dd.mm.yyyy hh:mm\"", "01022003 8 30", "2/1/03 08:30:00"},
        {"type=datetime", "editmask.mask=\"dd.mm.yyyy hh:mm\"", "01022003 16:53 23:27", "refused"},
        {"type=datetime", "edit.format=\"yyyy-mm-dd\"", "2003-02-01", "2/1/03 04:05:06"},
        {"type=decimal(2)", "editmask.mask=\"#,##0\"", "12.50", "12"},
        {"type=decimal(2)", "editmask.mask=\"0%\"", "7.5", "0.07"},
        {"type=time", "editmask.mask=\"hh:mm\"", "1122", "11:22:00"},
        {"type=time", "editmask.mask=\"hh:mm\"", "noon", "refused"},
        {"type=date", "", "10:11:12", "refused"},
        {"type=date", "", "31/12/2001", "12/31/01"},
        {"type=date", "", "3/5/1901", "3/5/01"},
        {"type=date", "", "3/4/0126", "refused"},
        {"type=decimal(2)", "editmask.mask=\"$###,##0.00\"", "$1,234.567", "1234.57"},
        {"type=decimal(2)", "editmask.mask=\"##0.00\"", "1234", "refused"},
        {"type=decimal(4)", "editmask.mask=\"##0.0%\"", "25", "0.25"},
        {"type=decimal(4)", "editmask.mask=\"##0.0%\"", "12.5%", "0.125"},
        {"type=number", "edit.format=\"#,##0.0;(#,##0.0)\"", "(1,000.5)", "-1000.5"},
        {"type=number", "edit.format=\"0.00;0.00-\"", "12.50-", "-12.5"},
        {"type=number", "edit.format=\"0.00;0.00-\"", "12.-", "refused"},
        {"type=decimal(2)", "", "2.567", "2.57"},
        {"type=decimal(2)", "", "-0.005", "-0.01"},
        {"type=decimal(0)", "", "4111111111111111", "4111111111111111"},
        {"type=decimal(2)", "", "12,345,678,901,234,567.895", "12345678901234567.9"},
        {"type=decimal(2)", "edit.format=\"#,##0.00\"", "12345678901234567.89", "12345678901234567.89"},
        {"type=decimal(2)", "editmask.mask=\"####################\"", "12345678901234567", "refused"},
        {"type=long", "", "5000000000", "refused"},
        {"type=char(5)", "", "much too long", "refused"},
        {"type=char(9)", "edit.case=upper", "abc", "ABC"},
        {"type=char(9)", "editmask.mask=\"AA-##\"", "ab-12", "AB12"},
        {"type=char(9)", "editmask.mask=\"AA-##\"", "AB1", "AB1"},
        {"type=char(9)", "editmask.mask=\"AA-##\"", "12-AB", "refused"},
        {"type=char(9)", "editmask.mask=\"AA-##\"", "", "null"},
        {"type=char(1) values=\"Red\tr/Green\tg/\"", "edit.codetable=yes edit.validatecode=yes", "", "refused"},
        {"type=char(5) values=\"Free\tnull!/\"", "edit.codetable=yes edit.validatecode=yes", "Free", "null"},
        {"type=char(9)", "editmask.mask=\"+49 ###\"", "+49 123", "123"},
        {"type=char(14)", "editmask.mask=\"(###) ###-####\"", "212 555 1234", "2125551234"},
        {"type=char(14)", "editmask.mask=\"(###) ###-####\"", "212/555.1234", "2125551234"},
        {"type=char(14)", "editmask.mask=\"(###) ###-####\"", "212 555 12345", "refused"},
        {"type=char(14)", "editmask.mask=\"(###) ###-####\"", "+49 170 5551234", "refused"},
        {"type=char(14)", "editmask.mask=\"#############\"", "4 006381 333931", "4006381333931"},
        {"type=char(9)", "editmask.mask=\"**-**\"", "a/-b c", "refused"},
        {"type=char(9)", "editmask.mask=\"AA-****\"", "de-12", "DE12"},
        {"type=char(9)", "editmask.mask=\"AA-****\"", "de--12", "DE-12"},
        {"type=char(9)", "editmask.mask=\"Nr. ***\"", ".5", ".5"},
        {"type=char(9)", "editmask.mask=\"+49 *******\"", "+1 555", "refused"},
        {"type=char(9)", "editmask.mask=\"A-####/##\"", "R-7110/26", "R711026"},
        {"type=char(9)", "editmask.mask=\"A-####/##\"", "R-711/26", "refused"},
        {"type=char(9)", "editmask.mask=\"+49 ###\"", "123", "123"},
        {"type=char(1) values=\"Red\tr/Green\tg/\"", R"(editmask.mask="X" editmask.codetable=yes)", "Green", "g"},
        {"type=char(1) values=\"Red\tr/Green\tg/\"", R"(editmask.mask="X" editmask.codetable=yes)", "Blue", "refused"},
    };
    std::string columns, objects, values, script, expected;
    // The number is the id of the field and also the position of the column. So the script can
    // find the stored value as htmlvx.rows[0][number].
    for (int number = 1; const auto& [column, object, typed, value] : cases) {
        const std::string id = std::to_string(number++), type(column), name = "c" + id;
        // "type=datetime" begins with "type=date" too. So the choice of the first value has to
        // test for datetime before it uses isDate.
        const bool isDate = type.starts_with("type=date");
        columns += " column=(" + type + " name=" + name + " dbname=\"" + name + "\")";
        objects += " column(name=" + name + " band=detail id=" + id +
                   R"( x="1" y="1" width="9" height="9" tabsequence=10 )" + object + ")";
        // The first values show which parts a field keeps if its mask does not contain them.
        // "5/2003" in mm/yyyy keeps day 3 of 2001-05-03 and gives 5/3/03. "1.2.2003" in dd.mm.yyyy
        // keeps the time 04:05:06 of a datetime.
        values += type == "type=datetime" ? "2001-05-03 04:05:06, " : isDate ? "2001-05-03, " : "null, ";
        // Replaces the six characters "null, " that were just added for this column.
        if (type == "type=time") values.replace(values.size() - 6, 6, "04:05:06, ");
        // The typed text is put between quotes without escaping, so the cases must not contain
        // double quotes or backslashes.
        script += "tried(\"" + name + "\", \"" + typed + "\", " + id + ");\n";
        expected += name + " " + value + "\n";
    }
    const std::string definition =
        "release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) table(" + columns + ") data(" +
        values + ")" + objects;
    // The temporary text lives until the page has been constructed, which is long enough for
    // compiling the definition.
    const Page page({}, Text16(fromUtf8(definition).view()).c_str());
    // JavaScript uses the last declaration of a function, so this alert() replaces the one of the
    // simulated browser and only notes the refusal. After each case, the control and the two flags
    // are reset. Otherwise a refused value would hold back the next fields, as it does for a real
    // user.
    const std::string said = runScript(page.scripts() +
                                       uR"(
var isRefused, sent = "";
function alert() { isRefused = true; }
function tried(name, text, column) {
    isRefused = false;
    type(name + "_0", text);
    console.log(name, isRefused ? "refused" : String(htmlvx.rows[0][column]));
    htmlvx.control = null;
    htmlvx.isChanged = htmlvx.isRefused = false;
}
)" + Text16(fromUtf8(script).view()) + u"console.log(htmlvx.fullContext(''));");
    const std::size_t context = said.find("(htmlvx");
    EXPECT_EQ(said.substr(0, context), expected);
    // Without a context, substr() below would throw instead of reporting a failure.
    ASSERT_LT(context, said.size());
    // The same report now reads the request with all values that the page has accepted. A result
    // of 0 means that the server refuses none of them.
    EXPECT_EQ(vxSetHTMLAction(page.instance().handle, nullptr, fromUtf8(said.substr(context)).c_str()), 0);
}

// Makes `new Date()` without arguments always 15 June 2026, because months count from 0. Calls
// with arguments work as before. So typed dates without a year give the same result in any year.
// It has to stand before the scripts of the page.
constexpr const char16_t* june =
    uR"(Date = class extends Date {
    constructor(...parts) { parts.length ? super(...parts) : super(2026, 5, 15); }
};
)";

// The test data has an expected value for each typed text. The page must read the text as this value, or refuse it if
// the expected value is "refused". A window does the same.
TEST(ClientPage, readsTypedValuesInSeveralRegions) {
    // One text to type: the type of the column, the properties of its field, the value of the row
    // before typing, the text, and the expected value or "refused".
    struct Typed {
        std::string column, field, before, typed, value;
    };
    // Cases are grouped by region, because the region applies to a whole page. Each group becomes
    // one report and one run of Node.js.
    std::map<std::string, std::vector<Typed>> regions;
    // In the test data, a null pointer as the value means that the page must refuse the text.
    for (const auto& [region, type, typed, value] : typedValues)
        regions[region].push_back({type, "", "null", typed, value ? value : "refused"});
    for (const auto& [region, column, field, before, typed, value] : typedInFormats)
        regions[region].push_back({column, field, before, typed, value ? value : "refused"});

    const std::string mask = "editmask.mask=\"yyyy-mm-dd\"";
    // The field has the same mask in both regions, but the usual order of the region helps to read
    // other texts. "022924" is month, day and year for Americans, while the German page refuses
    // it. "12.3.1980" is 12 March in Germany and refused in the American page. "29.2.25" is
    // refused in both, because 2025 has no 29 February.
    const struct {
        const char *typed, *american, *german;
    } inMask[] = {
        {"29.2.24", "2024-02-29", "2024-02-29"},  {"2024-2-29", "2024-02-29", "2024-02-29"},
        {"20240229", "2024-02-29", "2024-02-29"}, {"240229", "2024-02-29", "refused"},
        {"201129", "2020-11-29", "refused"},      {"022924", "2024-02-29", "refused"},
        {"29.2.25", "refused", "refused"},        {"25-07-04", "refused", "refused"},
        {"31-04-25", "refused", "refused"},       {"99-12-31", "1999-12-31", "1999-12-31"},
        {"20029-3-4", "refused", "refused"},      {"12.3.1980", "refused", "1980-03-12"},
    };
    for (const auto& [typed, american, german] : inMask) {
        regions["en_US"].push_back({"date", mask, "null", typed, american});
        regions["de_DE"].push_back({"date", mask, "null", typed, german});
    }

    // The point usually separates thousands in Germany. With four decimals in the mask, "1.0850"
    // is still read as 1.085. With only two decimals in the mask, it is refused.
    regions["de_DE"].push_back({"decimal(4)", "editmask.mask=\"#,##0.0000\"", "null", "1.0850", "1.085"});
    regions["de_DE"].push_back({"decimal(4)", "editmask.mask=\"#,##0.00\"", "null", "1.0850", "refused"});

    for (const auto& [region, all] : regions) {
        // The region has to be set before the settings are read again, and the page has to be made
        // after both.
        setenv("LC_ALL", region.c_str(), 1);
        useSettings(u"");
        std::string columns, objects, values, script, expected;
        for (int number = 1; const auto& [column, field, before, typed, value] : all) {
            const std::string id = std::to_string(number++), name = "c" + id;
            columns += " column=(type=" + column + " name=" + name + " dbname=\"" + name + "\")";
            values += before + ", ";
            objects += " column(name=" + name + " band=detail id=" + id +
                       R"( x="1" y="1" width="9" height="9" tabsequence=10 )" + field + ")";
            script += "tried(\"" + typed + "\", " + id + ");\n";
            // The typed text stands in each line, so a difference in the output shows which case
            // has failed.
            expected += typed + " is " + value + "\n";
        }
        const std::string definition =
            "release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) table(" + columns +
            ") data(" + values + ")" + objects;
        // Dates and times are objects, which plainText() turns into text. Its ":000000" is
        // removed, because the expected values have no fractions of a second. As in the test
        // above, the state of the page is reset after each case, so that a refused value does not
        // affect the next one.
        EXPECT_EQ(runScript(june + Page({}, Text16(fromUtf8(definition).view()).c_str()).scripts() + uR"(
var isRefused;
function alert() { isRefused = true; }
function tried(text, column) {
    isRefused = false;
    type("c" + column + "_0", text);
    var value = htmlvx.rows[0][column];
    if (value && value.plainText) value = value.plainText().replace(":000000", "");
    console.log(text + " is " + (isRefused ? "refused" : value));
    htmlvx.control = null;
    htmlvx.isChanged = htmlvx.isRefused = false;
}
)" + Text16(fromUtf8(script).view())),
                  expected)
            << region;
    }
    // Here the tests go back to one fixed region, whatever the environment contained before.
    setenv("LC_ALL", "C.UTF-8", 1);
    useSettings(u"");
}

// The user types, deletes or replaces one character of a value. If the page accepts the result, the row must contain
// what the field shows.
TEST(ClientPage, acceptsCorrectionsOfASingleCharacter) {
    // Counts the accepted corrections of all regions. It is needed because a page that refuses
    // everything would otherwise pass.
    int taken = 0;
    for (const char* const region : correctedIn) {
        setenv("LC_ALL", region, 1);
        useSettings(u"");
        std::string columns, objects, values;
        // As above, the number connects the column, the field and the control. Here it is also the
        // way back from a printed line to its case.
        for (int number = 1; const auto& [type, look, value] : corrections) {
            const std::string id = std::to_string(number++), name = "c" + id;
            columns += " column=(type=" + std::string(type) + " name=" + name + " dbname=\"" + name + "\")";
            values += std::string(value) + ", ";
            objects += " column(name=" + name + " band=detail id=" + id +
                       R"( x="1" y="1" width="9" height="9" tabsequence=10 )" + look + ")";
        }
        const std::string definition =
            "release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) table(" + columns +
            ") data(" + values + ")" + objects;
        // correct() sets the field to its old value, enters it, changes one character at `at`, and
        // leaves it. `isDeleted` is 0 or 1 and is added to the position: "" with 1 deletes, "2"
        // with 0 inserts, and "2" with 1 replaces. isWatched is cleared so that the page adds its
        // listeners again, which fills `heard`. The text is noted before onChange, because the
        // page may then format it anew. At the end, the row gets its old value back, so
        // corrections do not add up.
        std::istringstream said(runScript(june + Page({}, Text16(fromUtf8(definition).view()).c_str()).scripts() + uR"(
var isRefused;
function alert() { isRefused = true; }
function correct(column, at, isDeleted, typed) {
    var control = controls["c" + column + "_0"], before = htmlvx.rows[0][column], heard = {};
    control.addEventListener = function (event, told) { heard[event] = told; };
    isRefused = control.isWatched = false;
    htmlvx.showValue(htmlvx.gobs["c" + column], 0, before);
    fire(control.name, "onFocus");
    control.selectionStart = control.selectionEnd = at;
    heard.beforeinput({});
    control.value = control.value.substring(0, at) + typed + control.value.substring(at + isDeleted);
    heard.input({ inputType: typed ? "insertText" : "deleteContentForward", data: typed });
    var seen = control.value;
    fire(control.name, "onChange");
    fire(control.name, "onBlur");
    var value = htmlvx.rows[0][column];
    if (seen != "" && !isRefused) console.log([column, seen, value.plainText ? value.plainText() : value].join("\t"));
    htmlvx.control = null;
    htmlvx.isChanged = htmlvx.isRefused = false;
    htmlvx.rows[0][column] = before;
}
for (var column = 1; column < htmlvx.cols.length; column++)
    for (var at = 0; at < 11; at++)
        for (var typed of ["", "2"])
            for (var isDeleted of [0, 1]) correct(column, at, isDeleted, typed);
)"));
        std::string column, seen, stored;
        // Each line has three parts: the column and the text with a tab after them, then the
        // stored value up to the end of the line. The loop ends when one of them cannot be read.
        while (std::getline(std::getline(std::getline(said, column, '\t'), seen, '\t'), stored)) {
            // Columns count from 1, but the array counts from 0.
            const auto& [type, look, value] = corrections[std::stoul(column) - 1];
            EXPECT_TRUE(isWhatStandsThere(stored, seen, look))
                << region << ", " << type << ' ' << look << ": " << seen << " became " << stored;
            ++taken;
        }
    }
    EXPECT_GT(taken, 2000);  // otherwise, the pages refuse too many corrections
    setenv("LC_ALL", "C.UTF-8", 1);
    useSettings(u"");
}

// Returns a date, perhaps with a time, as typed by users who are used to the date format of another field or region.
std::string anyDate(std::mt19937& random) {
    // Returns a number from 0 to count - 1, so `count` must be above 0.
    const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const std::string marks[] = {".", "/", "-", " ", ""};
    const std::string& mark = marks[below(5)];
    // Day and month are chosen separately, so dates such as 31 February occur too. Then the window
    // and the page must both refuse the text or read it in the same way. The year has four digits,
    // from 1900 to 2099, or two, from 10 to 99.
    std::string parts[] = {std::to_string(1 + below(31)), std::to_string(1 + below(12)),
                           std::to_string(below(2) ? 1900 + below(200) : 10 + below(90))};
    // Without a mark between the parts, single digits must get a zero, or nobody could tell where
    // a part ends. With a mark, half of them get one.
    for (std::string& part : parts)
        if (part.size() < 2 && (mark.empty() || below(2))) part.insert(0, 1, '0');
    std::ranges::shuffle(parts, random);
    // Two of the five entries are empty, so about two of five texts have no time. Without a mark,
    // the time follows directly: 18, 05 and 96 can become "1805960930".
    const std::string times[] = {"", "", " 09:30", " 9:30", mark.empty() ? "0930" : " 0930"};
    return parts[0] + mark + parts[1] + mark + parts[2] + times[below(5)];
}

// The user types the same dates and times into a window and a web page of the same report. Both must read the same
// values.
//
// For a long run: ORVEX_STEPS=1000 ORVEX_SEED=7 test_web_script --gtest_filter=*readsDatesAsAWindowDoes
TEST(ClientPage, readsDatesAsAWindowDoes) {
    // These texts are tried in each run. They include dates without a year or without a day, times
    // alone, impossible dates and times, and texts with too many digits.
    std::vector<std::string> typed = {
        "5/18",       "18.5.",      "18.5",        "18-5",          "13/5",      "5/13",         "31/4",
        "5/1996",     "180596",     "051896",      "960518",        "18051996",  "05181996",     "19960518",
        "20070131",   "310125",     "290225",      "123",           "12345",     "1234567",      "18 May",
        "May 18",     "18 May 96",  "5/18/96",     "18/5/96",       "96/5/18",   "2031/4/25",    "31.4.25",
        "1.2.3",      "32.5.25",    "5/18/20266",  "May 1996",      "Mon 18.5.", "18.5.96 10",   "18.5.96 0:00",
        "18.5. 9:30", "180596 930", "180596T0930", "18.5.96 09:30", "9:30",      "9.30",         "930",
        "0930",       "9",          "93015",       "093015",        "9:30 pm",   "9 pm",         "13 pm",
        "24:00",      "10 15 20",   "10:15:20.5",  "12:60",         "0 1 2 3",   "1996-05-18 0", "18/5/96, 23:59"};
    // The same seed gives the same texts again with the same standard library, so a failure can be
    // repeated. Without the variables, the seed is 1, and 40 random texts are added.
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    for (unsigned i = givenNumber("ORVEX_STEPS", 40); i > 0; --i) typed.push_back(anyDate(random));
    // The day must be the same as in `june`. Otherwise the window and the page would add different
    // years or days to texts that lack them.
    const VX_DATETIME today = *makeDate(2026, 6, 15);
    setClock(&today);
    for (const char* region :
         {"en_US", "en_GB", "en_CA", "de_DE", "de_CH", "fr_FR", "nl_NL", "it_IT", "es_ES", "pt_BR", "sv_SE",
          "da_DK", "fi_FI", "pl_PL", "cs_CZ", "hu_HU", "lt_LT", "bg_BG", "tr_TR", "ja_JP", "zh_CN", "ko_KR"}) {
        setenv("LC_ALL", region, 1);
        useSettings(u"");
        // The six columns start as null. The first three have no format of their own and use that
        // of the region. The last three have fixed formats, so that a text can contradict the
        // format of its field.
        const Page page({},
                        u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0)"
                        uR"( table(column=(type=date name=a dbname="a") column=(type=time name=b dbname="b"))"
                        uR"( column=(type=datetime name=c dbname="c") column=(type=date name=d dbname="d"))"
                        uR"( column=(type=datetime name=e dbname="e") column=(type=datetime name=f dbname="f")))"
                        u" data(null, null, null, null, null, null)"
                        uR"( column(name=a band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10))"
                        uR"( column(name=b band=detail id=2 x="9" y="0" width="9" height="9" tabsequence=20))"
                        uR"( column(name=c band=detail id=3 x="18" y="0" width="9" height="9" tabsequence=30))"
                        uR"( column(name=d band=detail id=4 x="27" y="0" width="9" height="9" tabsequence=40)"
                        uR"( edit.format="yyyy-mm-dd"))"
                        uR"( column(name=e band=detail id=5 x="36" y="0" width="9" height="9" tabsequence=50)"
                        uR"( edit.format="dd.mm.yy hh:mm"))"
                        uR"( column(name=f band=detail id=6 x="45" y="0" width="9" height="9" tabsequence=60)"
                        uR"( edit.format="mm/dd/yyyy hh:mm"))");
        const VX_HANDLE report = page.instance().handle;
        // The scripts are made before the window changes any value, so the page starts with null
        // in each column. tried() also sets the value to null before it types, so no result
        // depends on the text before it.
        Text16 script = june + page.scripts() +
                        uR"(
var isRefused;
function alert() { isRefused = true; }
function tried(text, column) {
    htmlvx.rows[0][column] = null;
    isRefused = false;
    type("abcdef".charAt(column - 1) + "_0", text);
    var value = htmlvx.rows[0][column];
    console.log(text + " " + column + " " + (isRefused ? "refused" : value.plainText()));
    htmlvx.control = null;
    htmlvx.isChanged = htmlvx.isRefused = false;
}
)";
        std::string expected;
        // One loop enters the text in the window and adds the matching call to the script. So the
        // lines of both outputs have the same order.
        for (const std::string& text : typed)
            for (int column = 1; column <= 6; ++column) {
                const std::string number = std::to_string(column);
                RowSet& rows = *page.instance().rows.set;
                vxSetCurrentRowCol(report, 1, column);
                vxSetCurrentText(report, fromUtf8(text).c_str());
                const bool isTaken = vxOpAcceptText(report) == 1;
                const Value value = rows.value(rows.rows()[0], column);
                const auto* moment = std::get_if<VX_DATETIME>(&value);
                // If a text is taken but leaves no date or time in the row, it counts as refused
                // too. plainText() gets the parts that belong to the type of the column, so a date
                // is compared without a time.
                const Text told = isTaken && moment ? plainText(*moment, partsOf(rows.type(column))) : u"refused";
                expected += text + ' ' + number + ' ' + toUtf8(told) + '\n';
                // Empties the field again, so that the next text starts from null and not from a
                // value or a refused text.
                vxSetCurrentText(report, u"");
                vxOpAcceptText(report);
                script += fromUtf8("tried(\"" + text + "\", " + number + ");\n").view();
            }
        EXPECT_EQ(runScript(script), expected) << region;
    }
    // The clock, the region and the settings are shared by all tests, so each of them is put back.
    setClock(nullptr);
    setenv("LC_ALL", "C.UTF-8", 1);
    useSettings(u"");
}

// A field shows fewer digits of a number than its row contains. If the user only visits the field, the number in the
// row does not change. If the user types the shown digits again, the row gets the number with these digits.
TEST(ClientPage, acceptsANumberThatIsTypedAgain) {
    useSettings(u"");
    const Page page({},
                    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0)"
                    uR"( table(column=(type=number name=a dbname="a")) data(12.345))"
                    uR"( column(name=a band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10)"
                    u" format=\"0.00\" edit.format=\"0.00\")");
    // The field shows 12.35 for 12.345. The text is 12.35 again at the end of each attempt, so
    // onChange is never fired, as in a browser that compares the text at both ends. The page must
    // learn from the input events what has happened. Deleting the 5 and typing it again, or
    // undoing, keeps 12.345. Typing the number from its first digit stores 12.35. This attempt
    // comes last, because it changes the row.
    EXPECT_EQ(runScript(page.scripts() + uR"(
var control = controls.a_0, heard;
control.value = "12.35";
control.addEventListener = function (event, told) { heard = told; };
function press(steps) {
    fire("a_0", "onFocus");
    for (var [value, inputType, data] of steps) {
        control.value = value;
        heard({ inputType: inputType, data: data });
    }
    if (control.value != "12.35") fire("a_0", "onChange");
    fire("a_0", "onBlur");
    console.log(htmlvx.rows[0][1], control.value);
}
press([]);
press([["12.3", "deleteContentBackward"], ["12.35", "insertText", "5"]]);
press([["", "deleteContentBackward"], ["12.35", "historyUndo"]]);
press([["1", "insertText", "1"], ["12", "insertText", "2"], ["12.35", "insertText", "5"]]);
)"),
              "12.345 12.35\n12.345 12.35\n12.345 12.35\n12.35 12.35\n");
}

TEST(ClientPage, keepsTheCaretWhenLettersBecomeCapitals) {
    // The x before the caret becomes X, and the caret must still be at 2, not at the end of the
    // text. The ß stays as it is: toUpperCase() would make "SS" of it, and the text would get
    // longer.
    EXPECT_EQ(runScript(Page().scripts() + uR"(
var control = controls.product_0;
control.setSelectionRange = function (start, end) { console.log(control.value, start, end); };
htmlvx.itemKeyPress(control, {}, 1);
control.value = "Axß";
control.selectionStart = 2;
control.onkeyup();
)"),
              "AXß 2 2\n");
}

// If the user clicks twice, the second click must not send the changes again. While a request is sent, fields accept no
// input, because it would be lost. If the user comes back to the page, the fields accept input again.
TEST(ClientPage, sendsOneRequestAtATime) {
    const Page page;
    // The first lines replace the clock and catch the "pageshow" listeners, so they must run
    // before the page does. A second click after 700 milliseconds sends nothing, but a click 12
    // seconds later does, in case the first request was lost. After "pageshow", a click works at
    // once. "SaveAs" leaves the fields usable, because the page may stay open after it.
    EXPECT_EQ(runScript(uR"(var shown = [], now = 1000000, RealDate = Date;
Date = function () { this.getTime = function () { return now; }; };
globalThis.addEventListener = function (event, heard) { if (event == "pageshow") shown.push(heard); };
)" + page.scripts() + uR"(
function click(later) {
    now += later;
    var sent = false;
    document.htmlvx_submitForm.submit = function () { sent = true; };
    fire("save", "onClick");
    return sent;
}
console.log(click(0), click(700), click(12000), click(100), document.htmlvx_dataForm.inert);
for (var i = 0; i < shown.length; i++) shown[i]();
console.log(document.htmlvx_dataForm.inert, click(100));
now += 12000; // an action of the site, which may answer with a file
console.log(htmlvx.performAction("SaveAs"), document.htmlvx_dataForm.inert);
now += 12000; // a report within this one has no state of its own
var within = new HTVX_OrvexClass("within", htmlvx.submitForm, htmlvx.actionField, htmlvx.contextField);
console.log(within.performAction("Retrieve"), within.performAction("PageNext"));
)"),
              "true false true false true\nfalse true\ntrue false\ntrue false\n");
}

// Two users can get the same page, and the server must distinguish their requests. So each browser tab sends an
// identifier of its own, which stays the same when the tab loads the page again.
TEST(ClientPage, sendsAnIdentifierOfItsBrowserTab) {
    // The declaration of sessionStorage applies to the whole script, but it has no value until its
    // line is reached. So the first call runs as in a browser without this storage and finds no
    // identifier. Two calls with one storage give the same identifier, and a new storage, like a
    // new tab, gives another. The last output shows that the first identifier was not empty.
    EXPECT_EQ(runScript(Page().scripts() + uR"(
function visitor() {
    var said = /\(p(\w+)\)\)$/.exec(htmlvx.fullContext("Update"));
    return said && said[1].length > 6 && said[1];
}
var none = visitor();
var sessionStorage = {}, first = visitor(), again = visitor();
sessionStorage = {};
console.log(none, first == again, visitor() != first, !first);
)"),
              "null true true false\n");
}

// The user can go back to a page with a new row, and enter other values there, which become another row. The page sends
// how often this has happened. If a request is only repeated, the number stays the same, so the row is not added twice.
TEST(ClientPage, countsHowOftenTheUserEntersOtherValuesInANewRow) {
    // A pair such as (1 2) contains the index of the new row and its count. Row 0 is not new, so
    // it gets no pair. Type 2 means that the user went back or forward, and type 0 is an ordinary
    // visit, which shows that an answer has arrived. Entering "nail" again after an answer counts
    // as another row. Sending it again without an answer keeps the number. A correction from
    // "nail" to "screw" before an answer also raises it, from 4 to 5.
    EXPECT_EQ(runScript(Page().scripts() + uR"(
function turns(product) {
    htmlvx.rows[1][0].itemStatus = 2;
    if (product) htmlvx.setItem(0, 2, product), htmlvx.setItem(1, 2, product);
    return /(\(\d+ \d+\))*$/.exec(htmlvx.fullContext("Update"))[0] || "none";
}
console.log(["", "nail", "nail", "screw", "screw", "nail"].map(turns).join(" "));
var sessionStorage = {};
function makeAnew(type) {
    performance = { navigation: { type: type } };
    VX_CountAnswer();
    htmlvx.rows[1] = new HTVX_RowClass("", 2);
}
makeAnew(2);
console.log(["nail", "nail", "screw", "nail"].map(function (product) {
    var sent = turns(product);
    makeAnew(2); // no answer came, and she goes back
    var again = turns(product);
    makeAnew(0); // here it is
    makeAnew(2);
    return sent + " " + again;
}).join(", "));
console.log(turns("nail"), turns("screw")); // corrected before an answer came
makeAnew(0);
makeAnew(2);
console.log(turns("screw"));
)"),
              "none none none (1 1) (1 1) (1 2)\nnone none, (1 1) (1 1), (1 2) (1 2), (1 3) (1 3)\n"
              "(1 4) (1 5)\n(1 6)\n");
}

// If the user drags a text into a field, some browsers insert it before the field has the focus, and report no change.
// So the script of the page has to notice the text itself. It must ignore fields that do not belong to the report, such
// as the search field of the web site.
TEST(ClientPage, noticesTextThatIsDraggedIntoAFieldOfTheReport) {
    useSettings(u"");
    // drop() changes the text without any focus and then calls only the input listener of the
    // document. The page can recognize its own fields by their handler. For the other two fields,
    // a wrong reaction would print "changed".
    const std::string said = runScript(Page().scripts() +
                                       uR"(
window.htmlvx = htmlvx;
function drop(name, handler) {
    var control = controls[name] || { value: "" };
    control.value = "7";
    control.getAttribute = function () { return handler; };
    control.onchange = function () { controls[name] ? fire(name, "onChange") : console.log("changed"); };
    document.heard.input({ target: control, inputType: "insertFromDrop" });
}
drop("quantity_0", "htmlvx.itemChange(this, 0, 'quantity');");
drop("search", "this.form.submit();");
    drop("amount", "cart.itemChange(this);");
    fire("save", "onClick");
)");
    // The output must begin with the request. This proves that the fields of the site were left
    // alone.
    EXPECT_TRUE(said.starts_with("Update ")) << said;
    EXPECT_NE(said.find("((3 0 '7'))"), said.npos) << said;
}

TEST(ClientPage, requiresValuesInNewRows) {
    const Page page;
    // The row is added after the two others, so its fields end in _2. The first save must stop
    // with a message, although the user has not entered the new row. Once the required quantity is
    // there, the second save is sent.
    vxOpInsertRow(page.instance().handle, 0, 0);
    EXPECT_EQ(runScript(page.scripts() + uR"(
document.htmlvx_submitForm.submit = function () { console.log("sent"); };
fire("save", "onClick");
type("quantity_2", "7");
fire("save", "onClick");
)"),
              "alert: Value required for this item.\nsent\n");
}

TEST(ClientPage, keepsLineBreaks) {
    // The rows contain two kinds of line breaks, but a browser reports "\n" for both. Typing the
    // same lines must therefore not count as a change, so the count is 0. When a third line is
    // added, each row keeps its own kind of line break. The computed field shows the breaks as
    // spaces.
    const Page page({},
                    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0)"
                    uR"(table(column=(type=char(90) name=a dbname="a")) data("one~r~ntwo", "one~ntwo"))"
                    uR"(column(name=a band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10))"
                    uR"_(compute(name=b band=detail expression="upper(a)" x="9" y="0" width="9" height="9"))_");
    EXPECT_EQ(runScript(page.scripts() + uR"(
for (var text of ["one\ntwo", "one\ntwo\nthree"]) {
    type("a_0", text);
    type("a_1", text);
    console.log(JSON.stringify([htmlvx.rows[0][1], htmlvx.rows[1][1], htmlvx.modifiedCount]));
}
show("b_0", "b_1");
)"),
              R"(["one\r\ntwo","one\ntwo",0]
["one\r\ntwo\r\nthree","one\ntwo\nthree",2]
ONE TWO THREE | ONE TWO THREE
)");
}

TEST(ClientPage, worksWithQuotesAndSpacesInObjectNames) {
    useSettings(u"");
    const Page page({},
                    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0)"
                    uR"(table(column=(type=long name=a dbname="a")) data(1))"
                    uR"(column(name="ann's 1st" band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10))"
                    uR"(compute(name="it's" band=detail expression="a + 1" x="9" y="0" width="9" height="9"))");
    // The control is replaced by a list of two elements, as a page has when two elements share a
    // name. Both must show the result 7 + 1 = 8.
    EXPECT_EQ(runScript(page.scripts() + uR"(
controls["it's_0"] = [controls["it's_0"], { style: {} }];
type("ann's 1st_0", "7");
console.log(controls["it's_0"][0].value, controls["it's_0"][1].value);
)"),
              "8 8\n");
}

// The browser also computes a field that uses no column, such as `rate`, if other fields use this field. Values that
// only the server can compute are left to the server.
TEST(ClientPage, computesFieldsOnWhichOtherFieldsDepend) {
    const Page page({},
                    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=20)"
                    uR"(table(column=(type=long name=a dbname="a" validation="total > 0")) data(1, 2))"
                    uR"(column(name=a band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10))"
                    uR"(compute(name=double band=detail expression="total * 2" x="9" y="0" width="9" height="9"))"
                    uR"(compute(name=more band=detail expression="a * Rate" x="9" y="0" width="9" height="9"))"
                    uR"_(compute(name=total band=summary expression="sum(a)" x="0" y="0" width="9" height="9"))_"
                    uR"(compute(name=rate band=summary expression="1.5" x="0" y="0" width="9" height="9"))");
    // The column refers to "Rate", while the field is named "rate", so case must not matter. The
    // new value is 4 * 1.5 = 6.
    EXPECT_EQ(runScript(page.scripts() + u"type('a_0', '4'); show('a_0', 'more_0');"), "4 | 6\n");
}

TEST(ClientPage, findsRowsThatAreSideBySide) {
    // Rows 0 and 1 stand in the first line, and row 2 in the second. The number in right_1 is that
    // of the row and not of the line, so the change must belong to row 1. The table has no key, so
    // the list of keys in the request is empty.
    const Page page({},
                    u"release 10; orvex(units=1 rows_per_detail=2) header(height=0) detail(height=20) summary(height=0)"
                    uR"(table(column=(type=long name=a dbname="a")) data(1, 2, 3))"
                    uR"(column(name=left band=detail id=1 x="0" y="0" width="9" height="9" row_in_detail=1))"
                    uR"(column(name=right band=detail id=1 x="9" y="0" width="9" height="9" row_in_detail=2))");
    const std::string said = runScript(page.scripts() + u"type('right_1', '7'); console.log(htmlvx.fullContext());");
    EXPECT_NE(said.find("((ModifyRow 1 () ((1 0 '7')))"), said.npos) << said;
}

TEST(ClientPage, usesTheFormatsOfTheRegion) {
    // The amount is 3 * 1234.5 = 3703.5 with German separators. "02/03/2007" is still 3 February,
    // because the field has its own mask mm/dd/yyyy. Only the name of the month follows the
    // region.
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\nsLocale=de_DE\nsCurrency=EUR\niCurrency=3");
    const Page page;
    const std::string said = runScript(page.scripts() +
                                       uR"(
type("price_0", "1.234,5");
type("since_0", "02/03/2007");
show("price_0", "amount_0", "since_0");
console.log(VX_FormatNumber("[currency]", -1234.5), VX_FormatDate("[general]", VX_DateParse("5. Mai 2007")));
console.log("weeks begin on day " + VX_Intl.firstWeekday);
)");
    // Resets the settings before the comparison, so later tests do not depend on its result.
    useSettings(u"");
    EXPECT_EQ(said, "1.234,50 | 3.703,50 | 3. Februar 2007\n(EUR1.234,50) 05.05.2007\nweeks begin on day 1\n");
}

TEST(ClientPage, callsFunctionsOfThePageAuthor) {
    const Page page({.clientScriptable = true});
    // The functions of the author get rows that count from 1, while the names of the controls
    // count from 0. Result 1 of htmlvx_ItemChanged refuses the 7, and result 1 of htmlvx_ItemError
    // suppresses the message. Result 0 accepts the 8. After result 2, the 9 is gone without an
    // error, and after result 3 of the error function, so is the x: the field shows 8. The button
    // prints its name but sends nothing, because its function returns 1.
    EXPECT_EQ(runScript(page.scripts() + uR"(
window.htmlvx_ItemChanged = function (row, column, text) {
    console.log(row, column, text);
    return text == "7" ? 1 : 0;
};
window.htmlvx_ItemError = function () { return 1; };
type("quantity_0", "7");
type("quantity_0", "8");
window.htmlvx_ItemChanged = function () { return 2; };
type("quantity_0", "9");
window.htmlvx_ItemError = function () { return 3; };
type("quantity_0", "x");
show("quantity_0");
window.htmlvx_ButtonClicking = function (row, name) { console.log(name); return 1; };
fire("save", "onClick");
htmlvx.SetItem(2, "quantity", 9);
console.log(htmlvx.GetItem(1, "quantity"), htmlvx.GetItem(2, 3), htmlvx.modifiedCount, htmlvx.sortString);
)"),
              "1 quantity 7\n1 quantity 8\n8\nsave\n8 9 2 line A\n");
}

// held() prints how many entries a list has and which one is selected. choose() acts like a user
// with a mouse. The page can fetch the long list on onMouseDown or onFocus, so the entry is looked
// up only after both.
constexpr const char16_t* lists =
    uR"js(
function held(name) {
    var options = controls[name].options, chosen = options[controls[name].selectedIndex];
    console.log(options.length, chosen.value, chosen.text);
}
function choose(name, value) {
    fire(name, "onMouseDown");
    fire(name, "onFocus");
    controls[name].selectedIndex = controls[name].options.findIndex((option) => option.value == value);
    fire(name, "onChange");
    fire(name, "onBlur");
}
)js";

// If a list is very long, the page contains it only once, and a script moves the list to the field that the user
// enters. The other fields keep their values, even those that are not in the list. If the page is shown again after an
// error, it shows what the user had selected.
TEST(ClientPage, movesALongListToTheFieldThatTheUserEnters) {
    useSettings(u"");
    Text16 values;
    // The 26 letters and the numbers from 27 to 2000 make exactly 2000 entries. This is the 2000
    // that held() prints.
    for (char16_t letter = u'a'; letter <= u'z'; ++letter)
        values += Text16{u'T', u'o', u' ', letter, u'\t', letter, u'/'};
    for (int more = 27; more <= 2000; ++more) {
        const Text16 number = decimalText(more);
        values += u"To " + number + u'\t' + number + u'/';
    }
    // The three rows start with an entry of the list, with null, and with "other", which is not in
    // the list. The second column is only there to be refused later.
    const Page page(
        {},
        (u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0)"
         uR"( table(column=(type=long key=yes name=id dbname="id") column=(type=char(9) name=a dbname="a" values=")" +
         values +
         uR"(") column=(type=long name=n dbname="n")) data(1, "m", 1, 2, null, 2, 3, "other", 3))"
         uR"( column(name=a band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10 ddlb.limit=0 ddlb.allowedit=yes))"
         uR"( column(name=n band=detail id=3 x="90" y="0" width="90" height="18" tabsequence=20))"
         uR"_( htmlgen(browser="Mozilla/5.0 (X11; Linux)"))_")
            .c_str());
    const VX_HANDLE report = page.instance().handle;
    // Makes the page anew from the present state of the report and runs the steps in it. So the
    // second call shows what the report has kept from the request.
    const auto shown = [&](const Text16& steps) {
        const Text16 markup = markupOf(report), whole = browserWith(markup);
        EXPECT_EQ(markup.find(u"To q"), markup.rfind(u"To q")) << "the list stands in the page more than once";
        Text16 made = Text16(selects) + lists;
        for (std::size_t at = 0; (at = markup.find(u"<SELECT", at)) != markup.npos; ++at) {
            const Text16 select = markup.substr(at, markup.find(u"</SELECT>", at) - at);
            // The 14 is the length of `<SELECT NAME="`, and the names, such as a_0, have 3
            // characters.
            made += u"list(\"" + select.substr(14, 3) + u"\", \"" + scriptText(select) + u"\");\n";
        }
        const std::size_t scripts = whole.find(scriptsIn(markup));
        // The lists go between the controls and the scripts of the page. list() needs the control
        // that it replaces, and the page must already find the complete list when its scripts
        // start.
        return runScript(whole.substr(0, scripts) + made + whole.substr(scripts) + steps);
    };
    // The list moves from a_0 to a_1, and a_0 keeps only its selected entry x. For a_1, the list
    // has 2001 entries, the 2000 and the empty one. Once the list has left a_2, this field has two
    // entries, its first value and the selected d.
    const std::string said = shown(
        uR"(
for (var name of ["a_0", "a_1", "a_2"]) held(name);
choose("a_0", "x");
held("a_0");
choose("a_1", "c");
held("a_0");
held("a_1");
choose("a_2", "d");
choose("a_0", "x");
held("a_2");
choose("a_2", "other");
htmlvx.setItem(0, 2, "f");
held("a_0");
for (var name of ["a_0", "a_1"]) { // a script asks for an entry that only the list has
    controls[name].selectedIndex = -1;
    fire(name, "onChange");
    held(name);
}
type("n_0", "7");
console.log(htmlvx.fullContext("Update"));
)");
    const std::size_t context = said.find("(htmlvx"), seven = said.rfind("'7'");
    EXPECT_EQ(said.substr(0, context),
              "1 m To m\n1  \n1 other other\n2000 x To x\n1 x To x\n2001 c To c\n2 d To d\n2 f To f\n2 f To f\n"
              "2 c To c\n");
    ASSERT_LT(context, seven) << said;
    // Puts 'x' in place of the 7 for the number column. The report must refuse this request, and
    // so the page is shown again with the user's other choices. The 3 is the length of "'7'".
    const std::string refused = said.substr(context, seven - context) + "'x'" + said.substr(seven + 3);
    EXPECT_EQ(vxSetHTMLAction(report, nullptr, fromUtf8(refused).c_str()), -5);
    // The first two lists now show f and c, which the user selected before the error.
    EXPECT_EQ(shown(u"held('a_0'); held('a_1'); held('a_2');"), "2 f To f\n2 c To c\n1 other other\n");
}

// The page must notice a selected entry even if the list gets no focus, as in some browsers when the user selects the
// entry with the mouse. An empty password field is not a change, because the page never contains a password.
TEST(ClientPage, sendsOnlyWhatTheUserHasChanged) {
    const Page page;
    const VX_GOB* state = page.instance().table->column(6).shownBy;
    // Gets the handlers that a page uses for a list, and gives them to an extra control for the
    // state of the first row.
    const Text16 list = page.model().eventsOf({.section = "InputEventsWithAcceptText", .object = state, .row = 0});
    // Only onChange is fired for the list, without onFocus. The split removes the beginning of the
    // context, which contains the identifier of the tab and the signature and differs in each run.
    // After the password field has been emptied, the product is no longer in the request, but the
    // state still is.
    EXPECT_EQ(runScript(page.scripts() + u"control(\"list\", \"" + scriptText(list) + u"\");" + uR"(
controls.list.options = [{ value: "O" }, { value: "C" }];
controls.list.selectedIndex = 1;
fire("list", "onChange");
controls.product_0.type = "password";
type("product_0", "no");
console.log(htmlvx.fullContext("DeleteRow").split(" (").slice(2).join(" ("));
type("product_0", "");
console.log(htmlvx.fullContext("Update").split(" (").slice(2).join(" ("));
)"),
              "(ModifyRow 0 ((1 0 '1')) ((2 0 'NO')(6 0 'C')))(Row 0 (((1 0 '1'))))(CurrentRow 0)(CurrentCol 2))\n"
              "(ModifyRow 0 ((1 0 '1')) ((6 0 'C')))(Row 0)(CurrentRow 0)(CurrentCol 2))\n");
}

// Some kinds of pages do not offer their forms as members of `document`.
TEST(ClientPage, worksIfFormsAreNotMembersOfTheDocument) {
    Text16 scripts = Page().scripts();
    // Replaces `document` after the simulated browser has defined it and before the page uses it.
    // Forms and fields can then be found only with getElementsByName(). `forms` keeps the old
    // object, so the test can still read the action.
    scripts.insert(scripts.find(u"function alert("),
                   uR"(
var forms = document;
document = { getElementsByName: function (name) {
    return forms[name] ? [forms[name]] : controls[name] ? [controls[name]] : [];
} };
)");
    EXPECT_EQ(runScript(scripts + uR"(
type("quantity_0", "5");
show("amount_0");
htmlvx.submitForm.submit = function () { console.log(forms.htmlvx_submitForm.htmlvx_action.value); };
fire("save", "onClick");
)"),
              "7.50\nUpdate\n");
}

// Password managers fill in fields without moving the focus.
TEST(ClientPage, acceptsValuesFromPasswordManagers) {
    // The focus stays in quantity_1 while quantity_0 changes. The 8 must go to the row of its own
    // control, not to the row with the focus. Afterwards the page must still be in row 1, where
    // the 9 belongs.
    EXPECT_EQ(runScript(Page().scripts() + uR"(
fire("quantity_1", "onFocus");
controls.quantity_0.value = "8";
fire("quantity_0", "onChange");
controls.quantity_1.value = "9";
fire("quantity_1", "onChange");
fire("quantity_1", "onBlur");
console.log(htmlvx.rows[0][3], htmlvx.rows[1][3], htmlvx.currentRow);
)"),
              "8 9 1\n");
}

TEST(ClientPage, canClearASelectedEntry) {
    const Page page({},
                    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0)"
                    u"table(column=(type=char(9) name=a dbname=\"a\" values=\"x\tX/\")) data(null)"
                    uR"(column(name=a band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10 ddlb.limit=0))");
    const VX_GOB* a = page.instance().table->column(1).shownBy;
    const Text16 list = page.model().eventsOf({.section = "InputEventsWithAcceptText", .object = a, .row = 0});
    // Assigning to selectedIndex in the head of the loop selects each entry in turn. Both the
    // empty value and "null!" must store null. X is selected between them, so each of them is a
    // real change.
    EXPECT_EQ(runScript(page.scripts() + u"control(\"list\", \"" + scriptText(list) + u"\");" + uR"(
controls.list.options = [{ value: "X" }, { value: "" }, { value: "null!" }];
for (controls.list.selectedIndex of [0, 1, 0, 2]) {
    fire("list", "onChange");
    console.log(htmlvx.rows[0][1]);
}
)"),
              "X\nnull\nX\nnull\n");
}

TEST(ClientPage, offersACalendar) {
    const Page page;
    // The calendar opens with January 2007, the month of the field, and has a link for each of its
    // 31 days. 1 December 2006 is a Friday, so there are five empty cells before it if weeks begin
    // on Sunday, four from Monday and six from Saturday. The 9 is the length of `<td></td>`.
    // Later, the checks wait one millisecond, because the page may hide the calendar only after
    // the focus has moved. Input in the new field then hides it.
    EXPECT_EQ(runScript(page.scripts() + uR"(
var written = "", frame = { style: {}, contentWindow: { document: {
    open: function () {}, close: function () {}, write: function (text) { written = text; }
} } };
document.getElementById = function (id) { return id == "htmlvx_calFrame" ? frame : null; };
fire("since_0", "onFocus");
htmlvx.showCalendar(controls.since_0);
console.log(/January 2007/.test(written), (written.match(/VX_ChooseDay/g)).length, frame.style.display);
VX_TurnCalendar(-1);
console.log(/December 2006/.test(written), /<tr><td><\/td><td><\/td><td><\/td><td><\/td><td><\/td><td align=right><a [^>]*>1</.test(written));
for (VX_Intl.firstWeekday of [1, 6, 0]) {
    VX_TurnCalendar(0);
    console.log(/<\/tr><tr><th>(..)/.exec(written)[1], (/<tr>((<td><\/td>)*)<td align=right><a [^>]*>1</.exec(written)[1].length) / 9);
}
VX_ChooseDay(24);
show("since_0");

// It stays while the focus is in it, and goes when people go on to another field.
fire("since_0", "onFocus");
htmlvx.showCalendar(controls.since_0);
function leaveFor(element, then) {
    document.activeElement = element;
    fire("since_0", "onBlur");
    setTimeout(function () {
        console.log(frame.style.display);
        if (then) then();
    }, 1);
}
leaveFor(frame, function () { leaveFor(controls.price_0, function () {
    // A tap leaves one field and opens the calendar of the next one at once.
    var heard;
    controls.since_1.addEventListener = function (event, told) { heard = told; };
    document.activeElement = controls.since_1;
    VX_LeaveCalendar();
    fire("since_1", "onFocus");
    htmlvx.showCalendar(controls.since_1);
    setTimeout(function () {
        console.log(frame.style.display);
        heard({});
        console.log(frame.style.display);
    }, 1);
}); });
)"),
              "true 31 block\ntrue true\nMo 4\nSa 6\nSu 5\n24. December 2006\nblock\nnone\nblock\nnone\n");
}

TEST(ClientPage, loadsEachLibraryFileOnce) {
    // Each of the four library files replaces one group of functions. The third name is empty, so
    // this group, with VX_FormatNumber, must stand in the page itself.
    const Page page({.libraryFiles = {u"common.js", u"dates.js?a=1&b", u"", u"texts.js"}, .userFile = u"own.js"});
    const ClientScript script = page.model().WritePageScript();
    // The file of the user comes first, and the address with a question mark is kept as it is.
    EXPECT_EQ(script.files, (std::vector<Text16>{u"own.js", u"common.js", u"texts.js", u"dates.js?a=1&b"}));
    for (const char16_t* loaded : {u"function HTVX_OrvexClass", u"function VX_DateClass", u"function VX_FormatString"})
        EXPECT_EQ(script.code.find(loaded), script.code.npos) << toUtf8(loaded);
    EXPECT_NE(script.code.find(u"function VX_FormatNumber"), script.code.npos);
    // The files belong to the page script alone. If the completion of the controls named them too,
    // the browser would load them twice.
    EXPECT_TRUE(page.model().WriteControlCompletion({}).files.empty());
    // One file may contain everything. Then five equal names must give a single entry.
    const Page shared({.libraryFiles = {u"all.js", u"all.js", u"all.js", u"all.js"}, .userFile = u"all.js"});
    EXPECT_EQ(shared.model().WritePageScript().files, std::vector<Text16>{u"all.js"});
}

// The program has changed rows and has not saved them before it makes the page. With the next request, the browser
// sends these changes back to the program.
TEST(ClientPage, containsChangesThatTheProgramHasNotSaved) {
    const Page page;
    const VX_HANDLE report = page.instance().handle;
    // After the deletion, the second row is row 1 for these calls, and row 0 in the scripts. Its
    // text has a quote, a line break and a tilde, which the context and the script escape in
    // different ways. Its key becomes null, so the old key must be kept to find the row in the
    // database.
    vxOpDeleteRow(report, 1);
    vxSetItemString(report, 1, 2, u"a'b\n~");
    vxSetItemDouble(report, 1, 1, nullptr);
    vxOpInsertRow(report, 0, 0);
    const std::string context = toUtf8(page.model().WriteContext());
    // In a part such as (2 0 'x'), the first number is the column. A 1 as the second number means
    // null, so no value follows. The comparison stops before the identifier of the tab, which
    // differs in each run.
    EXPECT_EQ(
        context.substr(0, context.find("(p")),
        "(htmlvx 0)(17 (Columns 7 '47ccd048')(DeleteRow ((1 0 '1')))(ModifyRow 0 ((1 0 '2')) ((1 1 )(2 0 'a~'b~n~~')))"
        "(InsertRow 1 ((1 1 )(2 1 )(3 1 )(4 1 )(5 1 )(6 1 )(7 1 )))");
    const std::string row = toUtf8(page.model().WriteRowCreation(0).code);
    // The script shows the present values, with null as the key, but the first argument still
    // names the row by its old key 2.
    EXPECT_NE(
        row.find("htmlvx.rows[0] = new HTVX_RowClass( \"((1 0 '2'))\",0,null,\"a'b\\n~\",4,2000.00,null,\"C\",null);"),
        std::string::npos)
        << row;
    EXPECT_NE(row.find("htmlvx.rows[0][0].original[1] = 2;"), std::string::npos) << row;
    // Without the data context, the page must not contain any of the changes, only the report and
    // its generation.
    EXPECT_EQ(toUtf8(Page({.switches = {.disableDataContext = true}}).model().WriteContext()), "(htmlvx 0)(17 )");
}

// The report makes a complete web page. When the user types into this page and saves, the browser sends the typed
// values, and they are stored in the rows of the report.
TEST(ClientPage, sendsTypedValuesToTheReport) {
    useSettings(u"");
    const Page page;
    const VX_HANDLE report = page.instance().handle;
    // A null pointer or an empty text means that all properties were accepted. The text belongs to
    // the library, so it is freed after the comparison.
    const char16_t* mistake = vxModify(report,
                                       u"orvex.htmlvx='yes' orvex.htmlgen.selflink='/orders' save.enabled='yes' "
                                       u"orvex.htmlgen.browser='Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)'");
    EXPECT_EQ(toUtf8(mistake ? mistake : u""), "");
    vxStgFree(report, mistake);
    std::string sent = runScript(browserWith(markupOf(report)) +
                                 uR"(
type("quantity_1", "7");
type("price_0", "2.25");
show("amount_0", "amount_1");
fire("save", "onClick");
)");
    // The amounts are 3 * 2.25 = 6.75 and 7 * 2000.00 = 14,000.00. After "Update ", the simulated
    // form prints the context, and this part is what a browser would send.
    const std::string shown = "6.75 | 14,000.00\nUpdate ";
    ASSERT_EQ(sent.substr(0, shown.size()), shown) << sent;
    sent = sent.substr(shown.size());
    EXPECT_EQ(vxSetHTMLAction(report, nullptr, fromUtf8(sent).c_str()), 0);
    double quantity = 0, price = 0;
    // Rows count from 1 here, so row 2 belongs to the control quantity_1, and row 1 to price_0.
    vxGetItemDouble(report, 2, 3, &quantity, 0, 0);
    vxGetItemDouble(report, 1, 4, &price, 0, 0);
    EXPECT_EQ(quantity, 7);
    EXPECT_EQ(price, 2.25);
}

// The database has more digits than the page shows, or writes a value in another way. A program that makes a new report
// for each request compares the values of the page with those of the database. These differences must not count as
// changes by another user. If another user really has changed the row, saving fails.
TEST(ClientPage, savesRowsThatTheDatabaseWritesDifferently) {
    useSettings(u"");
    // `stored` is what the database contains when the page is made, and `changed` is what another
    // user writes before the page is saved. For decimal(2), 1.2345 becomes 1.23 in the page and
    // must still match itself, while 1.2367 would be 1.24 and is a change. The last case must
    // notice the change although the page does not contain a password.
    const struct {
        const char16_t *type, *object, *stored, *changed;
    } cases[] = {
        {u"real", u"", u"0.1", u"0.2"},
        {u"decimal(2)", u"", u"1.2345", u"1.2367"},
        {u"datetime", u"", u"'2025-03-01T09:30:00'", u"'2025-03-01T09:31:00'"},
        {u"datetime", u"", u"'2025-03-02 10:00'", u"null"},
        {u"datetime", u"", u"'2025-03-02 10:00:00.000'", u"'2026-03-02 10:00:00.000'"},
        {u"date", u"", u"'2025-03-02 10:00:00'", u"'2025-03-03 10:00:00'"},
        {u"long", u" edit.password=yes", u"1234", u"4321"},
    };
    const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", u":memory:", u"", u"", u"");
    // Each statement is committed at once, so the next report finds its result.
    const auto run = [&](const Text16& sql) {
        DatabaseRequest request(*findDatabase(database));
        request.prepare(sql);
        request.execute();
        findDatabase(database)->commit();
    };
    for (const auto& [type, object, stored, changed] : cases) {
        // Makes a new report and retrieves the row, as a program does for each request. The caller
        // must free it. With updatewhere=1, saving depends on more than the key, so a changed item
        // can be noticed.
        const auto start = [&] {
            const VX_HANDLE report = vxCompile(
                (uR"(release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=long key=yes name=id)"
                 uR"( dbname="id") column=(type=char(9) update=yes name=name dbname="name") column=(update=yes type=)" +
                 Text16(type) +
                 uR"( name=item dbname="item") retrieve="select id, name, item from t" update="t" updatewhere=1))"
                 uR"(column(name=name band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10))"
                 uR"(column(name=item band=detail id=3 x="90" y="0" width="90" height="18" tabsequence=20)" +
                 object + uR"_() htmlgen(browser="Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)"))_")
                    .c_str(),
                nullptr, nullptr, nullptr);
            vxInstanceInit(report);
            vxSetTrans(report, database);
            EXPECT_EQ(vxOpRetrieve(report, 0, nullptr), 1) << toUtf8(type);
            return report;
        };
        for (const bool isChanged : {false, true}) {
            run(u"drop table if exists t");
            // The item has no type here. So SQLite keeps each value as it was written and does not
            // convert it.
            run(u"create table t (id integer primary key, name text, item)");
            run(u"insert into t values (1, 'Ann', " + Text16(stored) + u")");
            const VX_HANDLE first = start();
            // The user changes only the name. The item is sent back merely for the comparison, so
            // any difference in its form would show up in the result.
            const std::string sent = runScript(browserWith(markupOf(first)) +
                                               u"type('name_0', 'Eve'); console.log(htmlvx.fullContext('Update'));");
            vxFree(first);
            if (isChanged) run(u"update t set item = " + Text16(changed));
            const VX_HANDLE second = start();
            // The second report knows nothing of the first one except what the request contains.
            // It must save the row if only the form of the value differs, and fail if the value
            // was changed in between.
            EXPECT_EQ(vxSetHTMLAction(second, u"Update", fromUtf8(sent).c_str()), isChanged ? -1 : 1)
                << toUtf8(type) << ' ' << toUtf8(stored) << ' ' << sent;
            vxFree(second);
        }
    }
    vxTransDisconnect(database);
}

TEST(ClientPage, isValidJavaScriptForEachExample) {
    useSettings(u"");
    Text16 scripts;
    // The folder is relative, so the tests have to be started in the folder that contains the
    // examples.
    for (const auto& file : std::filesystem::directory_iterator("examples")) {
        if (file.path().extension() != ".orvex") continue;
        std::ifstream content(file.path());
        const Text definition = fromUtf8(std::string{std::istreambuf_iterator<char>(content), {}});
        Page page({.clientScriptable = true}, definition.c_str());
        // A function around each page keeps the names of the pages apart. The line break at the
        // end is needed, because the comment with the file name would otherwise hide the beginning
        // of the next page.
        scripts += u"(function () {\n" + page.scripts() + u"})(); // " + file.path().u16string() + u"\n";
    }
    // The pages run one after another in a single script. Each must start without printing
    // anything, and an error in any of them would appear in the output.
    EXPECT_EQ(runScript(scripts), "");
}

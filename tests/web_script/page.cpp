// Pages at work: a report's scripts in a browser of a few lines, in which somebody types.
#include "engine/model/life.h"
#include "engine/web/script/client_model.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "platform/settings/settings.h"
#include "tests/web_script/browser.h"

namespace {

using Text16 = std::u16string;

constexpr const char16_t* orderLines =
    u"release 10; orvex(units=1) header(height=9) detail(height=30) summary(height=9)"
    u"table(column=(type=long key=yes update=yes name=line dbname=\"line\")"
    u" column=(type=char(20) update=yes name=product dbname=\"product\")"
    u" column=(type=long update=yes name=quantity dbname=\"quantity\" validation=\"long(gettext()) > 0\""
    u" validationmsg=\"'At least one piece is ordered.'\")"
    u" column=(type=decimal(2) update=yes name=price dbname=\"price\")"
    u" column=(type=date update=yes name=since dbname=\"since\")"
    u" column=(type=char(1) update=yes name=state dbname=\"state\" values=\"open\tO/closed\tC/\")"
    u" column=(type=blob name=photo dbname=\"photo\")"
    u" update=\"lines\" updatewhere=0 sort=\"line A \")"
    u"data(1, \"Plum\", 3, 1.50, 2007-01-31, \"O\", 2, \"O'Neil ~\"</script>\", 4, 2000.00, null, \"C\")"
    u"column(name=quantity band=detail id=3 x=\"1\" y=\"1\" width=\"9\" height=\"9\" tabsequence=10"
    u" edit.required=yes)"
    u"column(name=price band=detail id=4 x=\"1\" y=\"1\" width=\"9\" height=\"9\" tabsequence=20 format=\"#,##0.00\")"
    u"column(name=since band=detail id=5 x=\"1\" y=\"1\" width=\"9\" height=\"9\" tabsequence=30"
    u" format=\"d. mmmm yyyy\" editmask.mask=\"mm/dd/yyyy\" editmask.useformat=yes)"
    u"column(name=state band=detail id=6 x=\"1\" y=\"1\" width=\"9\" height=\"9\" tabsequence=40"
    u" edit.codetable=yes edit.validatecode=yes)"
    u"compute(name=amount band=detail expression=\"quantity * price\" x=\"1\" y=\"1\" width=\"9\" height=\"9\""
    u" format=\"#,##0.00\")"
    u"compute(name=note band=detail expression=\"if(amount > 10, 'much', 'little')\" x=\"1\" y=\"1\" width=\"9\""
    u" height=\"9\")"
    u"compute(name=total band=summary expression=\"sum(quantity)\" x=\"1\" y=\"1\" width=\"9\" height=\"9\")"
    u"button(name=save band=header text=\"Save\" action=\"13\" x=\"1\" y=\"1\" width=\"9\" height=\"9\")";

// Every control has the attributes of its object. What the page says to people or the server is printed.
constexpr const char16_t* browser =
    uR"js(
var controls = {}, window = globalThis;
function control(name, events, type) {
    controls[name] = { name: name, type: type || "text", value: "", events: events, style: {}, focus: function () {} };
}
var document = {
    htmlvx_dataForm: { elements: controls },
    htmlvx_submitForm: { htmlvx_action: {}, htmlvx_context: {}, submit: function () {
        console.log(this.htmlvx_action.value + " " + this.htmlvx_context.value);
    } }
};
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

class Page {
public:
    explicit Page(ClientPage page = {}) {
        char16_t error[256] = {};
        report_ = vxCompile(orderLines, error, nullptr, nullptr);
        if (vxInstanceInit(report_) != 1) throw std::runtime_error(toUtf8(error));
        page.script.inputForm = page.script.javaScript40 = true;
        page.generationId = 17;
        page.endRow = 2;
        model_ = std::make_unique<ClientModel>(instance(), page);
    }
    ~Page() { vxFree(report_); }

    VX_INSTANCE& instance() const { return *findInstance(report_); }
    ClientModel& model() const { return *model_; }

    const VX_GOB& object(const char16_t* name) const { return *instance().objectNames.at(name); }

    // The scripts of the whole page, with a control for each object that has one.
    Text16 scripts() const {
        Text16 markup = model_->WritePageScript(), controls;
        for (int row = 0; row < 2; ++row) {
            markup += u"<SCRIPT>" + model_->WriteRowCreation(row) + u"</SCRIPT>";
            for (const char16_t* name : {u"quantity", u"price", u"since", u"state", u"amount", u"note"})
                controls += control(name, row, {.section = u"InputEvents", .row = row});
        }
        controls += control(u"save", -1, {.section = u"ButtonEvents", .action = vxWebActionName(13)});
        markup += model_->WriteControlCompletion();
        return browser + controls + scriptsIn(markup);
    }

private:
    Text16 control(const char16_t* name, int row, ClientModel::Element element) const {
        element.object = &object(name);
        const Text16 called = row < 0 ? name : name + Text16(u"_") + char16_t(u'0' + row);
        return u"control(\"" + called + u"\", \"" + vxScriptText(model_->eventsOf(element)) + u"\");\n";
    }

    static Text16 scriptsIn(const Text16& markup) {
        Text16 scripts;
        for (std::size_t at = 0; (at = markup.find(u"<SCRIPT", at)) != markup.npos;) {
            const std::size_t start = markup.find(u'>', at) + 1;
            at = markup.find(u"</SCRIPT>", start);
            scripts += markup.substr(start, at - start);
        }
        return scripts;
    }

    VX_HANDLE report_ = 0;
    std::unique_ptr<ClientModel> model_;
};

}  // namespace

TEST(ClientPage, computesAndChecksWhatPeopleType) {
    useSettings(u"");
    const Page page;
    const std::string said = runScript(page.scripts() +
                                       uR"(
type("quantity_0", "5");
show("quantity_0", "amount_0", "note_0");
type("price_1", "1,000.5");
show("price_1", "amount_1", "note_1");
type("quantity_1", "0");
type("quantity_1", "");
type("quantity_1", "x");
type("quantity_1", "4");
type("since_0", "2/28/2007");
show("since_0");
type("state_0", "closed");
type("state_1", "lost");
type("state_1", "C");
show("state_0", "state_1");
fire("save", "onClick");
)");
    EXPECT_EQ(said, R"(5 | 7.50 | little
1,000.50 | 4,002.00 | much
alert: At least one piece is ordered.
alert: Value required for this item.
alert: Item 'x' does not pass the validation test.
28. February 2007
alert: Item 'lost' does not pass the validation test.
closed | closed
Update (htmlvx 0)(17 ) ((ModifyRow 0 ((1 0 '1')) ((3 0 '5')(5 0 '2007-02-28')(6 0 'C')))(ModifyRow 1 ((1 0 '2')) ((4 0 '1000.5')))(Row 1)(CurrentRow 1)(CurrentCol 6))
)");
}

#include "engine/web/gen_args.h"

#include "engine/expr/attr_value.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/rows/rows.h"
#include "engine/web/posted/keyless_rows.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <random>

namespace {

// Makes a number for a page or a visitor. The number is random, because this process may also receive the pages of
// other processes. Even a forked copy of this process must not make the same numbers. The number has at most nine
// digits, because parseContext() can't tell numbers above 1,000,000,000 apart.
std::uint32_t newNumber() {
    static thread_local std::random_device random;
    return std::uniform_int_distribution<std::uint32_t>(1, 999'999'999)(random);
}

}  // namespace

const HtmlGenSettings& htmlGenOf(const VX_INSTANCE& instance) {
    static const HtmlGenSettings none;
    const HtmlGenSettings* given = instance.web ? instance.web->htmlGen.get() : nullptr;
    return given ? *given : none;
}

WebPage& pageOf(VX_INSTANCE& instance) {
    WebPage& page = (instance.web ? *instance.web : instance.web.make()).page;
    const EvaluationRow firstRow(instance, 0);
    if (page.size == WebPage::notKnown) page.size = std::max(0, numberOf(instance, htmlGenOf(instance).pageSize));
    // If the first row of the page no longer exists, show the last page.
    const int rows = instance.rows.set ? instance.rows.set->count() : 0;
    const std::int64_t last = page.size > 0 ? rows - std::int64_t{page.size} * std::max(1, instance.rowsPerDetail) : 0;
    if (page.firstRow >= rows) page.firstRow = static_cast<int>(std::max<std::int64_t>(0, last));
    page.firstRow = std::max(0, page.firstRow);
    return page;
}

bool takesChanges(VX_INSTANCE& instance) {
    const HtmlGenSwitches& switches = htmlGenOf(instance).switches;
    return !instance.readOnly && instance.processing != Processing::crosstab && !instance.print.preview &&
           tabOrder(instance).stops > 0 && !switches.displayOnly && !switches.controlDisable;
}

bool isPassword(VX_INSTANCE& instance, int column) {
    return std::ranges::any_of(tabOrder(instance).columns, [&](const VX_GOB_COLUMN* object) {
        const auto* field = as<EditField>(object->edit);
        return object->column == column && field && field->password;
    });
}

std::uint32_t startPage(VX_INSTANCE& instance) {
    WebPage& page = pageOf(instance);
    page.rowsShown = 0;
    if (page.visitor.empty()) page.visitor = decimalText(newNumber());
    const std::uint32_t number = page.generations.emplace_back(newNumber());
    noteKeylessRows(instance, number);
    return number;
}

CvxWebGenArgs webGenArgsOf(VX_INSTANCE& instance) {
    WebPage& page = pageOf(instance);
    const EvaluationRow firstRow(instance, 0);
    const HtmlGenSettings& settings = htmlGenOf(instance);
    const auto text = [&](const Attr& value) { return vxEvalStringAttr(instance, value); };
    const auto read = [&](const Attr& value, bool& option) {
        if (value) option = numberOf(instance, value) != 0;
    };
    CvxWebGenArgs args;
    args.switches = settings.switches;
    const Text name = settings.objectName ? text(settings.objectName) : Text();
    args.hasObjectName = name.given();
    if (args.hasObjectName) args.objectName = name;
    args.webOrvex = instance.htmlRendering;
    args.gridLayout = instance.isTabular();
    args.inputForm = !instance.print.preview && tabOrder(instance).stops > 0 && !args.switches.displayOnly;
    read(settings.generateJavaScript, args.generateJavaScript);
    read(settings.clientEvents, args.clientEvents);
    read(settings.clientValidation, args.clientValidation);
    read(settings.clientScriptable, args.clientScriptable);
    read(settings.clientFormatting, args.clientFormatting);
    read(settings.clientComputedFields, args.clientComputedFields);
    args.tabIndexBase = numberOf(instance, settings.tabIndexBase);
    args.pageSize = page.size;
    args.pageFirstRow = page.firstRow;

    args.resourceBase = text(settings.resourceBase);
    const auto address = [&](const Attr& file) { return Text(args.JoinUrl(text(file)).value_or(u"")); };
    args.libraryFiles = {address(settings.commonJsFile), address(settings.dateJsFile), address(settings.numberJsFile),
                         address(settings.stringJsFile)};
    args.userFile = address(settings.userJsFile);
    args.selfLink = settings.selfLink.get();
    read(settings.encodeSelfLinkArgs, args.encodeSelfLinkArgs);
    return args;
}

std::optional<std::u16string> CvxWebGenArgs::JoinUrl(std::u16string_view file) const {
    if (file.empty()) return {};
    if (resourceBase.empty() || file.find(u"//") != file.npos) return std::u16string(file);
    std::u16string joined = resourceBase;
    if (!joined.ends_with(u'/') && !file.starts_with(u'/')) joined += u'/';
    return joined += file;
}

// The scripts before and after the rows of a page, and the event handlers of its elements
#include "engine/data/data.h"
#include "engine/model/web_settings.h"
#include "engine/props/describe.h"
#include "engine/web/escape.h"
#include "engine/web/script/client_model.h"
#include "engine/web/script/values.h"
#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/calendar_names.h"

#include <algorithm>
#include <span>

namespace {

std::u16string attributeText(std::u16string_view text) {
    std::u16string escaped;
    appendAttributeValue(escaped, text);
    return escaped;
}

std::u16string names(std::span<const std::u16string> all) {
    std::u16string list;
    for (const std::u16string& name : all) {
        if (!list.empty()) list += u", ";
        list += u'"' + scriptText(name) + u'"';
    }
    return list;
}

}  // namespace

ClientScript ClientModel::WritePageScript() {
    Text16 code;
    args_.Reset({});
    if (!page_.userFile.empty()) files_.push_back(*included_.emplace(page_.userFile.view()).first);
    if (page_.libraryFiles[static_cast<std::size_t>(ScriptGroup::common)].empty())
        IncludeSection(code, u"CommonClassHeader");
    IncludeSection(code, u"CommonClass");
    if (page_.xmlWeb) IncludeSection(code, u"XMLTransform");
    writeControl(code);
    if (!page_.isXhtml) writeState(code);
    writeFormats(code);
    if (page_.inputForm && instance_.table)
        for (int column = 1; column <= instance_.table->columnCount(); ++column) WriteColumnCreation(code, column);
    return scriptOf(std::move(code));
}

ClientScript ClientModel::writeTransform() {
    Text16 code;
    args_.Reset({});
    IncludeSection(code, u"XMLTransform");
    return scriptOf(std::move(code));
}

void ClientModel::writeControl(Text16& out) {
    args_.Reset({});
    expand(u"ControlCreation", out);
}

std::u16string ClientModel::writeNestedControl(const Text& name) {
    Text16 script;
    args_.Reset({});
    args_.a = name.view();
    expand(u"NestedControlCreation", script);
    return script;
}

void ClientModel::writeState(Text16& out) {
    const RowSet& rows = *instance_.rows.set;
    args_.Reset({});
    args_.numbers = {rows.count(), rows.count(RowBuffer::deleted), rows.count(RowBuffer::filtered), modifiedRows(rows),
                     -1};
    args_.a = scriptText(vxDescribeInstance(instance_, u"orvex.table.sort"));
    args_.b = page_.html40 ? u"true" : u"false";
    args_.d = page_.switches.fourGlWeb ? u"true" : u"false";
    args_.e = scriptText(page_.namePrefix);
    for (const int column : compared_) {
        if (!args_.s.empty()) args_.s += u", ";
        appendNumber(args_.s, column);
    }
    args_.flags[0] = page_.isXhtml;
    expand(u"ControlState", out);
    args_.Reset({});
    args_.a = scriptText(WriteContext());
    expand(u"AssignContext", out);
}

// Writes the regional settings, so that dates, numbers and amounts of money look as on the server.
void ClientModel::writeFormats(Text16& out) {
    const RegionalSettings& region = regionalSettings();
    args_.Reset({});
    args_.a = scriptText(region.shortDate);
    args_.b = scriptText(region.longDate);
    args_.d = scriptText(u"hh" + region.timeSeparator + u"mm" + region.timeSeparator + u"ss");
    expand(u"IntlDateFormats", out);
    args_.Reset({});
    args_.a = scriptText(positiveCurrencyFormat(region));
    args_.b = scriptText(negativeCurrencyFormat(region));
    args_.d = scriptText({&region.decimal, 1});
    args_.e = scriptText({&region.thousands, 1});
    expand(u"IntlNumberFormats", out);

    const CalendarNames& calendar = calendarNames(region.locale);
    args_.Reset({});
    args_.numbers[0] = static_cast<int>(region.dateOrder);
    args_.numbers[1] = calendar.firstWeekday;
    args_.a = names(calendar.months[0]);
    args_.b = names(calendar.months[1]);
    args_.d = names(calendar.weekdays[0]);
    args_.e = names(calendar.weekdays[1]);
    expand(u"IntlNames", out);
}

// Writes the script that follows the form. XHTML pages of a report share the script before the form, so the state of an
// XHTML page is written here.
ClientScript ClientModel::WriteControlCompletion(std::u16string_view dataForm) {
    Text16 script;
    if (page_.isXhtml) writeState(script);
    args_.Reset({});
    args_.a = scriptText(dataForm);
    args_.numbers[0] = rows_.first;
    args_.numbers[1] = rows_.end;
    const int rows = instance_.rows.set->count();
    const std::int64_t ofPage =
        page_.pageSize > 0 ? std::int64_t{page_.pageSize} * std::max(1, instance_.rowsPerDetail) : std::max(1, rows);
    args_.numbers[2] = static_cast<int>((rows_.first + ofPage - 1) / ofPage + 1);
    args_.numbers[3] = static_cast<int>(std::max(std::int64_t{1}, (rows + ofPage - 1) / ofPage));
    expand(u"ControlCompletion", script);
    script += lists_;
    if (const auto& refused = instance_.web->page.refused)
        for (const RefusedValues::Typed& typed : refused->typed) writeTypedAgain(script, typed);
    if (page_.isXhtml && page_.inputForm) expand(u"RowsAreThere", script);
    return scriptOf(std::move(script));
}

void ClientModel::writeTypedAgain(Text16& out, const RefusedValues::Typed& typed) const {
    const int row = typed.row.positionIn(*instance_.rows.set);
    const bool isOnPage = row >= rows_.first && row < rows_.end;
    if (!isOnPage || !page_.inputForm || !instance_.table->hasColumn(typed.column) || isSecret(typed.column)) return;
    appendNumber((out += page_.objectName.view()) += u".setItem(", row);
    appendNumber(out += u", ", typed.column);
    out += u", ";
    WriteValueLiteral(out, instance_.rows.set->type(typed.column), typed.value);
    out += u");\r\n";
}

ClientScript ClientModel::WriteLayerFormControl(int number) {
    Text16 script;
    args_.Reset({});
    args_.numbers[4] = number;
    expand(u"NSLayerFormCtrl", script);
    return scriptOf(std::move(script));
}

std::u16string ClientModel::eventsOf(const ClientElement& element) {
    const auto* column = as<VX_GOB_COLUMN>(element.object);
    const VX_BAND* band = element.object ? element.object->band : element.band;
    const std::u16string_view name = !element.object                ? u"orvex"
                                     : element.object->name.empty() ? u"no_name"
                                                                    : element.object->name.view();
    Text16 row;
    if (page_.xmlWeb) {
        appendNumber(row = element.object ? u"{../@row+" : u"{@row+", std::max(0, element.row - bandRow_));
        row += u'}';
    }
    const Text16 called = attributeText(name);
    args_.Reset({.row = element.row, .column = column ? column->column : -1, .object = called, .rowText = row});
    args_.autoSelect = element.selectsAll;
    args_.numbers = {element.letterCase, band ? bandRegion(instance_, *band) : -1, -1, -1, -1};
    args_.a = element.action.view();
    args_.s = element.dataType.view();
    if (element.on.given() || element.off.given())
        args_.s = attributeText(u'\'' + scriptName(element.on) + u"', '" + scriptName(element.off) + u'\'');
    Text16 out;
    expand(fromUtf8(element.section), out);
    return out;
}

/*
 * Lists the display formats that suit each type of chart data and runs a modal dialog in which the
 * user picks one or types another. The dialog's handler is made of small lambdas that share the
 * chosen text: one renews a sample as the entry changes, another accepts the entry or shows a
 * message and keeps the dialog open. The data type selects the list, the sample value and the kind
 * of format that an entry is checked against.
 */
#include "engine/dialogs/chart/formats.h"

#include "engine/graph/data.h"
#include "engine/messages/messages.h"
#include "platform/values/date_time.h"
#include "platform/values/display_format.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/lists.h"

#include <span>

namespace {

constexpr std::u16string_view ofTexts[] = {u"[General]", u"@", u"(@@@) @@@-@@@@"};
constexpr std::u16string_view ofNumbers[] = {
    u"[General]",  u"0",  u"0.00",  u"#,##0",   u"#,##0.00", u"#,##0;[RED](#,##0)", u"#,##0.00;[RED](#,##0.00)",
    u"[CURRENCY]", u"0%", u"0.00%", u"0.00E+00"};
constexpr std::u16string_view ofDateTimes[] = {u"[General]", u"[SHORTDATE] [TIME]", u"mm/dd/yy hh:mm",
                                               u"mm/dd/yyyy hh:mm", u"yyyy-mm-dd hh:mm:ss"};
constexpr std::u16string_view ofDates[] = {u"[General]",  u"[SHORTDATE]", u"[LONGDATE]", u"mm/dd/yy", u"mm/dd/yyyy",
                                           u"yyyy-mm-dd", u"dd-mmm-yyyy", u"mmmm yyyy",  u"mmm"};
constexpr std::u16string_view ofTimes[] = {u"[TIME]", u"hh:mm", u"hh:mm:ss", u"h:mm AM/PM", u"hh:mm:ss:ffffff"};
// Indexed by the code of a GraphData value minus 1, so the order of these lists has to follow the
// order of those codes.
constexpr std::span<const std::u16string_view> all[] = {ofTexts, ofNumbers, ofDateTimes, ofDates, ofTimes};

enum Control { format = 100, sample };
constexpr std::uint32_t stop = styleTabStop;
// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"&Format:", -1, 7, 7, 100, 9},
    {u"combobox", u"", format, 7, 17, 150, 112, stop | dropDownTyped | dropDownShown},
    {u"button", u"Sample", -1, 7, 133, 150, 30, buttonGroupBox},
    {u"static", u"", sample, 14, 146, 136, 10, staticPlain},
    {u"button", u"OK", answerOk, 165, 17, 48, 14, stop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 165, 35, 48, 14, stop}};
// clang-format on

Value sampleOf(GraphData dataType) {
    // These values make formats easy to tell apart: day 31 cannot be taken for a month, hour 14
    // differs between 12-hour and 24-hour formats, and minute 5 and second 9 show leading zeros.
    const VX_DATETIME date = *makeDate(2026, 1, 31), time = *makeTime(14, 5, 9);
    switch (dataType) {
        case GraphData::number:
            return 1234.5;
        case GraphData::dateTime:
            return joinDateTime(date, time);
        case GraphData::date:
            return date;
        case GraphData::time:
            return time;
        default:
            return Text(u"Text");
    }
}

}  // namespace

std::vector<Text> grFormatsFor(GraphData dataType) {
    // Requires a code from 1 to 5, because the index is not checked.
    const auto& formats = all[static_cast<int>(dataType) - 1];
    return {formats.begin(), formats.end()};
}

std::optional<Text> grAskFormat(WindowHandle owner, const Text& before, GraphData dataType) {
    Text chosen = before;
    const auto isFormat = [&](const Text& text) {
        // The cast requires that GraphData and FormatKind use the same codes.
        return DisplayFormat::prepare(text, static_cast<FormatKind>(dataType)).has_value();
    };
    const auto show = [&](const Dialog& dialog) {
        CgrText look;
        look.format = dialog.text(format);
        // While the user is typing, the entry is often incomplete. The sample then stays blank,
        // and a message appears only on OK.
        dialog.setText(sample, isFormat(look.format) ? grFormatted(look, sampleOf(dataType)) : Text(u""));
    };
    const auto accept = [&](Dialog& dialog) {
        chosen = dialog.text(format);
        if (isFormat(chosen)) return dialog.end(answerOk);
        showMessageBox({vxFormatMessage(MessageName::graph), vxFormatMessage(MessageName::badEntry, {chosen}),
                        BoxButtons::ok, dialog.window()});
        // The dialog stays open here. The refused text remains in `chosen`, but the next OK
        // overwrites it and Cancel discards it.
        dialog.goTo(format);
    };
    const int answer = Dialog::run({u"Display Formats", 220, 170, items}, owner,
                                   [&](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
                                       if (message == messageInitDialog) {
                                           setListTexts(listOfDropDown(dialog.item(format)), grFormatsFor(dataType));
                                           // Has to precede show(), which reads the format back
                                           // from the field.
                                           dialog.setText(format, before);
                                           show(dialog);
                                           return true;
                                       }
                                       if (message != messageCommand || lowWord(word) == answerCancel) return false;
                                       // The notification code in the high word is not examined,
                                       // so each notice from the combo box renews the sample.
                                       if (lowWord(word) == format) show(dialog);
                                       if (lowWord(word) == answerOk) accept(dialog);
                                       return true;
                                   });
    return answer == answerOk ? std::optional(chosen) : std::nullopt;
}

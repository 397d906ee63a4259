// Attributes of a report whose names begin with "orvex.": facts about the report, and settings for its display.
#include "engine/compiler/write.h"
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/grid/selection.h"
#include "engine/model/life.h"
#include "engine/model/rich_text.h"
#include "engine/model/units.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "engine/props/texts.h"
#include "platform/memory/memory_usage.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <utility>

namespace {

// Returns the report that the user sees. For a crosstab, that is the crosstab itself and not its definition.
VX_INSTANCE& shown(DescribeRequest& request) { return request.crosstab ? *request.crosstab : *request.target; }

// Serves both "name" and "type" in the table below. The answer is a constant, so neither the
// subject nor the entry has a name here.
bool describeKind(DescribeRequest& request, Subject, const AttributeEntry&) { return request.answer(u"orvex"); }

// Definition

bool describeBands(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    VX_INSTANCE& instance = subject.instance;
    std::u16string names;
    // Takes a pointer because a report can lack some of these bands, and a missing band must leave
    // no gap. The tab goes before each name except the first, so two names give "a", tab, "b" with
    // no tab at the end.
    const auto add = [&](const VX_BAND* band) {
        if (!band) return;
        if (!names.empty()) names += u'\t';
        names += bandName(instance, band);
    };
    // The order of these calls is the order in the answer: background, headers, detail, summary,
    // footer, then the header and trailer of each group, and the foreground at the end. A script
    // that picks a band by its position depends on it.
    add(instance.background.get());
    add(&instance.header);
    for (const auto& band : instance.furtherHeaders) add(band.get());
    for (const VX_BAND* band : {&instance.detail, &instance.summary, &instance.footer}) add(band);
    for (const auto& group : instance.groups) {
        add(&group->header);
        add(&group->trailer);
    }
    add(instance.foreground.get());
    return request.answer(names);
}

bool describeColumnCount(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    // A destroyed column still counts if it has a compute. With five columns, of which one is
    // destroyed without a compute and one is destroyed with a compute, the answer is 4.
    const auto isThere = [](const VX_COLUMN_DESC& column) { return !column.isDestroyed || column.compute; };
    return request.answerNumber(std::ranges::count_if(subject.instance.table->columns, isThere));
}

bool describeObjects(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(objectNames(subject.instance, Named::all));
}
// Differs from describeObjects only in the filter that it gives to objectNames.
bool describeVisualObjects(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(objectNames(subject.instance, Named::objects));
}
// Writes the report of the subject, while describeSyntaxData works on the report that shown()
// returns.
bool describeSyntax(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(vxWriteSyntax(subject.instance));
}
bool describeNested(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answerFlag(isNestedChild(subject.instance));
}

// The check looks at the style that the report has before the change, and it comes before the
// value is read. For a crosstab, the value therefore stays unread and nothing is changed. Other
// reports go on to changeByRow with the same entry.
Outcome changeUnlessCrosstab(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    if (change.target.processing == Processing::crosstab) return Outcome::failed;
    return changeByRow(change, subject, entry);
}

Outcome changeReadOnly(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    // Editing has to end before the new setting is stored, because the edit belongs to the state
    // from before. This step also happens if changeUnlessCrosstab then refuses the change.
    viewOf(change.owner).finishEditing(change.owner);
    checkPinned();
    return changeUnlessCrosstab(change, subject, entry);
}

// Rich text reports have a text instead of bands. So they keep their presentation style, and no other report can become
// one of them. The detail band of a label report contains a whole sheet, so it gets the height of one label if the
// style changes.
Outcome changeProcessing(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    VX_INSTANCE& instance = change.target;
    // Must be read before changeUnlessCrosstab, which overwrites the style. The steps below
    // compare the old style with the new one.
    const Processing before = instance.processing;
    const Outcome outcome = changeUnlessCrosstab(change, subject, entry);
    // The two comparisons differ only if exactly one of the styles is rich text. From grid to rich
    // text this is false against true, so the grid style comes back. From grid to label it is
    // false against false, and the label style stays. The outcome is still the one that
    // changeUnlessCrosstab returned.
    if ((before == Processing::richText) != (instance.processing == Processing::richText)) instance.processing = before;
    // Tests the style after the possible step back above. The flag is only ever added here, so a
    // request from an earlier statement of the same change is kept.
    change.setupLabels |= instance.processing == Processing::label;
    // A change from label to rich text has already been undone at this point, so the label layout
    // then stays as it is. In the other cases the report goes back to one row per detail band,
    // which hasRoomForCriteria also requires.
    if (before == Processing::label && instance.processing != before) {
        instance.rowsPerDetail = 1;
        instance.detail.height = instance.label.height;
    }
    return outcome;
}

// The texts of a document. For an empty text there is no result, not even an empty line.

template <Text RichTextSettings::*text>
bool describeText(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    VX_INSTANCE& instance = subject.instance;
    // A report without a rich text view counts as described, with nothing added to the result. The
    // check also protects the use of the view and of the settings below.
    if (!instance.richTextView) return true;
    // Brings the text that the user has typed into the settings. Without this, the answer would be
    // the text from before the typing.
    instance.richTextView->storeTexts();
    // The template parameter is a pointer to a member, so one function serves the detail, header
    // and footer texts.
    const Text& now = (*instance.richText).*text;
    return now.empty() || request.answerEscaped(now);
}
// The counterpart of describeText, with the same pointer to a member. Here a missing rich text
// view is a failure, not an empty result.
template <Text RichTextSettings::*text>
Outcome changeText(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    VX_INSTANCE& instance = subject.instance;
    // The quoted text is read only if there is a view. Otherwise the scanner stays where it is,
    // and the statement fails.
    const auto wanted = instance.richTextView ? readQuoted(change.scanner()) : std::nullopt;
    if (!wanted) return Outcome::failed;
    // First store the text that the user has typed. Otherwise the definition would still have the text from before. If
    // the program now sets just that text again, it would be taken for no change, and the text of the user would stay.
    instance.richTextView->storeTexts();
    (*instance.richText).*text = *wanted;
    // Asked for after the new text is stored, so that the layout is made from the new text.
    change.follow(Then::relayoutNow);
    return Outcome::done;
}

// Rows

bool describeData(DescribeRequest& request, Subject, const AttributeEntry&) {
    VX_INSTANCE& instance = shown(request);
    // The answer covers all rows, so the rows that have not been retrieved yet are fetched first.
    // If that fails, the item fails and no partial data is returned.
    if (!retrieveRest(instance)) return false;
    bringRowsUpToDate(instance);
    // Without rows, Describe adds nothing to its result, not even an empty line.
    return rowCountOf(instance) == 0 || request.answer(rowsAsText(instance));
}
// Takes the same steps as describeData, but also answers for a report without rows.
bool describeSyntaxData(DescribeRequest& request, Subject, const AttributeEntry&) {
    VX_INSTANCE& instance = shown(request);
    if (!retrieveRest(instance)) return false;
    // Comes after retrieveRest, so that the rows fetched just now are included, and before the
    // rows are written out.
    bringRowsUpToDate(instance);
    return request.answer(rowsAsSyntax(instance));
}

// Returns the visible rows as a range counted from 0, whose end is the row after the last one.
// describeFirstRow and describeLastRow turn it into row numbers counted from 1.
RowRange rowsShown(VX_INSTANCE& instance) {
    // A report without data has no edit object to ask, so it gets a default range.
    const RowRange rows = instance.data ? instance.data->edit->rowsShown(instance) : RowRange();
    // Both ends are limited to the number of rows. With 10 rows, a range from 8 to 12 becomes 8 to
    // 10, and a range that lies wholly after the last row becomes empty.
    return {std::min(rows.first, rowCountOf(instance)), std::min(rows.end, rowCountOf(instance))};
}
bool describeFirstRow(DescribeRequest& request, Subject, const AttributeEntry&) {
    const RowRange rows = rowsShown(shown(request));
    // For the range 8 to 10 the answer is 9, because scripts count from 1. An empty range gives
    // its end without adding 1, so a report without rows answers 0 and not 1.
    return request.answerNumber(rows.first == rows.end ? rows.end : rows.first + 1);
}
bool describeLastRow(DescribeRequest& request, Subject, const AttributeEntry&) {
    // The end is one past the last row counted from 0, which is the same as the number of the last
    // row counted from 1. The range 8 to 10 gives 10, so nothing is added.
    return request.answerNumber(rowsShown(shown(request)).end);
}

bool describeSelection(DescribeRequest& request, Subject, const AttributeEntry&) {
    return request.answer(vxDescribeCellSelection(shown(request)));
}
// Uses the report from shown(), as describeSelection does, so that both answers are about the same
// cells.
bool describeSelectedData(DescribeRequest& request, Subject, const AttributeEntry&) {
    return request.answer(vxCellSelectionText(shown(request)));
}
Outcome changeSelection(ModifyRequest& change, Subject, const AttributeEntry&) {
    const auto cells = readQuoted(change.scanner());
    change.carried = true;
    // The view is asked only if a quoted text was read. A selection that the view does not accept
    // makes the statement fail. The flag above is set in both cases.
    return cells && viewOf(change.owner).select(change.owner, *cells) ? Outcome::done : Outcome::failed;
}

// Scroll positions are in units of the report for Describe and Modify, but in pixels for the window.

using Bar = PropsWindowDelegate::Bar;

// Only the vertical bar uses the vertical scale. The left and the right bar both run horizontally.
int inUnits(const VX_INSTANCE& instance, Bar bar, int pixels) {
    return bar == Bar::down ? vxPixelsToUnitsY(instance, pixels) : vxPixelsToUnitsX(instance, pixels);
}
// The opposite direction of inUnits, with the same choice of scale. Both must treat the bars
// alike, or a position that was described could not be set again.
int inPixels(const VX_INSTANCE& instance, Bar bar, int length) {
    return bar == Bar::down ? positionToPixelsY(instance, length) : positionToPixelsX(instance, length);
}
// One template serves the three scroll range attributes. The view answers in pixels, and the
// result is converted to units of the report.
template <Bar bar>
bool describeRange(DescribeRequest& request, Subject, const AttributeEntry&) {
    VX_INSTANCE& instance = shown(request);
    return request.answerNumber(inUnits(instance, bar, viewOf(instance).scrollRange(instance, bar)));
}
template <Bar bar>
bool describePosition(DescribeRequest& request, Subject, const AttributeEntry&) {
    // The position is read from the same report that converts it, since the scale is taken from
    // that instance.
    VX_INSTANCE& instance = shown(request);
    return request.answerNumber(inUnits(instance, bar, viewOf(instance).scrollPosition(instance, bar)));
}
template <Bar bar>
Outcome changePosition(ModifyRequest& change, Subject, const AttributeEntry&) {
    const FormValue position = readChange(change.compile, Form::number);
    // A value that was not read leaves the window where it is, and the statement still counts as
    // done. The check must come before std::get, which throws if the variant holds another type.
    if (!isRead(position)) return Outcome::done;
    // Positions before the start are raised to 0. A position of -50 scrolls to the start, and is
    // not refused.
    const int pixels = std::max(0, inPixels(change.owner, bar, std::get<std::int32_t>(position)));
    change.carried = true;
    viewOf(change.owner).scrollTo(change.owner, bar, pixels);
    return Outcome::done;
}
bool describeSplit(DescribeRequest& request, Subject, const AttributeEntry&) {
    VX_INSTANCE& instance = shown(request);
    // The split position is horizontal, so it uses the horizontal scale without a choice by bar.
    return request.answerNumber(vxPixelsToUnitsX(instance, viewOf(instance).splitPosition(instance)));
}
Outcome changeSplit(ModifyRequest& change, Subject, const AttributeEntry&) {
    const FormValue position = readChange(change.compile, Form::number);
    if (!isRead(position)) return Outcome::done;
    change.carried = true;
    // The counterpart of the conversion in describeSplit: units come in, and the view gets pixels.
    viewOf(change.owner).splitAt(change.owner, vxUnitsToPixelsX(change.owner, std::get<std::int32_t>(position)));
    return Outcome::done;
}

// Reads a new width or height for the client area of the window. Without a window, the layout gets this size.
std::optional<int> readSize(ModifyRequest& change) {
    // Set before the value is read, so it also holds if the size is then refused.
    change.carried = true;
    const FormValue size = readChange(change.compile, Form::number);
    const std::int32_t* pixels = std::get_if<std::int32_t>(&size);
    // Gives no size if the value is not a number or is negative. A size of 0 is accepted.
    return pixels && *pixels >= 0 ? std::optional(*pixels) : std::nullopt;
}
Outcome changeWidth(ModifyRequest& change, Subject, const AttributeEntry&) {
    // The height is passed as empty, so this call states only a width. If no usable size was read,
    // the window is not touched, and the statement counts as done all the same.
    if (const auto width = readSize(change)) viewOf(change.owner).setClientSize(change.owner, width, {});
    return Outcome::done;
}
Outcome changeHeight(ModifyRequest& change, Subject, const AttributeEntry&) {
    // The mirror image of changeWidth: here the width is left empty.
    if (const auto height = readSize(change)) viewOf(change.owner).setClientSize(change.owner, {}, height);
    return Outcome::done;
}

// Fonts, zoom and timer

void dropLooks(ModifyRequest& change, Subject, const AttributeEntry&) {
    // Runs as the "after" step of "font.bias", which has no functions of its own for describing or
    // modifying in the table below. changeZoom gives the view the same notice.
    viewOf(change.owner).looksChanged(change.owner);
}

bool describeZoom(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    // A stored zoom of 0 means that none has been set, and is reported as 100 percent.
    return request.answerNumber(subject.instance.zoom == 0 ? 100 : subject.instance.zoom);
}
// Charts and OLE documents fill their window, so they have no zoom. For them, the value is left unread on purpose.
// Modify then takes the value for the next statement, and fails.
Outcome changeZoom(ModifyRequest& change, Subject, const AttributeEntry& entry) {
    const Processing processing = change.target.processing;
    if (processing == Processing::graph || processing == Processing::ole) return Outcome::done;
    const FormValue value = readChange(change.compile, Form::number);
    const std::int32_t* zoom = std::get_if<std::int32_t>(&value);
    // Accepts 1 to 32000. Other values, also 0, leave the zoom as it is, and the statement counts
    // as done.
    if (!zoom || *zoom < 1 || *zoom > 32000) return Outcome::done;
    // The owner and the target can be different instances, so both get the number. describeZoom
    // would otherwise depend on which of them it is asked about.
    change.owner.zoom = change.target.zoom = *zoom;
    change.carried = true;
    viewOf(change.owner).looksChanged(change.owner);
    // Nested reports get the same number as their owner. It replaces their own zoom and is not
    // multiplied with it.
    forEachNestedChild(change.owner, [&](VX_INSTANCE& child) { child.zoom = *zoom; });
    // Only a grid in print preview needs this. As with the labels in changeProcessing, a flag that
    // is already set stays set.
    change.layoutGrid |= change.owner.print.preview && change.owner.processing == Processing::grid;
    change.follow(entry.then);
    return Outcome::done;
}

// Stores the interval in the owner and the target, and then tells the view. Unlike in changeZoom,
// a value that cannot be read makes the statement fail.
Outcome changeTimer(ModifyRequest& change, Subject, const AttributeEntry&) {
    constexpr int slowest = 60000;
    const FormValue interval = readChange(change.compile, Form::number);
    if (!isRead(interval)) return Outcome::failed;
    const int milliseconds = std::get<std::int32_t>(interval);
    // An interval of 0 becomes 60000 milliseconds, while 500 stays 500. So 0 does not switch the
    // timer off here.
    change.owner.timerInterval = change.target.timerInterval = milliseconds == 0 ? slowest : milliseconds;
    change.carried = true;
    // Must follow the assignment, so that the view finds the new interval in the owner.
    viewOf(change.owner).timerChanged(change.owner);
    return Outcome::done;
}

// Memory

bool describeStorage(DescribeRequest& request, Subject, const AttributeEntry&) {
    return request.answerNumber(static_cast<std::int64_t>(memoryUsage().total));
}
bool describeStorageFull(DescribeRequest& request, Subject, const AttributeEntry&) {
    // Read once, so that the four figures come from the same call.
    const MemoryUsage usage = memoryUsage();
    std::u16string text;
    // The names bring their own colons and commas. The result has the form
    // "Total:900,Count:3,Alloc:700,Free:200".
    const auto add = [&](const char16_t* name, std::size_t figure) {
        text += name;
        appendNumber(text, static_cast<std::int64_t>(figure));
    };
    add(u"Total:", usage.total);
    add(u",Count:", usage.pieces);
    add(u",Alloc:", usage.allocated);
    add(u",Free:", usage.free);
    return request.answer(text);
}

// describePageSize uses the stored number as an index into this array, and changePageSize stores
// the number of the word. So the number of each word must be equal to its position: "large" has
// the number 2 and is at index 2.
constexpr Word pageSizes[] = {{"default", 0}, {"medium", 1}, {"large", 2}};
bool describePageSize(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(pageSizes[propertyState(subject.instance).storagePageSize].word);
}
Outcome changePageSize(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const FormValue size = readChange(change.compile, Form::choice, pageSizes);
    if (!isRead(size)) return Outcome::failed;
    propertyState(subject.instance).storagePageSize = std::get<std::int32_t>(size);
    change.carried = true;
    return Outcome::done;
}

// If retrieving as needed is switched off, the remaining rows are fetched.
Outcome changeAsNeeded(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const FormValue value = readChange(change.compile, Form::yesNo);
    if (!isRead(value)) return Outcome::failed;
    // A reference, so the exchange below changes the table itself.
    bool& asNeeded = subject.instance.table->retrieveAsNeeded;
    // Stores the new setting and keeps the old one. The setting is thus already off when the
    // remaining rows are fetched.
    const bool wasOn = std::exchange(asNeeded, std::get<std::int32_t>(value) != 0);
    // Only the step from on to off fetches rows. Setting "no" again, or switching it on, retrieves
    // nothing.
    if (wasOn && !asNeeded) vxRetrieveMore(subject.instance, MoreRows::all);
    checkPinned();
    return Outcome::done;
}

// Query mode

// A first check whether the report can have criteria. For example, it can't if its rows do not come from a select.
// Label reports pass the check only if `asLabelsToo` is true.
bool hasRoomForCriteria(const VX_INSTANCE& instance, bool asLabelsToo) {
    const Processing processing = instance.processing;
    // Rules out the styles first. The data source and the rows per detail band are checked after
    // that, so a label report with several labels in a row fails even if `asLabelsToo` is true.
    const bool suits = processing != Processing::graph && processing != Processing::crosstab &&
                       processing != Processing::richText && (processing != Processing::label || asLabelsToo);
    return suits && instance.rowsPerDetail <= 1 && instance.table->dataSource == VX_TABLE::DataSource::select;
}

bool describeQueryMode(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answerFlag(subject.instance.queryMode);
}
Outcome changeQueryMode(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    VX_INSTANCE& instance = subject.instance;
    const FormValue value = readChange(change.compile, Form::yesNo);
    // The value is read first, so it is consumed even if the report is then refused. Nested
    // reports can't enter query mode by themselves.
    if (!isRead(value) || !hasRoomForCriteria(instance, false) || isNestedChild(instance)) return Outcome::failed;
    // vxToggleQueryMode flips the mode and takes no wanted state. Without this check, setting
    // "yes" twice would end query mode again.
    if ((std::get<std::int32_t>(value) != 0) == instance.queryMode) return Outcome::done;
    if (!vxToggleQueryMode(instance)) return Outcome::failed;
    change.follow(entry.then);
    return Outcome::done;
}

bool describeQuerySort(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    // A report that has no query state yet is described as one without query sort.
    const QueryState* state = subject.instance.data->query.get();
    // Must be tested before the flag, because sorting by name is a special case of sorting and
    // would otherwise be reported as a plain one.
    if (state && state->sortsByName) return request.answer(u"name");
    return request.answerFlag(state && state->sorts);
}
Outcome changeQuerySort(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    enum { off, on, byName };
    static constexpr Word words[] = {{"no", off}, {"yes", on}, {"name", byName}};
    VX_INSTANCE& instance = subject.instance;
    const FormValue value = readChange(change.compile, Form::choice, words);
    if (!isRead(value) || !hasRoomForCriteria(instance, false)) return Outcome::failed;
    const int wanted = std::get<std::int32_t>(value);
    // Compares only whether there is sorting at all. "yes" and "name" count as the same here, and
    // the difference between them is stored at the end.
    const bool isSame = queryState(instance).sorts == (wanted != off);
    // If sorting is already on but query mode is off, asking for "yes" or "name" again brings
    // query mode back.
    if (isSame && wanted != off && !instance.queryMode && !vxToggleQueryMode(instance)) return Outcome::failed;
    // Toggles only on a real difference. From no sorting to "name", the toggle switches sorting
    // on, and the next step marks it as by name. From "yes" to "name", there is no toggle, and
    // only the mark changes.
    if (!isSame && !vxToggleQuerySort(instance)) return Outcome::failed;
    queryState(instance).sortsByName = wanted == byName;
    change.follow(entry.then);
    return Outcome::done;
}

// Removes the criteria. Only a "yes" has a meaning here, so "no" fails. Label reports are let
// through, although changeQueryMode and changeQuerySort refuse them.
Outcome clearQuery(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    VX_INSTANCE& instance = subject.instance;
    const FormValue value = readChange(change.compile, Form::yesNo);
    const bool isMeant = isRead(value) && std::get<std::int32_t>(value) != 0;
    if (!isMeant || !hasRoomForCriteria(instance, true) || isNestedChild(instance)) return Outcome::failed;
    // Without a query state there is nothing to clear. That is a success, and no further step is
    // asked for.
    if (!instance.data->query) return Outcome::done;
    if (!vxQueryClear(instance)) return Outcome::failed;
    change.follow(entry.then);
    return Outcome::done;
}

// Connects the names, without their "orvex." prefix, with the functions above. An entry names just
// the functions that need their own code here: "data" has only a way to describe it, and
// "timer_interval" only a way to change it. A new bar or text needs only another instance of its
// template.
constexpr AttributeHandler report[] = {
    {.name = "attributes", .describe = describeAttributes},
    {.name = "name", .describe = describeKind},
    {.name = "type", .describe = describeKind},
    {.name = "bands", .describe = describeBands},
    {.name = "column.count", .describe = describeColumnCount},
    {.name = "objects", .describe = describeObjects},
    {.name = "visualobjects", .describe = describeVisualObjects},
    {.name = "syntax", .describe = describeSyntax},
    {.name = "nested", .describe = describeNested},
    {.name = "processing", .modify = changeProcessing},
    {.name = "readonly", .modify = changeReadOnly},
    {.name = "detail.text",
     .describe = describeText<&RichTextSettings::detailText>,
     .modify = changeText<&RichTextSettings::detailText>},
    {.name = "header.text",
     .describe = describeText<&RichTextSettings::headerText>,
     .modify = changeText<&RichTextSettings::headerText>},
    {.name = "footer.text",
     .describe = describeText<&RichTextSettings::footerText>,
     .modify = changeText<&RichTextSettings::footerText>},
    {.name = "data", .describe = describeData},
    {.name = "syntax.data", .describe = describeSyntaxData},
    {.name = "firstrowonpage", .describe = describeFirstRow},
    {.name = "lastrowonpage", .describe = describeLastRow},
    {.name = "selected", .describe = describeSelection, .modify = changeSelection},
    {.name = "selected.data", .describe = describeSelectedData},
    {.name = "horizontalscrollmaximum", .describe = describeRange<Bar::left>},
    {.name = "horizontalscrollmaximum2", .describe = describeRange<Bar::right>},
    {.name = "verticalscrollmaximum", .describe = describeRange<Bar::down>},
    {.name = "horizontalscrollposition", .describe = describePosition<Bar::left>, .modify = changePosition<Bar::left>},
    {.name = "horizontalscrollposition2",
     .describe = describePosition<Bar::right>,
     .modify = changePosition<Bar::right>},
    {.name = "verticalscrollposition", .describe = describePosition<Bar::down>, .modify = changePosition<Bar::down>},
    {.name = "horizontalscrollsplit", .describe = describeSplit, .modify = changeSplit},
    {.name = "vuredirudwidth", .modify = changeWidth},
    {.name = "vuredirudheight", .modify = changeHeight},
    {.name = "font.bias", .after = dropLooks},
    {.name = "zoom", .describe = describeZoom, .modify = changeZoom},
    {.name = "timer_interval", .modify = changeTimer},
    {.name = "storagepagesize", .describe = describePageSize, .modify = changePageSize},
    {.name = "retrieve.asneeded", .modify = changeAsNeeded},
    {.name = "querymode", .describe = describeQueryMode, .modify = changeQueryMode},
    {.name = "querysort", .describe = describeQuerySort, .modify = changeQuerySort},
    {.name = "queryclear", .modify = clearQuery},
    {.name = "storage", .describe = describeStorage},
    {.name = "storagefull", .describe = describeStorageFull},
};

}  // namespace

// The functions and the array are local to this source file, so this span is the way to reach them
// from outside. It refers to the array and does not copy it, which is fine because the array
// exists as long as the program runs.
const std::span<const AttributeHandler> instanceCode = report;

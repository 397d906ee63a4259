// Attributes for printing and its preview. The names of most of them begin with "orvex.print.".
#include "engine/data/nest.h"
#include "engine/model/evaluation_row.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"

#include <algorithm>

namespace {

// Changes a setting in a crosstab and in its definition.
template <class Set>
void setInBoth(ModifyRequest& change, Set set) {
    set(change.owner);
    set(change.target);
    change.carried = true;
}

// Printer

bool describePrinter(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const auto name = viewOf(subject.instance).printerName(subject.instance);
    return name ? request.answer(*name) : request.answer(u"?");
}
Outcome changePrinter(ModifyRequest& change, Subject, const AttributeEntry& entry) {
    const auto name = readQuoted(change.scanner());
    setInBoth(change, [&](VX_INSTANCE& each) {
        if (!name || name->empty()) each.print.canUseDefaultPrinter = true;
        if (name) each.print.printerName = *name;
    });
    if (!name) return Outcome::failed;
    change.follow(entry.then);
    return Outcome::done;
}
// A report that names no printer always uses the default one. So this function does not change the setting of such a
// report.
Outcome changeDefaultPrinter(ModifyRequest& change, Subject, const AttributeEntry&) {
    const FormValue can = readChange(change.compile, Form::yesNo);
    if (!isRead(can)) return Outcome::failed;
    setInBoth(change, [&](VX_INSTANCE& each) {
        if (!each.print.printerName.empty()) each.print.canUseDefaultPrinter = std::get<std::int32_t>(can) != 0;
    });
    return Outcome::done;
}

bool describeCopies(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answerNumber(std::max(1, subject.instance.print.copies));
}
void atLeastOneCopy(ModifyRequest&, Subject subject, const AttributeEntry&) {
    int& copies = subject.instance.print.copies;
    copies = std::max(1, copies);
}

// Preview. A report is switched together with its nested reports.

void showAgain(ModifyRequest& change) {
    PropsWindowDelegate& view = viewOf(change.owner);
    view.looksChanged(change.owner);
    view.pageChanged(change.owner);
    change.follow(Then::relayoutNow);
}

template <class Set>
void setEverywhere(ModifyRequest& change, Set set) {
    setInBoth(change, set);
    forEachNestedChild(change.owner, set);
}

}  // namespace

void switchPreview(ModifyRequest& change, bool isOn) {
    setEverywhere(change, [&](VX_INSTANCE& each) {
        each.print.preview = isOn;
        each.print.previewIsOurs = false;
    });
    change.layoutGrid |= change.owner.processing == Processing::grid;
    change.setupLabels |= change.owner.processing == Processing::label;
    PropsWindowDelegate& view = viewOf(change.owner);
    view.looksChanged(change.owner);
    view.pageChanged(change.owner);
    const EvaluationRow firstRow(change.owner, 0);
    view.previewSwitched(change.owner);
}

namespace {

Outcome changePreview(ModifyRequest& change, Subject, const AttributeEntry&) {
    VX_INSTANCE& instance = change.owner;
    const FormValue value = readChange(change.compile, Form::yesNo);
    if (!isRead(value)) return Outcome::failed;
    const bool isOn = std::get<std::int32_t>(value) != 0;
    // Label reports are laid out on pages, which a window shows only in the preview. The preview of a nested report
    // ends together with that of the report around it.
    if (!isOn && (isNestedChild(instance) || instance.processing == Processing::label)) return Outcome::failed;
    switchPreview(change, isOn);
    return Outcome::done;
}

Outcome changeRulers(ModifyRequest& change, Subject, const AttributeEntry&) {
    const FormValue value = readChange(change.compile, Form::yesNo);
    if (!isRead(value)) return Outcome::failed;
    setInBoth(change, [&](VX_INSTANCE& each) { each.print.previewRulers = std::get<std::int32_t>(value) != 0; });
    if (change.owner.print.preview) showAgain(change);
    return Outcome::done;
}

bool describePreviewZoom(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answerNumber(subject.instance.previewZoom == 0 ? 100 : subject.instance.previewZoom);
}
Outcome changePreviewZoom(ModifyRequest& change, Subject, const AttributeEntry&) {
    const FormValue value = readChange(change.compile, Form::number);
    const std::int32_t* zoom = std::get_if<std::int32_t>(&value);
    if (!zoom || *zoom > 32000) return Outcome::done;
    setEverywhere(change, [&](VX_INSTANCE& each) {
        each.previewZoom = *zoom;
        each.print.previewFits = *zoom < 0;
    });
    if (change.owner.print.preview) showAgain(change);
    return Outcome::done;
}

constexpr AttributeHandler print[] = {
    {.name = "print.printername", .describe = describePrinter, .modify = changePrinter},
    {.name = "printer", .describe = describePrinter, .modify = changePrinter},
    {.name = "print.canusedefaultprinter", .modify = changeDefaultPrinter},
    {.name = "print.copies", .describe = describeCopies, .after = atLeastOneCopy},
    {.name = "print.preview", .modify = changePreview},
    {.name = "print.preview.rulers", .modify = changeRulers},
    {.name = "print.preview.zoom", .describe = describePreviewZoom, .modify = changePreviewZoom},
};

}  // namespace

const std::span<const AttributeHandler> printCode = print;

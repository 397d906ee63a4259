#include "engine/props/modify_request.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/walk.h"
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/tree.h"
#include "engine/grid/grid.h"
#include "engine/layout/objects.h"
#include "engine/model/embedded.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/life.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "engine/props/statements.h"

#include <algorithm>
#include <utility>

ModifyRequest::ModifyRequest(VX_INSTANCE& ofOwner, VX_INSTANCE& ofTarget, std::u16string_view text)
    : owner(ofOwner), target(ofTarget), compile(ofTarget, text) {
    compile.whileWhole = false;
    propertyState(target).running.push_back(this);
}

ModifyRequest::~ModifyRequest() { std::erase(propertyState(target).running, this); }

// Consequences

namespace {

template <class Object>
void note(std::vector<Object*>& list, Object& object) {
    if (std::ranges::find(list, &object) == list.end()) list.push_back(&object);
}

}  // namespace

void ModifyRequest::noteEditor(VX_GOB_COLUMN& shown) {
    if (!crosstab()) note(editors_, shown);
}
void ModifyRequest::noteAccess(VX_GOB_COLUMN& shown) { note(accessChanged_, shown); }

void ModifyRequest::forget(const VX_GOB& gone) {
    std::erase(editors_, &gone);
    std::erase(accessChanged_, &gone);
    std::erase(created_, &gone);
    std::erase(compile.computes, &gone);
    if (object == &gone) object = nullptr;
}

// A crosstab retrieves rows with the select, the data source and the arguments in its own VX_TABLE. But Modify has
// changed them only in the VX_TABLE of the crosstab's definition, so they are copied from there.
void ModifyRequest::retrieveAsDefined() {
    if (crosstab()) {
        const VX_TABLE& defined = *target.table;
        VX_TABLE& table = *owner.table;
        table.sql = defined.sql;
        table.dataSource = defined.dataSource;
        table.arguments = defined.arguments;
    }
    propertyState(owner).crosstab->sourceChanged(owner);
}

void ModifyRequest::widenFor(const VX_GOB& wide) {
    const int edge = rightEdgeOf(target, wide);
    if (edge <= target.rightmostEdge) return;
    target.rightmostEdge = edge;
    updateScrollBars = true;
}

void ModifyRequest::follow(Then then, bool editorSwitched) {
    PropsWindowDelegate& view = viewOf(owner);  // not of `target`, because the definition of a crosstab has no window
    auto* shown = as<VX_GOB_COLUMN>(object);
    const bool inDetail = object && object->band == &target.detail;
    if (has(then, Then::carry)) carried = true;
    if (has(then, Then::widenReport) && object) {
        widenFor(*object);
        remeasureWidth |= rightEdgeOf(target, *object) < target.rightmostEdge;  // it may have been the rightmost one
    }
    relayoutRows |= has(then, Then::relayoutRows) ||
                    (has(then, Then::relayoutIfAutosized) && object && object->band && object->band->heightAutosize);
    recalcAggregates |= has(then, Then::recalcAggregates);
    // If the height of a band has changed, setting up the labels corrects it: in a label report, the detail band is as
    // high as a sheet of labels, and the other bands have no height. Other reports can have settings for labels, too,
    // but do not need this.
    setupLabels |= has(then, Then::setupLabels | Then::relayoutNow) && target.processing == Processing::label;
    if (target.isTabular()) {
        orderGrid |= has(then, Then::orderGrid) && inDetail;
        layoutGrid |= has(then, Then::layoutGrid);
        rebuildGrid |= has(then, Then::rebuildGrid) || (has(then, Then::orderGrid) && !inDetail) ||
                       (has(then, Then::checkGrid) && object && vxGridNeedsRebuild(target, *object));
    }
    if (shown && (has(then, Then::newEditor) || (has(then, Then::newEditorOnSwitch) && editorSwitched)))
        noteEditor(*shown);
    if (has(then, Then::dropPicture) && object) viewOf(target).pictureChanged(target, *object);
    if (has(then, Then::refreshCursor)) view.pointerChanged(owner);
    if (has(then, Then::setupPage)) view.pageChanged(owner);
    if (has(then, Then::invalidate)) view.invalidate(owner);
    if (has(then, Then::relayoutNow)) {
        const EvaluationRow firstRow(owner, 0);
        view.relayoutInPlace(owner);
    }
}

// These functions do the work that statements have left for later.

void ModifyRequest::deferDependents() {
    if (changedNames_.empty()) return;
    if (!::deferDependents(compile, std::exchange(changedNames_, {}))) return;
    relayoutRows = recalcAggregates = propertyState(target).mayWait = true;
}

// Returns the pending expressions, so that they are compiled now if possible. The lists of a crosstab are left out,
// because their expressions use the columns of the crosstab's source. The settings for exports are left out, too.
std::vector<Attr> ModifyRequest::takeWaiting() {
    std::vector<Attr> waiting;
    if (!propertyState(target).mayWait) return waiting;
    const VX_GOB_CROSSTAB* const crosstab = crosstabOf(target);
    const auto isOfOtherRows = [&](const Attr& value) {
        return crosstab && (value == crosstab->columns || value == crosstab->rows || value == crosstab->values);
    };
    forEachValue(target, [&](Attr& value) {
        if (value->pending && !isOfOtherRows(value)) waiting.push_back(value);
    });
    forEachObjectAndField(target, [&](VX_GOB& each) {
        if (auto* field = as<VX_GOB_COMPUTE>(&each); field && field->expression->pending)
            compile.computes.push_back(field);
    });
    compile.pending.insert(compile.pending.end(), waiting.begin(), waiting.end());
    return waiting;
}

// Compiles expressions that could not be compiled before. New objects can use names that were created after them, and
// older expressions may have waited for new names.
void ModifyRequest::finishCreated() {
    const bool hasOtherNames = hasNewColumn_ || !changedNames_.empty();
    deferDependents();
    if (created_.empty() && !hasOtherNames) return;
    std::vector<Attr> values = takeWaiting();
    finishNewObjects(compile);
    if (std::ranges::any_of(values, [](const Attr& value) { return !value->pending; }))
        relayoutRows = recalcAggregates = true;
    for (VX_GOB* made : created_) forEachValue(target, *made, [&](Attr& value) { values.push_back(value); });
    for (const Attr& value : values) vxExprRegisterAggregates(target, value);
    propertyState(target).mayWait = std::ranges::any_of(values, [](const Attr& value) { return value->pending; });
    created_.clear();
    hasNewColumn_ = false;
}

void ModifyRequest::actOnColumns(VX_INSTANCE& instance) {
    // remakeEditor() and accessChanged() may run code of the program, which can destroy columns. forget() then removes
    // these columns from `editors_` and `accessChanged_`.
    while (!editors_.empty()) {
        VX_GOB_COLUMN& next = *editors_.front();
        editors_.erase(editors_.begin());
        viewOf(instance).remakeEditor(instance, next);
        checkPinned();
    }
    while (!accessChanged_.empty()) {
        VX_GOB_COLUMN& next = *accessChanged_.front();
        accessChanged_.erase(accessChanged_.begin());
        viewOf(instance).accessChanged(instance, next);
        checkPinned();
    }
}

void ModifyRequest::actOnLayout(VX_INSTANCE& instance) {
    PropsWindowDelegate& view = viewOf(instance);
    if (setupLabels) {
        relayoutRows = true;
        view.remakeLabels(instance);
    }
    if (orderGrid) view.gridChanged(instance, PropsWindowDelegate::Grid::order);
    if (rebuildGrid)
        view.gridChanged(instance, PropsWindowDelegate::Grid::columns);
    else if (layoutGrid)
        view.gridChanged(instance, PropsWindowDelegate::Grid::widths);
    if (relayoutRows)
        view.relayoutRows(instance);
    else if (updateScrollBars || orderGrid || rebuildGrid || layoutGrid)
        view.updateScrollBars(instance);
}

void ModifyRequest::act() {
    actUnseen();
    viewOf(owner).updateWindow(owner);
}

void ModifyRequest::actUnseen() {
    const bool mayHaveOtherLists = !created_.empty() || !editors_.empty();
    finishCreated();
    retrieveRestIfNeeded(owner);  // a total of only some rows would be wrong
    checkPinned();
    if (remeasureWidth) {
        vxComputeReportWidth(target);
        updateScrollBars = true;
    }
    if (remakeCrosstab) {  // includes everything else
        propertyState(owner).crosstab->remake(owner);
        checkPinned();
    } else {
        actOnColumns(owner);
        if (recalcAggregates) {
            vxRecalcAllAggregates(owner);
            bringRowsUpToDate(owner);
        }
        actOnLayout(owner);
        checkPinned();
        if (mayHaveOtherLists) retrieveLists(owner);
    }
}

// One attribute

namespace {

// Attributes of the report and its bands are also set in the crosstab, not only in its definition.
std::optional<Subject> sameInCrosstab(ModifyRequest& change, const Subject& subject) {
    VX_INSTANCE* const crosstab = change.crosstab();
    if (!crosstab) return {};
    void* owner = subject.owner == &change.target ? crosstab : nullptr;
    forEachBand(change.target, [&](const VX_BAND& band) {
        if (subject.owner == &band) owner = bandLike(*crosstab, change.target, band);
    });
    return owner ? std::optional(Subject{owner, subject.schema, *crosstab}) : std::nullopt;
}

std::size_t editStyleOf(const VX_GOB* object) {
    const auto* shown = as<VX_GOB_COLUMN>(object);
    return shown ? shown->edit.index() : 0;
}

// Notes in the report if an attribute has an expression, and if the mouse pointer may differ within the report. In the
// second case, the window has to look for the object under the mouse.
void noteFacts(VX_INSTANCE& instance, const AttributeEntry& entry, const FormValue& value) {
    const Attr* attr = std::get_if<Attr>(&value);
    const std::int32_t* number = std::get_if<std::int32_t>(&value);
    if (attr && (*attr)->tree && entry.attribute->form != Form::expression) instance.hasRowDependentAttributes = true;
    if (has(entry.then, Then::watchPointer) && (attr || (number && *number != 0))) instance.hasPointers = true;
}

void store(ModifyRequest& change, Subject subject, const AttributeEntry& entry, FormValue value) {
    noteFacts(subject.instance, entry, value);
    if (const Attr* attr = std::get_if<Attr>(&value)) vxExprRegisterAggregates(subject.instance, *attr);
    storeValue(subject, entry, std::move(value), Purpose::change);
    // `after` can still correct the stored value. So it must run before objectChanged(), which may already use the
    // value.
    if (const AttributeHandler* own = handlerOf(*subject.schema, entry); own && own->after)
        own->after(change, subject, entry);
}

}  // namespace

void changeTo(ModifyRequest& change, Subject subject, const AttributeEntry& entry, FormValue value) {
    PropsWindowDelegate& view = viewOf(change.target);
    const bool drawn = change.object && !has(entry.then, Then::quiet);
    if (const auto shown = sameInCrosstab(change, subject)) {
        const Attr* attr = std::get_if<Attr>(&value);
        // The crosstab gets a copy, because each expression belongs to one report.
        store(change, *shown, entry, attr ? FormValue(vxExprCopy(*attr)) : value);
        change.carried = true;
    }
    store(change, subject, entry, std::move(value));
    if (drawn) view.objectChanged(change.target, *change.object);
}

namespace {

// Columns in a rich text report are formatted like the text around them.
bool hasLookOfText(const ModifyRequest& change, const Subject& subject, const AttributeEntry& entry) {
    return change.target.processing == Processing::richText && &subject.schema->table() == &columnTable &&
           (entry.name.starts_with("font.") || entry.name.starts_with("background."));
}

}  // namespace

Outcome changeAttribute(ModifyRequest& change, Subject subject, const AttributeEntry* entry) {
    if (!entry || has(entry->refuse, By::modify) || !change.scanner().accept(u'=')) return Outcome::failed;
    if (hasLookOfText(change, subject, *entry)) return Outcome::failed;
    const Attribute& row = *entry->attribute;
    if (!knows(row.more.styles, change.target.processing))
        return row.more.ignoredElsewhere ? Outcome::done : Outcome::failed;
    if (auto* shown = as<VX_GOB_COLUMN>(change.object)) viewOf(change.target).columnWillChange(change.target, *shown);
    const AttributeHandler* own = handlerOf(*subject.schema, *entry);
    if (own && own->modify) return own->modify(change, subject, *entry);
    return changeByRow(change, subject, *entry);
}

Outcome changeByRow(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    const Attribute& row = *entry.attribute;
    if (row.form == Form::own || !subject.owner) return Outcome::failed;
    const std::size_t styleBefore = editStyleOf(change.object);
    if (row.more.switchFirst) entry.reach(subject.owner, Purpose::change);
    FormValue value = readChange(change.compile, row.form, row.more.words);
    const auto* number = std::get_if<std::int32_t>(&value);
    const bool fits = isRead(value) && (!number || row.more.range.holds(*number));
    if (fits) changeTo(change, subject, entry, std::move(value));
    const bool switched = editStyleOf(change.object) != styleBefore;
    if (fits || switched) change.follow(entry.then, switched);
    return fits || row.more.lenient ? Outcome::done : Outcome::failed;
}

#include "engine/layout/dependencies.h"

#include "engine/compiler/walk.h"
#include "engine/data/groups.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/functions.h"
#include "engine/expr/tree.h"
#include "engine/layout/bands.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/layout/state.h"
#include "engine/model/embedded.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/rows/rows.h"

#include <algorithm>
#include <array>
#include <deque>
#include <list>
#include <unordered_set>

struct Dependencies {
    using Entry = Dependent;
    using List = std::list<Entry>;

    // An entry without an object stands for the colours of bands.
    std::deque<List> columns;  // by number; 0 is for objects that depend on every column
    List rowsShown, time, rows, currentRow, currentItem;

    // The entries of each object, so that they can be removed without a search.
    struct Place {
        List* list;
        List::iterator entry;
    };
    std::unordered_map<const VX_GOB*, std::vector<Place>> placesOf;
    std::unordered_set<VX_GOB*> waiting;              // objects whose attributes have to be examined
    std::unordered_set<const VX_GOB*> readsManyRows;  // objects that read many rows, such as totals and charts
    // The expressions that the bands had for their colours when these expressions were last examined.
    std::vector<Attr> bandColors;
    // A computed field was added or changed, and other objects can refer to it.
    bool fieldsHaveChanged = false;
    bool anySelection = false;

    List& ofColumn(int column) {
        if (columns.size() <= static_cast<std::size_t>(column)) columns.resize(static_cast<std::size_t>(column) + 1);
        return columns[column];
    }
    List& of(Change change) {
        List* const lists[] = {&rowsShown, &time, &rows, &currentRow, &currentItem};
        return *lists[static_cast<std::size_t>(change)];
    }
    void add(List& list, VX_GOB* object, bool usesOtherRows = false) {
        if (list.empty() || list.front().object != object) {
            list.push_front({object, false});
            placesOf[object].push_back({&list, list.begin()});
        }
        list.front().usesOtherRows |= usesOtherRows;
    }
    void remove(const VX_GOB* object) {
        readsManyRows.erase(object);
        const auto found = placesOf.find(object);
        if (found == placesOf.end()) return;
        for (const Place& place : found->second) place.list->erase(place.entry);
        placesOf.erase(found);
    }
};

namespace {

// Examines one object, or the colour of a band, and finds the columns and changes on which it depends. Adds an entry to
// the list that `Dependencies` has for each of them.
class Registration {
public:
    Registration(VX_INSTANCE& instance, Dependencies& lists, VX_GOB& object)
        : Registration(instance, lists, object.band ? kindOf(instance, *object.band) : BandKind::detail, &object) {
        if (band_ == BandKind::background) on(Change::rowsShown);
        if (const auto* column = as<VX_GOB_COLUMN>(&object)) addColumn(*column);
        if (const BlobSource* source = blobSourceOf(&object)) lists_.add(lists_.ofColumn(source->column), object_);
        if (const auto* graph = as<VX_GOB_GRAPH>(&object)) {
            lists_.readsManyRows.insert(object_);
            on(Change::rows);
            if (graph->range != 0) on(Change::rowsShown);
        }
        forEachValue(instance, object, [&](Attr& value) { add(value); });
    }
    Registration(VX_INSTANCE& instance, Dependencies& lists, const VX_BAND& band)
        : Registration(instance, lists, kindOf(instance, band), nullptr) {
        add(band.color);
    }

private:
    Registration(VX_INSTANCE& instance, Dependencies& lists, BandKind band, VX_GOB* object)
        : instance_(instance), lists_(lists), band_(band), object_(object) {}

    bool standsStill() const { return band_ == BandKind::header || band_ == BandKind::footer; }
    void on(Change change) { lists_.add(lists_.of(change), object_); }

    void addColumn(const VX_GOB_COLUMN& object) {
        if (!instance_.table || !instance_.table->hasColumn(object.column)) return;
        lists_.add(lists_.ofColumn(object.column), object_);
        if (standsStill()) on(Change::rowsShown);
        const VX_COLUMN_DESC& column = instance_.table->column(object.column);
        for (const Attr* value : {&column.compute, &column.validation}) add(*value);
    }

    void add(const Attr& value) {
        if (!value) return;
        forEachNode(value->tree.get(), [&](const VX_EXPR_NODE& node) { add(node); });
        for (const Attr& item : value->items) add(item);
    }

    void add(const VX_EXPR_NODE& node) {
        switch (formOf(node.kind)) {
            case ExprForm::column:
                lists_.add(lists_.ofColumn(node.column), object_, node.rowOffset != 0);
                if (standsStill() && !as<VX_GOB_GRAPH>(object_)) on(Change::rowsShown);
                return;
            case ExprForm::crosstab:
            case ExprForm::crosstabOfKey:
                return lists_.add(lists_.ofColumn(0), object_);
            case ExprForm::field:
                return addField(fieldNamedBy(node, instance_));
            case ExprForm::aggregate:
            case ExprForm::ordered:
                lists_.readsManyRows.insert(object_);
                if (node.range == pageRows) on(Change::rowsShown);
                return;
            case ExprForm::rowNumber:
                // `object_` is null for the colour of a band. If the band scrolls with the rows, its colour depends on
                // which rows there are and on their order, but not on which of them are in view.
                if (!object_ && movesWithRows(band_)) return on(Change::rows);
                return addFunction(readsOf(node.kind));
            default:
                addFunction(readsOf(node.kind));
        }
    }

    void addFunction(Reads reads) {
        if (standsStill() && reads != Reads::arguments) on(Change::rowsShown);
        switch (reads) {
            case Reads::clock:
                return on(Change::time);
            case Reads::rowsShown:
                on(Change::rowsShown);
                return on(Change::rows);
            case Reads::rows:
                return on(Change::rows);
            case Reads::currentRow:
                return on(Change::currentRow);
            case Reads::changes:
                return lists_.add(lists_.ofColumn(0), object_);
            case Reads::selection:
                lists_.anySelection = true;
                return;
            case Reads::moment:
                return on(Change::currentItem);
            case Reads::arguments:
            case Reads::layout:
                return;
        }
    }

    // Each field is followed only once, because fields can refer to each other in a circle.
    void addField(const VX_GOB_COMPUTE* field) {
        if (field && followed_.insert(field).second) add(field->expression);
    }

    VX_INSTANCE& instance_;
    Dependencies& lists_;
    const BandKind band_;
    VX_GOB* const object_;
    std::unordered_set<const VX_GOB*> followed_;
};

Dependencies& dependenciesOf(VX_INSTANCE& instance) {
    std::shared_ptr<Dependencies>& lists = layoutState(instance).dependencies;
    if (!lists) {
        lists = std::make_shared<Dependencies>();
        forEachObject(instance, [&](VX_GOB& object) { lists->waiting.insert(&object); });
    }
    return *lists;
}

// Examines the colours of bands again if they have changed. There is no notification when a band gets another colour.
void lookAtBands(VX_INSTANCE& instance, Dependencies& lists) {
    std::vector<Attr> colors;
    forEachBand(instance, [&](const VX_BAND& band) {
        if (band.color && band.color->tree) colors.push_back(band.color);
    });
    if (colors == lists.bandColors) return;
    lists.bandColors = std::move(colors);
    lists.remove(nullptr);
    forEachBand(instance, [&](const VX_BAND& band) { Registration(instance, lists, band); });
}

Dependencies& upToDate(VX_INSTANCE& instance) {
    Dependencies& lists = dependenciesOf(instance);
    if (std::exchange(lists.fieldsHaveChanged, false)) {
        forEachObject(instance, [&](VX_GOB& object) { lists.waiting.insert(&object); });
        lists.bandColors.clear();
    }
    for (VX_GOB* object : lists.waiting) {
        lists.remove(object);
        Registration(instance, lists, *object);
    }
    lists.waiting.clear();
    lookAtBands(instance, lists);
    return lists;
}

// Whether the text of an object is or can be rotated. If its angle is an expression, the text may have been rotated
// when it was last painted, or may be rotated in another row.
bool isTurned(VX_INSTANCE& instance, const VX_GOB& object) {
    const VX_FONT_ATTRS* const font = fontOf(object);
    return font && font->escapement && (font->escapement->tree || numberOf(instance, font->escapement) != 0);
}

// Whether the position, the size or the line width of an object comes from an expression. The object may then have been
// anywhere in its band when it was last painted.
bool placeIsComputed(const VX_GOB& object) {
    const auto isComputed = [](const Attr* value) { return *value && (*value)->tree; };
    const VX_PEN_ATTRS* const pen = penOf(object);
    if (pen && isComputed(&pen->width)) return true;
    if (const auto* line = as<VX_GOB_LINE>(&object))
        return std::ranges::any_of(std::array{&line->x1, &line->y1, &line->x2, &line->y2}, isComputed);
    return std::ranges::any_of(std::array{&object.x, &object.y, &object.width, &object.height}, isComputed);
}

// The rectangle of an object with everything that is drawn around it.
Rect withBorder(VX_INSTANCE& instance, const VX_GOB& object, const Rect& box) {
    const auto [across, down] = overhangOf(instance, object);
    if (down > 0) return box.grownBy(across, down);

    int border = numberOf(instance, object.border);
    const auto* column = as<VX_GOB_COLUMN>(&object);
    const bool hasList = column && as<DropDownEdit>(column->edit);
    if (hasList && (border < Border::shadowBox || border > Border::raised)) border = Border::box;
    if (hasList && border == Border::underlined) border = Border::shadowBox;
    constexpr int widest = Border::resizable;
    // The result also has to contain the border that was drawn last. If the border is an expression, that one may have
    // been wider than the present one, so the widest border of all is assumed.
    if (object.border && object.border->tree) border = widest;
    return vxOutsetRectByBorder(instance, border, box).grownBy(across, 0);
}

void repaintIn(VX_INSTANCE& instance, const VX_GOB& object, int row, Repaint& repaint) {
    const VX_BAND& band = *object.band;
    const EvaluationRow scope(instance, row);
    ObjectBoxes boxes(instance, band, row);
    const Rect box = withBorder(instance, object, boxes[boxes.placeOf(object)]);
    const bool isDetail = &band == &instance.detail;
    const int y = vxBandYToClient(instance, band, isDetail ? geometryOf(instance).lineOf(row).top : 0);
    const LayoutTarget& target = targetOf(instance);
    repaint.add(box.movedBy(vxObjectXToClient(instance, 0, Pane::left), y));
    if (target.scroll.split > 0) repaint.add(box.movedBy(vxObjectXToClient(instance, 0, Pane::right), y));
}

void repaintAll(VX_INSTANCE& instance, const Dependencies& lists, const Dependencies::List& dependents, int row,
                Repaint& repaint) {
    constexpr int allRows = -1;
    for (const Dependencies::Entry& entry : dependents) {
        repaint.everything |= entry.usesOtherRows || !entry.object;
        if (repaint.everything) return;
        vxRepaintObject(instance, *entry.object, lists.readsManyRows.contains(entry.object) ? allRows : row, repaint);
    }
}

bool reads(const VX_INSTANCE& instance, const Attr& value, int column) {
    return value && !holdsWithFields(instance, value->tree.get(), [&](const VX_EXPR_NODE& node) {
               return formOf(node.kind) != ExprForm::column || node.column != column;
           });
}

// Whether a new value in this column can change other rows, even if their expressions do not read it. The value can
// make its row higher, or put the row into another group. It can also be a value that the next row repeats and
// therefore hides.
bool changesOtherRows(const VX_INSTANCE& instance, int column) {
    return instance.detail.heightAutosize || !instance.sparseNames.empty() ||
           std::ranges::any_of(instance.groups, [&](const auto& group) {
               const auto readsIt = [&](const Attr& key) { return reads(instance, key, column); };
               return !group->sort.keys.empty() || std::ranges::any_of(group->keys, readsIt);
           });
}

}  // namespace

void vxRegisterObjectDeps(VX_INSTANCE& instance, VX_GOB& object) {
    Dependencies& lists = dependenciesOf(instance);
    lists.waiting.insert(&object);
    lists.fieldsHaveChanged |= object.kind == ObjectKind::compute;
    forgetPlaces(instance);
}

void vxUnregisterObjectDeps(VX_INSTANCE& instance, VX_GOB& object) {
    forgetPlaces(instance);
    Dependencies& lists = dependenciesOf(instance);
    lists.waiting.erase(&object);
    lists.remove(&object);
}

bool dependsOnSelection(VX_INSTANCE& instance) { return upToDate(instance).anySelection; }

Repaint vxRepaintDependents(VX_INSTANCE& instance, int column, int row) {
    Repaint repaint;
    if (instance.redrawOff) return repaint;
    repaint.everything = changesOtherRows(instance, column);
    const PaintedRows painted(geometryOf(instance));
    Dependencies& lists = upToDate(instance);
    for (const int number : {column, 0}) repaintAll(instance, lists, lists.ofColumn(number), row, repaint);
    return repaint;
}

Repaint vxRepaintDependents(VX_INSTANCE& instance, Change change) {
    Repaint repaint;
    if (instance.redrawOff) return repaint;
    Dependencies& lists = upToDate(instance);
    repaintAll(instance, lists, lists.of(change), -1, repaint);
    return repaint;
}

void vxRepaintObject(VX_INSTANCE& instance, VX_GOB& object, int row, Repaint& repaint) {
    if (instance.processing == Processing::richText) {  // another text in a field can change all line breaks
        repaint.everything = true;
        return;
    }
    const int count = instance.rows.set ? instance.rows.set->count() : 0;
    if (repaint.everything || instance.redrawOff || !object.band) return;
    if (count == 0) {  // without rows, there is little to paint
        repaint.everything = true;
        return;
    }

    const RowsShown shown = vxComputeVisibleRows(instance);
    const BandKind band = kindOf(instance, *object.band);
    const bool movesAlone = movesWithRows(band) && band != BandKind::detail;
    // If the object grows or its position is computed, or if objects of the band slide, it is not known what was
    // painted where. So the whole band has to be repainted.
    const bool needsWholeBand =
        object.heightAutosize || placeIsComputed(object) ||
        std::ranges::any_of(object.band->objects, [](const auto& each) { return slides(*each); });
    if (movesAlone || isTurned(instance, object) || object.sizeToDisplay) {
        repaint.everything = true;
    } else if (band != BandKind::detail && needsWholeBand) {
        for (const Pane pane : {Pane::left, Pane::right}) repaint.area |= bandClip(instance, *object.band, pane);
    } else if (band != BandKind::detail) {
        repaintIn(instance, object, band == BandKind::footer ? shown.last : shown.first, repaint);
    } else {
        const bool isOne = row >= 0;
        const int first = isOne ? std::min(row, count - 1) : shown.first;
        const int last = isOne ? first : std::min(shown.last + 1, count - 1);
        for (int line = rowsBeside(instance, first).first; line <= last; line = rowsBeside(instance, line).end) {
            const auto shownLine = vxRowRect(instance, line);
            if (shownLine && needsWholeBand)
                repaint.add(*shownLine);
            else if (shownLine)
                repaintIn(instance, object, line, repaint);
        }
    }
}

namespace {

std::vector<Dependent> objectsIn(std::initializer_list<const Dependencies::List*> lists) {
    std::vector<Dependent> objects;
    for (const Dependencies::List* list : lists)
        std::ranges::copy_if(*list, std::back_inserter(objects), [](const Dependent& each) { return each.object; });
    return objects;
}

}  // namespace

std::vector<Dependent> dependentsOf(VX_INSTANCE& instance, int column) {
    Dependencies& lists = upToDate(instance);
    return objectsIn({&lists.ofColumn(column), &lists.ofColumn(0)});
}

std::vector<Dependent> dependentsOf(VX_INSTANCE& instance, Change change) {
    return objectsIn({&upToDate(instance).of(change)});
}

// Gives the children of a report their numbers, and finds a child by its number or by a point on the screen.
#include "engine/accessible/accessible.h"
#include "engine/data/groups.h"
#include "engine/edit/edit.h"
#include "engine/edit/in_place_document.h"
#include "engine/items/codes.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <cstdint>
#include <limits>

namespace {

// Translates between the number of a child and the child itself, without a stored list of all
// children. A Numbering collects one pattern for each object or radio button, grouped by where it
// is repeated, and computes from the sizes of these lists how many children precede a row. The
// functions at the end build a Numbering for one call and drop it. Lookups by point or by current
// item first describe a rough child, then turn it into a number and back, which fills in the true
// band and yields nothing if there is no such child.
bool isChild(const VX_GOB& object) {
    using enum ObjectKind;
    return object.kind != ellipse && object.kind != line && object.kind != rectangle && object.kind != roundRectangle &&
           object.kind != inkPicture;
}

int buttonsOf(VX_INSTANCE& instance, const VX_GOB& object) {  // -1 if it is not a column of radio buttons
    const auto* column = as<VX_GOB_COLUMN>(&object);
    if (!column || !as<RadioButtons>(column->edit)) return -1;
    const CodeTable* codes = codeTableOf(instance, column->column);
    // With 0, the column gets no child at all, because the constructor of Numbering then adds
    // neither the column nor a button.
    return codes ? static_cast<int>(codes->entries().size()) : 0;
}

// Returns the row whose values a band shows if the band is not repeated for each row.
int rowPaintedIn(VX_INSTANCE& instance, ChildBand band) {
    // For a report without rows this gives 0 instead of -1, so the result can name a row that does
    // not exist.
    if (band == ChildBand::summary) return std::max(0, instance.rows.set->count() - 1);
    const RowsShown shown = vxComputeVisibleRows(instance);
    return std::max(0, band == ChildBand::header ? shown.first : shown.last);
}

// Describes the report as it is at construction. It copies the row count but keeps pointers to the
// objects and a reference to the groups, so it must not be used after rows, groups or objects have
// changed.
class Numbering {
public:
    explicit Numbering(VX_INSTANCE& instance)
        : instance_(instance),
          groups_(groupsOf(instance)),
          rows_(instance.rows.set->count()),
          detail_(static_cast<std::size_t>(rowsInDetail(instance))) {
        // A column with three radio buttons adds three patterns, with the buttons 0, 1 and 2. The
        // row stays 0 here and is set when a child is looked up.
        const auto add = [&](std::vector<AccessibleChild>& list, const VX_BAND& band, ChildBand code) {
            for (const auto& object : band.objects) {
                if (!isChild(*object)) continue;
                const int buttons = buttonsOf(instance, *object);
                if (buttons < 0) list.push_back({object.get(), code});
                for (int button = 0; button < buttons; ++button) list.push_back({object.get(), code, 0, button});
            }
        };
        if (instance.foreground) add(before_, *instance.foreground, ChildBand::foreground);
        add(before_, instance.header, ChildBand::header);
        for (const auto& header : instance.furtherHeaders) add(before_, *header, ChildBand::header);
        // Each level gets its lists even if its bands are empty, because the index of a list is
        // also the level in the group state.
        for (const auto& group : instance.groups) {
            add(headers_.emplace_back(), group->header, ChildBand::groupHeader);
            add(trailers_.emplace_back(), group->trailer, ChildBand::groupTrailer);
        }
        addDetail(add);
        add(behind_, instance.summary, ChildBand::summary);
        add(behind_, instance.footer, ChildBand::footer);
        if (instance.background) add(behind_, *instance.background, ChildBand::background);
    }

    int count() const {
        // The sum needs 64 bits, since many rows times many objects can exceed an int. The result
        // is then capped.
        const std::int64_t all = size(before_) + beforeRow(rows_) + size(behind_);
        return static_cast<int>(std::min<std::int64_t>(all, std::numeric_limits<int>::max()));
    }

    // Example without groups: 3 children come before the rows, each of 2 rows has 10, and 1 comes
    // behind. Number 15 is place 14, then 11 within the rows, which is the second child of row 1.
    // Number 24 is the child behind the rows, and 25 gives nothing.
    std::optional<AccessibleChild> at(int id) const {
        std::int64_t place = std::int64_t{id} - 1;
        if (place < 0) return {};
        if (place < size(before_)) return painted(before_[place]);
        place -= size(before_);
        const std::int64_t ofRows = beforeRow(rows_);
        // A report without rows always ends here, so the search below has at least one row.
        if (place >= ofRows) {
            place -= ofRows;
            return place < size(behind_) ? std::optional(painted(behind_[place])) : std::nullopt;
        }
        // Throughout, the children of `low` begin at `place` or before it, and those of `high`
        // begin after it. Rows without children are passed over, because the last suitable row
        // wins.
        int low = 0, high = rows_;  // finds the last row whose children begin at `place` or before it
        while (high - low > 1) {
            const int middle = low + (high - low) / 2;
            (beforeRow(middle) <= place ? low : high) = middle;
        }
        place -= beforeRow(low);
        std::optional<AccessibleChild> found;
        forEachListOf(low, [&](const std::vector<AccessibleChild>& list) {
            // After a hit, `place` drops below zero, so `found` must be tested before the list is
            // indexed.
            if (!found && place < size(list)) found = list[place];
            place -= size(list);
        });
        if (found) found->row = low;
        return found;
    }

    // Compares only object and button, so callers need not know the band. The row matters only for
    // repeated bands: a group header is found only in the first row of its group, and a trailer
    // only in the last.
    int idOf(const AccessibleChild& child) const {
        std::int64_t id = 0;
        const auto look = [&](const std::vector<AccessibleChild>& list, std::int64_t first) {
            const auto found = std::ranges::find_if(list, [&](const AccessibleChild& each) {
                return each.object == child.object && each.button == child.button;
            });
            if (id == 0 && found != list.end()) id = first + (found - list.begin()) + 1;
        };
        look(before_, 0);
        look(behind_, size(before_) + beforeRow(rows_));
        if (id == 0 && child.row >= 0 && child.row < rows_) {
            std::int64_t first = size(before_) + beforeRow(child.row);
            forEachListOf(child.row, [&](const std::vector<AccessibleChild>& list) {
                look(list, first);
                first += size(list);
            });
        }
        // A number too large for an int becomes 0, as if the child did not exist.
        return id <= std::numeric_limits<int>::max() ? static_cast<int>(id) : 0;
    }

private:
    // If several rows are side by side, each row gets the columns that show its values. The first of these rows also
    // gets all other objects.
    template <class Add>
    void addDetail(Add add) {
        std::vector<AccessibleChild> all;
        add(all, instance_.detail, ChildBand::detail);
        const int last = static_cast<int>(detail_.size()) - 1;
        for (const AccessibleChild& child : all)
            detail_[std::min(rowShownBy(instance_, *child.object, 0), last)].push_back(child);
    }
    // With two rows side by side, even rows use list 0 and odd rows list 1. `detail_` must not be
    // empty, or the remainder would be undefined.
    const std::vector<AccessibleChild>& detailOf(int row) const { return detail_[row % detail_.size()]; }
    // Counts how often each list occurs before the row. With three lists of 4, 1 and 1 children,
    // row 5 has 4 * 2 + 1 * 2 + 1 * 1 = 11 children before it.
    std::int64_t detailsBefore(int row) const {
        const int inLine = static_cast<int>(detail_.size()), rest = row % inLine;
        std::int64_t sum = 0;
        for (int i = 0; i < inLine; ++i) sum += size(detail_[i]) * (row / inLine + (i < rest));
        return sum;
    }
    AccessibleChild painted(AccessibleChild child) const {
        child.row = rowPaintedIn(instance_, child.band);
        return child;
    }

    static std::int64_t size(const std::vector<AccessibleChild>& list) {
        return static_cast<std::int64_t>(list.size());
    }
    const std::vector<int>& startsOf(std::size_t level) const { return groups_.firstRows[level]; }
    // The binary search relies on the first rows being in ascending order.
    bool startsAt(std::size_t level, int row) const { return std::ranges::binary_search(startsOf(level), row); }

    // Returns the number of children in all rows before this one, with those of group headers and trailers. While a
    // group is not complete, its trailer does not count.
    std::int64_t beforeRow(int row) const {
        std::int64_t sum = detailsBefore(row);
        for (std::size_t level = 0; row > 0 && level < headers_.size(); ++level) {
            const std::vector<int>& starts = startsOf(level);
            const auto started = std::ranges::lower_bound(starts, row) - starts.begin();
            // Example: groups start at rows 0 and 3 of 5. Before row 3 there are one header and
            // one trailer, before row 4 two headers and one trailer, and at the end, 5, two of
            // each.
            const bool isEnd = row == rows_ || startsAt(level, row);
            sum += started * size(headers_[level]) + (isEnd ? started : started - 1) * size(trailers_[level]);
        }
        return sum;
    }

    // Visits the lists in the order in which their children are numbered. at() and idOf() both
    // count along it, and beforeRow() must count the same lists, so a change here needs a matching
    // change there.
    template <class Visit>
    void forEachListOf(int row, Visit visit) const {
        for (std::size_t level = 0; level < headers_.size(); ++level)
            if (startsAt(level, row)) visit(headers_[level]);
        visit(detailOf(row));
        for (std::size_t level = trailers_.size(); level-- > 0;)
            if (row + 1 == rows_ || startsAt(level, row + 1)) visit(trailers_[level]);
    }

    VX_INSTANCE& instance_;
    const GroupState& groups_;
    const int rows_;
    std::vector<AccessibleChild> before_, behind_;
    std::vector<std::vector<AccessibleChild>> detail_;              // a list for each of the rows that are side by side
    std::vector<std::vector<AccessibleChild>> headers_, trailers_;  // a list for each level of groups
};

}  // namespace

// Each of these calls goes through the objects of the report again. Code with several lookups can
// share one Numbering, as childAt() does.
int childCount(VX_INSTANCE& instance) { return Numbering(instance).count(); }
std::optional<AccessibleChild> childOf(VX_INSTANCE& instance, int id) { return Numbering(instance).at(id); }
int idOf(VX_INSTANCE& instance, const AccessibleChild& child) { return Numbering(instance).idOf(child); }

void followBand(VX_INSTANCE& instance, AccessibleChild& child) {
    if (!isRepeated(child.band)) child.row = rowPaintedIn(instance, child.band);
}

std::optional<AccessibleChild> childAt(VX_INSTANCE& instance, Point onScreen) {
    const WindowHandle window = windowShowing(instance);
    if (!window) return {};
    const Hit hit = vxHitTest(instance, toClient(window, onScreen));
    if (!hit.object) return {};
    const Numbering numbering(instance);
    // The band is only provisional, since idOf() ignores it and at() returns the right one.
    AccessibleChild child{hit.object, ChildBand::detail, std::max(0, hit.row)};
    const int buttons = buttonsOf(instance, *hit.object);
    // If no radio button contains the point, `button` ends equal to `buttons`. No child has that
    // number, so the result is empty.
    for (child.button = buttons < 0 ? -1 : 0; child.button < buttons; ++child.button)
        if (buttons < 0 || placeOf(instance, child).contains(onScreen)) break;
    return numbering.at(numbering.idOf(child));
}

bool isCurrent(VX_INSTANCE& instance, const AccessibleChild& child) {
    return currentColumn(instance) == child.object && currentRow(instance) == child.row;
}

std::optional<AccessibleChild> chosenRowChild(VX_INSTANCE& instance) {
    const int row = currentRow(instance);
    const bool choosesRows = hasStyle(instance, styleList) || tabOrder(instance).stops == 0;
    if (!choosesRows || row < 0 || row >= instance.rows.set->count()) return {};
    for (const auto& object : instance.detail.objects) {
        // This child needs no Numbering to correct it: its band is known, its row has been
        // checked, and columns of radio buttons are excluded below.
        const AccessibleChild child{object.get(), ChildBand::detail, row};
        const bool isText = object->kind == ObjectKind::column || object->kind == ObjectKind::compute;
        if (isText && buttonsOf(instance, *object) < 0 && (stateOf(instance, child, 0) & stateInvisible) == 0)
            return child;
    }
    return {};
}

std::optional<AccessibleChild> childWithFocus(VX_INSTANCE& instance) {
    const WindowHandle written = inPlaceDocument(instance);
    if (!written || focusWindow() != written) return currentChild(instance);
    const Rect place = windowRect(written);
    // Looks up the middle of the document's window as if the user had pointed there, which leads
    // to the object beneath it.
    return childAt(instance, {(place.left + place.right) / 2, (place.top + place.bottom) / 2});
}

std::optional<AccessibleChild> currentChild(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    if (!column) return {};
    AccessibleChild child{const_cast<VX_GOB_COLUMN*>(column), ChildBand::detail, std::max(0, currentRow(instance))};
    const Numbering numbering(instance);
    if (as<RadioButtons>(column->edit)) {
        child.button = 0;  // the chosen button, or the first if none is chosen
        for (int button = 0; button < buttonsOf(instance, *column); ++button) {
            AccessibleChild each = child;
            each.button = button;
            if (stateOf(instance, each, 0) & stateChecked) child = each;
        }
    }
    // The result is empty if the column has no radio buttons to offer, or if it is in the detail
    // band and there are no rows.
    return numbering.at(numbering.idOf(child));
}

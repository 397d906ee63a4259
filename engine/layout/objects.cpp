/*
 * Works out where the objects of a band lie and how large they are, first from their attributes
 * alone and then, in ObjectBoxes, with sliding, growth and page ends taken into account. The
 * methods of ObjectBoxes call each other on demand: the rectangle needs the position and size, and
 * the height of growing content can need the vertical position to know what is left of the page.
 * The cached results hold for one row and one layout scale, so a change of either needs moveTo(),
 * and work at the printer's scale is done on a copy. The remaining functions convert borders into
 * margins and read or change the lengths stored in the definition.
 */
#include "engine/layout/objects.h"

#include "engine/data/groups.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/autosize.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/layout/nested.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/rows/rows.h"
#include "platform/values/number_text.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace {

// Returns the size that objects get if VX_GOB::sizeToDisplay is set. They fill the window, the picture, or the page
// without its margins.
Size displayOf(const ScaledReport& report) {
    const LayoutTarget& target = targetOf(report.instance);
    if (!target.isPaper() || report.medium == Medium::page) return target.client;
    return report.medium == Medium::preview ? target.area() : target.printedArea;
}

}  // namespace

// As designed

int vxGetObjectX(const ScaledReport& report, const VX_GOB& object) {
    if (object.sizeToDisplay) return 0;
    // The ends of a line can be stored in either order, so the smaller coordinate is the left
    // edge. With x1 = 80 and x2 = 20, the result is 20.
    if (const auto* line = as<VX_GOB_LINE>(&object))
        return std::min(numberOf(report, line->x1), numberOf(report, line->x2));
    return numberOf(report, object.x);
}

int vxGetObjectY(const ScaledReport& report, const VX_GOB& object) {
    if (object.sizeToDisplay) return 0;
    if (const auto* line = as<VX_GOB_LINE>(&object))
        return std::min(numberOf(report, line->y1), numberOf(report, line->y2));
    return numberOf(report, object.y);
}

int vxGetObjectWidth(const ScaledReport& report, const VX_GOB& object) {
    if (object.sizeToDisplay) return displayOf(report).width;
    // Both end pixels count, hence the added 1: ends at 20 and 80 give a width of 61. A vertical
    // line gets a width of 1 instead of 0, so its rectangle is not empty.
    if (const auto* line = as<VX_GOB_LINE>(&object))
        return std::abs(numberOf(report, line->x1) - numberOf(report, line->x2)) + 1;
    return numberOf(report, object.width);
}

int vxGetObjectHeight(const ScaledReport& report, const VX_GOB& object) {
    if (object.sizeToDisplay) return displayOf(report).height;
    if (const auto* line = as<VX_GOB_LINE>(&object))
        return std::abs(numberOf(report, line->y1) - numberOf(report, line->y2)) + 1;
    return numberOf(report, object.height);
}

Rect vxGetObjectRect(const ScaledReport& report, const VX_GOB& object) {
    return rectAt({vxGetObjectX(report, object), vxGetObjectY(report, object)},
                  {vxGetObjectWidth(report, object), vxGetObjectHeight(report, object)});
}

bool isHidden(VX_INSTANCE& instance, const VX_GOB& object) {
    if (object.isHiddenWithColumn) return true;
    // A `visible` attribute with an expression tree can differ from row to row, so such an object
    // does not count as hidden here; isShown() decides for the current row. An object without the
    // attribute is visible.
    return object.visible && !object.visible->tree && vxAttrLiteralValue(instance, object.visible) == 0;
}

bool isForComputing(VX_INSTANCE& instance, const VX_GOB& object) {
    return object.kind != ObjectKind::line && isHidden(instance, object) && designedRect(object).empty();
}

bool isShown(VX_INSTANCE& instance, const VX_GOB& object) {
    return !object.isHiddenWithColumn && (!object.visible || numberOf(instance, object.visible) != 0);
}

int rowShownBy(const VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    // `rowInDetail` counts from 1, so 1 or less means the first row of the line. With row 10 and
    // rowInDetail 3, the object shows row 12.
    const bool showsAnother = column && column->rowInDetail > 1 && instance.rowsPerDetail > 1;
    // Limits the added offset, so that a huge rowInDetail does not overflow the sum for ordinary
    // row numbers. The result still lies far behind the last row, and isInLine() rejects it.
    constexpr int behindAll = 1 << 30;
    return showsAnother && !isLabelReport(instance) ? row + std::min(column->rowInDetail - 1, behindAll) : row;
}

bool isInLine(VX_INSTANCE& instance, int shown, int row) {
    // The line is only measured with rowsBeside() if the object shows a later row than the first
    // one.
    return shown < instance.rows.set->count() && (shown <= row || shown < rowsBeside(instance, row).end);
}

// For a row

ObjectBoxes::ObjectBoxes(VX_INSTANCE& instance, const VX_BAND& band, int row)
    : instance_(instance), band_(band), row_(row), boxes_(band.objects.size()) {
    for (std::size_t place = 0; place < boxes_.size(); ++place) boxes_[place].object = band.objects[place].get();
}

void ObjectBoxes::moveTo(int row) {
    row_ = row;
    // Keeps the object pointers, so indexes stay valid, but clears all flags and values. Calling
    // this with the same row is useful too: it discards results that were computed at another
    // scale.
    for (Box& box : boxes_) box = {box.object};
}

std::size_t ObjectBoxes::placeOf(const VX_GOB& object) const {
    return static_cast<std::size_t>(std::ranges::find(boxes_, &object, &Box::object) - boxes_.begin());
}

bool ObjectBoxes::isVisible(std::size_t place) {
    if (place >= boxes_.size()) return false;
    Box& box = boxes_[place];
    // The flag is set before the answer is known. The early returns below therefore leave a cached
    // false, and a nested request for the same object gets false instead of recursing.
    if (std::exchange(box.knowsVisible, true)) return box.isVisible;
    const VX_GOB& object = this->object(place);
    const bool isDetail = &band_ == &instance_.detail;
    // This has to come before the EvaluationRow below, which would otherwise be set to a row that
    // does not exist or belongs to another line.
    if (isDetail && instance_.rows.set && !isInLine(instance_, rowOf(place), row_)) return false;
    // An object that lies completely outside its label cell has an empty rectangle after clipping,
    // so it counts as invisible.
    if (isDetail && isLabelReport(instance_) && (!hasLabels(instance_) || (*this)[place].empty())) return false;
    const EvaluationRow scope(instance_, rowOf(place));
    return box.isVisible = isShown(instance_, object);
}

Rect ObjectBoxes::operator[](std::size_t place) {
    if (place >= boxes_.size()) return {};
    const Point corner = {x(place), y(place)};
    // width() reads attributes without setting a row itself, so the scope has to be in place
    // before it is called. x(), y() and height() take care of their own row.
    const EvaluationRow scope(instance_, rowOf(place));
    const Rect box = rectAt(corner, {width(place), height(place)});
    return isLabelReport(instance_) && &band_ == &instance_.detail ? inLabel(box) : box;
}

// Places the rectangle of an object in the cell of a label. The rectangle can't begin above the cell or to the left of
// it, and is cut off at the right and bottom edges of the cell.
Rect ObjectBoxes::inLabel(const Rect& box) const {
    const Rect cell = labelCell(instance_, row_);
    const Point corner = {std::max(box.left, 0) + cell.left, std::max(box.top, 0) + cell.top};
    // The cell includes its right and bottom pixels, so 1 is added for the exclusive edges of the
    // clipping rectangle. In a cell from 100 to 199, an object at 80 with width 40 would cover 180
    // to 220 and is cut at 200. An object at -5 begins at 100 and keeps its full width before the
    // cut.
    return intersection(rectAt(corner, box.size()), {cell.left, cell.top, cell.right + 1, cell.bottom + 1});
}

// While the position of an object is being computed, its designed position is returned. Otherwise the recursion would
// not end if the positions of two objects depended on each other.
int ObjectBoxes::x(std::size_t place) {
    Box& box = boxes_[place];
    if (std::exchange(box.knowsX, true)) return box.x;
    const EvaluationRow scope(instance_, rowOf(place));
    box.x = vxGetObjectX(instance_, object(place));
    if (object(place).slideLeft) box.x = slidLeft(place, box.x);
    return box.x;
}

int ObjectBoxes::y(std::size_t place) {
    Box& box = boxes_[place];
    if (std::exchange(box.knowsY, true)) return box.y;
    const EvaluationRow scope(instance_, rowOf(place));
    box.y = vxGetObjectY(instance_, object(place));
    // The page check comes last because it needs the position after sliding. The designed position
    // is already in the box by then, for objects that ask for it meanwhile.
    if (object(place).slideUp != SlideUp::no) box.y = onOnePage(place, slidUp(place, box.y));
    return box.y;
}

// If the end of a page would cut an object that can slide up, moves the object down to the next page, unless it is
// higher than a page. Objects that grow with their content are not moved, but continue on the next page. Lines, shapes
// and group boxes are not moved either, because they can surround other objects.
int ObjectBoxes::onOnePage(std::size_t place, int y) {
    const VX_GOB& sliding = object(place);
    const LayoutScale scale(instance_);
    const bool isFrame = penOf(sliding) || sliding.kind == ObjectKind::groupBox;
    if (&band_ != &instance_.detail || !scale.isPaper() || sliding.heightAutosize || isFrame) return y;
    const PagePlace row = geometryOf(instance_).placeOverPages(row_);
    // A page height of 0 means that there are no pages to respect for this row.
    if (row.page == 0) return y;
    if (scale.medium == Medium::preview) {
        const TemporaryLayoutScale printer(instance_, scale.asPrinted());
        // The copy leaves the preview values of this object untouched, and moveTo() clears those
        // it took over. The page decision is then made in printer pixels and only its result is
        // scaled, so that rounding can't put an object on a different page than in print.
        ObjectBoxes asPrinted = *this;
        asPrinted.moveTo(row_);
        return static_cast<int>(static_cast<float>(asPrinted.y(place)) * previewScale(scale));
    }
    const int remaining = row.movedDownBy(y).remaining(), height = vxGetObjectHeight(instance_, sliding);
    // With 40 pixels remaining and a page of 1000, an object of height 60 at y = 300 moves to 340,
    // the top of the next page. A height of exactly 40 still fits and stays at 300.
    return height > remaining && height <= row.page ? y + remaining : y;
}

int ObjectBoxes::width(std::size_t place) {
    const int own = vxGetObjectWidth(instance_, object(place));
    const auto* report = as<VX_GOB_REPORT>(&object(place));
    // The attributes give the minimum; a child can only widen the object. The position is passed
    // along because the space up to the next object on the right depends on it.
    return report ? std::max(own, vxNestedReportWidth(instance_, *report, rowOf(place), x(place))) : own;
}

int ObjectBoxes::height(std::size_t place) {
    Box& box = boxes_[place];
    // As the flag is set first, a request for this height while it is being measured returns 0 and
    // ends the recursion.
    if (std::exchange(box.knowsHeight, true)) return box.height;
    const bool isReport = object(place).kind == ObjectKind::report && object(place).heightAutosize;
    return box.height = isReport ? childHeight(place) : textHeight(place);
}

// In the preview, the following functions measure texts and nested reports as they are printed. So the preview shows
// the same as the paper.

PagePlace ObjectBoxes::placeOverPages(std::size_t place) {
    if (&band_ != &instance_.detail || !object(place).heightAutosize) return {};
    const LayoutScale scale(instance_);
    if (!scale.isPaper()) return {};
    const PagePlace row = geometryOf(instance_).placeOverPages(row_);
    // The empty place tells the measuring functions not to consider page ends.
    if (row.page == 0) return {};
    if (scale.medium == Medium::printer) return row.movedDownBy(y(place));
    const TemporaryLayoutScale printer(instance_, scale.asPrinted());
    // The place of the row is in printer pixels, so the offset within the row must be as well. A
    // cached preview y can't be added to it.
    ObjectBoxes asPrinted = *this;
    asPrinted.moveTo(row_);
    return row.movedDownBy(asPrinted.y(place));
}

int ObjectBoxes::textHeight(std::size_t place) {
    const LayoutScale scale(instance_);
    // This must run before the printer scale is set below. Otherwise placeOverPages() would take
    // its printer branch and mix a y cached for the preview into printer pixels, or cache a
    // printer y in this object.
    const PagePlace onPages = placeOverPages(place);
    if (!object(place).heightAutosize || scale.medium != Medium::preview)
        return vxMeasureAutoHeight(instance_, object(place), rowOf(place), onPages);
    const TemporaryLayoutScale printer(instance_, scale.asPrinted());
    // Rounds up, so that scaling does not cut off the last pixel of a text.
    return static_cast<int>(
        std::ceil(vxMeasureAutoHeight(instance_, object(place), rowOf(place), onPages) * previewScale(scale)));
}

int ObjectBoxes::childHeight(std::size_t place) {
    if (const LayoutScale scale(instance_); scale.medium == Medium::preview) {
        const TemporaryLayoutScale printer(instance_, scale.asPrinted());
        ObjectBoxes asPrinted = *this;
        asPrinted.moveTo(row_);
        const int printed = asPrinted.height(place);
        return static_cast<int>(static_cast<float>(printed) * previewScale(scale));
    }
    const auto& report = static_cast<const VX_GOB_REPORT&>(object(place));
    PagePlace onPage = &band_ == &instance_.detail ? geometryOf(instance_).placeOnPage(row_) : PagePlace();
    // Moves the place from the top of the row to the top of the child: a row at 200 and an object
    // at y = 30 give 230. Without pages, the place stays empty.
    if (onPage.page > 0) onPage.top += y(place);
    if (const auto found = heightOfChild(instance_, report, rowOf(place), onPage)) return *found;
    const EvaluationRow scope(instance_, rowOf(place));
    // The child can't be measured, so the object keeps its height from the attributes, evaluated
    // for the row it shows.
    return vxGetObjectHeight(instance_, report);
}

// Borders

Margins vxBorderInsets(const VX_INSTANCE& instance, int border) {
    const double across = vxPrinterScaleX(instance) * vxZoomFactor(instance);
    const double down = vxPrinterScaleY(instance) * vxZoomFactor(instance);
    const auto everywhere = [&](int width, int height) {
        // The scales can differ between the axes, and the smaller result keeps the border equally
        // thick on all sides. For a width of 2 with scales 2 and 3, this is min(4, 6) = 4.
        const int inset = std::min(vxScaleAtLeastOne(width, across), vxScaleAtLeastOne(height, down));
        return Margins{inset, inset, inset, inset};
    };
    switch (border) {
        case Border::shadowBox:
            // Only the right and bottom sides grow with the scale; the left and top lines stay one
            // pixel wide at any zoom.
            return {1, 1, vxScaleAtLeastOne(4, across), vxScaleAtLeastOne(4, down)};
        case Border::box:
            return {1, 1, 1, 1};
        case Border::resizable:
            return everywhere(sizingFrameWidth, sizingFrameWidth);
        case Border::underlined:
            return {0, 0, 0, 1};
        case Border::lowered:
        case Border::raised:
        case Border::raised3D:
        case Border::lowered3D:
            return everywhere(2, 2);
        default:
            return {};
    }
}

int widestBorder(const VX_INSTANCE& instance) { return vxBorderInsets(instance, Border::shadowBox).right; }

Rect vxOutsetRectByBorder(const VX_INSTANCE& instance, int border, const Rect& object) {
    // At scale 1, a shadowBox around an object from 10 to 50 reaches from 9 to 54.
    const auto [left, top, right, bottom] = vxBorderInsets(instance, border);
    return {object.left - left, object.top - top, object.right + right, object.bottom + bottom};
}

void vxInflateRectForBorder(VX_INSTANCE& instance, const VX_GOB& object, Rect& area) {
    static constexpr Margins covered[] = {
        {},           {1, 1, 4, 4},
        {1, 1, 1, 1}, {sizingFrameWidth, sizingFrameWidth, sizingFrameWidth, sizingFrameWidth},
        {0, 0, 0, 2}, {2, 2, 2, 2},
        {2, 2, 2, 2},
    };
    const auto border = static_cast<std::size_t>(numberOf(instance, object.border));
    // The border code is the index into the table. A negative code becomes a huge number in the
    // conversion, so this check covers it as well as codes past the end.
    if (border >= std::size(covered)) return;
    const auto [left, top, right, bottom] = covered[border];
    area = {area.left - left, area.top - top, area.right + right, area.bottom + bottom};
}

// The report

// Returns the source text of a length, with its number changed to `units`. An expression can follow after a tab, and is
// kept.
Text unitsText(int units, const Text& before) {
    const std::size_t tab = before.view().find(u'\t');
    // If the source is "120", a tab and "a+b", then 150 units give "150", a tab and "a+b".
    std::u16string text(plainText(double(units)).view());
    if (tab != std::u16string_view::npos) text += before.view().substr(tab);
    return Text(text);
}

// Objects can share the same attribute value, so this object gets a copy before the value changes.
void storeUnits(Attr& length, int units) {
    if (!length) return;
    const double* literal = std::get_if<double>(&length->literal);
    // Nothing would change, so the value stays shared and no copy is made. With an expression tree
    // the copy is needed even for an equal number, because the tree has to go.
    if (literal && *literal == units && !length->tree) return;
    Attr changed = Attr::make(*length);
    changed->source = unitsText(units, length->source);
    changed->literal = changed->cached = double(units);
    // Without the tree, the stored number counts. The expression survives only as text behind the
    // tab in `source`.
    changed->tree = nullptr;
    changed->aggregates.clear();
    changed->needsEvaluation = changed->pending = false;
    length = changed;
}

Rect designedRect(const VX_GOB& object) {
    const auto units = [](const Attr& value) {
        // Reads only the stored literal and evaluates nothing, so no row has to be set. A missing
        // attribute or one that is not a number gives 0.
        const double* number = value ? std::get_if<double>(&value->literal) : nullptr;
        constexpr int farAway = 1 << 29;  // so positions and sizes can be added without an overflow
        return number ? std::clamp(lowInt32(*number), -farAway, farAway) : 0;
    };
    if (const auto* line = as<VX_GOB_LINE>(&object)) {
        // With a braced list, std::minmax returns copies, so the results don't refer to
        // temporaries that are gone.
        const auto [left, right] = std::minmax({units(line->x1), units(line->x2)});
        const auto [top, bottom] = std::minmax({units(line->y1), units(line->y2)});
        return {left, top, right, bottom};
    }
    return rectAt({units(object.x), units(object.y)}, {units(object.width), units(object.height)});
}

void vxComputeReportWidth(VX_INSTANCE& instance) {
    // Starting from 0 means that a report without visible objects, or with all of them left of the
    // edge, gets a width of 0.
    instance.rightmostEdge = 0;
    forEachObject(instance, [&](const VX_GOB& object) {
        if (isHidden(instance, object) || object.sizeToDisplay) return;
        instance.rightmostEdge = std::max(instance.rightmostEdge, designedRect(object).right);
    });
}

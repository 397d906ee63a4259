// What objects show for a row, their style and their position.
#include "engine/data/query/query_mode.h"
#include "engine/layout/labels.h"
#include "engine/layout/layout.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/markup/object_text.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "engine/web/html/renderer.h"
#include "platform/settings/settings.h"
#include "platform/text/direction.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

constexpr int notGiven = VX_GOB_STYLE::notGiven;

bool isTextKind(const VX_GOB& object) {
    return object.kind == ObjectKind::column || object.kind == ObjectKind::compute || object.kind == ObjectKind::text;
}

// Removes special characters from the name of a font. It is written into a style sheet, where it could add rules of its
// own.
std::u16string safeFace(const Text& face) {
    std::u16string safe(face);
    std::erase_if(safe,
                  [](char16_t unit) { return !isLetter(unit) && !isDigit(unit) && unit != u' ' && unit != u'-'; });
    return safe;
}

std::u16string_view genericFamily(int family, bool isFixed) {
    switch (family) {
        case 1:
        case 3:
            return u", serif";
        case 2:
            return u", sans-serif";
        case 4:
            return u", cursive";
        case 5:
            return u", fantasy";
        default:
            return isFixed ? u", monospaced" : u"";
    }
}

}  // namespace

bool behaves(std::u16string_view setting) { return settingIsOn(u"VureDirud Behavior", setting); }

Size CvxHTMLRenderer::clientSize() {
    const Size client = targetOf(*instance_).client;
    const LayoutScale page = onPage();
    return {vxUnitsToPixelsX(page, vxPixelsToUnitsX(*instance_, client.width)),
            vxUnitsToPixelsY(page, vxPixelsToUnitsY(*instance_, client.height))};
}

Text CvxHTMLRenderer::RenderObject(const VX_GOB& object, HtmlStyle& style, int row, std::uint32_t bandColor) {
    const DisplayText shown =
        args_->isTemplate ? DisplayText{designedText(object), {}} : exportedText(*instance_, object, row);
    shownRow_ = std::max(0, rowShownBy(*instance_, object, row));
    const EvaluationRow scope(*instance_, shownRow_);
    if (object.kind == ObjectKind::line) {
        FillLine(object, style);
        slide(object, style, row);
        return {};
    }
    if (object.kind == ObjectKind::graph && !args_->switches.renderGraph) return {};
    if (object.kind == ObjectKind::graph && object.sizeToDisplay && targetOf(*instance_).client.width > 0) {
        const Size client = clientSize();
        style.left = style.top = 0;
        style.width = client.width;
        style.height = client.height;
        return {};
    }
    placeObject(object, style, !isTextKind(object));
    slide(object, style, row);
    if (lookOf(object).font) {
        ApplyFont(object, style, bandColor);
        if (shown.color) style.textColor = *shown.color;
    }
    // If a field is empty, the text that the user types has the direction that is set for the object.
    style.isRightToLeft =
        directionOf(shown.text, object.rightToLeft).isRightToLeft || (object.rightToLeft && shown.text.empty());
    if (object.border || isTextKind(object)) style.border = numberOf(*instance_, object.border);
    const bool hasFrame = isTextKind(object) || args_->isXhtml;  // XHTML pages have frames around pictures, too
    if (hasFrame && style.border > Border::none) ApplyThinBorder(style);
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) FillColumn(*column, style, shown.text, shownRow_);
    if (object.kind == ObjectKind::compute && isComputedInBrowser(object)) {
        style.tabIndex = HtmlStyle::computedInBrowser;
        if (as<VX_GOB_COMPUTE>(&object)->expression->root == Root::text) fillLines(object, style, shown.text, false);
    }
    growRow(object, style, shown.text);
    return shown.text;
}

// Returns what an object shows on a page for designers: a name or an expression instead of a value.
Text CvxHTMLRenderer::designedText(const VX_GOB& object) const {
    const auto stored = [](const Attr& value) {
        const Text* literal = value ? std::get_if<Text>(&value->literal) : nullptr;
        return literal ? *literal : value ? value->source : Text();
    };
    if (object.kind == ObjectKind::column) return object.name;  // the name of the column, unless the object has its own
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return field->expression ? field->expression->source : Text();
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return stored(text->text);
    if (const auto* bitmap = as<VX_GOB_BITMAP>(&object)) return stored(bitmap->fileName);
    if (const auto* button = as<VX_GOB_BUTTON>(&object)) return stored(button->text);
    return {};
}

void CvxHTMLRenderer::placeObject(const VX_GOB& object, HtmlStyle& style, bool hasHeight) {
    const ScaledReport page = onPage();
    style.left = numberOf(page, object.x);
    style.top = numberOf(page, object.y);
    style.width = numberOf(page, object.width);
    if (hasHeight) style.height = numberOf(page, object.height);
}

// Sets the position and style of a line. Only horizontal lines can be shown.
void CvxHTMLRenderer::FillLine(const VX_GOB& object, HtmlStyle& style) {
    constexpr int invisible = 5;
    const auto& line = *as<VX_GOB_LINE>(&object);
    const auto number = [page = onPage()](const Attr& value) { return numberOf(page, value); };
    const auto [left, right] = std::minmax({number(line.x1), number(line.x2)});
    style.left = left;
    style.top = number(line.y1);
    style.width = right - left;
    style.height = 0;
    if (number(line.y2) != style.top) return;
    if (number(line.pen.style) != invisible) style.height = std::max(onePixel_, number(line.pen.width));
    style.textColor = vxColorToRGB(static_cast<std::uint32_t>(number(line.pen.color)));
    style.onlyColor = true;
}

void CvxHTMLRenderer::ApplyFont(const VX_GOB& object, HtmlStyle& style, std::uint32_t bandColor) {
    const Look look = lookOf(object);
    applyLook(*instance_, object, look, bandColor, style);
    constexpr double pointsPerInch = 72;
    constexpr int ofNetscape = 90, ofOthers = 60;  // the average width of characters, in percent of their height
    constexpr int fixedPitch = 1;
    const bool inPixels = instance_->units == DisplayUnits::pixels;
    const int perInch = inPixels || !args_->html40 ? 96 : 1000;
    const double height = perInch * style.points / pointsPerInch * vxZoomFactor(onPage());
    style.characterHeight = nearestInt32(height);
    style.characterWidth =
        nearestInt32(double(style.characterHeight) * (args_->isNetscape() ? ofNetscape : ofOthers) / 100);

    appendNumber(style.font, static_cast<int>(style.points + 0.5));
    const Text given = vxMakeLogFont(onPage(), *look.font).face;  // the same font as in the window
    const std::u16string face = given.empty() ? u"Arial" : safeFace(given);
    style.font += args_->isNetscape() ? u"pt " + face : u"pt \"" + face + u'"';
    style.font += given.empty() ? u", sans-serif"
                                : genericFamily(numberOf(*instance_, look.font->family),
                                                numberOf(*instance_, look.font->pitch) == fixedPitch);
}

void CvxHTMLRenderer::FillColumn(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text, int row) {
    const AnyEditStyle& edit = editOf(*instance_, column, row);
    const auto* typed = as<TypedEdit>(edit);
    // A read-only list would be written as plain text. So writeSelect() disables lists instead.
    const bool isDisabled = args_->switches.controlDisable && !as<DropDownEdit>(edit);
    const bool isSkipped = column.tabSequence == HtmlStyle::noTabStop, isModern = args_->isModern();
    const bool isProtected = !dependsOnRow(column.protect) && numberOf(*instance_, column.protect) != 0;
    // A field that the Tab key skips has to be read-only. Otherwise the user could still click the field and change it.
    style.isReadOnly = (typed && typed->displayOnly) || isProtected || isDisabled || isSkipped;
    constexpr int stepOfSequence = 10;
    // The tab indexes of an XHTML page can be in an XSLT style sheet that several pages share. So for XHTML, count the
    // rows from the first row of the page. Then each page has the same tab indexes.
    const int ofPage = row - (args_->isXhtml ? args_->pageFirstRow : 0);
    const std::int64_t place = std::int64_t{instance_->table->columnCount() + 1} * ofPage +
                               column.tabSequence / stepOfSequence + args_->tabIndexBase;
    // Keep the tab index below HtmlStyle::computedInBrowser and HtmlStyle::noTabStop, which have special meanings.
    const int tabIndex = static_cast<int>((place & 0x7FFF) % HtmlStyle::computedInBrowser);
    // Never use 0, because browsers visit that element last. The calculation above can return 0, for example for a
    // field of the first row whose tab sequence is less than stepOfSequence.
    style.tabIndex = isSkipped && isModern ? HtmlStyle::noTabStop : std::max(tabIndex, 1);

    fillLines(column, style, text, typed && typed->autoHScroll);
    // A field with a single line would lose the line breaks of its text as soon as the user changes it.
    style.isMultiLine |= text.view().find(u'\n') != text.view().npos;
}

void CvxHTMLRenderer::fillLines(const VX_GOB& object, HtmlStyle& style, const Text& text, bool hasBar) const {
    const int height = numberOf(onPage(), object.height);
    if (style.characterHeight > 0 && height / 2 >= style.characterHeight) {
        style.isMultiLine = true;
        style.lines = std::max(1, height / style.characterHeight - int{hasBar});
    } else {
        style.lines = CountTextLines(object, text);
        style.isMultiLine = style.lines > 1;
    }
}

void CvxHTMLRenderer::slide(const VX_GOB& object, HtmlStyle& style, int row) {
    const bool isPlaced = args_->positionedLayout && !args_->isTemplate && !isLabelReport(*instance_);
    if (!slides(object) || !isPlaced || row < 0) return;
    if (!places_ || !places_->isFor(*object.band, row))
        places_.emplace(*instance_, *object.band, row, args_->inputForm ? PageUse::typing : PageUse::reading);
    const Point by = places_->slidBy(object);
    style.left += by.x;
    style.top += by.y;
}

// Whether an object in the detail band becomes higher if its text needs it. Both the object and the band must have an
// automatic height, with two exceptions for the columns of XHTML pages: they need no automatic height of their own, and
// with HtmlGenSwitches::displayOnly, the band needs none either.
bool CvxHTMLRenderer::growsWithText(const VX_GOB& object) const {
    const bool isFree = args_->isXhtml && object.kind == ObjectKind::column;
    const bool rowsGrow = instance_->detail.heightAutosize || (isFree && args_->switches.displayOnly);
    return object.band == &instance_->detail && rowsGrow && isTextKind(object) && (isFree || object.heightAutosize);
}

int CvxHTMLRenderer::CountTextLines(const VX_GOB& object, const Text& text) const {
    return growsWithText(object) ? sizeOfText(*instance_, object, text).lines : 1;
}

// Increases `extraRowHeight` if the row must be higher for this object. Below its lowest object, the row keeps at least
// the space that the designed band has there.
void CvxHTMLRenderer::growRow(const VX_GOB& object, const HtmlStyle& style, const Text& text) {
    const bool grows = growsWithText(object), rowsGrow = instance_->detail.heightAutosize || grows;
    if (!args_->positionedLayout || object.band != &instance_->detail || !rowsGrow) return;
    if (!isShown(*instance_, object)) return;
    const ScaledReport page = onPage();
    const int designed = vxUnitsToPixelsY(page, instance_->detail.height);
    if (!spaceBelow_) {
        int lowest = 0;
        for (const auto& each : instance_->detail.objects)
            if (!isHidden(*instance_, *each)) lowest = std::max(lowest, designedRect(*each).bottom);
        spaceBelow_ = std::max(0, designed - vxUnitsToPixelsY(page, lowest));
    }
    const int height = std::max(numberOf(page, object.height), grows ? sizeOfText(*instance_, object, text).height : 0);
    extraRowHeight = std::max(extraRowHeight, style.top + height + *spaceBelow_ - designed);
}

// In a report, the position and size of an object do not include its border. On a web page, the position is that of the
// border, and in some browsers the size includes the border, too. If the setting HTMLThinBorder is on, these functions
// correct the difference.

void CvxHTMLRenderer::ApplyThinBorder(HtmlStyle& style) {
    if (!behaves(u"HTMLThinBorder") || !args_->positionedLayout) return;
    if (style.border != Border::shadowBox && style.border != Border::resizable) {
        if (args_->isIE())
            style.borderWidth = HtmlStyle::BorderWidth::thin;
        else
            style.borderPixels = 2;
    }
    OffsetForBorder(style, true, true);
    GrowForBorder(style, true, true);
}

void CvxHTMLRenderer::GrowForBorder(HtmlStyle& style, bool across, bool down) {
    constexpr int pixels[] = {0, 6, 3, 6, 1, 3, 3, 3, 3};
    if (!behaves(u"HTMLThinBorder") || !args_->positionedLayout || !args_->isIE()) return;
    // The lines of a grid are between its columns. So its objects need no additional space for a border.
    if (args_->isXhtml && args_->gridLayout) return;
    if (args_->switches.standardCompliant || style.border < 0 || style.border > Border::lowered3D) return;
    const int grown = pixels[style.border] * onePixel_;
    if (across && style.border != Border::underlined && style.width != notGiven) style.width += grown;
    if (down && style.height != notGiven) style.height += grown;
}

void CvxHTMLRenderer::OffsetForBorder(HtmlStyle& style, bool across, bool down) {
    if (!behaves(u"HTMLThinBorder") || !args_->positionedLayout) return;
    if (style.border <= Border::none || style.border == Border::underlined) return;
    const bool isWide = style.border == Border::shadowBox || style.border == Border::resizable;
    const int offset = (isWide || !args_->isIE() ? 2 : 1) * onePixel_;
    if (across && style.left != notGiven) style.left = std::max(0, style.left - offset);
    if (down && style.top != notGiven) style.top = std::max(0, style.top - offset);
}

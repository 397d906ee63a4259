/*
 * Measures texts and columns in the units of the report, and adds bands, groups and objects to its
 * definition. The constructor first makes the names of the columns unique, because the names of
 * objects and the expressions are derived from them. The code for each style then asks for sizes
 * and calls value(), label(), title() or field(), which create their objects through add() and
 * place() and then set the look. These calls share the set of used names and the counter of tab
 * stops, so their order affects both.
 */
#include "engine/syntaxgen/generated_report.h"

#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int normal = 400, bold = 700;
constexpr int longestLimit = 32000;      // the highest limit for what the user types; longer columns have no limit
constexpr std::size_t longestName = 40;  // of an object

// Fills in what the font leaves open: an empty face becomes Tahoma, a height of 0 becomes 13, and
// a weight of 0 becomes 400. The width is converted to pixels, but a given height is passed on
// with its sign, which MeasuredFont evaluates.
FontDescription descriptionOf(const GeneratedFont& font, const Ruler& ruler) {
    constexpr double usualHeight = 13;
    FontDescription description = {.face = font.face.empty() ? Text(u"Tahoma") : font.face,
                                   .height = font.height == 0 ? usualHeight : font.height,
                                   .width = static_cast<double>(ruler.pixelsAcross(font.width)),
                                   .weight = font.weight == 0 ? normal : font.weight};
    description.italic = font.italic;
    return description;
}

// Sets the font, border and colours of a column, computed field or text.
template <class Object>
void takeLook(Object& object, const GeneratedLook& look, const MeasuredFont& font, int weight) {
    object.font.face = asWritten(font.face());
    // The pairs hold references, so the loop writes into the object itself. The weight is a
    // parameter of its own, because titles and computed fields are bold whatever the weight in
    // their look is.
    const std::pair<Attr&, int> numbers[] = {{object.font.height, -font.points()},
                                             {object.font.weight, weight},
                                             {object.font.charset, look.font.charset},
                                             {object.font.pitch, look.font.pitch},
                                             {object.font.family, look.font.family},
                                             {object.font.underline, look.font.underline},
                                             {object.font.italic, look.font.italic},
                                             {object.font.strikethrough, look.font.strikethrough},
                                             {object.border, look.border},
                                             {object.color, look.color},
                                             {object.background.mode, look.backgroundMode},
                                             {object.background.color, look.backgroundColor}};
    for (const auto& [attribute, number] : numbers) attribute = asWritten(number);
}

}  // namespace

Attr asWritten(std::u16string_view text) {
    Attr value = Attr::make();
    value->source = Text(text);
    return value;
}
Attr asWritten(int number) { return asWritten(decimalText(number)); }

// Keeps a reference to the ruler, which must therefore outlive this object.
MeasuredFont::MeasuredFont(const GeneratedFont& font, const Ruler& ruler)
    : ruler_(ruler), prepared_(prepareFont(descriptionOf(font, ruler), ruler.pixelsPerInch())) {
    const double height = prepared_->description().height;
    const FontMetrics& metrics = prepared_->metrics();
    // A negative height already is the height of the letters. A positive one includes the internal
    // leading, which is taken off here: a line height of 16 with a leading of 3 gives -13.
    const double letters = height < 0 ? height : metrics.internalLeading - metrics.height;
    points_ = static_cast<int>(std::lround(pointsOfHeight(letters, ruler.pixelsPerInch())));
}

Size MeasuredFont::sizeOf(std::u16string_view text) const {
    int lines = 0;
    double width = 0;
    // An empty text counts as one line, and a line feed at the end begins another, empty line. For
    // "ab\r\ncd", `begin` is 0, then 4, then 7, which ends the loop after two lines. The carriage
    // return is not measured.
    for (std::size_t begin = 0; begin <= text.size(); ++lines) {
        const std::size_t end = std::min(text.find(u'\n', begin), text.size());
        width = std::max(width, prepared_->widthOf(withoutTrailing(text.substr(begin, end - begin), u'\r')));
        begin = end + 1;
    }
    constexpr int beside = 4;  // pixels by which an object is wider than its text
    return {ruler_.across(static_cast<int>(std::ceil(width)) + beside), heightOfLines(lines)};
}

// The order in which the members are declared matters here: the fonts use `ruler`, and lineHeight
// uses both `ruler` and columnFont.
GeneratedReport::GeneratedReport(const Presentation& asWanted, GeneratedTable ofTable)
    : wanted(asWanted),
      ruler(asWanted.units),
      columnFont(wanted.column.font, ruler),
      textFont(wanted.text.font, ruler),
      lineHeight(std::max(wanted.least.column, columnFont.heightOfLines(1) + ruler.down(3))),
      table(std::move(ofTable)) {
    // Makes all names unique by adding numbers. In a crosstab, a long name is replaced by a short one first, to leave
    // space for the number. The long name of a total is replaced even if it is unique. Otherwise the name of its object
    // would be cut off, and expressions that refer to the total would not find it.
    for (GeneratedColumn& column : table.columns) {
        Text& name = column.stored.name;
        const bool isLongTotal = column.isComputed() && name.size() > longestName;
        // Names are compared in lower case, so "Id" and "ID" count as equal, and the first of them
        // keeps its name.
        if (!isLongTotal && names_.add(lowerCase(name))) continue;
        // Four characters are kept free for the number. In a crosstab, a name of 36 characters can
        // still get one, but a name of 37 is replaced by "comp" or "val".
        const bool isLong = wanted.style == Style::crosstab && name.size() + 4 > longestName;
        name = names_.vxMakeUniqueName(!isLong ? name.view() : column.isComputed() ? u"comp" : u"val");
    }
}

// The width of a column. A text may be cut off at its end. But a number that does not fit is shown as ####. So a column
// of numbers is wide enough for the longest number that is expected, unless it has a width of its own.
int GeneratedReport::widthOf(const GeneratedColumn& column, bool hasTotal) const {
    constexpr int maxPixels = 560;  // three quarters of a page, so that a long text leaves space for its neighbours
    // A column has space for this many capitals, because short codes often consist of them.
    constexpr int capitals = 4;
    constexpr int digitsOfTotals = 3;
    const int inch = ruler.across(ruler.pixelsPerInch()),
              least = std::max(column.minWidth, wanted.forCriteria ? inch : 0);  // conditions are longer
    // A width of zero or less means that the column has none of its own. Numbers without a width
    // leave the function here, so maxPixels does not limit them.
    if (column.isNumeric() && column.width <= 0) {
        const std::u16string widest = widestNumber(column, hasTotal ? digitsOfTotals : 0);
        // field() shows totals and computed columns in bold, so their numbers must be measured in
        // bold too.
        const bool isBold = hasTotal || column.isComputed();
        return std::max(least, isBold ? boldSizeOf(column, widest).width : columnFont.sizeOf(widest).width);
    }
    // A text of 2 characters gets at least the width of "WW". For 30 characters, the width is that
    // of 30 average letters or of "WWWW", whichever is greater.
    const std::u16string widest(std::min(column.characters, capitals), u'W');
    const int usual = std::max(columnFont.widthOfLetters(column.characters), columnFont.sizeOf(widest).width);
    // The upper limit is applied last, so it also holds for a given width and for the minimum.
    return std::min(ruler.across(maxPixels), std::max(least, column.width > 0 ? column.width : usual));
}

// Starts from the look of the column if it has one, as value() does when it passes a computed
// column to field(). This way, the measured font is the one that is shown.
Size GeneratedReport::boldSizeOf(const GeneratedColumn& column, std::u16string_view text) const {
    GeneratedFont font = column.look ? column.look->font : wanted.column.font;
    font.weight = bold;
    return MeasuredFont(font, ruler).sizeOf(text);
}

// Begins with lineHeight, so the band has a height even without columns, and a column with a
// smaller height of its own does not make it lower.
int GeneratedReport::detailHeight() const {
    int height = lineHeight;
    for (const GeneratedColumn& column : table.columns) height = std::max(height, heightOf(column));
    return wanted.detailTop.units + height + wanted.detailBottom.units;
}

std::u16string GeneratedReport::nameOf(std::size_t index) const {
    return std::u16string(table.columns[index].stored.name.view());
}

// The alignment of the heading itself comes first, then the rule for crosstabs, then the general
// setting. With asColumn, the heading gets 1 above numbers and 0 above other values, which matches
// the default in column().
int GeneratedReport::headingAlignment(const GeneratedColumn& column) const {
    if (column.headingAlignment) return *column.headingAlignment;
    if (wanted.style == Style::crosstab) return 0;
    return wanted.text.alignment == GeneratedLook::asColumn ? int{column.isNumeric()} : wanted.text.alignment;
}

Text GeneratedReport::nameFor(const GeneratedColumn& column, std::u16string_view ending, int rowAcross) {
    std::u16string end(ending);
    if (wanted.rowsPerDetail != 1) {
        end += u'_';
        appendNumber(end, rowAcross + 1);
    }
    // The name of the column is cut off and not the ending, so the objects of one column stay
    // distinguishable. For the second row with the ending "_t", `end` is "_t_2", and 36 characters
    // remain for the name.
    const Text name(std::u16string(column.stored.name.view().substr(0, longestName - end.size())) + end);
    // The whole name of a column needs no check, because names_ already contains the names of all columns. But long
    // names can be equal after they were cut off.
    if ((end.empty() && name == column.stored.name) || names_.add(lowerCase(name))) return name;
    return names_.vxMakeUniqueName(name);
}

// Level 1 is the header that the definition already has, so level 2 is at index 0 of the further
// ones. Bands in between are added as well: the first call with level 4 adds three. References
// returned earlier stay valid when the vector grows, because it holds pointers.
VX_BAND& GeneratedReport::header(int level) {
    if (level < 2) return definition.header;
    auto& further = definition.furtherHeaders;
    while (static_cast<int>(further.size()) < level - 1) {
        further.push_back(std::make_unique<VX_BAND>());
        further.back()->level = static_cast<int>(further.size());
    }
    return *further[level - 2];
}

// Appends the group after the existing ones. Callers refer to groups by position, as in "group 1",
// so they must add outer groups first.
VX_GROUP& GeneratedReport::addGroup(int headerHeight, int trailerHeight, const std::vector<std::u16string>& keys) {
    VX_GROUP& group = *definition.groups.emplace_back(std::make_unique<VX_GROUP>());
    group.header.height = headerHeight;
    group.trailer.height = trailerHeight;
    for (const std::u16string& key : keys) group.keys.push_back(asWritten(key));
    return group;
}

// The band becomes the owner of the object, and the object points back to the band. So the band
// must stay where it is in memory.
void GeneratedReport::place(VX_BAND& band, std::unique_ptr<VX_GOB> object, const Box& box) {
    object->band = &band;
    object->x = asWritten(box.x);
    object->y = asWritten(box.y);
    object->width = asWritten(box.width);
    object->height = asWritten(box.height);
    band.objects.push_back(std::move(object));
}

void GeneratedReport::column(VX_BAND& band, std::size_t index, const Box& box, int rowAcross) {
    const GeneratedColumn& shown = table.columns[index];
    const auto end = table.columns.begin() + static_cast<std::ptrdiff_t>(index) + 1;
    auto& object = add<VX_GOB_COLUMN>(band, box);
    // Counts the stored columns up to and including this one, and skips computed ones. If the
    // second of three columns is computed, the third gets number 2.
    object.column =
        static_cast<int>(std::ranges::count(table.columns.begin(), end, false, &GeneratedColumn::isComputed));
    object.name = nameFor(shown, u"", rowAcross);
    object.rowInDetail = rowAcross + 1;
    // Stops are numbered 10, 20, 30 in the order in which the columns are added, not by their
    // index.
    if (shown.isStop) object.tabSequence = stops_ += 10;
    // Fields for conditions hold typed conditions instead of values, so the alignment, format and
    // picture of the column are not used for them.
    object.alignment = asWritten(wanted.forCriteria ? 0 : shown.alignment.value_or(shown.isNumeric()));
    if (shown.format.given() && !wanted.forCriteria) object.format = asWritten(shown.format);
    object.showAsPicture = shown.showsPicture && !wanted.forCriteria;
    if (!shown.tag.empty()) object.tag = asWritten(shown.tag);
    if (shown.look)
        takeLook(object, *shown.look, MeasuredFont(shown.look->font, ruler), shown.look->font.weight);
    else
        takeLook(object, wanted.column, columnFont, wanted.column.font.weight);
    // A given edit style is taken over whole. The general settings for typing below apply only to
    // columns without one.
    if (shown.editedAs) {
        object.edit = shown.editedAs->style;
        object.editName = shown.editedAs->name;
        object.accelerator = shown.editedAs->accelerator;
        object.ink = shown.editedAs->ink;
        return;
    }
    // Relies on a new column object having an EditField as its edit style.
    auto& edit = *as<EditField>(object.edit);
    // The limit is set only for texts of up to 32000 characters. Conditions may be longer than the
    // values, so their fields get no limit from the column.
    const bool isLimited = shown.stored.type == ColumnType::text && shown.stored.length <= longestLimit;
    if (isLimited && !wanted.forCriteria) edit.limit = shown.stored.length;
    edit.letterCase = shown.letterCase;
    edit.autoSelect = wanted.autoSelect;
    edit.autoHScroll = wanted.autoHScroll;
    edit.autoVScroll = wanted.autoVScroll;
    edit.focusRectangle = wanted.focusRectangle;
}

// Computed columns become computed fields, which are bold and get no tab stop or edit style. Both
// kinds take their names from nameFor(), so these cannot collide.
void GeneratedReport::value(VX_BAND& band, std::size_t index, const Box& box, int rowAcross) {
    const GeneratedColumn& shown = table.columns[index];
    if (!shown.isComputed()) return column(band, index, box, rowAcross);
    field(band, box,
          {std::u16string(shown.expression.view()), int{shown.isNumeric()}, shown.format,
           nameFor(shown, u"", rowAcross), shown.look ? &*shown.look : nullptr});
}

void GeneratedReport::label(VX_BAND& band, std::u16string_view text, const Box& box, int alignment, const Text& name) {
    auto& object = add<VX_GOB_TEXT>(band, box);
    object.name = name;
    object.text = asWritten(text);
    object.alignment = asWritten(alignment);
    takeLook(object, wanted.text, textFont, wanted.text.font.weight);
}

void GeneratedReport::title(VX_BAND& band, std::u16string_view text, const Box& box) {
    auto& object = add<VX_GOB_TEXT>(band, box);
    object.text = asWritten(text);
    object.alignment = asWritten(0);
    takeLook(object, wanted.column, columnFont, bold);
}

// `field.look` is only read during the call. Without a look, the object gets the style of the
// columns, but in bold like the others.
void GeneratedReport::field(VX_BAND& band, const Box& box, const ComputedField& field) {
    auto& object = add<VX_GOB_COMPUTE>(band, box);
    object.name = field.name;
    object.expression = asWritten(field.expression);
    object.alignment = asWritten(field.alignment);
    if (field.format.given()) object.format = asWritten(field.format);
    if (field.look)
        takeLook(object, *field.look, MeasuredFont(field.look->font, ruler), bold);
    else
        takeLook(object, wanted.column, columnFont, bold);
}

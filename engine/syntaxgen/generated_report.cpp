#include "engine/syntaxgen/generated_report.h"

#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/write.h"
#include "engine/syntaxgen/edit_style.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int normal = 400, bold = 700;
constexpr int longestLimit = 32000;  // of what people may type into a column

FontDescription descriptionOf(const GeneratedFont& font, const Ruler& ruler) {
    constexpr double usualHeight = 13;
    FontDescription description = {.face = font.face.empty() ? Text(u"Tahoma") : font.face,
                                   .height = font.height == 0 ? usualHeight : font.height,
                                   .width = static_cast<double>(ruler.pixelsAcross(font.width)),
                                   .weight = font.weight == 0 ? normal : font.weight};
    description.italic = font.italic;
    return description;
}

bool isEdited(const Entry& entry) { return isOfEditStyle(entry.name); }

}  // namespace

void SyntaxText::fill(std::u16string_view form, std::initializer_list<MessageValue> values) {
    const MessageValue* value = values.begin();
    for (std::size_t at = 0; at < form.size(); ++at) {
        if (form[at] != u'%') {
            text += form[at];
            continue;
        }
        const char16_t kind = form[++at];
        if (kind == u'd')
            appendNumber(text, value->number);
        else if (kind == u'n')
            text += wordOrQuoted(value->text);
        else
            appendEscaped(text, value->text, u"\"~\r\n");
        ++value;
    }
}

MeasuredFont::MeasuredFont(const GeneratedFont& font, const Ruler& ruler)
    : ruler_(ruler), prepared_(prepareFont(descriptionOf(font, ruler), ruler.pixelsPerInch())) {
    const double height = prepared_->description().height;
    const FontMetrics& metrics = prepared_->metrics();
    const double letters = height < 0 ? height : metrics.internalLeading - metrics.height;
    points_ = static_cast<int>(std::lround(pointsOfHeight(letters, ruler.pixelsPerInch())));
}

Size MeasuredFont::sizeOf(std::u16string_view text) const {
    int lines = 0;
    double width = 0;
    for (std::size_t begin = 0; begin <= text.size(); ++lines) {
        const std::size_t end = std::min(text.find(u'\n', begin), text.size());
        width = std::max(width, prepared_->widthOf(withoutTrailing(text.substr(begin, end - begin), u'\r')));
        begin = end + 1;
    }
    constexpr int beside = 4;  // pixels that an object keeps free on its sides
    return {ruler_.across(static_cast<int>(std::ceil(width)) + beside), heightOfLines(lines)};
}

GeneratedReport::GeneratedReport(const Presentation& asWanted, GeneratedTable ofTable, VX_INSTANCE* like)
    : wanted(asWanted),
      ruler(asWanted.units),
      model(like),
      columnFont(wanted.column.font, ruler),
      textFont(wanted.text.font, ruler),
      lineHeight(columnFont.heightOfLines(1) + ruler.down(3)),
      table(std::move(ofTable)) {
    for (GeneratedColumn& column : table.columns) {
        Text& name = column.stored.name;
        if (!names_.add(lowerCase(name))) name = names_.vxMakeUniqueName(name);
    }
}

int GeneratedReport::widthOf(const GeneratedColumn& column) const {
    constexpr int mostPixels = 560;  // three quarters of a page: a long text leaves room for its neighbours
    constexpr int capitals = 4;      // short codes are written in them
    const std::u16string widest(static_cast<std::size_t>(std::min(column.characters, capitals)), u'W');
    const int usual = std::max(columnFont.widthOfLetters(column.characters), columnFont.sizeOf(widest).width);
    return std::min(ruler.across(mostPixels), column.width > 0 ? column.width : usual);
}

Size GeneratedReport::boldSizeOf(const GeneratedColumn& column, std::u16string_view text) const {
    GeneratedFont font = column.look ? column.look->font : wanted.column.font;
    font.weight = bold;
    return MeasuredFont(font, ruler).sizeOf(text);
}

int GeneratedReport::detailHeight() const {
    int height = lineHeight;
    for (const GeneratedColumn& column : table.columns) height = std::max(height, heightOf(column));
    return wanted.detailTop.units + height + wanted.detailBottom.units;
}

std::u16string GeneratedReport::nameOf(std::size_t index) const {
    return std::u16string(table.columns[index].stored.name.view());
}

int GeneratedReport::headingAlignment(const GeneratedColumn& column) const {
    if (column.headingAlignment) return *column.headingAlignment;
    const bool isChosen = wanted.text.alignment != GeneratedLook::asColumn && wanted.style != Style::crosstab;
    return isChosen ? wanted.text.alignment : int{column.isNumeric()};
}

Text GeneratedReport::nameFor(const GeneratedColumn& column, std::u16string_view ending, int rowAcross) {
    constexpr std::size_t longest = 40;
    std::u16string end(ending);
    if (wanted.rowsPerDetail != 1) {
        end += u'_';
        appendNumber(end, rowAcross + 1);
    }
    const Text name(std::u16string(column.stored.name.view().substr(0, longest - end.size())) + end);
    if (end.empty() || names_.add(lowerCase(name))) return name;  // an object may be called like its column
    return names_.vxMakeUniqueName(name);
}

void GeneratedReport::look(const GeneratedLook& look, const MeasuredFont& font, int weight) {
    out(u"font.face=\"%s\" font.height=\"-%d\" font.weight=\"%d\" font.charset=\"%d\" font.pitch=\"%d\" "
        u"font.family=\"%d\" font.underline=\"%d\" font.italic=\"%d\" font.strikethrough=\"%d\" ",
        font.face(), font.points(), weight, look.font.charset, look.font.pitch, look.font.family, look.font.underline,
        look.font.italic, look.font.strikethrough);
    out(u"border=\"%d\" color=\"%d\" background.mode=\"%d\" background.color=\"%d\" ", look.border, look.color,
        look.backgroundMode, look.backgroundColor);
}

void GeneratedReport::column(std::u16string_view band, std::size_t index, const Box& box, int rowAcross) {
    const GeneratedColumn& shown = table.columns[index];
    const auto end = table.columns.begin() + static_cast<std::ptrdiff_t>(index) + 1;
    const auto number = std::ranges::count(table.columns.begin(), end, false, &GeneratedColumn::isComputed);
    out(u"\r\ncolumn(band=%s id=%d x=\"%d\" y=\"%d\" height=\"%d\" width=\"%d\" ", band, number, box.x, box.y,
        box.height, box.width);
    if (wanted.rowsPerDetail != 1) out(u"row_in_detail=%d ", rowAcross + 1);
    if (shown.isStop) out(u"tabsequence=%d ", stops_ += 10);
    out(u"alignment=\"%d\" ", wanted.forCriteria ? 0 : shown.alignment.value_or(shown.isNumeric()));
    if (shown.format.given() && !wanted.forCriteria) out(u"format=\"%s\" ", shown.format);
    if (shown.showsPicture && !wanted.forCriteria) out(u"bitmapname=yes ");
    if (!shown.tag.empty()) out(u"tag=\"%s\" ", shown.tag);
    if (shown.look)
        look(*shown.look, MeasuredFont(shown.look->font, ruler), shown.look->font.weight);
    else
        look(wanted.column, columnFont, wanted.column.font.weight);
    if (shown.editedAs && model) {
        writeAttributes(out.text, subjectOf(*model, *shown.editedAs), isEdited);
    } else if (!shown.editStyle.empty()) {
        out.text += shown.editStyle;
    } else {
        const bool isLimited = shown.stored.type == ColumnType::text && shown.stored.length <= longestLimit;
        if (isLimited) out(u"edit.limit=%d ", wanted.forCriteria ? 0 : shown.stored.length);
        if (!shown.letterCase.empty()) out(u"edit.case=%n ", shown.letterCase);
        out(u"edit.autoselect=%s edit.autohscroll=%s edit.autovscroll=%s edit.focusrectangle=%s ",
            yesNo(wanted.autoSelect), yesNo(wanted.autoHScroll), yesNo(wanted.autoVScroll),
            yesNo(wanted.focusRectangle));
    }
    out(u"name=%n )", nameFor(shown, u"", rowAcross));
}

void GeneratedReport::value(std::u16string_view band, std::size_t index, const Box& box, int rowAcross) {
    const GeneratedColumn& shown = table.columns[index];
    if (!shown.isComputed()) return column(band, index, box, rowAcross);
    field(band, box,
          {std::u16string(shown.expression.view()), int{shown.isNumeric()}, shown.format,
           nameFor(shown, u"", rowAcross), shown.look ? &*shown.look : nullptr});
}

void GeneratedReport::label(std::u16string_view band, std::u16string_view text, const Box& box, int alignment,
                            const Text& name) {
    out(u"\r\ntext(band=%s text=\"%s\" x=\"%d\" y=\"%d\" height=\"%d\" width=\"%d\" ", band, text, box.x, box.y,
        box.height, box.width);
    look(wanted.text, textFont, wanted.text.font.weight);
    out(u"alignment=\"%d\" name=%n)", alignment, name);
}

void GeneratedReport::title(std::u16string_view band, std::u16string_view text, const Box& box) {
    out(u"\r\ntext(band=%s text=\"%s\" x=\"%d\" y=\"%d\" height=\"%d\" width=\"%d\" alignment=\"0\" ", band, text,
        box.x, box.y, box.height, box.width);
    look(wanted.column, columnFont, bold);
    out(u")");
}

void GeneratedReport::field(std::u16string_view band, const Box& box, const Field& field) {
    out(u"\r\ncompute(band=%s x=\"%d\" y=\"%d\" height=\"%d\" width=\"%d\" alignment=\"%d\" expression=\"%s\" ", band,
        box.x, box.y, box.height, box.width, field.alignment, field.expression);
    if (field.format.given()) out(u"format=\"%s\" ", field.format);
    if (field.look)
        look(*field.look, MeasuredFont(field.look->font, ruler), bold);
    else
        look(wanted.column, columnFont, bold);
    if (!field.name.empty()) out(u"name=%n ", field.name);
    out(u")");
}

/*
 * Writes a report as an XSL-FO document. The methods for elements append markup to the buffer
 * behind `target_`: the header, the footer or the body of the current page. endPage() joins these
 * buffers into page sequences and hands the result to `pages_`. EndDocument() delivers the head
 * first, as the page size is only known at the end, and then reads the stored pages back and fills
 * in the number of pages. So each region has to be ended before the body goes on, and endPage()
 * has to follow the content of its page.
 */
#include "engine/export/xslfo/writer.h"

#include "engine/export/xml/context.h"
#include "engine/expr/display_text.h"
#include "engine/layout/looks.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <iterator>

namespace {

// A measure with this value is left out of the markup by length().
constexpr int notGiven = VX_GOB_STYLE::notGiven;

// The most page breaks in one page sequence. Formatters keep a whole page sequence in memory.
constexpr int breaksOfSequence = 30;
// A sequence stays open after endPage(), because the next page may continue it. It is closed when
// another one begins or when the document ends.
constexpr std::string_view endOfSequence = "</fo:flow>\r\n</fo:page-sequence>\r\n";

// Cuts off the result after 255 characters, so it is meant for short forms with numbers.
std::string text(const char* form, auto... values) {
    char written[256];
    std::snprintf(written, sizeof written, form, values...);
    return written;
}

std::string sizeOfFont(const VX_GOB_STYLE& style) {
    char digits[16];
    // Writes up to six significant digits and always a decimal point, whatever the regional
    // settings: 9.75 gives 9.75pt and 10 gives 10pt.
    const auto end = std::to_chars(digits, std::end(digits), style.points, std::chars_format::general, 6).ptr;
    return std::string(digits, end) + "pt";
}

std::string nameOf(Color color) {
    std::string name = "#";
    // Each part gives two digits, also below 16: 10 becomes 0a.
    for (const int part : {redOf(color), greenOf(color), blueOf(color)})
        for (const int digit : {part >> 4, part & 15}) name += "0123456789abcdef"[digit];
    return name;
}

bool hasOwnColor(const VX_INSTANCE& instance) { return instance.color <= 0xFFFFFF; }  // not a system colour

void append(std::u16string& to, std::string_view ascii) {
    const std::size_t end = to.size();
    to.resize(end + ascii.size());  // std::u16string::append() would need a temporary UTF-16 text first
    std::ranges::copy(ascii, to.data() + end);
}

}  // namespace

// Parts of elements

std::string CvxXSLFO::inInches(int value) const {
    const double inches = static_cast<double>(value) / positionsPerInch(instance_);
    // Don't write pixels, because formatters take a pixel for 1/72 of an inch.
    const int thousandths = static_cast<int>(std::lround(1000 * inches));
    // The number is put together from whole thousandths, so no regional setting can change the
    // decimal point. At least four digits are needed to have one before the point: with 96
    // positions per inch, -5 gives -52 thousandths, then 0052, 0.052 and -0.052in.
    std::string digits = std::to_string(std::abs(thousandths));
    if (digits.size() < 4) digits.insert(0, 4 - digits.size(), '0');
    digits.insert(digits.size() - 3, 1, '.');
    if (thousandths < 0) digits.insert(0, 1, '-');
    return digits + "in";
}
void CvxXSLFO::AppendLength(int value) { append(*target_, inInches(value)); }

// `name` contains the blank before the attribute, the equals sign and the opening quote. Only the
// closing quote is added here.
void CvxXSLFO::length(std::string_view name, int value) {
    if (value == notGiven) return;
    write(name);
    AppendLength(value);
    write("\"");
}

void CvxXSLFO::write(std::string_view ascii) { append(*target_, ascii); }

void CvxXSLFO::AppendColor(Color color) { write(nameOf(color)); }

void CvxXSLFO::background(const VX_GOB_STYLE& style) {
    if (style.isTransparent) return write(" background-color=\"transparent\"");
    write(" background-color=\"");
    AppendColor(style.backgroundColor);
    write("\"");
}

void CvxXSLFO::border(int code) {
    // The code of the border is the index, so the order must not change. The entry with three
    // words sets top, sides and bottom, which leaves just a line below the text.
    static constexpr std::string_view styles[] = {"none",  "groove", "solid",  "double", "none none solid",
                                                  "inset", "outset", "outset", "inset"};
    // An unknown code writes no attribute at all.
    if (code < 0 || code >= static_cast<int>(std::size(styles))) return;
    write(" border-style=\"");
    write(styles[code]);
    // The style "none" needs no width, so only the quote is closed.
    write(code == Border::none ? std::string_view("\"") : std::string_view("\" border-width=\"0.001in\""));
}

// Leaves the start tag open, so that the caller can add attributes. It can also raise the height
// in `style`, which the caller then sees.
void CvxXSLFO::WriteContainerAttributes(VX_GOB_STYLE& style) {
    background(style);
    // Formatters leave space for a border even if there is none. So fill this space with a border in the colour of the
    // band or of the report.
    if (style.border == Border::none && style.isTransparent) {
        write(" border-style=\"solid\" border-width=\"0.001in\" border-color=\"");
        // A system colour is no RGB value and has to be converted. If the report has its own
        // colour, the background in the style is used.
        AppendColor(hasOwnColor(instance_) ? style.backgroundColor : vxColorToRGB(instance_.color));
        write("\"");
    } else {
        border(style.border);
    }
    write(" position=\"absolute\"");
    length(" left=\"", style.left);
    length(" top=\"", style.top);
    length(" width=\"", style.width);
    if (style.height != notGiven) {  // at least as high as a line
        // About 1.2 times a point, which is 13.9 thousandths of an inch. With 96 positions per
        // inch, a font of 10 points needs 16.03 and so at least 17 positions.
        constexpr double thousandthsOfPoint = 16.7;
        const double scale = positionsPerInch(instance_) / 1000.0;
        style.height = std::max(style.height, static_cast<int>(std::ceil(style.points * thousandthsOfPoint * scale)));
    }
    length(" height=\"", style.height);
}

void CvxXSLFO::WriteFontAttributes(const VX_GOB_STYLE& style) {
    background(style);
    // Without a font size there is no font to describe, and only the background is written.
    if (style.points == 0) return;
    write(" color=\"");
    AppendColor(style.textColor);
    write("\" font-size=\"" + sizeOfFont(style) + "\" font-family=\"" + toUtf8(style.family) + '"');
    // Weights up to 500 are written as normal and heavier ones, such as 700, as bold.
    constexpr int heaviestNormal = 500;
    write(style.italic ? " font-style=\"italic\"" : " font-style=\"normal\"");
    write(style.weight > heaviestNormal ? " font-weight=\"bold\"" : " font-weight=\"normal\"");
    write(" text-decoration=\"");
    if (style.underline)
        write(style.strikeOut ? "underline line-through" : "underline");
    else
        write(style.strikeOut ? "line-through" : "none");
    // The alignment of the style is the index, so the order has to match its values.
    static constexpr std::string_view alignments[] = {"left", "right", "center", "justify"};
    write("\" text-align=\"");
    write(alignments[static_cast<std::size_t>(style.alignment)]);
    write("\"");
    // border() writes a whole attribute, so the quote of text-align has to be closed before.
    border(style.border);
}

// Escapes a text for the document. The mark for the page count has no case of its own: it passes
// through unchanged, and EndDocument() replaces it when the count is known.
void CvxXSLFO::WriteText(std::u16string_view text) {
    for (const char16_t character : text) {
        switch (character) {
            // Of a line break only the line feed is kept, which is the character that Block()
            // looks for.
            case u'\r':
                break;
            case u'"':
                write("&quot;");
                break;
            case u'&':
                write("&amp;");
                break;
            case u'<':
                write("&lt;");
                break;
            case u'>':
                write("&gt;");
                break;
            case pageNumberMark:
                write("<fo:page-number/>");
                break;
            default: {
                // XML 1.0 allows no control characters below the blank except tab, line feed and
                // carriage return, and neither U+FFFE nor U+FFFF. One of them would make the whole
                // document unreadable, so a replacement character is written.
                const bool isForbidden =
                    (character < u' ' && character != u'\n' && character != u'\t') || character >= 0xFFFE;
                *target_ += isForbidden ? u'\uFFFD' : character;
            }
        }
    }
}

// Elements

void CvxXSLFO::BeginRegionBefore() {
    // From here to endRegion() all elements go to the header. It is cleared here and not in
    // endPage(), so a page that begins no new header repeats the last one.
    target_ = &above_;
    above_.clear();
    write("<fo:static-content flow-name=\"xsl-region-before\">\r\n");
}
// Works like BeginRegionBefore(), but for the footer.
void CvxXSLFO::BeginRegionAfter() {
    target_ = &below_;
    below_.clear();
    write("<fo:static-content flow-name=\"xsl-region-after\">\r\n");
}
void CvxXSLFO::endRegion() {
    // Looks at the last tag in the region. If that is still the start tag from BeginRegionBefore()
    // or BeginRegionAfter(), nothing was written in between. One of the two must have been called,
    // or there is no tag to find.
    const std::u16string_view last = std::u16string_view(*target_).substr(target_->rfind(u'<'));
    if (last.starts_with(u"<fo:static-content")) write("<fo:block/>");  // formatters refuse a region without a block
    write("</fo:static-content>\r\n");
    target_ = &body_;
}

// May raise the height in `style` to that of a line, so the caller should use the style afterwards
// if it needs the real height.
void CvxXSLFO::BeginBlockContainer(VX_GOB_STYLE& style, Room room) {
    write("<fo:block-container");
    WriteContainerAttributes(style);
    if (room != Room::open) write(" overflow=\"hidden\"");
    write(">\r\n");
}
void CvxXSLFO::EndBlockContainer() { write("</fo:block-container>\r\n"); }

void CvxXSLFO::Block(std::u16string_view text, const VX_GOB_STYLE& style, Room room) {
    write("<fo:block");
    WriteFontAttributes(style);
    if (room == Room::cutLine) write(" wrap-option=\"no-wrap\"");
    // By default XSL-FO treats a line feed as a blank, and the lines would run together.
    if (text.find(u'\n') != text.npos) write(" linefeed-treatment=\"preserve\"");
    write(">");
    WriteText(text);
    write("</fo:block>\r\n");
}

void CvxXSLFO::Picture(std::u16string_view fileName, const VX_GOB_STYLE& style) {
    write("<fo:block><fo:external-graphic src=\"");
    WriteText(fileName);
    write("\"");
    length(" content-height=\"", style.height);
    length(" content-width=\"", style.width);
    write("/></fo:block>\r\n");
}

void CvxXSLFO::PictureButton(std::u16string_view fileName, const VX_GOB_STYLE& style) {
    write(
        "<fo:block border-style=\"outset\" border-width=\"0.02in\" background-color=\"silver\" "
        "border-color=\"silver\">\r\n"
        "<fo:external-graphic src=\"");
    WriteText(fileName);
    write("\"");
    length(" content-width=\"", style.width);
    length(" content-height=\"", style.height);
    write("/></fo:block>\r\n");
}

// Takes a copy of the style, because the border and perhaps the height are changed for the button
// alone.
void CvxXSLFO::TextButton(std::u16string_view text, VX_GOB_STYLE style) {
    write("<fo:block-container");
    // The button writes its own border style below, and an element must not have the same
    // attribute twice.
    style.border = notGiven;
    WriteContainerAttributes(style);
    write(" border-style=\"outset\" border-width=\"0.02in\">\r\n<fo:block");
    WriteFontAttributes(style);
    write(">\r\n");
    WriteText(text);
    write("\r\n</fo:block>\r\n</fo:block-container>\r\n");
}

// Check boxes, radio buttons and lines are written as SVG drawings.

int CvxXSLFO::ButtonSize(const VX_GOB_STYLE& style, Box box) const {
    const int size = box.scales && !box.threeD ? static_cast<int>(10 * style.points) : 100;
    return size * positionsPerInch(instance_) / 1000;
}

// `fixed` is a number without a unit, which SVG takes in its own user units. A box in 3D keeps
// this size even if it is marked as scaling.
std::string CvxXSLFO::sizeOf(const VX_GOB_STYLE& style, Box box, const char* fixed) const {
    const std::string size = box.scales && !box.threeD ? sizeOfFont(style) : fixed;
    return " width=\"" + size + "\" height=\"" + size + '"';
}

// Leaves the svg:svg tag open, because the caller still has to add width and height.
void CvxXSLFO::beginImage() {
    write(
        "<fo:block font-size=\"1pt\" line-height=\"1pt\"><fo:instream-foreign-object>\r\n"
        "<svg:svg xmlns:svg=\"http://www.w3.org/2000/svg\"");
}
void CvxXSLFO::beginDrawing(std::string_view size, std::string_view look) {
    beginImage();
    write(size);
    write(">\r\n<svg:g style=\"");
    write(look);
    write("\">\r\n");
}
// Closes the group as well, so each drawing has to open exactly one, as beginDrawing() and Line()
// do.
void CvxXSLFO::endDrawing() { write("</svg:g>\r\n</svg:svg>\r\n</fo:instream-foreign-object></fo:block>\r\n"); }

void CvxXSLFO::CheckBox(const VX_GOB_STYLE& style, Box box) {
    const std::string size = sizeOf(style, box, "8");
    beginDrawing(size, "fill:white; stroke:#000000");
    write("<svg:rect x=\"0\" y=\"0\"" + size + "/>\r\n");
    // The coordinates of the scaled tick are fractions of the font size: 8 points give 2,4 3,6
    // 7,1. The tick in 3D and the cross fit the fixed size of 8 instead.
    const int n = static_cast<int>(style.points);
    if (box.isOn && box.threeD)
        write("<svg:polyline points=\"1,4 3,7 7,1\"/>\r\n");
    else if (box.isOn && box.scales)
        write(text("<svg:polyline points=\"%d,%d %d,%d %d,%d\"/>\r\n", n / 4, n / 2, 3 * n / 8, 3 * n / 4, 7 * n / 8,
                   n / 8));
    else if (box.isOn)
        write("<svg:line x1=\"0\" y1=\"0\" x2=\"8\" y2=\"8\"/>\r\n<svg:line x1=\"0\" y1=\"8\" x2=\"8\" y2=\"0\"/>\r\n");
    endDrawing();
}

void CvxXSLFO::RadioButton(const VX_GOB_STYLE& style, Box box) {
    // The centre is half of the size, so 5 belongs to the fixed size of 10.
    const int n = box.scales && !box.threeD ? static_cast<int>(style.points / 2) : 5;
    beginDrawing(sizeOf(style, box, "10"), "fill:white; stroke:#000000");
    // The radius is one less than the centre, which keeps the outline inside the drawing.
    write(text("<svg:circle cx=\"%d\" cy=\"%d\" r=\"%d\"/>\r\n", n, n, n - 1));
    // The dot is 3 smaller than the circle but never vanishes: a centre of 5 gives a radius of 1,
    // and one of 8 gives 4.
    if (box.isOn)
        write(text("<svg:circle cx=\"%d\" cy=\"%d\" r=\"%d\" fill=\"black\"/>\r\n", n, n, std::max(1, n - 4)));
    endDrawing();
}

void CvxXSLFO::Line(const VX_GOB_STYLE& style, bool rises) {
    // Formatters would leave out a drawing without a width or a height, and everything after it on the page.
    const int least = positionsPerInch(instance_) / 10;
    beginImage();
    // Only the drawing gets the least size. The line itself keeps its 0 and so stays exactly
    // horizontal or vertical.
    length(" width=\"", style.width == 0 ? least : style.width);
    length(" height=\"", style.height == 0 ? least : style.height);
    write(">\r\n<svg:g style=\"fill:currentColor; stroke:#000000; stroke-width:0.001in\">\r\n<svg:line x1=\"0\"");
    // SVG counts downwards. With a width of 50 and a height of 20, a rising line goes from 0,20 to
    // 50,0 and a falling one from 0,0 to 50,20.
    length(" y1=\"", rises ? style.height : 0);
    length(" x2=\"", style.width);
    length(" y2=\"", rises ? 0 : style.height);
    write("/>\r\n");
    endDrawing();
}

// Pages

void CvxXSLFO::endPage() {
    // Header and footer belong to a whole page sequence and stand before its flow. So a page can
    // only continue the sequence if both are the same as on the page before.
    std::u16string around = above_ + below_;
    // Breaks are only counted while header and footer stay the same. After 30 breaks, which is 31
    // pages, the next page begins a new sequence with the same header and footer.
    const bool goesOn = around == aroundLast_ && breaks_++ < breaksOfSequence;
    if (goesOn) {
        append(gathered_, "<fo:block break-before=\"page\"/>\r\n");
    } else {
        // An empty `aroundLast_` means that no sequence has been opened yet, so there is none to
        // close.
        if (!aroundLast_.empty()) append(gathered_, endOfSequence);
        append(gathered_, "<fo:page-sequence master-reference=\"psmVX\">\r\n");
        gathered_ += around;
        append(gathered_, "<fo:flow flow-name=\"xsl-region-body\">\r\n");
        if (body_.find(u'<') == body_.npos) append(gathered_, "<fo:block/>");  // no flow may be empty
        aroundLast_ = std::move(around);
        breaks_ = 0;
    }
    gathered_ += body_;
    body_.clear();
    pages_.add(gathered_);
}

bool CvxXSLFO::EndDocument(const Pages& pages, const std::function<bool(std::u16string_view part)>& take) {
    std::u16string out;
    const auto add = [&](std::string_view ascii) { append(out, ascii); };
    const int inch = positionsPerInch(instance_);
    // Adds the two side margins of 0.25 inches to a wide page: with 96 positions per inch, a width
    // of 800 gives 8.833in. Up to 8 inches the usual 8.5in are enough.
    const std::string width = pages.width > 8 * inch ? inInches(pages.width + inch / 2) : "8.5in";
    // Adds a whole inch to the height, and only if the page is higher than 10 inches.
    const std::string height = pages.height > 10 * inch ? inInches(pages.height + inch) : "11in";
    // An empty text means that there is no footer. Then the page has a bottom margin and no region
    // for a footer.
    const std::string below = pages.below != 0 ? inInches(pages.below) : "";
    const std::string background = hasOwnColor(instance_) ? nameOf(vxColorToRGB(instance_.color)) : "transparent";

    add("<?xml version=\"1.0\" encoding=\"" + toUtf8(defaultXmlEncoding) + "\"?>\r\n");
    add("<fo:root xmlns:fo=\"http://www.w3.org/1999/XSL/Format\">\r\n<fo:layout-master-set>\r\n");
    for (const char* const name : {"first", "rest"}) {
        add("<fo:simple-page-master\r\nmargin-right=\"0.25in\" margin-left=\"0.25in\"");
        if (below.empty()) add(" margin-bottom=\"0.25in\"");
        add(" margin-top=\"0.25in\"\r\npage-width=\"" + width + "\" page-height=\"" + height + "\" master-name=\"" +
            name + "\">\r\n");
        // The body ends above the footer, because its margin is as high as the region of the
        // footer. Otherwise the rows would run into it.
        add(below.empty() ? "<fo:region-body/>\r\n" : "<fo:region-body margin-bottom=\"" + below + "\"/>\r\n");
        // The region of the header is as high as the page and lies behind the rows. So the background colour is set
        // there.
        add("<fo:region-before extent=\"" + height + "\" background-color=\"" + background + "\"/>\r\n");
        if (!below.empty()) add("<fo:region-after extent=\"" + below + "\"/>\r\n");
        add("</fo:simple-page-master>\r\n");
    }
    add("<fo:page-sequence-master master-name=\"psmVX\">\r\n<fo:repeatable-page-master-alternatives>\r\n"
        "<fo:conditional-page-master-reference master-reference=\"first\"\r\npage-position=\"first\" />\r\n"
        "<fo:conditional-page-master-reference master-reference=\"rest\"\r\npage-position=\"rest\" />\r\n"
        "<!-- recommended fallback procedure -->\r\n"
        "<fo:conditional-page-master-reference master-reference=\"rest\" />\r\n"
        "</fo:repeatable-page-master-alternatives>\r\n</fo:page-sequence-master>\r\n</fo:layout-master-set>\r\n");

    // If `take` refuses a part, the export stops and nothing more is delivered.
    if (!take(out)) return false;

    const std::u16string count = decimalText(pages.count);
    // The last sequence is still open, as endPage() never closes the one it writes to. So at least
    // one page has to be ended before.
    append(gathered_, endOfSequence);
    append(gathered_, "</fo:root>\r\n");
    pages_.addLast(gathered_);
    return pages_.read([&](std::u16string_view part) {
        // Delivers the text before each mark, then the count, and goes on behind the mark. The
        // mark is a single UTF-16 unit, so it can't be split between two parts.
        for (std::size_t mark; (mark = part.find(pageCountMark)) != part.npos; part.remove_prefix(mark + 1))
            if (!take(part.substr(0, mark)) || !take(count)) return false;
        return take(part);
    });
}

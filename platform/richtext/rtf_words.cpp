// The control words of RTF that the reader knows, except \bin, and what they do.
#include "platform/richtext/rtf_reader.h"

namespace {

// A switch word without a number turns its property on, and so does any number except 0: \b and
// \b1 give bold letters, \b0 ends them.
bool isOn(std::optional<int> number) { return number.value_or(1) != 0; }
// In twips, so three quarters of a point. \brdrw without a number falls back to it, and \brdrth
// doubles it to 30.
constexpr int usualBorder = 15;
// A missing number counts as 0, and the sign is kept: \li-40000 gives -31680. Words that cannot
// use a negative length apply std::max or std::abs to the result. Because the value is limited
// first, std::abs never meets the smallest int, and adding a few lengths cannot overflow.
int length(std::optional<int> number) { return std::clamp(number.value_or(0), -longest, longest); }

}  // namespace

// The keys are the words without their backslash and number; the number is passed on separately,
// and is empty if the file gives none. What a word writes to state_ ends with its group, while
// row, shape, picture and colour values are in members that outlive the group. Many words only
// prepare for a later one: \tqr for the next \tx, \clmrg and \clpadl for the next \cellx, \brdrl
// for the \brdrs or \brdrw after it. Words that end or start something in the text, such as \par,
// \cell or \page, first ask isText(), so that they do nothing in hidden text or in a font table.
const std::unordered_map<std::u16string_view, RtfReader::Use>& RtfReader::words() {
    using Reader = RtfReader;
    using enum Destination;
    // Built at the first call and shared by all readers, so an entry must not keep anything about
    // one document. The lambdas capture nothing, as otherwise they could not be converted to the
    // plain function pointer `Use`. The keys refer to string literals, which live as long as the
    // program. If a word is listed twice, just one of its entries is kept, without any warning.
    static const std::unordered_map<std::u16string_view, Use> known = {
        // Parts of the file
        {u"ansicpg", [](Reader& r, Number n) { r.documentCodePage_ = n.value_or(1252); }},
        {u"mac", [](Reader& r, Number) { r.documentCodePage_ = 10000; }},
        {u"deff", [](Reader& r, Number n) { r.defaultFont_ = n.value_or(0); }},
        {u"fonttbl", [](Reader& r, Number) { r.state_.destination = fonts; }},
        {u"colortbl", [](Reader& r, Number) { r.state_.destination = colors; }},
        {u"stylesheet", [](Reader& r, Number) { r.state_.destination = styles; }},
        {u"cs", [](Reader& r, Number) { if (r.state_.destination == styles) r.state_.destination = nothing; }},
        {u"sbasedon", [](Reader& r, Number n) { r.style_.basedOn = n.value_or(0); }},
        {u"s",
         [](Reader& r, Number n) {
             // In the style sheet, \s says which style is being defined; elsewhere it applies that
             // style. \cs moves the destination from `styles` to `nothing`, so a \s or \f after it
             // in the same group is no longer taken as part of a definition.
             if (r.state_.destination == styles) r.style_.number = n.value_or(0);
             else r.useStyle(n.value_or(0));
         }},
        {u"info", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"nonshppict", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"xe", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"tc", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"shppict", [](Reader&, Number) {}},
        {u"margl", [](Reader& r, Number n) { r.leftMargin_ = length(n); }},
        {u"margr", [](Reader& r, Number n) { r.rightMargin_ = length(n); }},
        {u"paperw", [](Reader& r, Number n) { r.paperWidth_ = length(n); }},

        // Header, footer and notes
        {u"header", [](Reader& r, Number) { r.startPart(OpenPart::header); }},
        {u"headerr", [](Reader& r, Number) { r.startPart(OpenPart::header); }},
        {u"footer", [](Reader& r, Number) { r.startPart(OpenPart::footer); }},
        {u"footerr", [](Reader& r, Number) { r.startPart(OpenPart::footer); }},
        {u"headerl", [](Reader& r, Number) { r.skip(u"another header on left pages"); }},
        {u"footerl", [](Reader& r, Number) { r.skip(u"another footer on left pages"); }},
        {u"titlepg", [](Reader& r, Number) { if (r.sectionCount_ == 0) r.hasFirstPage_ = true; }},
        {u"headerf", [](Reader& r, Number) { r.startPart(OpenPart::firstHeader); }},
        {u"footerf", [](Reader& r, Number) { r.startPart(OpenPart::firstFooter); }},
        {u"footnote", [](Reader& r, Number) { r.startPart(OpenPart::note); }},
        {u"chftn", [](Reader& r, Number) { r.addNoteNumber(); }},

        // Frames, and pictures beside the text
        {u"shpinst", [](Reader& r, Number) { r.startShape(); }},
        {u"shprslt", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"shpleft", [](Reader& r, Number n) { r.shape_.left = length(n); }},
        {u"shptop", [](Reader& r, Number n) { r.shape_.top = length(n); }},
        {u"shpright", [](Reader& r, Number n) { r.shape_.right = length(n); }},
        {u"shpbottom", [](Reader& r, Number n) { r.shape_.bottom = length(n); }},
        {u"shpwr", [](Reader& r, Number n) { r.shape_.isAlone = n == 1; }},
        {u"shpbxpage", [](Reader& r, Number) { r.shape_.isFromPaper = true; }},
        {u"shpbypage", [](Reader& r, Number) { r.shape_.isFromParagraph = false; }},
        {u"shpbymargin", [](Reader& r, Number) { r.shape_.isFromParagraph = false; }},
        {u"shptxt", [](Reader& r, Number) { r.startPart(OpenPart::frame); }},
        {u"sn",
         [](Reader& r, Number) {
             // The name is collected in a member of the reader, not in the group. Without clear(),
             // the name of the second property would be appended to that of the first.
             r.state_.destination = property;
             r.property_.clear();
         }},
        {u"sv",
         [](Reader& r, Number) {
             // Only the value is cleared here. property_ has to keep the name from the \sn before
             // it, because name and value are used together.
             r.state_.destination = value;
             r.value_.clear();
         }},

        // Fonts and colours
        {u"fcharset",
         [](Reader& r, Number n) {
             // Pairs of a Windows character set and its code page: \fcharset204 selects 1251, for
             // example. A font whose character set is not listed keeps code page 0 and so uses
             // that of the document.
             constexpr std::pair<int, int> codePages[] = {
                 {128, 932},  {129, 949},  {134, 936},  {136, 950},  {161, 1253}, {162, 1254}, {163, 1258},
                 {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {255, 437}};
             // An empty `n` equals none of the numbers, so \fcharset without a number changes
             // nothing. The code page goes to the font that the last \f in the font table chose,
             // so \f has to come before \fcharset. The entry is created if it does not exist yet.
             for (const auto& [charset, codePage] : codePages)
                 if (charset == n && r.state_.destination == fonts) r.fonts_[r.font_].codePage = codePage;
         }},
        {u"red", [](Reader& r, Number n) { r.red_ = unsigned(n.value_or(0)) & 0xFF; }},
        {u"green", [](Reader& r, Number n) { r.green_ = unsigned(n.value_or(0)) & 0xFF; }},
        {u"blue", [](Reader& r, Number n) { r.blue_ = unsigned(n.value_or(0)) & 0xFF; }},

        // Character styles
        {u"plain",
         [](Reader& r, Number) {
             // This comes before the return below, so \plain ends hidden text even in the number
             // of a list item. isDeleted is left alone: deleted text stays deleted until \deleted0
             // or the end of the group.
             r.state_.isHidden = false;
             if (r.state_.isNumber) return;
             // Replaces the whole character style, so that bold, colour, script and the rest
             // return to their defaults. The default font has to be applied after this; in the
             // opposite order, the assignment would wipe out what useFont() had set in `letters`.
             r.state_.letters = {.points = 12};
             r.useFont(r.defaultFont_);
         }},
        {u"listtext", [](Reader& r, Number) { r.state_.isNumber = true; }},
        {u"f",
         [](Reader& r, Number n) {
             // \f has three meanings. In the font table it chooses the entry that the following
             // words describe, in the style sheet it is stored with the style being read, and
             // elsewhere it changes the font of the text.
             if (r.state_.destination == fonts) r.font_ = n.value_or(0);
             else if (r.state_.destination == styles) r.style_.font = n.value_or(0);
             else r.useFont(n.value_or(0));
         }},
        {u"fs",
         [](Reader& r, Number n) {
             // The number counts half points: 24, the default, is 12 points, and \fs21 is 10.5,
             // which is why the division below uses 2.0. The limits keep the size between 1 and
             // 1638 points, so \fs0 cannot give letters without a size.
             const int halfPoints = std::clamp(n.value_or(24), 2, 3276);
             if (r.state_.destination == styles) r.style_.halfPoints = halfPoints;
             else r.state_.letters.points = halfPoints / 2.0;
         }},
        {u"cf",
         [](Reader& r, Number n) {
             // A negative number becomes a huge one in this conversion, so the single comparison
             // below catches it as well as numbers past the end of the table. Both give black, as
             // does every number while the table is empty. Unlike colorOf(), this does not treat 0
             // specially: \cf0 takes the first entry of the table.
             const auto number = static_cast<std::size_t>(n.value_or(0));
             r.state_.letters.color = number < r.colors_.size() ? r.colors_[number] : black;
         }},
        {u"b", [](Reader& r, Number n) { r.state_.letters.bold = isOn(n); }},
        {u"i", [](Reader& r, Number n) { r.state_.letters.italic = isOn(n); }},
        {u"ul", [](Reader& r, Number n) { r.state_.letters.underline = isOn(n); }},
        {u"ulnone", [](Reader& r, Number) { r.state_.letters.underline = false; }},
        {u"strike", [](Reader& r, Number n) { r.state_.letters.strikeOut = isOn(n); }},
        {u"caps", [](Reader& r, Number n) { r.state_.letters.capitals = isOn(n); }},
        {u"scaps", [](Reader& r, Number n) { if (isOn(n)) r.leaveOut(u"small capitals"); }},
        {u"highlight", [](Reader& r, Number n) { r.state_.letters.marked = r.colorOf(n); }},
        {u"chcbpat", [](Reader& r, Number n) { r.state_.letters.marked = r.colorOf(n); }},
        {u"cb", [](Reader& r, Number n) { r.state_.letters.marked = r.colorOf(n); }},
        {u"v", [](Reader& r, Number n) { r.state_.isHidden = isOn(n); }},
        {u"deleted", [](Reader& r, Number n) { r.state_.isDeleted = isOn(n); }},
        {u"super", [](Reader& r, Number n) { r.state_.letters.script = isOn(n) ? Script::above : Script::normal; }},
        {u"sub", [](Reader& r, Number n) { r.state_.letters.script = isOn(n) ? Script::below : Script::normal; }},
        {u"nosupersub", [](Reader& r, Number) { r.state_.letters.script = Script::normal; }},
        {u"up", [](Reader& r, Number n) { r.state_.letters.script = n != 0 ? Script::above : Script::normal; }},
        {u"dn", [](Reader& r, Number n) { r.state_.letters.script = n != 0 ? Script::below : Script::normal; }},

        // Paragraphs
        {u"pard",
         [](Reader& r, Number) {
             // The character style is not touched, since \pard is about paragraphs only. The
             // assignment leaves the object in its place, so a borders_ that points to the borders
             // inside it remains valid.
             r.state_.paragraph = {};
             // A \tqr that no \tx has used yet must not change the first tab of the next
             // paragraph.
             r.state_.nextTab = TabStop::Kind::left;
             // A paragraph in a table therefore needs its \intbl after \pard, not before it.
             r.state_.isInTable = false;
         }},
        {u"ql", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::left; }},
        {u"qr", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::right; }},
        {u"qc", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::center; }},
        {u"qj", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::justified; }},
        {u"ltrpar", [](Reader& r, Number) { r.state_.paragraph.order = ReadingOrder::leftToRight; }},
        {u"rtlpar", [](Reader& r, Number) { r.state_.paragraph.order = ReadingOrder::rightToLeft; }},
        {u"li", [](Reader& r, Number n) { r.state_.paragraph.left = length(n); }},
        {u"ri", [](Reader& r, Number n) { r.state_.paragraph.right = length(n); }},
        {u"fi", [](Reader& r, Number n) { r.state_.paragraph.firstLine = length(n); }},
        {u"sb", [](Reader& r, Number n) { r.state_.paragraph.before = std::max(0, length(n)); }},
        {u"sa", [](Reader& r, Number n) { r.state_.paragraph.after = std::max(0, length(n)); }},
        {u"sl",
         [](Reader& r, Number n) {
             // Kept as a distance with its sign for now. Only a later \slmult1 turns it into a
             // multiple of the normal line height.
             r.state_.paragraph.lineHeight = length(n);
             // Removes the multiple of an earlier \slmult1. Otherwise \sl360\slmult1 followed by
             // \sl300 would combine a height of 300 with a spacing of 1.5.
             r.state_.paragraph.lineSpacing = 1;
         }},
        {u"slmult",
         [](Reader& r, Number n) {
             // \sl has to come first, because its value is read back here. The sign has no meaning
             // for a multiple and is dropped.
             const int height = std::abs(r.state_.paragraph.lineHeight);
             // The height is 0 after \sl0, without any \sl, and when \slmult1 is repeated, since
             // the first one clears it below. Going on would set the spacing to 0.
             if (n.value_or(0) != 1 || height == 0) return;
             // 240 twips are one line: \sl360\slmult1 gives 360 / 240 = 1.5 lines.
             r.state_.paragraph.lineSpacing = height / 240.0;
             r.state_.paragraph.lineHeight = 0;
         }},
        {u"pagebb", [](Reader& r, Number n) { r.state_.paragraph.startsPage = isOn(n); }},
        {u"tldot", [](Reader& r, Number) { r.leaveOut(u"dotted tabs"); }},
        {u"tlhyph", [](Reader& r, Number) { r.leaveOut(u"dotted tabs"); }},
        {u"tlul", [](Reader& r, Number) { r.leaveOut(u"dotted tabs"); }},
        {u"landscape", [](Reader& r, Number) { r.isFirstAcross_ = true; }},
        {u"lndscpsxn",
         [](Reader& r, Number) {
             // The first section decides for the whole document. A later landscape section is
             // reported only if the first one is upright; if both are landscape, nothing is lost.
             if (r.sectionCount_ == 0) r.isFirstAcross_ = true;
             else if (!r.isFirstAcross_) r.leaveOut(u"landscape pages");
         }},
        {u"tqr", [](Reader& r, Number) { r.state_.nextTab = TabStop::Kind::right; }},
        {u"tqc", [](Reader& r, Number) { r.state_.nextTab = TabStop::Kind::center; }},
        {u"tqdec", [](Reader& r, Number) { r.state_.nextTab = TabStop::Kind::decimal; }},
        {u"tx",
         [](Reader& r, Number n) { r.addTab(length(n), std::exchange(r.state_.nextTab, TabStop::Kind::left)); }},
        {u"par", [](Reader& r, Number) { if (r.isText()) r.endParagraph(); }},
        {u"sect", [](Reader& r, Number) { if (r.isText()) r.startSection(); }},
        {u"sbknone", [](Reader& r, Number) { r.goOnInSection(); }},
        {u"sbkcol", [](Reader& r, Number) { r.goOnInSection(); }},
        {u"cols", [](Reader& r, Number n) { if (n.value_or(1) > 1) r.leaveOut(u"columns"); }},
        {u"page", [](Reader& r, Number) { if (r.isText()) r.startPage(); }},

        // Lines around paragraphs and cells
        {u"box", [](Reader& r, Number) { r.startBorder(&r.state_.paragraph.borders); }},
        {u"brdrl", [](Reader& r, Number) { r.startBorder(&r.state_.paragraph.borders, &Rect::left); }},
        {u"brdrt", [](Reader& r, Number) { r.startBorder(&r.state_.paragraph.borders, &Rect::top); }},
        {u"brdrr", [](Reader& r, Number) { r.startBorder(&r.state_.paragraph.borders, &Rect::right); }},
        {u"brdrb", [](Reader& r, Number) { r.startBorder(&r.state_.paragraph.borders, &Rect::bottom); }},
        {u"clbrdrl", [](Reader& r, Number) { r.startBorder(&r.flow_.row.nextBorders, &Rect::left); }},
        {u"clbrdrt", [](Reader& r, Number) { r.startBorder(&r.flow_.row.nextBorders, &Rect::top); }},
        {u"clbrdrr", [](Reader& r, Number) { r.startBorder(&r.flow_.row.nextBorders, &Rect::right); }},
        {u"clbrdrb", [](Reader& r, Number) { r.startBorder(&r.flow_.row.nextBorders, &Rect::bottom); }},
        {u"trbrdrl", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"trbrdrt", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"trbrdrr", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"trbrdrb", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"trbrdrh", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"trbrdrv", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"brdrbtw", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"brdrbar", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"chbrdr", [](Reader& r, Number) { r.startBorder(nullptr); }},
        {u"brdrnone", [](Reader& r, Number) { r.setBorder(0), r.startBorder(nullptr); }},
        {u"brdrnil", [](Reader& r, Number) { r.setBorder(0), r.startBorder(nullptr); }},
        {u"cbpat", [](Reader& r, Number n) { if (r.colorOf(n).value_or(white) != white) r.leaveOut(u"coloured paragraphs"); }},
        {u"clcbpat", [](Reader& r, Number n) { if (r.colorOf(n).value_or(white) != white) r.leaveOut(u"coloured cells"); }},
        {u"brdrs", [](Reader& r, Number) { r.setBorder(usualBorder); }},
        {u"brdrth", [](Reader& r, Number) { r.setBorder(2 * usualBorder); }},
        {u"brdrdb", [](Reader& r, Number) { r.setBorder(usualBorder); }},
        {u"brdrdot", [](Reader& r, Number) { r.setBorder(usualBorder); }},
        {u"brdrdash", [](Reader& r, Number) { r.setBorder(usualBorder); }},
        {u"brdrw", [](Reader& r, Number n) { r.setBorder(std::clamp(n.value_or(usualBorder), 1, 150)); }},
        {u"brdrcf", [](Reader& r, Number n) { if (r.borders_) r.borders_->color = r.colorOf(n).value_or(black); }},

        // Tables
        {u"intbl", [](Reader& r, Number n) { r.state_.isInTable = isOn(n); }},
        {u"trowd",
         [](Reader& r, Number) {
             // \trowd resets the format of the row, but the cells read so far must survive it,
             // because the format may be given after them or repeated before \row. They are moved
             // out first, as the assignment below replaces the whole row.
             std::vector<std::vector<ParagraphRef>> cells = std::move(r.flow_.row.cells);
             // Members that are not named here get their defaults, so the cell edges, merge marks,
             // padding and borders of an earlier definition don't mix with those of the new one.
             r.flow_.row = {.cells = std::move(cells)};
         }},
        {u"trleft", [](Reader& r, Number n) { r.flow_.row.left = length(n); }},
        {u"trrh", [](Reader& r, Number n) { r.flow_.row.look.height = std::abs(length(n)); }},
        {u"trgaph",
         [](Reader& r, Number n) {
             // One number serves both sides: \trgaph108 asks for 108 twips of padding on the left
             // and 108 on the right. Top and bottom are not affected.
             r.pad(&Rect::left, length(n));
             r.pad(&Rect::right, length(n));
         }},
        {u"trpaddl", [](Reader& r, Number n) { r.pad(&Rect::left, length(n)); }},
        {u"trpaddt", [](Reader& r, Number n) { r.pad(&Rect::top, length(n)); }},
        {u"trpaddr", [](Reader& r, Number n) { r.pad(&Rect::right, length(n)); }},
        {u"trpaddb", [](Reader& r, Number n) { r.pad(&Rect::bottom, length(n)); }},
        {u"clpadl", [](Reader& r, Number n) { r.flow_.row.nextPadding.left = std::max(0, length(n)); }},
        {u"clpadt", [](Reader& r, Number n) { r.flow_.row.nextPadding.top = std::max(0, length(n)); }},
        {u"clpadr", [](Reader& r, Number n) { r.flow_.row.nextPadding.right = std::max(0, length(n)); }},
        {u"clpadb", [](Reader& r, Number n) { r.flow_.row.nextPadding.bottom = std::max(0, length(n)); }},
        {u"clmrg", [](Reader& r, Number) { r.flow_.row.isNextMerged = true; }},
        {u"cellx", [](Reader& r, Number n) { r.addCell(length(n)); }},
        {u"cell", [](Reader& r, Number) { if (r.isText()) r.endCell(); }},
        {u"row", [](Reader& r, Number) { if (r.isText()) r.endRow(); }},
        {u"nestcell", [](Reader& r, Number) { r.addText(u"\t"); }},

        // Characters
        {u"uc", [](Reader& r, Number n) { r.state_.unicodeReplaced = std::clamp(n.value_or(1), 0, 64); }},
        {u"u",
         [](Reader& r, Number n) {
             const char16_t unit[] = {static_cast<char16_t>(n.value_or(cannotBeRead))};
             // The length is given explicitly because the array has no terminating zero.
             r.addText({unit, 1});
             r.toReplace_ = r.state_.unicodeReplaced;
         }},
        {u"chpgn", [](Reader& r, Number) { if (r.isText()) appendCount(r.flow_.paragraph, PageCount::page, r.state_.letters); }},
        {u"tab", [](Reader& r, Number) { r.addText(u"\t"); }},
        {u"line", [](Reader& r, Number) { r.addText(u"\n"); }},
        {u"emdash", [](Reader& r, Number) { r.addText(u"\u2014"); }},
        {u"endash", [](Reader& r, Number) { r.addText(u"\u2013"); }},
        {u"emspace", [](Reader& r, Number) { r.addText(u"\u2003"); }},
        {u"enspace", [](Reader& r, Number) { r.addText(u"\u2002"); }},
        {u"bullet", [](Reader& r, Number) { r.addText(u"\u2022"); }},
        {u"lquote", [](Reader& r, Number) { r.addText(u"\u2018"); }},
        {u"rquote", [](Reader& r, Number) { r.addText(u"\u2019"); }},
        {u"ldblquote", [](Reader& r, Number) { r.addText(u"\u201C"); }},
        {u"rdblquote", [](Reader& r, Number) { r.addText(u"\u201D"); }},

        // Pictures
        {u"pict",
         [](Reader& r, Number) {
             r.state_.destination = picture;
             // Has to happen at the start, since the size, scale and format words follow \pict.
             // Otherwise a picture that leaves some of them out would inherit them from the
             // previous one, along with its data and perhaps half a byte.
             r.picture_ = {};
         }},
        {u"picwgoal", [](Reader& r, Number n) { r.picture_.width = length(n); }},
        {u"pichgoal", [](Reader& r, Number n) { r.picture_.height = length(n); }},
        {u"picw", [](Reader& r, Number n) { r.picture_.pixelsAcross = n.value_or(0); }},
        {u"pich", [](Reader& r, Number n) { r.picture_.pixelsDown = n.value_or(0); }},
        {u"picscalex", [](Reader& r, Number n) { r.picture_.scaleAcross = n.value_or(100); }},
        {u"picscaley", [](Reader& r, Number n) { r.picture_.scaleDown = n.value_or(100); }},
        {u"wmetafile", [](Reader& r, Number) { r.picture_.format = u"WMF"; }},
        {u"emfblip", [](Reader& r, Number) { r.picture_.format = u"EMF"; }},
        {u"macpict", [](Reader& r, Number) { r.picture_.format = u"PICT"; }},
        {u"dibitmap", [](Reader& r, Number) { r.picture_.lacksHead = true; }},

        // Fields
        {u"field", [](Reader& r, Number) { r.fields_.push_back({r.depth_}); }},
        {u"fldinst", [](Reader& r, Number) { r.state_.destination = instruction; }},
        {u"fldrslt",
         [](Reader& r, Number) {
             // If the engine computes the field itself, the result in the file is kept out of the
             // text, so that it does not appear there as ordinary text. For other fields the
             // destination stays as it is, and the stored result is read like the text around it.
             // This relies on \fldinst coming before \fldrslt, as the instruction must be known by
             // now. The last entry is the innermost open field; the check for an empty list covers
             // a \fldrslt outside any field, where back() would be undefined.
             if (!r.fields_.empty() && isMadeAnew(r.fields_.back().instruction)) r.state_.destination = result;
         }},
    };
    return known;
}

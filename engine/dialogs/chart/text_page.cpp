// The last page of the chart dialog: each text of the chart with its font, colours, expression and format.
#include "engine/dialogs/chart/formats.h"
#include "engine/dialogs/chart/page.h"
#include "engine/dialogs/chart/samples.h"
#include "engine/dialogs/chart/text_trial.h"
#include "engine/dialogs/dialogs.h"
#include "engine/graph/settings.h"
#include "engine/messages/messages.h"
#include "platform/draw/faces.h"
#include "platform/values/collation.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace {

// store() returns one of these numbers to name the field with a mistake and 0 for success, so no
// field that it reports may have the number 0.
enum Control {
    formats = 1902,
    textColor = 1910,
    backColor = 1911,
    alignment = 1912,
    rotation = 1913,
    autosize = 1914,
    format = 1915,
    sample = 1916,
    expression = 1919,
    more = 1920,
    texts = 1921,
    face = 1923,
    fontStyle = 1924,
    height = 1925,
    heightName = 1928,
    underline = 1929
};

constexpr int dotsPerInch = 96, bold = 700, normal = 400;
constexpr std::uint32_t stop = styleTabStop, shown = stop | dropDownTyped | dropDownShown;
// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"&Text Object:", -1, 7, 5, 80, 9},
    {u"listbox", u"", texts, 7, 15, 104, 78, stop | styleBorder},
    {u"static", u"Fo&nt:", -1, 118, 5, 60, 9},
    {u"combobox", u"", face, 118, 15, 110, 78, shown},
    {u"static", u"Font St&yle:", -1, 235, 5, 60, 9},
    {u"combobox", u"", fontStyle, 235, 15, 72, 78, shown},
    {u"static", u"&Height", heightName, 314, 5, 53, 9},
    {u"combobox", u"", height, 314, 15, 53, 78, shown},
    {u"button", u"&Underline", underline, 7, 99, 52, 11, buttonCheckBox | stop},
    {u"button", u"Auto&size", autosize, 62, 99, 52, 11, buttonCheckBox | stop},
    {u"static", u"A&lignment:", -1, 118, 100, 46, 9},
    {u"combobox", u"", alignment, 166, 98, 62, 13, stop},
    {u"static", u"&Rotation:", -1, 235, 100, 36, 9},
    {u"combobox", u"", rotation, 274, 98, 93, 13, stop},
    {u"static", u"Text &Color:", -1, 7, 117, 44, 9},
    {u"combobox", u"", textColor, 87, 115, 92, 13, stop},
    {u"static", u"&Background Color:", -1, 186, 117, 76, 9},
    {u"combobox", u"", backColor, 264, 115, 103, 13, stop},
    {u"static", u"Display &Expression:", -1, 7, 134, 78, 9},
    {u"edit", u"", expression, 87, 132, 222, 13, stop | styleBorder | editScrollAcross},
    {u"button", u"&More...", more, 316, 132, 51, 13, stop},
    {u"static", u"&Display Format:", -1, 7, 151, 78, 9},
    {u"combobox", u"", format, 87, 149, 222, 13, stop | dropDownTyped},
    {u"button", u"&Formats...", formats, 316, 149, 51, 13, stop},
    {u"button", u"Sample", -1, 7, 165, 360, 54, buttonGroupBox},
    {u"static", u"", sample, 13, 176, 348, 39}};
// clang-format on

constexpr int sizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
// In the order of the messages that start at MessageName::rotations, because begin() adds the
// position here to that number.
constexpr int turns[] = {0, 450, 900, 3150, 2700};

struct NamedColor {
    const char16_t* name;
    std::uint32_t color;
};
constexpr NamedColor colors[] = {{u"Transparent", transparentColor},  // only offered for the background
                                 {u"Window Text", 0x02000000},
                                 {u"Window Background", 0x40000000},
                                 {u"Button Face", 0x04000000},
                                 {u"Application Workspace", 0x10000000},
                                 {u"Black", 0x000000},
                                 {u"White", 0xFFFFFF},
                                 {u"Red", 0x0000FF},
                                 {u"Green", 0x00FF00},
                                 {u"Blue", 0xFF0000},
                                 {u"Yellow", 0x00FFFF},
                                 {u"Magenta", 0xFF00FF},
                                 {u"Cyan", 0xFFFF00},
                                 {u"Dark Red", 0x000080},
                                 {u"Dark Green", 0x008000},
                                 {u"Dark Blue", 0x800000},
                                 {u"Brown", 0x008080},
                                 {u"Purple", 0x800080},
                                 {u"Dark Cyan", 0x808000},
                                 {u"Light Gray", 0xC0C0C0},
                                 {u"Dark Gray", 0x808080}};

// Returns the entry of `turns` that is shown for an angle. Both are in tenths of a degree.
int turnOf(int escapement) {
    // Only exactly 0 counts as level: 1 gives 450, 1000 gives 900, 2000 gives 2700, and 3599 gives
    // 3150. A negative angle gives 450.
    return escapement == 0 ? 0 : escapement <= 450 ? 450 : escapement <= 1800 ? 900 : escapement < 3150 ? 2700 : 3150;
}

// The sign of a height is ignored. At 96 dots per inch, -16 gives 12 points, and 14 gives 10.5,
// rounded to 11. Different heights can thus show the same number, which typedLook() has to allow
// for.
int pointsOf(double fontHeight) { return static_cast<int>(std::lround(std::abs(fontHeight) * 72 / dotsPerInch)); }

// The position of the sample text in its field. It depends on the rotation, so that the text is usually visible.
struct Place {
    Point at;
    GraphVertical vertical = GraphVertical::top;
};
// `letters` is the height of the letters in pixels. The result is an anchor point, and `vertical`
// tells which edge of the text lies on it.
Place placeOf(GraphAlignment horizontal, int turn, Size room, int letters) {
    constexpr int margin = 5;
    const int side = horizontal == GraphAlignment::left ? margin : room.width - margin, middle = room.width / 2;
    // About 0.35 of the letter height, which is half of what that height covers across or down at
    // 45 degrees: 20 pixels give 7.
    const int slant = 7 * letters / 20;
    switch (turn) {
        case 450:
            // The text climbs to the right, so left-aligned text starts near the bottom and
            // right-aligned text ends near the top. With letters of 20 pixels in a field 60 high,
            // the left anchor is at 5, 48.
            if (horizontal == GraphAlignment::center) return {{middle - 2 * slant, room.height / 2 - slant}};
            return horizontal == GraphAlignment::left ? Place{{side, room.height - slant - margin}}
                                                      : Place{{side, margin}, GraphVertical::bottom};
        case 900:
            // The top of the letters points left here and right at 2700, so half the letter height
            // is subtracted here and added there. In a field 100 wide, letters of 20 pixels are
            // anchored at 40 or at 60, and fill the same strip.
            return {{(room.width - letters) / 2, room.height / 2}};
        case 2700:
            return {{(room.width + letters) / 2, room.height / 2}};
        case 3150:
            // The mirror image of 450: the text descends, so the left anchor is near the top and
            // the right one near the bottom.
            if (horizontal == GraphAlignment::center) return {{middle + slant, room.height / 2 - slant}};
            return horizontal == GraphAlignment::left ? Place{{side, margin}, GraphVertical::bottom}
                                                      : Place{{side, room.height - slant - margin}};
        default:
            // Letters higher than the field give a negative position, so they are cut off equally
            // above and below.
            return {{horizontal == GraphAlignment::center ? middle : side, (room.height - letters) / 2}};
    }
}

// Edits one text at a time. show() reads its settings from the working copy into `look_` and the
// fields, command() keeps the sample in step with the fields, store() writes the fields back to
// the working copy, and apply() copies from there to the chart. Until store() runs, typed changes
// exist only in the fields, in `look_` for Autosize, and in the trial behind the sample.
class TextPage final : public GraphPage {
public:
    explicit TextPage(GraphSheet& sheet) : GraphPage(sheet, u"KRBGRAPHTEXT", 312), code_(sheet.firstText) {}

private:
    void begin() override {
        setListTexts(listOfDropDown(item(face)), faceNames());
        offer(fontStyle, GraphNames::fontStyle, grChoices(GraphNames::fontStyle));
        std::vector<Text> points;
        for (const int size : sizes) points.emplace_back(decimalText(size));
        setListTexts(listOfDropDown(item(height)), points);
        std::vector<Choice> rotations;
        // The code of an entry is the angle itself, so chosen(rotation) can be stored without a
        // further lookup.
        for (std::size_t i = 0; i < std::size(turns); ++i)
            rotations.push_back({turns[i], vxFormatMessage(MessageName::rotations + static_cast<int>(i))});
        offer(rotation, rotations);
        usePainter(sample, [this](WindowHandle control) { paintSample(control); });
    }

    void offerTexts() {
        std::vector<Choice> choices;
        // A pie offers a different set of texts, so the list is built anew each time the page is
        // filled.
        for (const GraphText code : grTextChoices(graph().base == GraphBase::pie))
            choices.push_back({int(code), Text(*grNameOf(GraphNames::text, int(code)))});
        std::ranges::sort(choices, [](const Choice& a, const Choice& b) { return compareTexts(a.name, b.name) < 0; });
        // The text shown last, or the one requested by the sheet, may not exist in this kind of
        // chart. The title then takes its place.
        if (std::ranges::find(choices, int(code_), &Choice::code) == choices.end()) code_ = GraphText::title;
        offer(texts, choices);
        choose(texts, code_);
    }

    // Fills a list with the colours that the user can choose. If the current colour has no name, it is listed as
    // "Custom". Without this entry, store() would change the colour.
    void offerColors(int id, std::uint32_t current, bool isBehind) {
        // Drops other bits that accompany the flag, so that they do not turn a transparent
        // background into a custom colour.
        if (current & transparentColor) current = transparentColor;
        std::vector<Choice> choices;
        std::vector<std::uint32_t> samples;
        // Both lists must grow together, because the picture of an entry is found by its position.
        const auto add = [&](const char16_t* name, std::uint32_t color) {
            choices.push_back({static_cast<int>(color), name});
            samples.push_back(color);
        };
        // The caller passes `current` already resolved, so the table must be resolved too, or
        // equal colours would not match.
        for (const NamedColor& each : colors)
            if (isBehind || each.color != transparentColor) add(each.name, grResolveColor(each.color));
        if (std::ranges::find(samples, current) == samples.end()) add(u"Custom", current);
        offer(id, choices);
        // The colour serves as the code of its entry. The cast to int and the cast back in
        // typedLook() keep all 32 bits.
        choose(id, static_cast<int>(current));
        grShowColorSamples(item(id), samples);
    }

    void show() override {
        // Filling the fields can cause notices as if the user had typed. While this is set,
        // command() ignores them, so that merely showing a text does not count as a change.
        isFilling_ = true;
        offerTexts();
        // Read only after offerTexts(), which may have replaced `code_`.
        look_ = *grTextByCode(graph(), code_);
        const FontDescription& font = look_.font;
        setText(face, font.face);
        // The codes are 0 for regular, 1 for italic, 2 for bold and 3 for both. Every weight
        // except 400 and 0 counts as bold, so 600 with italic gives 3.
        const int style = (font.weight == normal || font.weight == 0 ? 0 : 2) + (font.italic ? 1 : 0);
        setText(fontStyle, *grNameOf(GraphNames::fontStyle, style));
        setChecked(item(underline), font.underline);
        offerColors(textColor, grResolveColor(look_.colors.foreground), false);
        offerColors(backColor, grResolveColor(look_.colors.background), true);
        showHeight();

        showAlignment();
        choose(rotation, turnOf(font.escapement));
        enable(rotation, code_ != GraphText::title && code_ != GraphText::legend);

        setText(expression, look_.expression);
        setText(format, look_.format);
        // Forgets the type of the previous text. Otherwise offerFormats() would return early for a
        // text of the same type and leave the list as it was.
        type_ = GraphData::none;
        tryTexts();
        // Cleared only after tryTexts(), because offerFormats() must still know that the format
        // comes from the chart.
        isFilling_ = false;
        showSample();
    }

    // Shows the alignment of the text. The user can change it only for the title and the labels of the axes.
    void showAlignment() {
        // Relies on the title and the axis labels standing before `series` in GraphText.
        const bool isFree = code_ < GraphText::series;
        std::vector<Choice> choices;
        for (const GraphAlignment each : {GraphAlignment::center, GraphAlignment::left, GraphAlignment::right})
            choices.push_back({int(each), vxFormatMessage(MessageName::alignments + static_cast<int>(each))});
        // The only entry carries the present alignment as its code, so that choose() finds it.
        // typedLook() skips the disabled field and keeps the value.
        if (!isFree) choices = {{int(look_.horizontal), vxFormatMessage(MessageName::automatic)}};
        offer(alignment, choices);
        choose(alignment, look_.horizontal);
        enable(alignment, isFree);
    }

    void showHeight() {
        setChecked(item(autosize), look_.autosize);
        for (const int id : {int{height}, int{heightName}}) enable(id, !look_.autosize);
        setText(height, decimalText(pointsOf(look_.font.height)));
    }

    // Prepares the sample, which is computed from the expression and the format in the fields. The working copy of the
    // chart keeps the old ones until store() is called.
    void tryTexts() {
        trial_ = std::make_shared<GraphTextTrial>(graph(), code_);
        // The expression must come first: it decides the type of the values, the type decides
        // which formats are offered, and offerFormats() may replace the format that is read last.
        trial_->setExpression(text(expression));
        offerFormats();
        trial_->setFormat(text(format));
    }
    void offerFormats() {
        const GraphData type = trial_->dataType();
        // Stores the new type and stops if it is the old one, so that a format typed by the user
        // survives further edits of the expression.
        if (std::exchange(type_, type) == type) return;
        const Text before = text(format);
        std::vector<Text> offered = grFormatsFor(type_);
        const bool isOffered = std::ranges::find(offered, before) != offered.end();
        setListTexts(listOfDropDown(item(format)), offered);
        // While the page is being filled, the format of the chart is kept even if the list lacks
        // it. Later, a format that does not suit the new type gives way to the first one offered,
        // so the list must not be empty.
        setText(format, isOffered || isFilling_ ? before : offered.front());
    }

    void showSample() const {
        invalidate(item(sample));
        // Paints at once instead of waiting for the queue, but not while the fields are half
        // filled.
        if (!isFilling_) updateWindow(item(sample));
    }
    void change() const {
        if (isFilling_) return;
        showSample();
        tellChanged();
    }

    void command(int id, int notice) override {
        if (isFilling_ || notice == noticeLeft) return;
        if (id == texts) return chooseText();
        if (id == more) return askExpression();
        if (id == formats) return askFormat();
        if (id == autosize) {
            look_.autosize = isChecked(item(autosize));
            // Switching Autosize on takes over the height that the chart computes. Switching it
            // off keeps the last height as a starting point for the user.
            if (look_.autosize) look_.font.height = BGR_GetFontHeight(graph(), code_);
            showHeight();
        }
        // Repeats the order of tryTexts() on the existing trial, since a new expression can change
        // the type and with it the format.
        if (id == expression && trial_) {
            trial_->setExpression(text(expression));
            offerFormats();
            trial_->setFormat(text(format));
        }
        if (id == format && trial_) trial_->setFormat(text(format));
        change();
    }

    void chooseText() {
        const auto code = chosen<GraphText>(texts);
        // Choosing the same text again must not reload it, because that would discard what has
        // been typed.
        if (int(code) == grNoCode || code == code_) return;
        // store() writes to the text in `code_`, so it has to run before `code_` changes. After a
        // mistake, the page stays with the old text.
        if (const int mistake = store()) return refuse(mistake);
        code_ = code;
        show();
    }

    void askExpression() {
        VX_INSTANCE* const report = trial_ ? trial_->report() : nullptr;
        if (!report) return;
        constexpr std::u16string_view assigned = u"orvex.message.title='";
        // Cuts off as many characters as `assigned` has, without comparing them, so the message
        // must begin with exactly this text.
        const std::u16string title =
            std::u16string(messageTemplate(MessageName::chartExpressionTitle).substr(assigned.size()))
                .append(windowText(window()));
        report->title = Text(title);
        const std::optional<Text> typed = vxRunExprDialog(*report, topLevelOf(window()), text(expression));
        // The page can be closed while the other dialog is open, and its fields must not be
        // touched after that.
        if (!typed || !isOpen()) return;
        setText(expression, *typed);
        // Treats the result like typed text, so that the trial, the formats and the sample follow.
        command(expression, noticeChanged);
    }

    void askFormat() {
        const std::optional<Text> typed = grAskFormat(topLevelOf(window()), text(format), type_);
        if (!typed || !isOpen()) return;
        setText(format, *typed);
        command(format, noticeChanged);
    }

    // Returns the settings of the text with the font, colours and alignment that the fields show. The expression and
    // the format are still those of the chart.
    CgrText typedLook() const {
        // Starts from the known settings, so whatever cannot be read from a field, such as an
        // unknown style name, keeps its earlier value.
        CgrText look = look_;
        look.font.face = text(face);
        const int style = grCodeOf(GraphNames::fontStyle, text(fontStyle));
        if (style != grNoCode) {
            // Reverses the codes from show(): 3 is at least 2 and odd, so it means bold and
            // italic. A weight of 600, shown as bold, comes back as 700.
            look.font.weight = style >= 2 ? bold : normal;
            look.font.italic = style % 2 != 0;
        }
        look.font.underline = isChecked(item(underline));
        // The height is written only if the number differs from the one shown for it. A height of
        // 14 appears as 11 points, which are 14.67 pixels, so converting it back would alter a
        // height that nobody touched.
        const std::optional<int> points = number(height);
        if (!look.autosize && points && *points > 0 && *points != pointsOf(look.font.height))
            look.font.height = std::round(heightOfPoints(*points, dotsPerInch));
        look.colors.foreground = static_cast<std::uint32_t>(chosen(textColor));
        look.colors.background = static_cast<std::uint32_t>(chosen(backColor));
        if (isEnabled(item(alignment))) look.horizontal = chosen<GraphAlignment>(alignment);
        // An angle of 300 is shown as 450 and stays 300 until the user chooses another entry.
        if (isEnabled(item(rotation)) && chosen(rotation) != turnOf(look.font.escapement))
            look.font.escapement = chosen(rotation);
        return look;
    }

    int store() override {
        CgrText look = typedLook();
        // Without Autosize, the field must contain a number. Zero or a negative number passes
        // here, but typedLook() then keeps the old height.
        if (!look.autosize && !number(height)) return height;
        look.format = text(format);  // if this format is not valid, the old one is kept
        const Text typed = text(expression);
        // An expression that was not edited is not tried again, so it cannot stop the user from
        // storing other settings.
        if (typed != look_.expression && trial_) {
            const GraphTextTrial::Taken taken = trial_->setExpression(typed);
            // Returns before anything is written, so the working copy is unchanged after a
            // mistake.
            if (taken == GraphTextTrial::Taken::no) {
                say(Text(std::u16string(messageTemplate(MessageName::badChartExpression)).append(typed)));
                return expression;
            }
            const bool isText = taken == GraphTextTrial::Taken::asText;
            // Input that is accepted only as plain text becomes a quoted constant: Total is stored
            // as "Total". The field shows the quotes too, so that the next store() finds it equal
            // to the stored expression.
            look.expression = isText ? Text(u"\"" + std::u16string(typed.view()) + u"\"") : typed;
            if (isText) setText(expression, look.expression);
        }
        BGR_SetDisplayAttributes(graph(), code_, grLookOf(look));
        // Read back rather than copied from `look`, because the chart can keep an old value in
        // place of one it does not accept.
        look_ = *grTextByCode(graph(), code_);
        return 0;
    }

    // Copies the texts of the working copy, not just the one on show, so changes made before
    // switching to another text are included.
    void apply() override { grCopyTexts(graph(), *sheet_->graph); }

    void paintSample(WindowHandle control) const {
        // The expression of the trial can run code that makes the page show another text, and the page then replaces
        // `trial_`. So keep the old trial in memory until this function ends.
        const std::shared_ptr<GraphTextTrial> trial = trial_;
        // Evaluated before painting starts, because the expression can also close the page; the
        // check that follows then ends the function before any field is read.
        const CgrExpressionAnchor::Shown shown = trial ? trial->shown() : CgrExpressionAnchor::Shown();
        if (!isOpen()) return;
        constexpr std::uint32_t onlyColor = 0xFFFFFF;
        constexpr Color behindNothing = 0xC0C0C0;
        WindowPaint paint(control);
        const CgrText look = typedLook();
        const std::uint32_t back = grResolveColor(look.colors.background);
        // A transparent background has no colour of its own, so the field is filled with light
        // grey instead.
        paint.device.fill(clientRect(control), back & transparentColor ? behindNothing : back & onlyColor);
        const int letters = static_cast<int>(std::abs(look.font.height)), turn = turnOf(look.font.escapement);
        // Automatic alignment has no fixed side, so the sample is centred.
        const GraphAlignment horizontal = isEnabled(item(alignment)) ? look.horizontal : GraphAlignment::center;
        const Place place = placeOf(horizontal, turn, clientRect(control).size(), letters);
        // A colour that comes with the result of the trial takes precedence over the one chosen in
        // the field.
        CgrShownText drawn = {.text = shown.text,
                              .font = look.font,
                              .color = shown.color.value_or(grResolveColor(look.colors.foreground) & onlyColor),
                              .anchor = place.at,
                              .horizontal = horizontal,
                              .vertical = place.vertical};
        // Draws at the rounded angle, since placeOf() has computed the anchor for that one and not
        // for the exact angle.
        drawn.font.escapement = turn;
        grDrawText(paint.device, drawn);
    }

    // Names the text that store() writes to, so after an edit it may change only once store() has
    // succeeded.
    GraphText code_;
    // The settings of the text in the working copy of the chart. If the user clicks Autosize, this member changes at
    // once, and the working copy only in store().
    CgrText look_;
    // Null until show() has run for the first time, which is why its users test it.
    std::shared_ptr<GraphTextTrial> trial_;
    GraphData type_ = GraphData::none;  // the type of the values that the expression returns
    bool isFilling_ = false;
};

}  // namespace

const DialogTemplate textPageForm = {u"Graph Text", graphPageWidth, graphPageHeight, items};

std::shared_ptr<GraphPage> grMakeTextPage(GraphSheet& sheet) { return std::make_shared<TextPage>(sheet); }

// Draws documents: pictures and texts as they are, all others as an icon with their name. But the program can draw any
// document itself.
#include "engine/documents/documents.h"

#include "engine/documents/ink_picture.h"
#include "engine/documents/text_document.h"
#include "engine/paint/context.h"
#include "platform/files/document_type.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// The label of a document type. Users know types by the ending of their files.
Text labelOf(const DocumentType& type) {
    // The cut counts bytes of UTF-8 and comes before the conversion. An ending of xhtml is shown
    // as XHTM.
    constexpr std::size_t longest = 4;
    return upperCase(fromUtf8(type.ending.substr(0, longest)));
}

// Draws a sheet with a folded corner.
void drawSheet(DeviceContext& device, const Rect& sheet, std::u16string_view label, const Rect& letters) {
    // A quarter of the width is folded, for example 7 pixels of 30. The outline cuts the top right
    // corner diagonally, and the second polygon lays the flap over the inner side of this cut, so
    // it has to be drawn after the sheet.
    const int fold = sheet.width() / 4;
    device.setPen({PenStyle::solid, 1, systemColor(colorButtonShadow)});
    device.setBrush({BrushStyle::solid, white});
    const Point corners[] = {{sheet.left, sheet.top},
                             {sheet.right - fold, sheet.top},
                             {sheet.right, sheet.top + fold},
                             {sheet.right, sheet.bottom},
                             {sheet.left, sheet.bottom}};
    device.polygon(corners);
    const Point folded[] = {
        {sheet.right - fold, sheet.top}, {sheet.right, sheet.top + fold}, {sheet.right - fold, sheet.top + fold}};
    device.setBrush({BrushStyle::solid, systemColor(colorButtonFace)});
    device.polygon(folded);
    drawText(device, label, letters, textCenter | textMiddle | textSingleLine);
}

// Changes the pen, brush, font and text colour without restoring them, so the caller has to keep
// the state of the device.
void drawAsIcon(VX_PAINT_CONTEXT& context, const Rect& box, const DocumentType& type, const Text& name) {
    // Letters are a twelfth of an inch high plus a quarter of that, but at most a quarter of the
    // box. At 96 pixels per inch this gives 8 + 2 = 10 pixels, in a box 32 pixels high only 8.
    const int point = std::max(1, static_cast<int>(pixelsPerInchDown(context.instance) / 12));
    const int letters = std::min(point + point / 4, box.height() / 4);
    DeviceContext& device = context.device;
    device.setPen({PenStyle::solid, 1, systemColor(colorButtonShadow)});
    device.setBrush(noBrush);
    device.rectangle(box);
    // In a box less than 16 pixels high, for example, only the outline is drawn.
    if (letters < 4) return;
    device.setOpaque(false);
    device.setTextColor(black);
    device.setFont(prepareFont({.face = u"Arial", .height = double{1} * letters}));
    const Rect inside = box.grownBy(-letters / 2);
    // One and a half lines are reserved below the sheet for the name. With letters of 10 pixels in
    // a box of 100 x 100, the inside is 90 x 90, so the sheet is min(90 - 15, 40) = 40 pixels high
    // and 30 wide. Sheet and name are centred together: the sheet begins (90 - 40 - 15) / 2 = 17
    // pixels below the top of the inside.
    const int height = std::min(inside.height() - letters * 3 / 2, 4 * letters), width = height * 3 / 4;
    const int left = inside.left + (inside.width() - width) / 2;
    const int top = inside.top + (inside.height() - height - letters * 3 / 2) / 2;
    const Rect sheet = {left, top, left + width, top + height};
    // A narrow sheet stays without a label: for letters of 10 pixels, it must be wider than 20.
    // The label is centred in the lower two thirds, below the fold.
    if (height > letters)
        drawSheet(device, sheet, width > 2 * letters ? labelOf(type) : Text(),
                  {sheet.left, sheet.top + height / 3, sheet.right, sheet.bottom});
    drawText(device, name, {inside.left, sheet.bottom, inside.right, inside.bottom},
             textCenter | textSingleLine | textMiddle);
}

// Draws as much of a text document as there is space for.
void drawAsText(VX_PAINT_CONTEXT& context, const Rect& box, const TextDocument& document) {
    // Fields get no values here. Each one shows its own name instead.
    struct NoFields final : DocumentFields {
        FieldLook lookOf(std::u16string_view name, PageNumber) override { return {.text = Text(name)}; }
    } fields;
    const double inch = pixelsPerInchDown(context.instance);
    const auto twips = [&](int pixels) { return static_cast<int>(pixels * twipsPerInch / inch); };
    const int margin = static_cast<int>(textMargin * inch / twipsPerInch + 0.5);
    DocumentPages pages(fields);
    // Only the width of the box goes into the layout. Only page 0 is drawn, and the clip cuts off
    // what reaches below the box.
    pages.layOut({.body = document.text}, {.paper = paperFor({twips(box.width()), 0}), .hasHeaderAndFooter = false});
    const KeepState keep(context.device);
    context.device.setClip(context.device.clip() & Region(box.movedBy(context.device.state().origin)));
    pages.draw(context.device, 0, {box.left + margin, box.top + margin}, inch);
}

}  // namespace

// A drawing by the program comes first, then a picture, then a text, and the icon is the last
// resort. If the document is empty and the program does not draw it, at most the border appears.
void drawOleDocument(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    // The first bytes of a document are enough to find its type. The document can be huge, so the rest is not read for
    // this.
    constexpr std::size_t telling = 65536;
    const ShownDocument document = documentShownBy(context.instance, object);
    if (const auto drawn = drawnByProgram(context.instance, document, box.size())) {
        context.device.draw(*drawn, box);
    } else if (document.content.size() > 0) {
        // The branches below change the clip, the font and colours. The former state is back
        // before the border is drawn.
        const KeepState keep(context.device);
        if (const auto picture = paintState(context.instance).pictures.load(document.content, pixelsOf(context, box)))
            context.device.draw(picture->bitmap(), fittedIn(box, picture->size()));
        else if (const auto text = textDocumentIn(document.content, document.isNote))
            drawAsText(context, box, *text);
        else
            drawAsIcon(context, box, documentTypeOf(document.content.read(telling)), document.name);
    }
    if (!object.sizeToDisplay) vxDrawBorder(context, box, borderOf(context, object));
}

Rect fittedIn(const Rect& box, Size picture) {
    // The smaller ratio lets the picture fit in both directions without distortion; small pictures
    // are enlarged. A picture of 400 x 400 in a box of 200 x 100 gets min(0.5, 0.25) = 0.25, so it
    // is 100 x 100 and begins 50 pixels from the left. A width or height of 0 is divided as 1.
    const double scale =
        std::min(double(box.width()) / std::max(1, picture.width), double(box.height()) / std::max(1, picture.height));
    const int width = std::max(1, static_cast<int>(picture.width * scale + 0.5)),
              height = std::max(1, static_cast<int>(picture.height * scale + 0.5));
    const int left = box.left + (box.width() - width) / 2, top = box.top + (box.height() - height) / 2;
    return {left, top, left + width, top + height};
}

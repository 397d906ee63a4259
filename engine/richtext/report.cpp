#include "engine/richtext/report.h"

#include "engine/edit/edit.h"
#include "engine/edit/tracked_item.h"
#include "engine/items/item_text.h"
#include "engine/layout/looks.h"
#include "engine/messages/messages.h"
#include "engine/notify/notify.h"
#include "engine/richtext/fields.h"
#include "engine/window/dialogs.h"
#include "engine/window/window.h"
#include "platform/memory/temporary_change.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <utility>

namespace {

Color colorOr(int code, Color otherwise) {
    const auto color = static_cast<std::uint32_t>(code);
    return color == VX_INSTANCE::noColor || isTransparent(color) ? otherwise : vxColorToRGB(color);
}

}  // namespace

// What is shown

void ReportDocument::showIn(WindowHandle window) {
    readTexts();
    const DocumentTexts before = texts();
    editor_ = std::make_unique<DocumentEditor>(window, *this);
    for (const DocumentPart part : {DocumentPart::body, DocumentPart::header, DocumentPart::footer})
        editor_->setText(part, before[part]);
    bringUpToDate();
}

void ReportDocument::readTexts() {
    if (isAsking_) return;
    source_.read(instance_, [&](DocumentPart part, Document document) {
        if (!editor_) {
            texts_[part] = std::move(document);
            return;
        }
        Text& stored = editedItem(instance_).text;
        const Text before = stored;
        // The new document may lack the field in which the user is typing. So copy the typed text to the item.
        // engine/edit then accepts the text from there.
        if (editor_->hasTyped()) stored = vxGetEditText(instance_);
        editor_->setText(part, std::move(document));
        if (editor_->isTyping()) stored = before;
    });
}

void ReportDocument::storeTexts() {
    readTexts();
    source_.store(texts(), *instance_.richText);
}

std::vector<RichTextView::Fault> ReportDocument::faults() {
    readTexts();
    std::vector<Fault> faults;
    if (!source_.unreadFile().empty())
        faults.push_back(
            {u"orvex.richtext.initialfile", vxFormatMessage(MessageName::noLetter, {source_.unreadFile()})});
    constexpr std::pair<DocumentPart, std::u16string_view> parts[] = {{DocumentPart::header, u"orvex.header.text"},
                                                                      {DocumentPart::body, u"orvex.detail.text"},
                                                                      {DocumentPart::footer, u"orvex.footer.text"}};
    for (const auto& [part, name] : parts) {
        for (const Text& field : texts()[part].fields())
            if (!fieldCalled(instance_, field))
                faults.push_back({name, vxFormatMessage(MessageName::noSuchField, {field})});
        for (const Text& thing : source_.leftOut(part))
            faults.push_back({name, vxFormatMessage(MessageName::notInLetters, {thing})});
    }
    return faults;
}

EditorOptions ReportDocument::options() const {
    const RichTextOptions& wanted = *instance_.richText;
    EditorOptions options = {.readOnly = wanted.readOnly || instance_.readOnly,
                             .headerAndFooter = wanted.headerFooter,
                             .wordWrap = wanted.wordWrap,
                             .popMenu = wanted.popMenu,
                             .toolBar = wanted.toolBar,
                             .ruler = wanted.rulerBar,
                             .tabBar = wanted.tabBar,
                             .returns = wanted.returnsVisible,
                             .tabs = wanted.tabsVisible,
                             .spaces = wanted.spacesVisible,
                             .fieldNames = wanted.inputFieldNamesVisible,
                             .fields = wanted.inputFieldsVisible,
                             .pictureFrames = wanted.pictureFrame,
                             .metric = instance_.units != DisplayUnits::thousandthsOfInch};
    options.background = colorOr(wanted.backColor, options.background);
    options.fieldBackground = colorOr(wanted.inputFieldBackColor, options.fieldBackground);
    return options;
}

const DocumentPaper& ReportDocument::paper() {
    if (!paper_ || paper_->from != instance_.print || paper_->units != instance_.units)
        paper_ = {instance_.print, instance_.units, paperOf(instance_)};
    return paper_->paper;
}

int ReportDocument::zoomThatFits() {
    constexpr int around = 24;  // the gaps on both sides of a sheet together, in pixels
    const Size client = targetOf(instance_).client, sheet = paper().size;
    const auto along = [](int pixels, int dotsPerInch, int twips) {
        return double(std::max(1, pixels - around)) * twipsPerInch / dotsPerInch / twips;
    };
    const double across = along(client.width, instance_.devicePixelsPerInchAcross, sheet.width),
                 down = along(client.height, instance_.devicePixelsPerInchDown, sheet.height);
    return std::clamp(static_cast<int>(100 * std::min(across, down)), 1, 100);
}

// Gives the window the scroll bars that were requested for the report. The user scrolls the document with them.
void ReportDocument::chooseBars() {
    constexpr std::uint32_t bars = std::uint32_t{styleHorizontalScroll} | styleVerticalScroll;
    const WindowHandle window = windowOf(instance_);
    const std::uint32_t wanted = styleOfReport(instance_) & bars, others = styleOf(window) & ~bars;
    if (styleOf(window) == (others | wanted)) return;
    setStyle(window, others | wanted);
    if (!(wanted & styleHorizontalScroll)) setScrollBar(window, ScrollDirection::horizontal, {.visible = false});
    if (!(wanted & styleVerticalScroll)) setScrollBar(window, ScrollDirection::vertical, {.visible = false});
}

void ReportDocument::readSettings() {
    chooseBars();
    const bool wasReadOnly = editor_->options().readOnly;
    const EditorOptions wantedOptions = options();
    if (wantedOptions != editor_->options()) editor_->setOptions(wantedOptions);
    const DocumentPaper before = paper_ ? paper_->paper : DocumentPaper();
    if (paper() != before) editor_->setPaper(paper());
    const bool isPreview = instance_.print.preview;
    const int wanted = !isPreview                    ? instance_.zoom
                       : instance_.print.previewFits ? zoomThatFits()
                                                     : instance_.previewZoom;
    const int zoom = wanted == 0 ? 100 : wanted;
    if (std::exchange(zoom_, zoom) != zoom) editor_->setZoom(zoom);
    const bool opensAgain = wasReadOnly && !wantedOptions.readOnly;
    const bool wasPreview = std::exchange(isPreview_, isPreview);
    if (wasPreview != isPreview) editor_->setPreview(isPreview);
    if (!isPreview && (wasPreview || opensAgain)) onCurrentItemChanged();
}

// Updates the document. Text that is still to be accepted is not lost, even if the user can no longer type in its
// field. The document shows the current row, and typed text always belongs to this row, because it is accepted or
// discarded before another row becomes current.
void ReportDocument::bringUpToDate() {
    if (!editor_) return;
    if (isAsking_) return viewChanged(instance_);
    readTexts();
    if (std::exchange(isItemLate_, false)) onCurrentItemChanged();
    EditedItem& state = editedItem(instance_);
    const bool stands =
        editor_->hasTyped() || holdsTyped();  // the typed text is in the document, not only in EditedItem::text
    // If the choices of the column have changed, the typed text could now mean another value. So the value that it
    // meant before is used instead. vxGetEditText() returns this value.
    const Text typed = stands && !state.valueBeforeNewChoices ? editor_->typedText() : Text();
    const Text stored = vxGetEditText(instance_);
    if (stands) caret_ = editor_->typedSelection();
    const auto [start, end] = caret_;
    readSettings();  // this may end the typing
    const bool keepsTyped = state.isModified;
    editor_->fieldsChanged();
    // If the field is hidden or protected now, the typed text still has to be stored. As soon as the user can type
    // there again, the field gets this text back.
    if (keepsTyped && !editor_->isTyping()) {
        state.text = stored;
        state.isModified = true;
        if (const VX_GOB_COLUMN* column = currentColumn(instance_)) editor_->returnToField(column->name);
    }
    if (keepsTyped) {
        typed.given() ? editor_->setTypedText(typed) : typeIntoEdit(instance_, stored);
        editor_->selectTyped(start, end);
    }
    state.valueBeforeNewChoices.reset();
    noteTyping();
}

void ReportDocument::paint(DeviceContext& device) {
    if (isAsking_) return;
    if (editor_) return editor_->paint(device);
    const DocumentPaper& sheet = paper();
    const int dotsPerInch = device.traits().dotsPerInchDown;
    const auto pixels = [&](int twips) { return twips * dotsPerInch / twipsPerInch; };
    device.fill(device.reach(), options().background);
    pagesWithoutWindow().draw(device, 0, {-pixels(sheet.margins.left), -pixels(sheet.margins.top)}, dotsPerInch);
}

// Pages

DocumentPages& ReportDocument::pagesWithoutWindow() {
    readTexts();
    if (!pages_) pages_ = std::make_unique<DocumentPages>(*this);
    pages_->layOut(texts_, formatOnPaper(instance_, paper()));
    return *pages_;
}

RichTextView::Page ReportDocument::page() {
    if (evaluated_) return {evaluated_->page - 1, evaluated_->count};
    if (editor_) return {editor_->shownPage(), editor_->pages().count()};
    return {0, pagesWithoutWindow().count()};
}

bool ReportDocument::showPage(int page) {
    if (!editor_ || isAsking_) return false;
    const int before = editor_->shownPage();
    editor_->showPage(page);
    return editor_->shownPage() != before;
}

bool ReportDocument::turnPage(int by) {
    if (editor_ && showPage(editor_->shownPage() + by)) return true;
    const int before = ::currentRow(instance_);
    const bool isThere = vxNavigate(instance_, by > 0 ? Navigation::nextRow : Navigation::previousRow);
    checkPinned();
    if (::currentRow(instance_) != before) showPage(by > 0 ? 0 : page().count - 1);
    return isThere;
}

std::unique_ptr<RichTextView::PrintedPages> ReportDocument::print(const DeviceTraits& printer) {
    readTexts();
    return std::make_unique<PrintedDocuments>(
        instance_, texts(), printer,
        [this](std::u16string_view field, int row, PageNumber page) { return lookOn(field, row, page); },
        PrintedDocuments::PageInView{row(), editor_ ? editor_->shownPage() : 0});
}

// Fields

int ReportDocument::row() { return std::max(0, ::currentRow(instance_)); }

FieldLook ReportDocument::lookOf(std::u16string_view field, PageNumber page) {
    const TemporaryChange asking(isAsking_, true);
    FieldLook look = lookOn(field, row(), page);
    if (std::exchange(isPaintedLater_, false)) invalidateReport(instance_);
    return look;
}

FieldLook ReportDocument::lookOn(std::u16string_view field, int row, PageNumber page) {
    const TemporaryChange<std::optional<PageNumber>> evaluated(evaluated_, page);
    const TemporaryChange<std::optional<int>> evaluatedRow(evaluatedRow_, row);
    return lookOfField(instance_, field, row);
}

bool ReportDocument::shows(const VX_GOB& field) {
    if (!editor_) readTexts();
    const DocumentTexts& shown = texts();
    const bool hasEdges = instance_.richText->headerFooter;
    return shown.body.hasField(field.name) ||
           (hasEdges && (shown.header.hasField(field.name) || shown.footer.hasField(field.name)));
}

std::vector<Text> ReportDocument::fieldsToInsert() { return fieldNames(instance_); }

Text ReportDocument::textToEdit(std::u16string_view field) {
    const auto* column = as<VX_GOB_COLUMN>(fieldCalled(instance_, field));
    return column ? textInDocument(instance_, *column, row()) : Text();
}

bool ReportDocument::takeTyped(std::u16string_view, const Text&) {
    const TemporaryChange offering(isOffering_, true);
    return vxAcceptText(instance_, vxGetEditText(instance_));
}

// Whether the document has a field for typing, even if this field is protected now. If not, only the text around the
// fields is left for the user to write in.
bool ReportDocument::hasFieldsToFill() {
    return std::ranges::any_of(instance_.richText->columns, [&](const auto& field) {
        const VX_GOB_COLUMN* const column = as<VX_GOB_COLUMN>(field.get());
        return column && isForTyping(instance_, *column) && shows(*column);
    });
}

void ReportDocument::onCurrentItemChanged() {
    if (!editor_ || isFollowing_) return;
    if (isAsking_) {
        isItemLate_ = true;
        return viewChanged(instance_);
    }
    const TemporaryChange following(isFollowing_, true);
    caret_ = {0, -1};
    editor_->fieldsChanged();
    noteTyping();
    const VX_GOB_COLUMN* column = currentColumn(instance_);
    if (column && hasFieldsToFill())
        editor_->goToField(column->name);
    else
        editor_->goToNoField();
}

void ReportDocument::currentFieldChanged() {
    // The document leaves its field when the preview begins. But the current item must stay the same, because the user
    // goes on in it after the preview.
    if (!editor_ || isFollowing_ || isPreview_) return;
    const Text field = editor_->currentField();
    const auto* column = field.given() ? as<VX_GOB_COLUMN>(fieldCalled(instance_, field)) : nullptr;
    if (column == currentColumn(instance_)) return;
    const auto& columns = tabOrder(instance_).columns;
    const auto found = std::ranges::find(columns, column);
    const int place = found == columns.end() ? -1 : static_cast<int>(found - columns.begin());
    const TrackedItem wanted(instance_, {::currentRow(instance_), place});  // the program may sort the rows
    {
        const TemporaryChange following(isFollowing_, true);
        vxAcceptText(instance_, Accept::changes);
        checkPinned();
        vxMakeItemCurrent(instance_, wanted.find());
        checkPinned();
    }
    if (!wanted.isCurrent()) onCurrentItemChanged();  // the program chose another item, or refused this one
}

// Whether the document contains typed text that is still to be accepted. Text that a value from the program has
// replaced does not count, even if the editor still has it.
bool ReportDocument::holdsTyped() {
    const EditedItem& item = editedItem(instance_);
    if (!editor_ || !item.isModified) return false;
    const VX_GOB_COLUMN* column = item.hasStartedTyping && editor_->isTyping() ? currentColumn(instance_) : nullptr;
    return editor_->hasTyped() || (column && sameName(column->name, editor_->currentField()));
}

std::optional<bool> ReportDocument::accept() {
    if (!holdsTyped() || !editor_->hasTyped() || isOffering_)
        // Returns no value if engine/edit has to accept the text of the item instead. This is the case if the document
        // has no typed text to accept, or is already accepting it.
        return {};
    return !isAsking_ && editor_->acceptField();
}
std::optional<Text> ReportDocument::typedText() {
    return holdsTyped() ? std::optional(editor_->typedText()) : std::nullopt;
}
bool ReportDocument::type(const Text& text) {
    if (!editor_) return false;
    if (!isAsking_) editor_->setTypedText(text);
    noteTyping();
    return true;
}
std::pair<int, int> ReportDocument::selectionInField() {
    return editor_ ? editor_->typedSelection() : std::pair(0, -1);
}
void ReportDocument::selectInField(int start, int end) {
    if (editor_) editor_->selectTyped(start, end);
}

// Tells engine/edit whether there is typed text. The item stays modified while the user is typing, even if a part of
// the text has been accepted.
void ReportDocument::noteTyping() {
    EditedItem& item = editedItem(instance_);
    if (!editor_->isTyping()) return;
    item.isModified = editor_->hasTyped() || (item.isModified && item.hasStartedTyping);
    if (item.isModified && !editor_->hasTyped()) item.text = vxGetEditText(instance_);
}

RichTextView::Pointed ReportDocument::pointedAt(Point client) {
    const auto pointed = editor_ && !isAsking_ ? editor_->pointedAt(client) : std::nullopt;
    if (!pointed) return {};
    VX_BAND& band = pointed->part == DocumentPart::header   ? instance_.header
                    : pointed->part == DocumentPart::footer ? instance_.footer
                                                            : instance_.detail;
    return {&band, pointed->field.given() ? fieldCalled(instance_, pointed->field) : nullptr};
}

// What the user does besides typing into fields

void ReportDocument::textChanged(DocumentPart part) {
    source_.change(part);
    instance_.syntaxModified = true;
}

void ReportDocument::leftOut(const std::vector<Text>& things) {
    std::u16string message;
    for (const Text& thing : things)
        (message += message.empty() ? u"" : u"\r\n") += vxFormatMessage(MessageName::notInLetters, {thing}).view();
    vxMessageBox(instance_, Text(message));
}

bool ReportDocument::goesOn(bool forwards) {
    const Item before = currentItem(instance_);
    const bool isTab = isKeyDown(keyTab), byColumn = isTab && currentColumn(instance_);
    const Navigation way = byColumn ? (forwards ? Navigation::nextColumn : Navigation::previousColumn)
                                    : (forwards ? Navigation::nextRow : Navigation::previousRow);
    bool isThere = true;
    for (Item last = before; isThere;) {  // skip fields of this document that take no text
        isThere = vxNavigate(instance_, way);
        checkPinned();
        const Item now = currentItem(instance_);
        if (now == last || now.row != before.row || editor_->isTyping()) break;
        last = now;
    }
    if (currentItem(instance_) != before) return true;
    if (isTab && !isThere) vxNotifyHost(instance_, forwards ? VX_EVENT_TAB_OUT : VX_EVENT_BACK_TAB_OUT);
    checkPinned();
    return false;
}

#include "engine/export/save_ascii.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/edit/button_actions.h"
#include "engine/expr/attr_value.h"
#include "engine/items/codes.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/markup/object_text.h"
#include "engine/markup/table_layout.h"
#include "engine/messages/messages.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/life.h"
#include "engine/model/shapes.h"
#include "engine/rows/rows.h"
#include "platform/files/encoded_file.h"

#include <algorithm>
#include <tuple>

namespace {

// A column of fields, for objects that are roughly below each other. It begins and ends where its first object does.
// But if there already is a column further right, it ends where that column begins. Further objects in the detail band
// can widen it. An object fits into the column in one of these cases:
// - Both begin at the same position.
// - The object begins further to the right, and its middle is not beyond the end of the column.
// - The object begins further to the left, and its middle is not before the start of the column.
//
// An object that fits into several columns belongs to the leftmost one.
struct Slot {
    int start, end;
    std::vector<TableItem*> items;
};

class CvxASCIIRenderer final : public CvxTextRenderer, public CvxSGMLTableRenderer {
public:
    CvxASCIIRenderer(const AsciiForm& form, EncodedFile& file)
        : CvxSGMLTableRenderer({.positionsAcross = 8, .positionsDown = 6}), form_(form), file_(file) {}

    void Begin(VX_INSTANCE& instance) override { instance_ = &instance; }
    RowRange GetRowRange() override { return {0, instance_->rows.set->count(), rowsInDetail(*instance_)}; }
    void BeginDocument() override {
        GatherObjects(*instance_);
        BuildColumnBounds();
    }
    void BeginRow(int, bool) override {}
    void EndRow(int, bool) override {}
    void RenderBand(VX_BAND& band, int row, bool isOnce) override {
        CreateRegion(band)->RenderRow(row, isOnce, CvxTextRegion::noLimit);
    }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;
    void EndDocument(std::u16string&) override {}

    void BuildColumnBounds() override;
    bool hasWidth(const TableItem& item) const { return vxGetObjectWidth(*instance_, *item.object) != 0; }
    bool isShownIn(int row, const VX_GOB& object) const;
    bool isEverShown(const VX_GOB& object) const;

    void appendField(std::u16string& line, const Text& text) const;
    void writeLine(std::u16string& line) {
        line += form_.lineEnd.view();
        works_ = works_ && file_.write(line);
    }
    bool works() const { return works_; }

private:
    void assign(TableItem& item, bool widens);

    const AsciiForm& form_;
    EncodedFile& file_;
    VX_INSTANCE* instance_ = nullptr;
    std::vector<Slot> slots_;
    bool works_ = true;
};

// Whether `text` is the label of a radio button. If the value of the column is not among the choices, the text is this
// value, and a "&" in it belongs to the data.
bool isRadioLabel(VX_INSTANCE& instance, const VX_GOB& object, const Text& text) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    const CodeTable* codes = column && as<RadioButtons>(column->edit) ? codeTableOf(instance, column->column) : nullptr;
    return codes && codes->showing(text);
}

// Returns the text of an object, without the "&" before the access keys of labels.
Text plainText(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const Text text = exportedText(instance, object, row).text;
    const bool isLabel =
        object.kind == ObjectKind::text || object.kind == ObjectKind::button || isRadioLabel(instance, object, text);
    return isLabel ? withoutKeyMarks(text) : text;
}

class CvxASCIIRegion final : public CvxSGMLTableRegion {
public:
    CvxASCIIRegion(VX_INSTANCE& instance, VX_BAND& band, CvxASCIIRenderer& renderer)
        : CvxSGMLTableRegion(instance, band, renderer), ascii_(renderer) {
        BuildGrid();
    }

    void RenderRow(int row, bool isOnce, int) override {
        for (int line = 0; line < rows_ && ascii_.works(); ++line) {
            std::u16string text;
            for (const Cell& cell : cellsOf(line).first(lastUsed_ + 1))
                // Cells without an object become empty fields, but only in bands that are written once, such as
                // headers.
                if (cell.isFirst || isOnce)
                    ascii_.appendField(text, cell.isFirst ? textIn(row, *cell.item->object) : Text());
            ascii_.writeLine(text);
        }
    }

protected:
    // Puts the objects into cells. If a cell is already taken, inserts a new column of cells, so that the objects of a
    // line are in order from left to right.
    void BuildCellMatrix() override {
        std::vector<TableItem*> items = renderer_.itemsOf(band_);
        std::erase_if(items, [&](const TableItem* item) {
            return !ascii_.isEverShown(*item->object) || !ascii_.hasWidth(*item);
        });
        resize(renderer_.columnCount() + static_cast<int>(items.size()) + 1);
        for (auto next = items.begin(); next != items.end(); ++next) {
            TableItem& item = **next;
            const auto cells = cellsOf(item.startRow);
            int column = item.startColumn;
            if (cells[column].item) {
                while (column >= 0 && cells[column].item && cells[column].item->left > item.left) --column;
                ++column;
                while (cells[column].item && cells[column].item->left <= item.left) ++column;
                insertColumn(column);
                for (auto behind = next; behind != items.end(); ++behind)
                    if ((*behind)->startColumn >= column) ++(*behind)->startColumn, ++(*behind)->endColumn;
            }
            cells[column] = {&item, true};
            lastUsed_ = std::max(lastUsed_, column);
        }
    }

private:
    Text textIn(int row, const VX_GOB& object) const {
        return ascii_.isShownIn(row, object) ? plainText(instance_, object, row) : Text();
    }
    void insertColumn(int column) {
        for (int row = 0; row < rows_; ++row) {
            const auto behind = cellsOf(row).subspan(column);
            std::ranges::rotate(behind, behind.end() - 1);
            behind.front() = {};
        }
        ++lastUsed_;
    }

    CvxASCIIRenderer& ascii_;
    int lastUsed_ = 0;
};

std::unique_ptr<CvxTextRegion> CvxASCIIRenderer::CreateRegion(VX_BAND& band) {
    return std::make_unique<CvxASCIIRegion>(*instance_, band, *this);
}

bool CvxASCIIRenderer::isShownIn(int row, const VX_GOB& object) const {
    if (const auto* button = as<VX_GOB_BUTTON>(&object)) {
        // Of the buttons with an action, only those that retrieve rows or go to other rows are written.
        const int action = numberOf(*instance_, button->action);
        if (action == int(ButtonAction::cancelRetrieve) || action >= int(ButtonAction::sortRows)) return false;
    }
    const EvaluationRow scope(*instance_, std::max(0, rowShownBy(*instance_, object, row)));
    return isShown(*instance_, object);
}

// Whether at least one row shows the object. In the other rows its field is empty, so the fields after it stay in their
// columns.
bool CvxASCIIRenderer::isEverShown(const VX_GOB& object) const {
    const int rows = object.visible && object.visible->tree ? instance_->rows.set->count() : 0;
    int row = 0;
    while (row < rows && !isShownIn(row, object)) ++row;
    return row < rows || isShownIn(0, object);
}

void CvxASCIIRenderer::BuildColumnBounds() {
    slots_.clear();
    const auto assignAll = [&](bool ofDetail) {
        std::vector<TableItem*> items;
        for (TableItem& item : items_)
            if ((item.object->band == &instance_->detail) == ofDetail && isEverShown(*item.object) && hasWidth(item))
                items.push_back(&item);
        std::ranges::stable_sort(items, {},
                                 [](const TableItem* item) { return std::tuple(item->left, item->right, item->top); });
        for (TableItem* item : items) assign(*item, ofDetail);
    };
    assignAll(true);
    assignAll(false);
    for (std::size_t slot = 0; slot < slots_.size(); ++slot)
        for (TableItem* item : slots_[slot].items) {
            item->startColumn = static_cast<int>(slot);
            item->endColumn = item->startColumn + 1;
        }
    setColumns(std::vector<int>(slots_.size()));
}

void CvxASCIIRenderer::assign(TableItem& item, bool widens) {
    const int width = item.right - item.left;
    const double middle = item.left + width / 2.0;
    auto slot = slots_.begin();
    for (; slot != slots_.end(); ++slot) {
        if (item.left >= slot->start && slot->end >= middle) {
            if (widens) slot->end = std::max(slot->end, slot->start + width);
            break;
        }
        if (item.left == slot->start || (item.left < slot->start && slot->start <= middle)) break;
        if (item.left < slot->start) {
            slot = slots_.insert(slot, {item.left, slot->start, {}});
            break;
        }
    }
    if (slot == slots_.end()) slot = slots_.insert(slot, {item.left, item.right, {}});
    slot->items.push_back(&item);
}

void CvxASCIIRenderer::appendField(std::u16string& line, const Text& text) const {
    line += form_.quote.view();
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t character = text.view()[i], next = i + 1 < text.size() ? text.view()[i + 1] : u'\0';
        const bool endsLine = character == u'\n' || character == u'\r';
        line += endsLine && !form_.keepsLineBreaks ? u' ' : character;
        const bool isPair = endsLine && next != character && (next == u'\n' || next == u'\r');
        if (isPair && !form_.keepsLineBreaks) ++i;
    }
    line += form_.quote.view();
    line += form_.separator.view();
}

}  // namespace

Status vxSaveAsAsciiInstance(VX_INSTANCE& instance, const SaveTask& task, const AsciiForm& form) {
    const Operation operation(instance);
    if (!retrieveRest(instance)) return Status::failed;
    bringRowsUpToDate(instance);
    const std::unique_ptr<EncodedFile> file = EncodedFile::replace(task.path, task.encoding);
    if (!file) return Status::failed;
    const PagesOfText pages(instance, {.savingText = true});
    CvxASCIIRenderer renderer(form, *file);
    std::u16string nothing;
    vxTextRenderDriverRun(renderer, instance, nothing, {.closingIsOnce = true});
    if (!renderer.works() || !file->finish()) return Status::failed;
    instance.messageText = file->isComplete() ? Text() : vxFormatMessage(MessageName::lettersLost);
    return Status::ok;
}

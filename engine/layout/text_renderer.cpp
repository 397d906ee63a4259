#include "engine/layout/text_renderer.h"

#include "engine/data/groups.h"
#include "engine/model/evaluation_row.h"
#include "engine/rows/rows.h"

#include <algorithm>
#include <vector>

namespace {

bool hasObjects(const VX_BAND* band) { return band && !band->objects.empty(); }
bool isPresent(const VX_BAND& band) { return band.height > 1 && hasObjects(&band); }

class TextWalk {
public:
    TextWalk(CvxTextRenderer& renderer, VX_INSTANCE& instance, TextRendering how)
        : renderer_(renderer),
          instance_(instance),
          how_(how),
          range_(renderer.GetRowRange()),
          next_(range_.first),
          evaluated_(instance, instance.evaluationRow()) {
        range_.step = std::max(1, range_.step);
    }

    void writeHeaders() {
        const int row = moveTo(range_.first);
        renderer_.BeginRow(row, true);
        if (renderer_.WantsBackground() && hasObjects(instance_.background.get()))
            renderer_.RenderBand(*instance_.background, row, true);
        renderer_.RenderBand(instance_.header, row, true);
        for (const auto& header : instance_.furtherHeaders) renderer_.RenderBand(*header, row, true);
        renderer_.EndRow(row, true);
    }

    void writeRows() {
        const auto detail = renderer_.CreateRegion(instance_.detail);
        std::vector<GroupRegions> groups;
        for (const auto& group : instance_.groups)
            groups.push_back({renderer_.CreateRegion(group->header), renderer_.CreateRegion(group->trailer)});
        for (int row = range_.first; row < range_.end; row = next_) {
            moveTo(row);
            next_ = endOfLine(row);
            renderer_.BeginRow(row, false);
            writeGroupHeaders(groups, row);
            detail->RenderRow(row, false, next_);
            writeGroupTrailers(groups, moveTo(next_ - 1));
            renderer_.EndRow(row, false);
        }
    }

    void writeEnd() {
        const int last = moveTo(next_ - 1), count = instance_.rows.set ? instance_.rows.set->count() : 0;
        renderer_.BeginRow(last, true);
        if (next_ >= count && count > 0 && hasObjects(&instance_.summary))
            renderer_.RenderBand(instance_.summary, last, how_.closingIsOnce);
        if (hasObjects(&instance_.footer)) renderer_.RenderBand(instance_.footer, last, how_.closingIsOnce);
        if (renderer_.WantsForeground() && hasObjects(instance_.foreground.get()))
            renderer_.RenderBand(*instance_.foreground, range_.first, true);
        renderer_.EndRow(last, true);
    }

private:
    // The end of the rows that are written as one line. For labels, `range_.step` decides how many these are.
    int endOfLine(int row) {
        const bool isSheet = instance_.processing == Processing::label;
        const int end = range_.step == 1 || isSheet ? row + range_.step : rowsBeside(instance_, row).end;
        return std::min(end, range_.end);
    }

    int moveTo(int row) {
        evaluated_.moveTo(row);
        return row;
    }

    struct GroupRegions {
        std::unique_ptr<CvxTextRegion> header, trailer;
    };

    void writeGroupHeaders(const std::vector<GroupRegions>& groups, int row) {
        const int starting = row == range_.first ? 0 : groupStartingAt(instance_, row);
        for (int level = starting; level >= 0 && level < static_cast<int>(groups.size()); ++level) {
            const auto index = static_cast<std::size_t>(level);
            if (isPresent(instance_.groups[index]->header))
                groups[index].header->RenderRow(row, false, CvxTextRegion::noLimit);
        }
    }

    void writeGroupTrailers(const std::vector<GroupRegions>& groups, int row) {
        const int ending = groupEndingAt(instance_, row);
        if (ending < 0) return;
        for (std::size_t index = groups.size(); index-- > static_cast<std::size_t>(ending);) {
            if (isPresent(instance_.groups[index]->trailer))
                groups[index].trailer->RenderRow(row, false, CvxTextRegion::noLimit);
        }
        const auto ended = std::ranges::subrange(instance_.groups.begin() + ending, instance_.groups.end());
        const bool wantsPage = std::ranges::any_of(ended, [](const auto& group) { return group->newPage; });
        if (wantsPage && how_.breaksPages && row < range_.end - 1) renderer_.breakPage();
    }

    CvxTextRenderer& renderer_;
    VX_INSTANCE& instance_;
    const TextRendering how_;
    CvxTextRenderer::RowRange range_;
    int next_;  // the first row that is not written yet
    EvaluationRow evaluated_;
};

}  // namespace

void vxTextRenderDriverRun(CvxTextRenderer& renderer, VX_INSTANCE& instance, std::u16string& output,
                           TextRendering how) {
    const EvaluationRow firstRow(instance, 0);  // for what is evaluated before the first row is written
    renderer.Begin(instance);
    TextWalk walk(renderer, instance, how);
    renderer.BeginDocument();
    walk.writeHeaders();
    walk.writeRows();
    walk.writeEnd();
    renderer.EndDocument(output);
}

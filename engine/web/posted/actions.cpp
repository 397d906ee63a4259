#include "engine/web/posted/actions.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/target.h"
#include "engine/edit/edit.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"
#include "engine/notify/notify.h"
#include "engine/props/delegates.h"
#include "engine/web/gen_args.h"
#include "engine/web/posted/changes.h"
#include "engine/web/posted/keyless_rows.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"
#include "platform/values/encryption.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <optional>

namespace {

constexpr Status notChangeable = Status::badColumn;

// Actions

// Whether a sort text is safe. It comes from the browser, so anybody may have written it, and it can contain
// expressions. It may sort the rows by computed fields, and by all values except passwords. It must not itself read
// files or the definition of the report, or call functions of the program. It must not keep the server busy either:
// functions that repeat a text are not allowed, and only a few texts of a row may be used.
bool onlyOrdersRows(VX_INSTANCE& instance, const Text& sort) {
    constexpr std::size_t longest = 2000;
    constexpr int maxTexts = 20;
    VX_INSTANCE& owner = ownerOfRows(instance);
    VX_SORT_KEYS keys;
    if (sort.size() > longest || !vxTableSetSortKeys(symbolsOf(owner), sort, keys)) return false;
    const auto isNoPassword = [&](const VX_EXPR_NODE& node) {
        return formOf(node.kind) != ExprForm::column || !isPassword(instance, node.column);
    };
    bool isHarmless = true;
    // How many text values of a row are used to sort the rows. Texts that are only tested for being equal to a literal
    // are not counted, because this is fast.
    int texts = 0;
    for (const SortKey& key : keys.keys) {
        if (!key.key) continue;
        isHarmless &= holdsWithFields(owner, key.key->tree.get(), isNoPassword);
        forEachNode(key.key->tree.get(), [&](const VX_EXPR_NODE& node) {
            using enum ExprKind;
            constexpr ExprKind others[] = {describe, profileString, profileInt, fill, fillA, space};
            isHarmless &=
                formOf(node.kind) != ExprForm::call && std::ranges::find(others, node.kind) == std::end(others);
            texts += node.result == ResultType::text && node.operands.empty() && node.kind != textLiteral;
            texts -= node.kind == columnIsText;
        });
    }
    return isHarmless && texts <= maxTexts;
}

// Sorts the rows. Returns false if they can't be sorted by this text, or if there are none.
Expected<bool> sortRows(VX_INSTANCE& addressed, VX_INSTANCE& instance, const Text& order) {
    if (!onlyOrdersRows(addressed, order) || !sortBy(instance, order)) return false;
    const WindowHandle window = windowOf(addressed);
    setRedraw(window, false);
    const Expected<bool> isSorted = vxSortRowsCommand(instance);
    vxGroupCalcAndRedraw(instance);
    setRedraw(window, true);
    return isSorted;
}

class HtmlAction {
public:
    HtmlAction(VX_INSTANCE& addressed, WebPage& page, int row, std::function<void()> whenStored)
        : target_(addressed, Target::Rows::ofOwner),
          addressed_(addressed),
          instance_(*target_),
          page_(page),
          row_(row),
          rows_(instance_.rows.set->count()),
          whenStored_(std::move(whenStored)) {}

    Expected<int> appendRow() {
        const int row = insert(atTheEnd);
        if (row > 0) showFrom(rows_ - rowsOfPage() + 1);
        return row;
    }
    Expected<int> insertRow() { return insert(row_); }
    Expected<int> deleteRow() {
        noteDeletedRow(addressed_, row_);
        if (!vxDeleteRow(instance_, row_)) return Status::badRow;
        checkPinned();
        page_.firstRow = std::max(0, std::min(page_.firstRow, instance_.rows.set->count() - 1));
        return 1;
    }
    Expected<int> pageFirst() { return page_.firstRow = 0; }
    Expected<int> pageLast() { return showFrom(rows_ - rowsOfPage()), 0; }
    Expected<int> pageNext() {
        if (page_.firstRow + rowsOfPage() < rows_) showFrom(page_.firstRow + rowsOfPage());
        return 0;
    }
    Expected<int> pagePrior() { return showFrom(page_.firstRow - rowsOfPage()), 0; }

    // Uses the arguments of the last retrieve, because the user can't be asked for new ones and expects the same rows
    // again.
    Expected<int> retrieve() {
        const std::optional<GivenArguments> last = lastArguments(instance_);
        return retrieveByAction(instance_, {.arguments = last ? &*last : nullptr, .isWatched = false});
    }
    Expected<int> sort() {
        const Expected<bool> isSorted = sortRows(addressed_, instance_, page_.sort);
        if (isSorted && *isSorted) page_.order = instance_.table->sort.source;
        return isSorted ? Expected<int>(*isSorted) : isSorted.status();
    }
    Expected<int> update() {
        if (instance_.queryMode) return 0;
        if (instance_.table->updateTable.empty()) return notChangeable;
        const Status status = updateAndCommit(instance_);
        if (status != Status::ok) return status;
        whenStored_();
        const int first = page_.firstRow;
        retrieve();
        page_.firstRow = first;
        return 1;
    }

private:
    int rowsOfPage() const {
        if (page_.size > 0 && page_.rowsShown > 0) return page_.rowsShown;
        constexpr std::int64_t most = 1'000'000'000;
        return static_cast<int>(std::min(most, std::int64_t{page_.size} * std::max(1, instance_.rowsPerDetail)));
    }
    void showFrom(int row) { page_.firstRow = page_.size > 0 ? std::max(0, row) : 0; }
    int insert(int before) {  // returns the number of the new row, from 1
        const int row = vxInsertRow(instance_, before) + 1;
        checkPinned();
        vxGroupCalcAndRedraw(instance_);
        return row;
    }

    const Target target_;
    VX_INSTANCE& addressed_;
    VX_INSTANCE& instance_;
    WebPage& page_;
    const int row_;                           // the row that the action is for, from 0; -1 for none
    const int rows_;                          // how many rows there were before the action
    const std::function<void()> whenStored_;  // called after the rows are stored, and before they are retrieved again
};

struct Action {
    std::string_view name;
    Expected<int> (HtmlAction::*run)();
    bool changesRows = false, needsRow = false;
};
constexpr Action actions[] = {
    {"appendrow", &HtmlAction::appendRow, true},
    {"deleterow", &HtmlAction::deleteRow, true, true},
    {"insertrow", &HtmlAction::insertRow, true},
    {"pagefirst", &HtmlAction::pageFirst},
    {"pagelast", &HtmlAction::pageLast},
    {"pagenext", &HtmlAction::pageNext},
    {"pageprior", &HtmlAction::pagePrior},
    {"retrieve", &HtmlAction::retrieve},
    {"sort", &HtmlAction::sort},
    {"update", &HtmlAction::update, true},
};

// A page that the browser has sent back with an action, such as "update". Its context (context.h) contains the state of
// the page and the changes of the user.
class PostedPage {
public:
    PostedPage(VX_INSTANCE& instance, WebPage& page, const Text& action, const Text& text)
        : instance_(instance), page_(page), context_(parseContext(text)) {
        if (!context_) return;
        isOwn_ = std::ranges::find(page.generations, context_->generation) != page.generations.end();
        isSealed_ = !context_->seal.empty() &&
                    context_->seal == signatureOfState(instance, text.view().substr(0, context_->sealedLength));
        request_ = signatureOf(action, text);
        if (!isSealed_ && !isOwn_) return;
        // The name of the page has to be unique. So it contains the seal, which no other page has. If there is no valid
        // seal, this report has made the page itself, and the number of the page is enough.
        visitor_ = (isSealed_ ? context_->visitor : page.visitor) + context_->tab;
        name_ = visitor_ + (isSealed_ ? context_->seal : std::u16string(decimalText(context_->generation)));
        if (const auto stored = rowsStoredFrom(name_)) {
            wasStored_ = true;
            stored_ = *stored;
        }
        const std::optional<Answer> last = lastAnswerTo(visitor_);
        if (last && last->request == request_ && (last->isStored || isOwn_))
            before_ = last->result;
        else
            noteAnswer(visitor_, {});
    }

    bool isReadable() const { return context_.has_value(); }
    std::optional<int> resultBefore() const { return before_; }

    // Returns false if the column numbers in the page are wrong, because the definition has changed since. A page that
    // does not contain a hash of its columns is not checked.
    bool fitsColumns() const {
        const bool namesColumns =
            !context_->fromPage.empty() || !context_->knownToServer.empty() || !context_->actionKey.empty();
        return !namesColumns || !context_->columns.given() ||
               (context_->columnCount <= instance_.table->columnCount() &&
                context_->columns == Text(fingerprintOfColumns(instance_, context_->columnCount)));
    }

    // Continues with the part of the rows that the page showed. If another report has made the page, also sorts the
    // rows as the user had sorted them there.
    void goOn() {
        if (context_->pageFirstRow >= 0) page_.firstRow = context_->pageFirstRow;
        page_.sort = context_->sort;
        if (isSealed_ && !context_->visitor.empty()) page_.visitor = context_->visitor;
        page_.session = context_->session;
        page_.sessionPage = context_->sessionPage;
        page_.postedGeneration = static_cast<std::uint32_t>(std::max<std::int64_t>(0, context_->generation));
        isSorted_ = !isOwn_ && !context_->order.empty() && sortAsPage();
    }

    // Applies changes that the server knew when it made the page, but that this report does not have
    // (missingChanges()). They are kept even if the request fails. If another report has made the page, and the page
    // has no valid seal, anybody may have written these changes. In this case, carryOut() or enterCriteria() treats
    // them like the changes of the user.
    Status bringBack() {
        if (instance_.queryMode) {
            if (isOwn_) return Status::ok;  // this report has made the page, and still has the criteria
            const bool hasAny = !context_->knownToServer.empty();
            return hasAny && !takesChanges(instance_) ? notChangeable
                                                      : enterCriteria(instance_, context_->knownToServer);
        }
        if (!isOwn_ && !isSealed_) return Status::ok;
        if (isOwn_) deleteRowsAsOn(instance_, context_->generation);
        startChanges();
        const std::vector<VX_HTML_CHANGE> missing = missingChanges();
        if (missing.empty()) return Status::ok;
        using enum PostedChanges::PlacesOfRows;
        return changes_->bringBack(missing, isSorted_ ? ofPage : ofReport);
    }

    // Applies the changes of the user. Returns the row that the action is for, or why nothing was changed.
    Expected<int> bringIn(bool needsRow) {
        if (instance_.queryMode) return bringInCriteria();
        if (!changes_) startChanges();
        const Expected<int> row = carryOut(*changes_, needsRow);
        if (row) {
            changes_->keep();
            newKeys_ = changes_->rowsWithNewKeys();
            if (isOwn_) noteNewRows();
        } else {
            page_.refused.make(changes_->giveUp());
        }
        changes_.reset();
        if (row) setCurrentCell(*row >= 0 && context_->currentRow == context_->actionRow ? *row : context_->currentRow);
        return row;
    }

    bool isOwn() const { return isOwn_; }
    // Notes how to find the rows that have just been stored with a new key. The browser may send the same page again,
    // and the page still refers to these rows by their old keys and positions.
    void rowsAreStored() {
        isStored_ = true;
        const VX_INSTANCE& owner = ownerOfRows(instance_);
        const RowSet& rows = *owner.rows.set;
        for (const auto& [pageRow, row, wasNew] : std::exchange(newKeys_, {})) {
            if (!row.isKeptIn(rows) || rows.marks(row.id()).isNew)
                continue;  // the program has retrieved other rows, or the new row was empty and is not stored
            StoredRow stored{.pageRow = pageRow};
            const auto note = [&](int column) {
                if (!rows.isNull(row.id(), column)) stored.key.emplace_back(column, rows.value(row.id(), column));
            };
            for (const int column : owner.table->keyColumns) note(column);
            if (wasNew) {
                stored.sent = fingerprintOfValues(typed_, pageRow);
                for (const VX_HTML_CHANGE& change : typed_)
                    for (const VX_HTML_VALUE& value : change.values)
                        if (change.pageRow == pageRow && !isPassword(instance_, value.column)) note(value.column);
            } else {
                std::erase_if(stored_, [&](const StoredRow& known) { return known.pageRow == pageRow; });
            }
            stored_.push_back(std::move(stored));
        }
    }
    void remember(int result) {
        if (name_.empty()) return;
        noteAnswer(visitor_, {request_, result, isStored_});
        if (isStored_ && !(context_->knownToServer.empty() && stored_.empty())) noteStoredRows(name_, stored_);
    }

private:
    void startChanges() {
        using enum PostedChanges::MadeBy;
        changes_.emplace(instance_, keylessRowsOf(instance_, context_->generation), stored_);
        changes_->meetAgain(context_->fromPage);
        changes_->hear(context_->knownToServer, isOwn_ || isSealed_ ? engine : people);
        changes_->hear(context_->fromPage, people);
        typed_ = context_->fromPage;
        std::erase_if(context_->fromPage,
                      [&](const VX_HTML_CHANGE& each) { return changes_->isStoredAsSent(each.pageRow); });
    }

    // Remembers the new rows that the page has sent. If the program itself stores them, and the page sends them again,
    // they must not be inserted a second time.
    void noteNewRows() {
        std::vector<KeylessRow> sent;
        for (const auto& [pageRow, row, wasNew] : newKeys_)
            if (std::ranges::find(typed_, pageRow, &VX_HTML_CHANGE::pageRow) != typed_.end())
                sent.push_back({pageRow, row.id(), false, fingerprintOfValues(typed_, pageRow)});
        noteSentRows(instance_, context_->generation, sent);
    }

    // Returns the changes that the server knew when it made the page, and that have to be applied again:
    //
    // - If this report has made the page, or if the server remembers that the page has stored rows before, these are
    // only new rows: those to which this request refers, and which `changes_` does not know.
    // - Otherwise these are all changes, but only if the page has a valid seal. Without a seal, anybody may have
    // altered them.
    std::vector<VX_HTML_CHANGE> missingChanges() const {
        std::vector<VX_HTML_CHANGE> known;
        if (isSealed_) known = context_->knownToServer;
        if (!isOwn_ && !wasStored_) return known;
        for (const int place : isSealed_ ? std::vector<int>() : emptyRowsOf(instance_, context_->generation))
            known.push_back({.kind = VX_HTML_CHANGE::insert, .pageRow = place});
        std::erase_if(known, [&](const VX_HTML_CHANGE& change) {
            const bool isNew = change.kind == VX_HTML_CHANGE::insert || change.kind == VX_HTML_CHANGE::unmodify;
            return !isNew || !isAskedFor(change.pageRow) || changes_->knows(change.pageRow);
        });
        return known;
    }
    bool isAskedFor(int pageRow) const {
        return (!context_->actionKey.empty() && context_->actionRow == pageRow) ||
               std::ranges::find(context_->fromPage, pageRow, &VX_HTML_CHANGE::pageRow) != context_->fromPage.end();
    }

    bool sortAsPage() {
        const Target target(instance_, Target::Rows::ofOwner);
        const Expected<bool> isSorted = sortRows(instance_, *target, context_->order);
        checkPinned();
        if (isSorted && *isSorted) page_.order = (*target).table->sort.source;
        return isSorted && *isSorted;
    }

    Expected<int> bringInCriteria() {
        if (!context_->fromPage.empty() && !takesChanges(instance_)) return notChangeable;
        if (const Status status = enterCriteria(instance_, context_->fromPage); status != Status::ok) {
            page_.refused.make(criteriaAsTyped(instance_, context_->fromPage));
            return status;
        }
        setCurrentCell(context_->currentRow);
        return context_->actionRow;
    }

    Expected<int> carryOut(PostedChanges& changes, bool needsRow) {
        const auto enter = [&](const std::vector<VX_HTML_CHANGE>& made) {
            if (!made.empty() && !takesChanges(instance_)) return notChangeable;
            return changes.carryOut(made, PostedChanges::MadeBy::people);
        };
        // The changes that the server wrote into the page come back with it. Without a valid seal, anybody may have
        // altered them. So they are checked like the changes of the user.
        if (!isOwn_ && !isSealed_)
            if (const Status status = enter(context_->knownToServer); status != Status::ok) return status;
        if (const Status status = enter(context_->fromPage); status != Status::ok) return status;
        const int row = context_->actionKey.empty() ? context_->actionRow
                                                    : changes.positionOf(context_->actionRow, context_->actionKey);
        if (row < 0 && (needsRow || !context_->actionKey.empty())) return Status::badRow;
        if (row >= 0 && row < ownerOfRows(instance_).rows.set->count()) changes.expect(row, context_->actionBefore);
        return row;
    }

    void setCurrentCell(int row) {
        const int column = context_->currentColumn;
        if (row < 0 && column < 0) return;
        std::ignore = vxSetCurrentCell(instance_, row >= 0 ? row : currentRow(instance_), std::max(0, column));
        checkPinned();
    }

    VX_INSTANCE& instance_;
    WebPage& page_;
    std::optional<CvxHTMLVXContext> context_;
    std::u16string request_;
    bool isOwn_ = false;     // this report has made the page
    bool isSealed_ = false;  // the seal is valid: a report with the same secret key has made the page
    bool isSorted_ = false;  // goOn() has sorted the rows as on the page
    // Identifies the page. Empty if another report has made the page and the seal is not valid.
    std::u16string name_;
    std::u16string visitor_;
    std::optional<int> before_;
    // wasStored_: whether the server remembers that an earlier request from this page has stored rows. isStored_:
    // whether the current request has stored them.
    bool wasStored_ = false, isStored_ = false;
    std::vector<StoredRow> stored_;
    std::vector<VX_HTML_CHANGE> typed_;                  // all changes by the user in this request
    std::optional<PostedChanges> changes_;               // the changes of this request, until they are kept or undone
    std::vector<PostedChanges::RowWithNewKey> newKeys_;  // see RowWithNewKey
};

}  // namespace

Expected<int> vxApplyHTMLAction(VX_INSTANCE& instance, const Text& name, const Text& text) {
    WebPage& page = pageOf(instance);
    page.refused.reset();
    const auto* action = std::ranges::find_if(actions, [&](const Action& each) { return isWord(name, each.name); });
    const bool isKnown = action != std::end(actions);
    std::optional<PostedPage> posted;
    int row = -1;
    if (isWord(name, "retrieve")) {  // discards all changes
        PostedPage left(instance, page, name, text);
        if (left.isReadable() && !left.isOwn()) left.goOn();
    } else if (!text.empty()) {
        posted.emplace(instance, page, name, text);
        if (!posted->isReadable()) return Status::badArgument;
        const std::optional<int> before = posted->resultBefore();
        if (before && posted->isOwn()) return *before;
        posted->goOn();
        if (before) return *before;
        if (!posted->fitsColumns()) return Status::badArgument;
        const Status knownStatus = posted->bringBack();
        if (!isKnown && !name.empty()) return Status::badArgument;
        const Expected<int> actionRow = posted->bringIn(isKnown && action->needsRow);
        if (!actionRow) return actionRow;
        // If some changes of earlier requests could not be applied again, the request fails. But the new changes of the
        // user have already been applied, and are kept.
        if (knownStatus != Status::ok) return knownStatus;
        row = *actionRow;
    }
    if (name.empty()) return 0;
    constexpr int refuse = 1;
    if (vxNotifyHost(instance, VX_EVENT_HTML_ACTION, {name}) == refuse) return Status::notEditable;
    if (!isKnown) return Status::badArgument;
    if (action->changesRows && !takesChanges(instance)) return notChangeable;
    const auto whenStored = [&] {
        if (posted) posted->rowsAreStored();
    };
    const Expected<int> result = (HtmlAction(instance, page, row, whenStored).*action->run)();
    checkPinned();
    page.sort = Text();
    if (posted && result) posted->remember(*result);
    return result;
}

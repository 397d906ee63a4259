// Turns typed text into a stored value. The text is checked against the rules of the column and then offered to the
// program, which can reject it or store another value.
#include "engine/data/data.h"
#include "engine/data/query/query_mode.h"
#include "engine/edit/state.h"
#include "engine/expr/eval.h"
#include "engine/expr/value_text.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"
#include "engine/notify/notify.h"
#include "engine/window/dialogs.h"
#include "platform/memory/temporary_change.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <array>

namespace {

struct Rules {
    bool required = false, emptyIsNull = false;
    bool onlyCodes = false;  // only values of the code table are allowed
};

Rules rulesOf(const VX_GOB_COLUMN& column) {
    return byStyle(
        column.edit, [](const MarkEdit&) { return Rules(); },
        [](const DropDownEdit& style) {
            return Rules{style.required, style.nilIsNull};
        },
        [](const TypedEdit& style) {
            return Rules{style.required, style.nilIsNull};
        },
        [](const EditField& style) {
            return Rules{style.required, style.nilIsNull, style.validateCode};
        });
}

// Whether the text is a stored value of a check box, a radio button or the code table, so that the user has probably
// chosen it and not typed it. A number in such a value is written as in the definition of the report: a point is the
// decimal point.
bool isChosen(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text) {
    const CodeTable* codes = text.given() ? codeTableOf(instance, column.column) : nullptr;
    return as<MarkEdit>(column.edit) || (codes && codes->storing(text));
}

// The program's answers to VX_EVENT_ITEM_REJECTED. `dropped` discards the text and lets the user move on.
enum class Verdict { refused, refusedSilently, accepted, dropped };

// Who is told that a text breaks a rule. Nobody is, as long as the user is still typing.
enum class Audience : std::uint8_t { everybody, nobody };

// One attempt to store a text in an item. It can send events, and the program may change or replace the rows while it
// handles them. So findRow() has to be called before anything is stored.
class Acceptance {
public:
    Acceptance(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, Audience audience = Audience::everybody)
        : instance_(instance),
          audience_(audience),
          state_(editState(instance)),
          column_(column),
          described_(instance.table->column(column.column)),
          rules_(rulesOf(column)),
          rows_(instance.rows.set),
          row_(rows_->rows()[row]) {}

    bool run(Text text) {
        if (isNullWord(text) || (text.given() && text.empty() && rules_.emptyIsNull)) text = Text();
        if (instance_.queryMode) return !state_.isModified || takeCriterion(text);
        if (!state_.isModified) return hasRequiredValue(text);

        const NumberForm numbers = isChosen(instance_, column_, text) ? NumberForm::regional : NumberForm::typed;
        const auto [verdict, value, told] = check(text, numbers, Source::person);
        if (verdict == Verdict::dropped) return dropEdit();
        if (verdict != Verdict::accepted || !passesJoinedNumberCheck(text)) return false;
        if (!findRow()) return dropEdit();
        if (isSameValue(*value, rows_->value(row_, column_.column), described_.type)) {
            state_.text = textOfItem(instance_);
            return dropEdit();
        }
        return askAndStore(told, *value);
    }

    enum class Source : std::uint8_t { program, person };
    struct Checked {
        Verdict verdict;
        std::optional<Value> value;
        Text told = {};  // the text for rules and VX_EVENT_ITEM_CHANGED, see textForRules()
    };
    // Reads and checks a text without storing it. Sends an event only if the text breaks a rule.
    Checked check(const Text& text, NumberForm numbers, Source source = Source::program) {
        state_.numbersChecked = numbers;
        std::optional<Value> value = source == Source::person
                                         ? readEditedText(instance_, column_, position(), text, numbers)
                                         : read(text, numbers);
        const bool isPossible =
            source == Source::program || (canBeEntered(text) && !isPastedTooLong(text) && !isNumberOfOther(text));
        const Text told = value ? textForRules(text, *value, numbers) : text;
        if (value && isPossible && fitsRules(told, *value)) return {Verdict::accepted, value, told};
        const bool isMissing = rules_.required && (!text.given() || (value && isNull(*value)));
        const Verdict verdict = report(text, isMissing);
        if (verdict != Verdict::accepted || value) return {verdict, value, told};
        // The program accepts the text although it breaks a rule, for example because it is too long. A text column can
        // store any text. Other columns need a value, so the one at the beginning of the text is stored. If there is
        // none, the text is refused after all.
        value = described_.type == ColumnType::text ? std::optional<Value>(text) : leadingValue(text, numbers);
        if (value) return {verdict, value, text};
        tellUser(text, isMissing);
        return {Verdict::refused, value};
    }

    bool fitsRules(const Text& text, const Value& value) {
        if (isNull(value) && rules_.required) return false;
        const CodeTable* codes = rules_.onlyCodes && text.given() ? codeTableOf(instance_, column_.column) : nullptr;
        if (codes && !codes->storing(text)) return false;
        if (!described_.validation) return true;
        state_.beingChecked = text.given() ? text : Text(u"");
        VX_EVAL_CONTEXT context(instance_, position());
        const Truth truth = vxEvalBoolean(described_.validation, context);
        checkPinned();
        state_.beingChecked = Text();
        return truth == Truth::yes;
    }

private:
    int position() const { return rows_->positionOf(row_, RowBuffer::primary); }
    // Finds the row again after events were sent, because the program may have changed the rows. Returns false if the
    // row was removed or filtered out. If all rows were retrieved again, also returns false if the item has another
    // value now, which must not be overwritten.
    bool findRow() {
        if (place_.id() == 0) return position() >= 0;  // no event was sent
        if (place_.isOf(*instance_.rows.set)) return place_.positionIn(*instance_.rows.set) >= 0;
        const RowId row = place_.fetchedIn(instance_);
        const std::shared_ptr<RowSet>& rows = instance_.rows.set;
        const auto isThere = [&](const Value& value) {
            return isSameValue(rows->valueBefore(row, column_.column), value, described_.type);
        };
        if (row == 0 || std::ranges::none_of(before_, isThere)) return false;
        rows_ = rows;
        row_ = row;
        place_ = place_.as(rows, row);
        return position() >= 0;
    }
    bool dropEdit() {
        state_.isModified = false;
        return true;
    }

    // Shows the stored value, after the program has discarded the text or stored a value of its own.
    bool showStoredValue() {
        const bool isCurrent = findRow() && currentColumn(instance_) == &column_ && currentRow(instance_) == position();
        if (isCurrent) reloadText(instance_);
        return dropEdit();
    }

    // Checks a condition of query mode, and stores its text. The text is interpreted when rows are retrieved.
    bool takeCriterion(Text text) {
        if (as<EditMask>(editOf(instance_, column_, position()))) text = withoutZeroTime(text);
        text = chosenAsTyped(instance_, column_, text);
        std::optional<Text> kept = vxQueryParseCriteriaCell(instance_, text, column_.column, position());
        if (!kept) {
            const Verdict verdict = report(text, false);
            if (verdict != Verdict::accepted && verdict != Verdict::dropped) return false;
            kept = verdict == Verdict::accepted ? text : Text();
        }
        if (!findRow()) return dropEdit();
        return askAndStore(text, kept->empty() ? Value() : Value(*kept));
    }

    // Checks an item in which nothing was typed. Returns false if it needs a value and has none, unless the program
    // accepts that.
    bool hasRequiredValue(const Text& text) {
        if (!rules_.required || !isNull(rows_->value(row_, column_.column))) return true;
        const Verdict verdict = report(text, true);
        return verdict == Verdict::dropped || verdict == Verdict::accepted;
    }

    // Returns false if the user seems to have typed two numbers into one, unless messages are suppressed. After a
    // refusal, the user may type the next number without looking, at the end of the refused text: the refused "7,50"
    // and the new "7.50" become "7,507.50", which is a valid number. Such a text is shown in a message before it is
    // accepted.
    bool passesJoinedNumberCheck(const Text& text) {
        constexpr int shortest = 3;  // users add to shorter texts on purpose
        const Text& refused = state_.refused.text;
        const int length = static_cast<int>(refused.size()), typed = state_.timesTyped - state_.refused.timesTyped;
        const bool hasOnlyTypedOn = text.view().starts_with(refused) && static_cast<int>(text.size()) == length + typed;
        const bool isNext = hasOnlyTypedOn && length >= shortest && typed >= length;
        if (!isNext || !holdsNumbers(described_.type) || instance_.suppressesMessages()) return true;
        if (audience_ == Audience::everybody) vxMessageBox(instance_, messageShowing(text));
        checkPinned();
        return false;
    }

    // Returns the text that rules and VX_EVENT_ITEM_CHANGED get. They expect numbers and dates in the regional format,
    // but the user can type in other formats, too, such as "50%". If the typed text, read in the regional format, does
    // not give the value that will be stored, returns the text of this value instead: "0.5".
    Text textForRules(const Text& text, const Value& value, NumberForm numbers) const {
        if (!text.given() || isNull(value)) return text;
        const auto read = readTypedText(text, described_, {.numbers = numbers, .guessesDates = false});
        return read && isSameValue(*read, value, described_.type) ? text : textThatReadsBack(value, described_.type);
    }

    // Reads the value at the beginning of a text, such as the 12 in "12 pcs". std::nullopt if there is none, or if more
    // digits follow, because they may belong to the number.
    std::optional<Value> leadingValue(const Text& text, NumberForm numbers) const {
        std::u16string_view begin = text;
        while (!begin.empty() && !isDigit(begin.back())) begin.remove_suffix(1);
        const auto value = readTypedText(begin, described_, {.numbers = numbers, .guessesDates = false});
        return value && !isNull(*value) ? value : std::nullopt;
    }

    std::optional<Value> read(const Text& text, NumberForm numbers) const {
        return text.given() ? readTypedText(text, described_, {numbers, !as<EditMask>(column_.edit)}) : Value();
    }

    // Whether the text was pasted and is too long for the field. The field limits what the user types, but not what is
    // pasted. A text that the item had before, or that the program has set, may be longer.
    bool isPastedTooLong(const Text& text) const {
        const int limit = takesText(column_.edit) && !as<EditMask>(column_.edit) && !as<DropDownOrvex>(column_.edit)
                              ? commonOf(column_.edit).limit
                              : 0;
        const auto isLonger = [&](std::size_t most) { return text.given() && text.size() > most; };
        return limit > 0 && isLonger(static_cast<std::size_t>(limit)) && text != state_.text &&
               !isChosen(instance_, column_, text) && isLonger(vxItemEditText(instance_, position(), column_).size());
    }

    // Whether the column allows this text. In a rich text report, the user can type even where other reports only offer
    // choices, but the text has to be one of them.
    bool canBeEntered(const Text& text) const {
        if (!instance_.richTextView || takesText(column_.edit)) return true;
        if (as<DropDownOrvex>(column_.edit))
            return vxFindDropDownRow(instance_, column_, DropDownColumn::stored, text) >= 0;
        const CodeTable* codes = codeTableOf(instance_, column_.column);
        return codes && codes->storing(text.given() ? text.view() : nullWord);
    }

    // Whether the typed number is only the hidden key of an entry that shows another number. The user did not mean that
    // entry, because the list does not show the typed number. But if the entry shows a name, its key was typed on
    // purpose.
    bool isNumberOfOther(const Text& text) const {
        if (!as<DropDownOrvex>(column_.edit) || holdsDatesOrTimes(described_.type)) return false;
        const WindowHandle window = state_.editor ? state_.editor->window : 0;
        const bool isTyped = !state_.isAssigned && text == typedInLetter(instance_).value_or(windowText(window));
        if (!isTyped || !std::ranges::all_of(text.view(), isDigit)) return false;
        std::u16string digits(choicesOf(instance_, column_, position())->shownFor(text).view());
        std::erase_if(digits, [](char16_t character) { return !isDigit(character); });  // 4400 may be shown as 4,400
        return !digits.empty() && digits.find(text) == digits.npos;
    }

    int ask(VX_EVENT event, std::initializer_list<EventArgument> arguments) {
        if (place_.id() == 0) {
            place_ = KeyedRow(instance_, rows_, row_);
            before_ = {rows_->valueBefore(row_, column_.column), rows_->value(row_, column_.column)};
        }
        const DeferredInput waits(windowOf(instance_));
        return vxNotifyHost(instance_, event, arguments);
    }
    Verdict report(const Text& text, bool isMissing) {
        if (audience_ == Audience::nobody) return Verdict::refused;
        state_.beingChecked = text.given() ? text : Text(u"");
        const int answer = ask(VX_EVENT_ITEM_REJECTED, {position() + 1, objectReference(instance_, &column_), text});
        state_.beingChecked = Text();
        if (answer >= 1 && answer <= 3) return static_cast<Verdict>(answer);
        tellUser(text, isMissing);
        return Verdict::refused;
    }
    void tellUser(const Text& text, bool isMissing) {
        if (audience_ == Audience::everybody && !instance_.suppressesMessages())
            vxMessageBox(instance_, messageFor(text, isMissing));
        checkPinned();
    }

    Text messageFor(const Text& text, bool isMissing) {
        if (instance_.queryMode) return vxFormatMessage(MessageName::badCriteria);
        const EvaluationRow scope(instance_, std::max(0, position()));
        const Text own = vxEvalStringAttr(instance_, described_.validationMessage);
        if (!own.empty()) return own;
        return isMissing ? vxFormatMessage(MessageName::valueRequired) : messageShowing(text);
    }
    Text messageShowing(const Text& text) const {
        constexpr std::size_t longestShown = 80;
        const auto* plain = as<EditField>(column_.edit);
        const std::u16string_view typed = text.given() ? text.view().substr(0, longestShown) : nullWord;
        const std::u16string shown =
            plain && plain->password ? std::u16string(typed.size(), u'*') : std::u16string(typed);
        return vxFormatMessage(MessageName::failsValidation, {shown});
    }

    int askHost(const Text& text) {
        if (state_.tellsItemChanged) return 0;
        const TemporaryChange telling(state_.tellsItemChanged, true);
        state_.beingChecked = text.given() ? text : Text(u"");
        const int answer =
            ask(VX_EVENT_ITEM_CHANGED, {position() + 1, objectReference(instance_, &column_), text, column_.column});
        state_.beingChecked = Text();
        return answer;
    }

    bool askAndStore(const Text& text, const Value& value) {
        enum { reject = 1, rejectSilently = 2 };
        const bool isOutermost = !state_.tellsItemChanged;
        const int timesTyped = state_.timesTyped;
        if (isOutermost) state_.storedMeanwhile = {};
        state_.hasEnteredValue = true;
        const int answer = askHost(text);
        const bool isRead = !instance_.queryMode && !isNull(value);
        if (answer == reject)
            return report(isRead ? vxValueToEditText(value, described_.type) : text, false) == Verdict::dropped;
        if (answer == rejectSilently) return audience_ == Audience::everybody && showStoredValue();
        if (!findRow()) return dropEdit();
        const bool isHere = currentColumn(instance_) == &column_ && currentRow(instance_) == position();
        const std::pair<RowId, int> item = {row_, column_.column};
        // If the program handled messages during the event, the user may have gone on typing. The newer text is then
        // stored instead of this one.
        if (isOutermost && state_.storedMeanwhile == item) {
            // Remember the stored value. If the program stores the same value again, the text that the user is typing
            // stays in the edit. Another value would usually replace it.
            if (isHere) state_.text = textOfItem(instance_);
            return true;
        }
        if (isOutermost && isHere && state_.timesTyped != timesTyped) return run(vxGetEditText(instance_));
        if (!isOutermost) state_.storedMeanwhile = item;
        if (isHere) state_.isModified = false;
        vxRowSetItemValue(instance_, position(), column_.column, value, &instance_);
        checkPinned();
        return true;
    }

    VX_INSTANCE& instance_;
    const Audience audience_;
    EditState& state_;
    const VX_GOB_COLUMN& column_;
    const VX_COLUMN_DESC described_;  // a copy, because the program may change the table
    const Rules rules_;
    std::shared_ptr<RowSet> rows_;
    RowId row_;
    KeyedRow place_;  // finds the row again; set before the first event is sent
    // The values of the item in the database and in the row, as they were before the first event was sent. The program
    // may save the row and retrieve it again, so the database may have either of them afterwards.
    std::array<Value, 2> before_;
};

bool hasItem(VX_INSTANCE& instance) {
    if (instance.readOnly || !instance.table || !instance.rows.set) return false;
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const int row = currentRow(instance);
    return column && instance.table->hasColumn(column->column) && row >= 0 && row < instance.rows.set->count();
}

// The object that shows the column, or `unseen` if there is none. `unseen` has the default edit style, which neither
// requires a value nor restricts it to a code table.
const VX_GOB_COLUMN& objectOf(VX_INSTANCE& instance, int column, VX_GOB_COLUMN& unseen) {
    unseen.column = column;
    const auto* object = as<VX_GOB_COLUMN>(instance.table->column(column).shownBy);
    return object ? *object : unseen;
}

}  // namespace

Text chosenAsTyped(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text) {
    const bool isNumber = !text.empty() && holdsNumbers(instance.table->column(column.column).type);
    return isNumber && isChosen(instance, column, text) ? Text(regionalNumber(text)) : text;
}

Text withoutZeroTime(const Text& text) {
    std::u16string_view shown = text;
    for (const std::u16string_view zeros : {u":000000", u" 00:00:00"})
        if (shown.ends_with(zeros)) shown.remove_suffix(zeros.size());
    return shown.size() == text.size() ? text : Text(shown);
}

// Ends the composition of an input method. The word that the user is composing becomes a part of the text, and is
// accepted or refused with it.
static void finishTyping(VX_INSTANCE& instance) {
    const WindowHandle focus = focusWindow();
    if (!focus || (focus != editControl(instance) && focus != windowOf(instance))) return;
    endComposing();
    checkPinned();
}

// Whether the typed text seems to be in no entry that has been retrieved so far.
static bool isMissingInList(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const WindowHandle edit = state.isModified && !state.isAssigned ? editControl(instance) : 0;
    return edit && hasList(instance) && vxGetEditText(instance) == windowText(edit);
}

static bool takeAll(VX_INSTANCE& instance) {
    finishTyping(instance);
    if (!acceptInPlaceDocument(instance)) return false;
    if (isMissingInList(instance)) readWholeList(instance);
    checkPinned();
    if (!hasItem(instance)) return true;
    if (instance.richTextView)
        if (const auto isAccepted = instance.richTextView->accept()) return *isAccepted;
    const Text text = vxGetEditText(instance);
    const bool isAccepted = Acceptance(instance, *currentColumn(instance), currentRow(instance)).run(text);
    if (isAccepted) return true;
    editState(instance).refused = {text, editState(instance).timesTyped};
    dropWaitingInput(windowOf(instance));  // the user typed ahead for the next item
    return false;
}

// Accepts the unfinished text if the user is still typing. Returns std::nullopt if takeAll() has to check the text
// instead, for example because the user has finished.
static std::optional<bool> takeSoFar(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    const bool isWriting = (state.isUserInItem || state.isTypingMeanwhile()) && !(state.isModified && state.isAssigned);
    const bool isDone = userActivity() == UserActivity::acts && state.notice != EditState::Notice::running;
    if (!isWriting || isDone || state.tellsItemChanged) return {};
    if (!state.isModified || !hasItem(instance)) return true;
    const MaskEditor* mask = state.editor && state.editor->window ? maskOf(state.editor->window) : nullptr;
    if (mask && !mask->isComplete()) return false;
    const TrackedItem item(instance, currentItem(instance));
    const bool isTaken = Acceptance(instance, *currentColumn(instance), currentRow(instance), Audience::nobody)
                             .run(vxGetEditText(instance));
    checkPinned();
    // The edit keeps the text as it was typed, even if the stored value would be written in another way.
    if (isTaken && currentColumn(instance) && item.isCurrent()) {
        state.isModified = true;
        if (state.knownTexts.empty() || state.knownTexts.back() != state.text) state.knownTexts.push_back(state.text);
    }
    return isTaken;
}

bool vxAcceptText(VX_INSTANCE& instance, Accept what) {
    const Operation operation(instance);
    if (what == Accept::changes) finishTyping(instance);
    if (what == Accept::changes && !editState(instance).isModified) return acceptInPlaceDocument(instance);
    // After all rows were retrieved again, the program gets events for the item that has become current again. The user
    // may be in the middle of a text at that time. This text is checked as unfinished, even if the program calls this
    // function with Accept::all.
    const bool isDone = what == Accept::all && !editState(instance).isTypingMeanwhile();
    const std::optional<bool> isTaken = isDone ? std::nullopt : takeSoFar(instance);
    checkPinned();
    if (!isTaken) return takeAll(instance);
    return (*isTaken || what != Accept::toLeave) && acceptInPlaceDocument(instance);
}

bool vxAcceptText(VX_INSTANCE& instance, const Text& text) {
    if (!hasItem(instance)) return true;
    const Operation operation(instance);
    editState(instance).isModified = true;
    return Acceptance(instance, *currentColumn(instance), currentRow(instance)).run(text);
}

bool fitsRules(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text, const Value& value) {
    editState(instance).numbersChecked = NumberForm::regional;
    return Acceptance(instance, column, row).fitsRules(text, value);
}

CheckedText vxTextToItemValue(VX_INSTANCE& instance, const Text& text, int row, int column, NumberForm numbers) {
    const VX_COLUMN_DESC& described = instance.table->column(column);
    if (!described.shownBy && !described.validation)
        if (auto value = text.given() ? readTypedText(text, described, {numbers}) : Value()) return {true, value};
    VX_GOB_COLUMN unseen;
    const auto checked = Acceptance(instance, objectOf(instance, column, unseen), row).check(text, numbers);
    const bool isAccepted = checked.verdict == Verdict::accepted;
    return {isAccepted || checked.verdict == Verdict::dropped, isAccepted ? checked.value : std::nullopt};
}

void storeSnapshot(VX_INSTANCE& instance, int row, int column, const EditSnapshot& kept) {
    if (!kept.typed.isModified) return;
    const KeyedRow place(instance, instance.rows.set, instance.rows.set->rows()[row]);
    const CheckedText typed = vxTextToItemValue(instance, kept.typed.text, row, column, NumberForm::typed);
    checkPinned();
    const RowId id = place.fetchedIn(instance);  // the program may have retrieved all rows again
    const int now = id ? instance.rows.set->positionOf(id, RowBuffer::primary) : -1;
    if (typed.value && now >= 0) vxRowSetItemValue(instance, now, column, *typed.value, &instance);
    checkPinned();
}

bool vxAcceptQueryCriteria(VX_INSTANCE& instance, const Text& text, int column, int row) {
    VX_GOB_COLUMN unseen;
    const VX_GOB_COLUMN& object = objectOf(instance, column, unseen);
    EditState& state = editState(instance);
    const bool isElsewhere = currentColumn(instance) != &object || currentRow(instance) != row;
    const bool wasModified = std::exchange(state.isModified, true);
    const bool isAccepted = Acceptance(instance, object, row).run(text);
    // Checking another item must not change whether the text of the current item is still to be accepted.
    if (isElsewhere) state.isModified = wasModified;
    return isAccepted;
}

Text textBeingChecked(VX_INSTANCE& instance) { return editState(instance).beingChecked; }

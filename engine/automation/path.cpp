/*
 * Evaluates a script's path one step at a time and gives either the next position or a value.
 * takeStep(), callMethod() and assignStep() first check the word and enter the nested reports
 * listed in the position, because a position holds just names and row numbers that must be looked
 * up again. A step is then tried as part of a document, as rows, as a nested report or as an
 * attribute, and the first meaning that fits wins. Values of rows go to readRows() and
 * writeRows(), attributes to the describe and modify functions. Failures are thrown as
 * PathMistake.
 */
#include "engine/automation/path.h"

#include "engine/automation/given_value.h"
#include "engine/compiler/write.h"
#include "engine/data/nest.h"
#include "engine/data/target.h"
#include "engine/documents/documents.h"
#include "engine/items/delegates.h"
#include "engine/items/drop_down.h"
#include "engine/model/column_object.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/props/describe.h"
#include "engine/props/modify.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <memory>

namespace {

constexpr unsigned ofBuffers = primaryRows | filteredRows | deletedRows;
// `mark` is the flag that a word sets, and `refusedWith` has the flags after which the word can't
// follow, so the table also fixes the order of the words. "original" may come after "filter", but
// not the other way round, and the three words for buffers exclude each other.
constexpr struct {
    std::string_view word;
    unsigned mark, refusedWith;
} qualifiers[] = {
    {"data", data, aField | aColumn | data},
    {"primary", primaryRows, ofBuffers | currentValues | selectedRows | originalValues},
    {"current", currentValues, currentValues | selectedRows | originalValues | aField},
    {"delete", deletedRows, ofBuffers | currentValues | selectedRows | originalValues | aField},
    {"filter", filteredRows, ofBuffers | currentValues | selectedRows | originalValues | aField},
    {"original", originalValues, currentValues | selectedRows | originalValues},
    {"selected", selectedRows, ofBuffers | selectedRows},
};

// The report to which a position belongs. If it is nested, it stays entered as long as this object exists (see
// EnteredChild in engine/data/nest.h).
class ReportOfPlace {
public:
    // Enters the nested reports from the outermost inwards, since each name in `within` belongs to
    // the report entered just before it. If one of them fails, the constructor throws, and the
    // reports entered so far are left again by the destructors of the members.
    ReportOfPlace(VX_INSTANCE& outermost, const PathPlace& place) : outermost_(outermost) {
        if (!outermost_) throw PathMistake(PathMistake::failed);
        instance_ = &*outermost_;
        for (const PathPlace::Within& within : place.within) enter(within);
    }
    VX_INSTANCE& operator*() const { return *instance_; }
    VX_INSTANCE* operator->() const { return instance_; }

    void enter(const PathPlace::Within& within) {
        const auto* object = as<VX_GOB_REPORT>(objectNamed(*instance_, within.object));
        const bool isThere =
            object && within.row < instance_->rows.set->count() && vxNestCreateChild(*instance_, *object, within.row);
        checkPinned();
        if (isThere) entered_.all.push_back(std::make_unique<EnteredChild>(*instance_, *object, within.row));
        // If isThere is false, nothing was pushed, and `entered_.all` may be empty. The order of
        // this condition keeps back() from being called then.
        if (!isThere || !*entered_.all.back()) throw PathMistake(PathMistake::failed);
        instance_ = &**entered_.all.back();
    }

private:
    // Members are destroyed in reverse order, so the nested reports in entered_ are left while
    // outermost_ still exists. Keep outermost_ declared first.
    const Target outermost_;
    VX_INSTANCE* instance_ = nullptr;
    EnteredReports entered_;
};

// Checks that a step of a path, such as "price" in report.price.width, has only letters, digits and a few other
// characters. A space or a quote, for example, could add further attributes to a request, or statements to a change.
void checkWord(std::u16string_view word) {
    const bool isWord = std::ranges::all_of(word, [](char16_t unit) {
        return isLetter(unit) || isDigit(unit) ||
               std::u16string_view(u"_#$%-.").find(unit) != std::u16string_view::npos;
    });
    // all_of() is true for an empty word, so that case needs its own test.
    if (!isWord || word.empty()) throw PathMistake(PathMistake::unknownName);
}

// Follows a step of a path that is the name of an object or column. `place` is the position before this step, and the
// result is the position after it. To look up the name, the function asks for an attribute, which need not exist.
PathPlace named(VX_INSTANCE& instance, PathPlace place, std::u16string_view word) {
    const Described found = vxDescribeForAutomation(instance, std::u16string(word) + u".blah");
    if (!found.object && found.column == 0) throw PathMistake(PathMistake::unknownName);
    place.attribute = Text(word);
    place.column = found.column;
    if (found.object) place.object = found.object->name;
    // An object that is neither a column nor a computed field leaves `marks` at 0, because the
    // callers start from the root. rowsMeant() then does not take a further word for rows.
    if (found.column > 0)
        place.marks = aColumn;
    else if (found.object->kind == ObjectKind::compute)
        place.marks = aField;
    return place;
}

bool showsReport(VX_INSTANCE& instance, const PathPlace& place) {
    return as<VX_GOB_REPORT>(objectNamed(instance, place.object)) != nullptr;
}

// Follows the step "object" of a path such as report.city.object.data. If `place` is a nested report, or a column whose
// drop-down list is a report, this step leads to that report. Returns std::nullopt for everything else.
std::optional<PathPlace> reportShownAt(ReportOfPlace& report, const PathPlace& place) {
    if (showsReport(*report, place)) {
        PathPlace child{.report = place.report, .within = place.within};
        // Without a row number in the path, parentRow is -1 and the first row is taken:
        // orders.object means row 0, and orders[4].object row 3. The new position has no attribute
        // and no marks, so it is a root again, and the next step starts afresh inside the nested
        // report.
        child.within.push_back({place.object, std::max(place.parentRow, 0)});
        report.enter(child.within.back());
        return child;
    }
    const auto* column = as<VX_GOB_COLUMN>(objectNamed(*report, place.object));
    if (!column || !as<DropDownOrvex>(column->edit)) return {};
    const VX_INSTANCE* const list = listReport(*report, *column);
    checkPinned();
    if (!list) throw PathMistake(PathMistake::failed);
    // The drop-down list is a report with a handle of its own, so the new position begins there
    // and has no `within`. The next step must be taken with the report of this handle.
    return PathPlace{.report = list->handle};
}

// Documents in OLE objects

const VX_GOB_OLE* oleObjectAt(VX_INSTANCE& instance, const PathPlace& place) {
    return as<VX_GOB_OLE>(objectNamed(instance, place.object));
}

ShownDocument documentAt(VX_INSTANCE& instance, const VX_GOB_OLE& object) {
    ShownDocument document = documentShownBy(instance, object);
    checkPinned();
    return document;
}

// Returns nothing if the object is not an OLE object, or if the program has set neither a call nor
// a read function. takeStep() then goes on and treats "object" as an ordinary attribute.
std::optional<PathPlace> documentBehind(VX_INSTANCE& instance, const PathPlace& place) {
    const VX_GOB_OLE* object = oleObjectAt(instance, place);
    const auto knows = [](const VX_DOCUMENT_FUNCTIONS& program, const VX_DOCUMENT&) {
        return program.call || program.read;
    };
    if (!object || !askAboutDocument(instance, documentAt(instance, *object), knows)) return {};
    PathPlace document = place;
    document.inDocument = Text(u"");
    return document;
}

// The result is std::nullopt if there is no OLE object, no read function, or if that function
// returns 0. fromProgram() copies the result inside the callback, and can itself throw PathMistake
// if the kind does not fit the type.
std::optional<PathValue> readProperty(VX_INSTANCE& instance, const PathPlace& place, const Text& name) {
    const VX_GOB_OLE* object = oleObjectAt(instance, place);
    if (!object) return {};
    std::optional<PathValue> value;
    const auto read = [&](const VX_DOCUMENT_FUNCTIONS& program, const VX_DOCUMENT& document) {
        VX_PATH_VALUE result = {};
        if (!program.read || program.read(instance.handle, &document, name.c_str(), &result) == 0) return false;
        value = fromProgram(result);
        return true;
    };
    askAboutDocument(instance, documentAt(instance, *object), read);
    return value;
}

// Whether an OLE object is known to have only one document. It can have several if each of them contains only some
// rows, or if each row of a report around it has its own.
bool isOneDocument(const VX_INSTANCE& instance, const VX_GOB_OLE& object) {
    if (!object.target || object.target->items.empty()) return true;
    // Outside a nested report, the range alone decides. Inside one, the parent must also be
    // composite and must not be nested itself, since the rows further out could multiply the
    // object again.
    if (!isNestedChild(instance)) return object.range == 0;
    const VX_INSTANCE& parent = *instance.nest->parent;
    return object.range == 0 && parent.processing == Processing::composite && !isNestedChild(parent);
}

std::u16string withStep(std::u16string_view path, const PathStep& step) {
    std::u16string name(path);
    if (!name.empty()) name += u'.';
    name += step.word;
    if (!step.indexes) return name;
    // The loop needs references, because the address of an index tells whether it is the first
    // one, which gets a bracket instead of a comma.
    for (const std::uint32_t& index : *step.indexes) {
        name += &index == step.indexes->data() ? u'[' : u',';
        appendNumber(name, index);
    }
    return name += u']';
}

// A position without an attribute, such as the root or orders[4], has nothing to which a step
// could be added, so attributes can't be read or set there.
std::u16string attributeAt(const PathPlace& place, const PathStep& step) {
    if (!place.attribute.given()) throw PathMistake(PathMistake::failed);
    return withStep(place.attribute, step);
}

// Steps before the last one are only collected. A wrong name in the middle therefore shows up when
// the value is read, as the program gets the whole path at once.
std::variant<PathPlace, PathValue> takeStepInDocument(VX_INSTANCE& instance, const PathPlace& from,
                                                      const PathStep& step) {
    PathPlace next = from;
    next.inDocument = Text(withStep(from.inDocument, step));
    if (!step.wantsValue) return next;
    const auto value = readProperty(instance, from, next.inDocument);
    if (!value) throw PathMistake(PathMistake::failed);
    return *value;
}

std::variant<PathPlace, PathValue> readAttribute(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step) {
    const std::u16string name = attributeAt(from, step);
    if (!step.wantsValue) {
        PathPlace next = from;
        next.attribute = Text(name);
        // After an attribute, words such as "filter" no longer refer to rows.
        next.marks = 0;
        return next;
    }
    const Described described = vxDescribeForAutomation(instance, name);
    if (!described.failed) return PathValue{PathType::text, described.answer};
    checkPinned();
    // The document is asked for the step alone. For ole_1.Caption, the report is asked for
    // "ole_1.Caption" first, and then the program for "Caption".
    const auto value = readProperty(instance, from, Text(withStep({}, step)));
    if (!value) throw PathMistake(PathMistake::failed);
    return *value;
}

void checkCount(PathIndexes indexes, std::initializer_list<std::size_t> allowed) {
    if (std::ranges::find(allowed, indexes.size()) == allowed.end()) throw PathMistake(PathMistake::wrongCount);
}
// With "data", one number is a whole row, two are a row and a column, and four are two opposite
// corners. For a column or computed field, one number is a row, and two are the ends of a range of
// rows.
void checkCountFor(const PathPlace& place, PathIndexes indexes) {
    place.marks& data ? checkCount(indexes, {1, 2, 4}) : checkCount(indexes, {1, 2});
}

// If a step of a path refers to rows, as "data" and "filter" do, returns the position after this step. Returns
// std::nullopt if the step refers to something else, such as an attribute.
std::optional<PathPlace> rowsMeant(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step) {
    PathPlace place = from;
    // At the root only "data" can begin a reference to rows, while "filter" is looked up there as
    // a name. Later, a qualifier counts only if the path already refers to rows, a column or a
    // computed field.
    const bool mayFollow = from.isRoot() ? isWord(step.word, "data") : from.marks != 0;
    if (mayFollow && vxPathParseQualifier(place.marks, step.word)) return place;
    // After "data" comes a qualifier or nothing, so report.data.width fails here instead of being
    // read as an attribute.
    if (from.marks & data) throw PathMistake(PathMistake::failed);
    // With an index, the name of a column or computed field refers to rows by itself, as in
    // price[3]. Without one, the caller handles the name, because an attribute may follow, as in
    // price.width.
    if (!from.isRoot() || !step.indexes) return {};
    place = named(instance, from, step.word);
    return place.marks != 0 ? std::optional(place) : std::nullopt;
}

// Handles a step such as orders[4], which is the nested report for a row.
std::optional<PathPlace> reportForRow(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step) {
    if (!from.isRoot()) return {};
    PathPlace place = named(instance, from, step.word);
    if (!showsReport(instance, place)) return {};
    // Indexes are unsigned, so 0 is refused before 1 is subtracted: orders[4] becomes parentRow 3.
    // Whether that row exists is checked when the path goes on and enter() runs.
    if (step.indexes->size() != 1 || step.indexes->front() < 1) throw PathMistake(PathMistake::wrongCount);
    place.parentRow = nearestInt32(step.indexes->front()) - 1;
    // Without an attribute, this position can only be followed by "object". isRoot() is still
    // false, because parentRow is set.
    place.attribute = Text();
    return place;
}

std::variant<PathPlace, PathValue> takeIndexedStep(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step) {
    if (const auto rows = rowsMeant(instance, from, step)) {
        // Row numbers end a path, so a further step after data[2,3] fails.
        if (!step.wantsValue) throw PathMistake(PathMistake::failed);
        checkCountFor(*rows, *step.indexes);
        return readRows(instance, *rows, *step.indexes);
    }
    if (const auto report = reportForRow(instance, from, step)) return *report;
    return readAttribute(instance, from, step);
}

// Writes a value for a statement of vxModify(). All texts except "yes" and "no" are put into quotes, so they can't
// become statements of their own.
std::u16string statementValue(const PathValue& value) {
    // Null does not fail below: it becomes FALSE, 0 or an empty text, depending on the type.
    // Arrays and types such as number, decimal and date are refused.
    if (value.isArray) throw PathMistake(PathMistake::wrongType);
    switch (value.type) {
        case PathType::boolean: {
            const bool* const yes = std::get_if<bool>(&value.value);
            return yes && *yes ? u"TRUE" : u"FALSE";
        }
        case PathType::integer:
        case PathType::wholeNumber: {
            const double* const number = std::get_if<double>(&value.value);
            return std::u16string(plainText(number ? *number : 0).view());
        }
        case PathType::text: {
            const Text text = isNull(value.value) ? Text(u"") : std::get<Text>(value.value);
            if (isWord(text, "yes") || isWord(text, "no")) return std::u16string(text.view());
            // A text that is exactly one quoted string is unpacked first, so that it isn't quoted
            // twice. If something follows the closing quote, the whole text, including its quotes,
            // is treated as content.
            Scanner scanner(text);
            const auto quoted = text.view().starts_with(u'"') ? scanner.take(TokenKind::string) : std::nullopt;
            return quotedText(quoted && scanner.atEnd() ? quoted->text() : text);
        }
        default:
            throw PathMistake(PathMistake::wrongType);
    }
}

}  // namespace

bool vxPathParseQualifier(unsigned& marks, std::u16string_view word) {
    const auto found = std::ranges::find_if(qualifiers, [&](const auto& each) { return isWord(word, each.word); });
    // `marks` changes only on success, so the caller can go on with the old flags after a refusal.
    // With "data" and "filter", `marks` is 272. "original" is refused with 14, and 272 & 14 is 0,
    // so the result is 280. With "data" and "selected" it is 260, and 260 & 14 is 4, so "original"
    // is refused.
    if (found == std::end(qualifiers) || marks & found->refusedWith) return false;
    marks |= found->mark;
    return true;
}

std::variant<PathPlace, PathValue> takeStep(VX_INSTANCE& outermost, const PathPlace& from, const PathStep& step) {
    checkWord(step.word);
    ReportOfPlace report(outermost, from);
    // This test comes before the others because inside a document, words such as "data" or
    // "object" belong to the document.
    if (from.inDocument.given()) return takeStepInDocument(*report, from, step);
    if (step.indexes) return takeIndexedStep(*report, from, step);
    if (from.isRoot() && isWord(step.word, "orvex")) {
        PathPlace whole = from;
        whole.attribute = Text(u"orvex");
        return whole;
    }
    if (!from.isRoot() && isWord(step.word, "object")) {
        if (const auto child = reportShownAt(report, from)) return *child;
        if (const auto document = documentBehind(*report, from)) return *document;
    }
    // This comes before the lookup of names, so "data" directly after the report means rows even
    // if an object has that name.
    if (const auto rows = rowsMeant(*report, from, step)) {
        if (!step.wantsValue) return *rows;
        return readRows(*report, *rows, {});
    }
    // A name directly after the report gives a position even if the step wants a value.
    if (from.isRoot()) return named(*report, from, step.word);
    return readAttribute(*report, from, step);
}

PathValue callMethod(VX_INSTANCE& outermost, const PathPlace& from, std::u16string_view method,
                     std::span<const VX_PATH_VALUE> arguments) {
    checkWord(method);
    ReportOfPlace report(outermost, from);
    const VX_GOB_OLE* object = oleObjectAt(*report, from);
    if (!object || !isOneDocument(*report, *object)) throw PathMistake(PathMistake::failed);
    // The method's name is added to the steps already taken inside the document, so the program
    // gets the path and the method as one text.
    const Text name(withStep(from.inDocument, {.word = method}));
    PathValue value;
    const auto call = [&](const VX_DOCUMENT_FUNCTIONS& program, const VX_DOCUMENT& document) {
        VX_PATH_VALUE result = {};
        const auto count = static_cast<std::int32_t>(arguments.size());
        if (!program.call ||
            program.call(report->handle, &document, name.c_str(), arguments.data(), count, &result) == 0)
            return false;
        value = fromProgram(result);
        return true;
    };
    if (!askAboutDocument(*report, documentAt(*report, *object), call)) throw PathMistake(PathMistake::failed);
    return value;
}

void assignStep(VX_INSTANCE& outermost, const PathPlace& from, const PathStep& step, const PathValue& value) {
    checkWord(step.word);
    ReportOfPlace report(outermost, from);
    const PathIndexes indexes = step.indexes.value_or(PathIndexes());
    const auto rows = rowsMeant(*report, from, step);
    // Computed fields are kept out of writeRows() and are handled like attributes. A name directly
    // after the report, without indexes, is not rows either, and attributeAt() then throws because
    // the root has no attribute.
    if (rows && !(rows->marks & aField)) {
        if (step.indexes) checkCountFor(*rows, indexes);
        return writeRows(*report, *rows, indexes, value);
    }
    const std::u16string attribute = attributeAt(from, step);
    const Text mistake = vxModifyInstance(*report, attribute + u" = " + statementValue(value));
    checkPinned();
    // The text that the change returns describes why it failed, so it is passed on in the
    // exception.
    if (mistake.given()) throw PathMistake(PathMistake::failed, mistake);
}

/*
 * Runs the statements of a text in order and lets act() deal with their consequences together
 * afterwards. The name at the start of a statement decides whether it changes an attribute, runs a
 * word such as `create`, or applies to many objects. For a dynamic crosstab the statements work on
 * its definition, and each change is either repeated for the generated objects or makes the
 * crosstab be generated again. If a run leaves lists for another definition, that definition is
 * made, and the next run goes on at the position where the scanner stopped.
 */
#include "engine/props/modify.h"

#include "engine/data/nest.h"
#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/props/delegates.h"
#include "engine/props/modify_request.h"
#include "engine/props/statements.h"
#include "engine/props/texts.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

namespace {

// Notes the same change for the copies of the object that are in the crosstab. If the value is an expression, this is
// not possible, because each copy uses other column names. It is not possible either if no copy has a name. In both
// cases the crosstab is made again.
void carryToCopies(ModifyRequest& change, std::u16string_view attribute, std::u16string_view value) {
    const std::vector<Text> copies = propertyState(change.owner).crosstab->copiesOf(change.owner, *change.object);
    if (copies.empty() || value.find(u'\t') != value.npos || value.find(u"~t") != value.npos) {
        change.carried = false;
        return;
    }
    // `value` is the source text after the attribute name, so it already contains the equals sign.
    // For `price.color=255` with the copies price_1 and price_2, this adds `price_1.color=255
    // price_2.color=255 `. The final space separates it from what later statements add.
    for (const Text& copy : copies)
        if (change.owner.objectNames.contains(copy))
            change.forCopies.append(copy).append(u".").append(attribute).append(value).append(u" ");
}

Outcome changeNamed(ModifyRequest& change, const TakenName& name) {
    change.object = name.object ? name.object : objectShowing(change.target, name.column);
    change.column = name.column;
    const FoundAttribute found = findAttribute(change.target, name);
    change.setupLabels |= name.object && change.target.processing == Processing::label;
    // Noted before the value is read, so that the text between here and the later position is
    // exactly what the statement assigned.
    const std::size_t from = change.scanner().position();
    const Outcome outcome = changeAttribute(change, found.subject, found.entry);
    if (outcome == Outcome::done && change.crosstab() && change.carried && change.object) {
        const std::size_t end = change.scanner().position();
        carryToCopies(change, name.attribute, change.scanner().source().substr(from, end - from));
    }
    return outcome;
}

Outcome changeReport(ModifyRequest& change, std::u16string_view attribute) {
    const FoundAttribute found = findReportAttribute(change.target, change.scanner(), attribute);
    change.index = found.index;
    return changeAttribute(change, found.subject, found.entry);
}

Outcome runStatements(ModifyRequest& change);

// "*.color=255": runs the rest of the text for each named object in the bands. If a statement fails, for example
// because the object does not have the attribute, the rest is skipped for this object. Without a window, nothing is
// changed.
Outcome changeAll(ModifyRequest& change) {
    Scanner& scanner = change.scanner();
    if (!scanner.accept(u'*') || !scanner.accept(u'.') || scanner.atEnd()) return Outcome::failed;
    // `finished` ends the loop in runStatements() although text is left, and it does not count as
    // a mistake, because only `failed` produces an error text.
    if (!viewOf(change.owner).hasWindow(change.owner)) return Outcome::finished;
    const std::u16string rest(scanner.takeRest());
    std::vector<Text> names;  // a copy, because the statements may create and destroy objects
    forEachObject(change.target, [&](const VX_GOB& object) {
        if (!object.name.empty()) names.push_back(object.name);
    });
    for (const Text& name : names) {
        if (!change.target.objectNames.contains(name)) continue;
        // For an object called title and the rest `color=255`, the text is `title.color=255`.
        const std::u16string text = std::u16string(name) + u"." + rest;
        const Scanner outer = std::exchange(scanner, Scanner(text));
        runStatements(change);
        scanner = outer;
    }
    return Outcome::finished;
}

Outcome runWord(ModifyRequest& change, std::u16string_view word) {
    static constexpr struct {
        std::string_view word;
        Outcome (*run)(ModifyRequest&);
    } statements[] = {{"create", createStatement}, {"destroy", destroyStatement}, {"table", tableStatement}};
    const auto statement = std::ranges::find_if(statements, [&](const auto& row) { return isWord(word, row.word); });
    // Fails while the engine works with the rows, because the object may be in use. See PinnedRows.
    if (isWord(word, "destroy") && change.owner.rows.set) change.owner.rows.set->throwIfBusy();
    return statement == std::end(statements) ? Outcome::failed : statement->run(change);
}

Outcome runStatement(ModifyRequest& change) {
    using enum TakenName::Kind;
    // Cleared for each statement, so that one without an object does not seem to concern the
    // object of the statement before it.
    change.object = nullptr;
    const TakenName name = takeName(change.scanner(), change.target);
    switch (name.kind) {
        case report:
            return changeReport(change, name.attribute);
        case object:
        case column:
            return changeNamed(change, name);
        case word:
            return runWord(change, name.attribute);
        case nothing:
            // The text does not start with a name, so the only form left is the one with an
            // asterisk.
            return changeAll(change);
        default:
            return Outcome::failed;
    }
}

Outcome runStatements(ModifyRequest& change) {
    while (!change.scanner().atEnd()) {
        // A statement counts as not carried over to the crosstab until the code that runs it says
        // otherwise. A new kind of statement that ignores this flag therefore makes the crosstab
        // be generated again.
        change.carried = false;
        if (const Outcome outcome = runStatement(change); outcome != Outcome::done) return outcome;
        // Once set, this stays set for the whole run, so a single statement that could not be
        // carried over is enough.
        change.remakeCrosstab |= change.crosstab() && !change.carried;
    }
    return Outcome::done;
}

Text placeOfMistake(const Scanner& scanner) {
    const TextPlace place = scanner.place();
    return vxFormatMessage(MessageName::badSyntax,
                           {MessageValue::whole(place.line), MessageValue::whole(place.column)});
}

struct Progress {
    Scanner scanner;  // its position is after the last statement that was read
    Text error;
    std::optional<CrosstabLists> otherLists;
};

void runWithOneDefinition(VX_INSTANCE& instance, Progress& progress) {
    Operation operation(instance);
    VX_INSTANCE* const definition = propertyState(instance).crosstab->definitionOf(instance);
    // The definition is a report of its own and needs its own pin, because code of the program
    // that runs during the changes can destroy any report.
    if (definition) operation.pin(*definition);
    ModifyRequest change(instance, definition ? *definition : instance, progress.scanner.source());
    // Continues after the last statement of the run before. The whole source is kept, so the line
    // and column of a mistake refer to the complete text.
    change.scanner() = progress.scanner;
    // Set before the statements run, so the reports count as modified even if the first statement
    // fails.
    change.owner.syntaxModified = change.target.syntaxModified = true;
    // Rows that are in use count as a mistake at the present place. Earlier statements stay in
    // effect, and act() below still deals with them.
    const bool failed = [&] {
        try {
            return runStatements(change) == Outcome::failed;
        } catch (const RowsBusy&) { return true; }
    }();
    progress = {change.scanner(), failed ? placeOfMistake(change.scanner()) : Text(), change.otherLists};
    // The target is now the crosstab itself, because the names in `forCopies` are those of
    // generated objects. If the crosstab is generated again, the copies get the changes from the
    // definition, and this step is not needed.
    if (!change.remakeCrosstab && !change.forCopies.empty()) {
        ModifyRequest copies(instance, instance, change.forCopies);
        runStatements(copies);
        copies.actUnseen();
    }
    change.act();
}

Text run(VX_INSTANCE& instance, std::u16string_view text) {
    const Operation operation(instance);
    Progress progress{Scanner(text)};
    runWithOneDefinition(instance, progress);
    // Each run replaces `otherLists`, so the loop ends after the first run that asks for no other
    // definition. If the definition cannot be made, the remaining statements are not run.
    while (progress.otherLists) {
        if (!propertyState(instance).crosstab->change(instance, *progress.otherLists))
            return placeOfMistake(progress.scanner);
        checkPinned();
        runWithOneDefinition(instance, progress);
    }
    return progress.error;
}

}  // namespace

Text vxModifyInstance(VX_INSTANCE& instance, std::u16string_view text) {
    // A nested report that has already been entered keeps its row. Otherwise it is entered with
    // row 0 for the duration of the statements.
    if (!isNestedChild(instance) || instance.nest->enterCount > 0) return run(instance, text);
    EnteredReports entered;
    return entered.enter(instance, 0) ? run(instance, text) : Text();
}

// Builds a single statement from the name, an equals sign and the value in the syntax of the
// report. Modify returns a text only for a mistake, so no text means success.
bool assignAttribute(VX_INSTANCE& instance, std::u16string_view attribute, const Value& value) {
    std::u16string statement(attribute);
    statement += u'=';
    statement += valueAsSyntax(value, ColumnType::text);
    return !vxModifyInstance(instance, statement).given();
}

void assignQuietly(VX_INSTANCE& instance, std::u16string_view attribute, const Value& value) {
    const bool wasModified = instance.syntaxModified;
    assignAttribute(instance, attribute, value);
    // The assignment can run code of the program that destroys the report, so this check has to
    // come before `instance` is used again.
    checkPinned();
    instance.syntaxModified = wasModified;
}

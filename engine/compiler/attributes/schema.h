// Every attribute, declared once.
//
// A row says the name of an attribute, where its value lives, and its form: how the value is read, answered and
// written. The compiler, the syntax writer, Describe and Modify are loops over these rows. To add an attribute, add a
// row to the table of its kind in tables/, and a member for its value when it is new. Tests ask for its place in the
// written order and in the image (engine/storage/image/layout.cpp).
//
// A table also includes groups: attributes that several kinds share (fonts, pens, links …), with or without a prefix.
// A row of its own replaces one of the same name in a group.
#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CompileContext;
struct AttributeEntry;
struct VX_INSTANCE;
class Schema;

enum class Purpose : std::uint8_t { look, change, compile };
enum class Holds : std::uint8_t { attr, flag, number, text, code, other };

struct AttributePlace {
    void* (*reach)(void* owner, Purpose purpose) = nullptr;  // may find nothing when looking
    Holds holds = Holds::other;
};

// An object, band, table column or report, with the schema of its kind.
struct Subject {
    void* owner = nullptr;
    const Schema* schema = nullptr;
    VX_INSTANCE& instance;
};

enum class Form : std::uint8_t {
    // Values that may be expressions; written as "source"
    whole,   // a number, color, code
    across,  // a length in the units of the report,
    down,    // or one down the page
    real,    // also an expression without a literal
    boolean,
    wholeOrBoolean,  // a number; its expression may also tell whether something is so
    text,
    format,
    moment,
    pointer,
    expression,  // an expression alone
    list,        // of expressions
    // Plain values
    yesNo,
    yesNoAsDigit,   // answered as 1 and 0,
    yesNoAsNumber,  // and also changed so
    zeroOne,        // a flag that is written as a number
    number,
    quoted,        // "text"
    escaped,       // the same, answered with its escapes
    quotedOrWord,  // also changed by a bare word
    character,     // the first one of a "text"
    word,          // lower case
    wordAsWritten,
    choice,  // one of `words`
    links,   // arguments of a link
    own,     // the row's own functions
};

// What follows a change while the report lives; combined with |.
enum class Then : std::uint32_t {
    nothing = 0,
    carry = 1 << 0,  // what a crosstab made of the object changes too; without it the crosstab is made again
    quiet = 1 << 1,  // nobody sees it; every other change of an object paints its band again
    widenReport = 1 << 2,
    relayoutRows = 1 << 3,
    relayoutIfAutosized = 1 << 4,
    recalcAggregates = 1 << 5,
    dropPicture = 1 << 6,
    orderGrid = 1 << 7,
    layoutGrid = 1 << 8,
    rebuildGrid = 1 << 9,
    checkGrid = 1 << 10,
    newEditor = 1 << 11,
    newEditorOnSwitch = 1 << 12,
    watchPointer = 1 << 13,
    refreshCursor = 1 << 14,
    invalidate = 1 << 15,
    relayoutNow = 1 << 16,  // within the statement
    setupPage = 1 << 17,
    setupLabels = 1 << 18,
};
constexpr Then operator|(Then a, Then b) { return Then(std::uint32_t(a) | std::uint32_t(b)); }
constexpr bool has(Then all, Then one) { return (std::uint32_t(all) & std::uint32_t(one)) != 0; }

enum class By : std::uint8_t { nobody = 0, compile = 1, describe = 2, modify = 4 };
constexpr By operator|(By a, By b) { return By(std::uint8_t(a) | std::uint8_t(b)); }
constexpr bool has(By all, By one) { return (std::uint8_t(all) & std::uint8_t(one)) != 0; }

struct Range {
    std::int64_t least = std::numeric_limits<std::int32_t>::min();
    std::int64_t most = std::numeric_limits<std::int32_t>::max();
    constexpr bool holds(std::int64_t number) const { return number >= least && number <= most; }
};
constexpr Range from(int least) { return {.least = least}; }

struct Word {
    std::string_view word;
    int value;
    By refuse = By::nobody;
};

// Presentations that know an attribute, by their codes
enum class Styles : std::uint8_t {
    all = 0xFF,
    table = 1 << 1 | 1 << 4,  // grid and crosstab
    label = 1 << 2,
    richText = 1 << 7,
    notLabel = all & ~label,
    notCrosstab = all & ~(1 << 4),
};
constexpr Styles operator&(Styles a, Styles b) { return Styles(std::uint8_t(a) & std::uint8_t(b)); }
template <class Processing>
constexpr bool knows(Styles styles, Processing presentation) {
    return (static_cast<unsigned>(styles) >> static_cast<unsigned>(presentation) & 1) != 0;
}

// What Describe does when the part that would hold the value does not exist.
enum class Missing : std::uint8_t { answers, answersAndFails, fails };

// What few rows need. Designators keep this order.
struct AttributeOptions {
    By refuse = By::nobody;
    bool listed = true;        // by ATTRIBUTES
    bool required = false;     // the statement fails without it, except in rich text
    bool switchFirst = false;  // the edit style changes even when the value then fails
    bool lenient = false;      // Modify skips a bad value and succeeds; the compiler never does
    Range range{};
    Range compileRange = range;  // when the compiler takes others
    Styles styles = Styles::all;
    bool ignoredElsewhere = false;       // Modify then leaves the value unread and succeeds
    bool indexed = false;                // a number in parentheses may follow the name
    std::string_view absent = "?";       // Describe: there is no value
    std::string_view noPart = "?";       // the column has another edit style …
    Missing missing = Missing::answers;  // … or the part does not exist
    std::string_view noObject = "?";     // no object shows the column
    std::span<const Word> words{};       // Form::choice
    const char* sameAs = nullptr;        // a second name: skipped by every walk
    bool (*compile)(CompileContext&, Subject, const AttributeEntry&) = nullptr;    // in place of what the form says
    void (*write)(std::u16string& out, Subject, const AttributeEntry&) = nullptr;  // its whole item
    bool written = true;  // false: a definition that is written back leaves it out
};

struct Attribute {
    std::string_view name;  // lower case, without the prefix of its group
    AttributePlace place;
    Form form;
    Then then = Then::nothing;
    AttributeOptions more{};
};

struct AttributeTable;

struct AttributeGroup {
    std::string_view prefix;
    AttributePlace place;
    const AttributeTable& table;
    By refuse = By::nobody;  // for all of its rows
    Then then = Then::nothing;
    bool listedApart = false;  // ATTRIBUTES names it behind the rows of the kind
    bool borrowed = false;     // the values belong to something else, which whoever finds them has to look up
};

// The order of the written statement. An item is the exact text with "@" for the value; a bare name means `name=@ `. A
// name that ends with "." writes a group in the group's own order.
enum class When : std::uint8_t {
    set,      // what was given: yes, not 0
    always,   // also no and 0, unless the part that holds it does not exist
    no,       // only when off
    several,  // more than one
};
struct WrittenItem {
    std::string_view item;
    When when = When::set;
    Styles styles = Styles::all;  // other presentations leave it out
    constexpr WrittenItem(std::string_view ofItem, When atWhen = When::set, Styles inStyles = Styles::all)
        : item(ofItem), when(atWhen), styles(inStyles) {}
    constexpr WrittenItem(const char* ofItem) : item(ofItem) {}
};

struct AttributeTable {
    std::string_view statement;
    std::span<const Attribute> rows;
    std::span<const AttributeGroup> groups{};
    std::span<const WrittenItem> order{};
};

const AttributeGroup* groupCalled(const AttributeTable& table, std::string_view name);  // for items that end with "."
std::string nameIn(const WrittenItem& written);                                         // lower case

// A row as a kind of object has it: with its whole name and the way to its value.
struct AttributeEntry {
    std::string name;
    const Attribute* attribute = nullptr;
    std::vector<const AttributeGroup*> path;  // from the object inwards
    By refuse = By::nobody;
    Then then = Then::nothing;
    int index = 0;
    int part = 0;  // in the list of ATTRIBUTES: the rows of the kind, then each group that is listed apart
    bool borrowed = false;

    void* reach(void* owner, Purpose purpose) const;
    template <class Type>
    const Type* look(void* owner) const {
        return static_cast<const Type*>(reach(owner, Purpose::look));
    }
};

// An item of the written statement, found once for all objects of the kind.
struct WrittenEntry {
    int entry;  // its index
    When when;
    Styles styles;
    std::u16string before, after;  // what stands around the value
};

class Schema {
public:
    explicit Schema(const AttributeTable& table);

    const AttributeTable& table() const { return table_; }
    std::span<const AttributeEntry> entries() const { return entries_; }  // sorted by name
    std::span<const WrittenEntry> written() const { return written_; }    // in the order of the statement
    int parts() const { return parts_ + 1; }
    const AttributeEntry* find(std::u16string_view name) const;  // in any case
    const AttributeEntry* find(std::string_view name) const;     // lower case

    // What is wrong with the tables: names declared twice, written items that name nothing.
    std::vector<std::string> faults() const;

private:
    void add(const AttributeTable& table, const AttributeEntry& group);
    void arrange(const AttributeTable& table, const std::string& prefix, Styles styles);

    const AttributeTable& table_;
    std::vector<AttributeEntry> entries_;
    std::vector<WrittenEntry> written_;
    int parts_ = 0;
    std::vector<std::string> doubled_;
};

template <class Visit>  // each value of an object; none of its second names
void forEachEntry(const Schema& schema, Visit visit) {
    for (const AttributeEntry& entry : schema.entries())
        if (!entry.attribute->more.sameAs) visit(entry);
}

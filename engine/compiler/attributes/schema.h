// Tables of attributes, in which each row declares an attribute.
//
// A row has the name of an attribute, the location of its value, and its form: how the value is read, written, and
// returned by Describe. The compiler, the writer of definitions, Describe and Modify are loops over these rows. To add
// an attribute, add a row to the table of its kind in tables/, and a member for its value if there is none. If
// definitions can contain it, tests fail until you have also added its name to the order in which definitions are
// written (AttributeTable::order), and to the fields of stored files (engine/storage/image/layout.cpp).
//
// A table can include groups: attributes that several kinds of objects share (fonts, pens, links …), with or without a
// prefix. If the table has a row with the same name, this row replaces the one of the group.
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

// Where a value is stored. Some values are in a part that not every object has, such as a link.
struct AttributePlace {
    // Returns the address of the value. If the object lacks the part that contains the value, `purpose` decides whether
    // this part is created or the result is null.
    void* (*reach)(void* owner, Purpose purpose) = nullptr;
    Holds holds = Holds::other;
};

// What attributes belong to, such as an object, a band, a table column or the whole report, with their schema.
struct Subject {
    void* owner = nullptr;
    const Schema* schema = nullptr;
    VX_INSTANCE& instance;
};

enum class Form : std::uint8_t {
    // The forms from `whole` to `list` are for values that can be expressions. Definitions have all of these values in
    // quotes, even plain numbers.
    whole,   // a whole number, which can also stand for a color or for an alignment
    across,  // a horizontal position or length in units of the report
    down,    // a vertical position or length in units of the report
    // A number. In most forms, an expression has to come after a literal and a tab. In this form, the text can also be
    // only an expression.
    real,
    boolean,
    wholeOrBoolean,  // a number; its expression can also be a boolean
    text,
    format,
    moment,
    pointer,
    expression,  // only an expression, never a plain value
    list,        // a list of expressions
    // The forms from `yesNo` to `links` are for plain values. Only the arguments in `links` can be expressions.
    yesNo,
    yesNoAsDigit,   // Describe returns 1 or 0
    yesNoAsNumber,  // Describe returns 1 or 0, and Modify takes a number
    zeroOne,        // a flag that is a number everywhere, even in definitions
    number,
    quoted,        // "text"
    escaped,       // "text"; Describe returns it with escapes
    quotedOrWord,  // like `escaped`, but Modify also takes a word without quotes
    character,     // a text; Modify keeps only its first character
    word,          // a word, which is converted to lower case
    wordAsWritten,
    choice,  // one of `words`
    links,   // arguments of a link
    own,     // no common rules, because the attribute has functions of its own
};

// What has to be done after a value was changed in a live report. Can be combined with |.
enum class Then : std::uint32_t {
    nothing = 0,
    // If an attribute with this flag is changed in the definition of a crosstab, Modify can make the same change in the
    // objects that the crosstab has copied from there. If an attribute of an object lacks this flag, Modify makes the
    // whole crosstab again.
    carry = 1 << 0,
    quiet = 1 << 1,  // the object need not be repainted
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
    relayoutNow = 1 << 16,  // before the next statement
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

// A set of presentation styles, with one bit for each Processing.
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

// What Describe does if an object lacks the optional part to which an attribute belongs, such as a link.
enum class Missing : std::uint8_t { answers, answersAndFails, fails };

// Options that few attributes need. Designators have to be in this order.
struct AttributeOptions {
    By refuse = By::nobody;
    bool listed = true;  // whether the list that "attributes" returns contains it
    // Whether the statement fails without this attribute. There is one exception: fields of a rich text report need no
    // position and no size, because they are part of the text.
    bool required = false;
    bool switchFirst = false;  // the edit style changes even if the value is then refused
    bool lenient = false;      // Modify ignores a value that it can read but that is not valid, instead of failing
    Range range{};
    Range compileRange = range;  // the range for the compiler, if it is another one
    Styles styles = Styles::all;
    // Whether Modify ignores the attribute in reports that have none of the `styles`. Otherwise Modify fails there. If
    // it ignores the attribute, it does not skip the value, but tries to read it as the next statement.
    bool ignoredElsewhere = false;
    bool indexed = false;           // a number in parentheses may follow the name
    std::string_view absent = "?";  // returned by Describe if there is no value
    // Returned by Describe if the object lacks the optional part to which the attribute belongs.
    std::string_view noPart = "?";
    Missing missing = Missing::answers;
    std::string_view noObject = "?";  // returned by Describe if no object shows the column
    std::span<const Word> words{};    // Form::choice
    const char* sameAs = nullptr;     // for an alias: the main name of the attribute
    // Reads the value from a definition, in place of the function for its `Form`.
    bool (*compile)(CompileContext&, Subject, const AttributeEntry&) = nullptr;
    // Writes the attribute into a definition. The function has to write the name, too, and not only the value.
    void (*write)(std::u16string& out, Subject, const AttributeEntry&) = nullptr;
    bool written = true;  // false if definitions are written without it
};

struct Attribute {
    std::string_view name;  // in lower case, without the prefix of its group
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
    By refuse = By::nobody;  // which of the compiler, Describe and Modify refuse all attributes of the group
    Then then = Then::nothing;
    // Whether this group is at the end of the list of names that Describe returns for "attributes".
    bool listedApart = false;
    bool borrowed = false;  // the values are in the table column that the object shows
};

// Which values of an attribute are written into a definition.
enum class When : std::uint8_t {
    set,  // if it has a value; flags and numbers have none if they are "no" or 0
    // Even if the value is "no", 0 or a missing text. But the attributes of an optional part, such as a link, are left
    // out if the object does not have this part.
    always,
    no,       // only if it is "no"
    several,  // only if it is a number greater than 1
};
// An entry of AttributeTable::order, the order in which a statement is written. Usually it is the name of an attribute,
// which is written as `name=@ `, with the value in place of "@". If the entry itself contains "@", it is written
// without the additional "=" and space. An entry such as "font." is the name of a group with a "." at its end. The
// attributes of the group are written in the order that its own table has.
struct WrittenItem {
    std::string_view item;
    When when = When::set;
    Styles styles = Styles::all;  // with other styles, it is left out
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

// Finds the group for an entry of AttributeTable::order such as "font.". Returns null if there is no such group.
const AttributeGroup* groupCalled(const AttributeTable& table, std::string_view name);
// The name of the attribute, in lower case.
std::string nameIn(const WrittenItem& written);

// An attribute of one kind of object. Consists of the attribute's row in an AttributeTable, its full name, and the path
// to its value.
struct AttributeEntry {
    std::string name;
    const Attribute* attribute = nullptr;
    std::vector<const AttributeGroup*> path;  // the groups around the attribute, outermost first
    By refuse = By::nobody;
    Then then = Then::nothing;
    int index = 0;
    // Where Describe lists the attribute. Most attributes are in part 0 of the list. The attributes of an
    // AttributeGroup with `listedApart` are in a part of their own. These parts count from 1.
    int part = 0;
    bool borrowed = false;

    void* reach(void* owner, Purpose purpose) const;
    template <class Type>
    const Type* look(void* owner) const {
        return static_cast<const Type*>(reach(owner, Purpose::look));
    }
};

// A WrittenItem with its attribute, prepared so that writing an object is fast.
struct WrittenEntry {
    int entry;  // index in Schema::entries()
    When when;
    Styles styles;
    std::u16string before, after;  // the text around the value
};

class Schema {
public:
    explicit Schema(const AttributeTable& table);

    const AttributeTable& table() const { return table_; }
    std::span<const AttributeEntry> entries() const { return entries_; }  // sorted by name
    // In the order in which definitions are written.
    std::span<const WrittenEntry> written() const { return written_; }
    int parts() const { return parts_ + 1; }
    const AttributeEntry* find(std::u16string_view name) const;  // ignores case
    const AttributeEntry* find(std::string_view name) const;     // the name must be in lower case

    // Mistakes in the table: names that are declared twice, and entries of AttributeTable::order that name neither an
    // attribute nor a group.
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

// Visits each attribute, but not its aliases (AttributeOptions::sameAs).
template <class Visit>
void forEachEntry(const Schema& schema, Visit visit) {
    for (const AttributeEntry& entry : schema.entries())
        if (!entry.attribute->more.sameAs) visit(entry);
}

// Images, the binary form of definitions. Other programs read and write them, so the positions of their values are
// fixed. Whatever an image contains, it must give a report or be refused.
#include "engine/storage/image/image.h"

#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/tree.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

// The text stops inside table(...), so a test can append further properties of the table, and has
// to add the closing parenthesis itself. The columns are numbered from 1: fruit, price, tax, day.
const std::string table =
    R"(release 10; table(column=(type=char(10) key=yes name=fruit dbname="t.fruit") )"
    R"(column=(type=number name=price dbname="t.price") column=(type=decimal(2) name=tax dbname="t.tax") )"
    R"(column=(type=date name=day dbname="t.day") )";
// This covers the band and the rectangle that most objects below share. It ends with a space, so
// that more properties can follow directly.
const std::string place = R"(band=detail x="1" y="2" width="30" height="4" )";

// A definition that does not compile is reported with its text and the error, but the test goes on
// and gets a null pointer. Callers dereference the result at once, so they must pass a definition
// that compiles.
std::unique_ptr<VX_INSTANCE> compiled(const std::string& text) {
    CompiledReport report = compileText(fromUtf8(text));
    EXPECT_TRUE(report.instance) << text << "\n" << toUtf8(report.error);
    return std::move(report.instance);
}

std::string syntaxOf(VX_INSTANCE& instance) { return toUtf8(vxWriteSyntax(instance)); }

std::string rowsOf(const VX_INSTANCE& instance) {
    std::string text;
    for (const auto& row : instance.table->storedRows)
        for (const Value& value : row) {
            if (const auto* characters = std::get_if<Text>(&value)) text += toUtf8(*characters);
            if (const auto* number = std::get_if<double>(&value)) text += std::to_string(*number);
            if (const auto* decimal = std::get_if<VX_DECIMAL>(&value)) text += toUtf8(plainText(*decimal));
            if (const auto* date = std::get_if<VX_DATETIME>(&value))
                text += toUtf8(plainText(*date, DateTimeMode::date));
            text += ",";
        }
    return text;
}

// Reads numbers from an image, the binary form of a definition. A position counts from the beginning of the image, or
// of one of its blocks. The first block has the number 1.
struct Image {
    explicit Image(const std::string& text) : bytes(vxSerialWriteInstance(*compiled(text))) {
        // The blocks follow a header of 12 bytes, and each has its length in the 4 bytes before
        // it. With a first block of 998 bytes, its contents begin at 16, the next length is at 12
        // + 4 + 998 = 1014, and the second block begins at 1018.
        for (std::size_t at = 12; at < bytes.size(); at += 4 + number<std::uint32_t>(at)) begins.push_back(at + 4);
    }
    // Copies the bytes, because a number need not be aligned: the length after a block of 998
    // bytes is at 1014, which is no multiple of 4. The bytes are taken in the order of this
    // machine, and the position is not checked.
    template <class Number = std::uint32_t>
    Number number(std::size_t at) const {
        Number value;
        std::memcpy(&value, bytes.data() + at, sizeof value);
        return value;
    }
    // Blocks refer to each other by number, so calls can be nested to follow a reference. A
    // reference to block 0 or to one behind the last makes at() throw, which fails the test. The
    // offset is not checked against the length of the block.
    template <class Number = std::uint32_t>
    Number in(std::uint32_t block, std::size_t offset) const {
        return number<Number>(begins.at(block - 1) + offset);
    }
    std::uint32_t sizeOf(std::uint32_t block) const { return number(begins.at(block - 1) - 4); }
    // Reads up to the terminating zero, so the block must contain one at or after the offset.
    std::u16string text(std::uint32_t block, std::size_t offset = 0) const {
        return reinterpret_cast<const char16_t*>(bytes.data() + begins.at(block - 1) + offset);
    }
    std::vector<std::byte> bytes;
    // The positions of the contents, behind the lengths. Block n is at index n - 1.
    std::vector<std::size_t> begins;
};

TEST(Image, ofACompiledDefinitionHasItsValuesAtFixedPositions) {
    // Both text objects have the same color expression, so that the test can see whether they
    // share one attribute. The ~t in the definition stands for a tab, which separates the fixed
    // value 5 from the expression.
    const Image image(table + ") orvex(units=2 print.margin.left=77 print.copies=3) detail(height=55) text(name=t " +
                      place + R"(text="Hi" color="5~tprice + 1") text()" + place +
                      R"(text="Ho" color="5~tprice + 1"))");
    // The eighth byte belongs to the signature and tells the byte order: 0 here, 1 in an image
    // that stores the highest byte first.
    EXPECT_EQ(std::memcmp(image.bytes.data(), "KVX1000\0", 8), 0);
    // The stored number of blocks must match the number found by going from length to length.
    EXPECT_EQ(image.number(8), image.begins.size());
    EXPECT_EQ(image.sizeOf(1), 998u);
    EXPECT_EQ(std::memcmp(image.bytes.data() + image.begins[0], "kvx", 4), 0);
    EXPECT_EQ(image.in<std::uint16_t>(1, 270), 2);  // units
    EXPECT_EQ(image.in(1, 416), 77u);               // left margin
    EXPECT_EQ(image.in<std::uint16_t>(1, 442), 3);  // copies

    const std::uint32_t columns = image.in(1, 28);
    // The fixed part of 272 bytes is followed by 64 bytes for each entry. There are five entries
    // for four columns, because entry 0 comes before the first column. Column n is therefore at
    // 272 + n * 64.
    EXPECT_EQ(image.sizeOf(columns), 272u + 5 * 64);
    EXPECT_EQ(image.in<std::uint16_t>(columns, 234), 5);
    EXPECT_EQ(image.text(image.in(columns, 272 + 64 + 12)), u"fruit");
    EXPECT_EQ(image.in(columns, 272 + 64 + 52), 11u);  // the length of char(10), with a terminator
    EXPECT_EQ(image.in(columns, 272 + 2 * 64 + 52), 8u);

    // The objects of a band form a chain. The band refers to the first one at 16 and to the last
    // one at 20, and each object refers to the next at 0 and back to its band at 16. With two
    // objects, the second is also the last.
    const std::uint32_t detail = image.in(1, 40), first = image.in(detail, 16), second = image.in(first, 0);
    EXPECT_EQ(image.sizeOf(detail), 64u);
    EXPECT_EQ(image.in(detail, 8), 55u);
    EXPECT_EQ(image.in(detail, 20), second);
    EXPECT_EQ(image.sizeOf(first), 104u);
    EXPECT_EQ(image.text(image.in(first, 8)), u"t");
    EXPECT_EQ(image.in(first, 16), detail);
    EXPECT_EQ(image.in<std::uint16_t>(first, 32), 7);  // the code for text objects

    const std::uint32_t color = image.in(first, 48);  // both objects refer to the same attribute
    EXPECT_EQ(image.in(second, 48), color);
    EXPECT_EQ(image.in<std::uint16_t>(color, 0), 36);
    EXPECT_EQ(image.text(image.in(color, 4)), u"5\tprice + 1");
    EXPECT_EQ(image.in(color, 20), 5u);
    // The attribute refers to the top of its expression tree, and the sum refers to its two
    // operands at 4 and 8. The operand price holds its column number, 2, and the constant is
    // stored as a double.
    const std::uint32_t sum = image.in(color, 8), price = image.in(sum, 4), one = image.in(sum, 8);
    EXPECT_EQ(image.in<std::uint16_t>(sum, 0), 49);
    EXPECT_EQ(image.in<std::uint16_t>(price, 0), 24);
    EXPECT_EQ(image.in<std::uint16_t>(price, 4), 2);
    EXPECT_EQ(image.in<double>(one, 4), 1);
}

TEST(Image, ofACompiledDefinitionRefersToAggregatesByTheirIndex) {
    const auto field = [](const char* expression) {
        return "compute(" + place + "expression=\"" + expression + "\") ";
    };
    // Three different aggregates cover all rows: sum(price), max(price) and cumulativesum(price).
    // The second max(price) must not add another. The sum for group 1 belongs to the list of the
    // group.
    const std::string text = table + R"() group(level=1 by=("fruit")) )" + field("sum(price) + max(price)") +
                             field("max(price) * 2") + field("sum(price for group 1 distinct fruit)") +
                             field("cumulativesum(price)");
    const Image image(text);
    const std::uint32_t all = image.in(image.in(1, 28), 156), ofGroup = image.in(image.in(1, 56), 20);
    EXPECT_EQ(image.in<std::uint16_t>(all, 0), 3);
    EXPECT_EQ(image.in<std::uint16_t>(ofGroup, 0), 1);
    // Goes from the detail band to its first object and on to the next one, which shows max(price)
    // * 2. Its expression is a product, whose left operand is the aggregate.
    const std::uint32_t second = image.in(image.in(image.in(1, 40), 16), 0);
    const std::uint32_t max = image.in(image.in(image.in(second, 72), 8), 4);
    EXPECT_EQ(image.in<std::uint16_t>(max, 0), 91);
    EXPECT_EQ(image.in<std::int16_t>(max, 4), -1);
    // The index counts from 0. The sum in the first field comes before max(price), so the index is
    // 1.
    EXPECT_EQ(image.in<std::uint16_t>(max, 6), 1);

    const auto first = compiled(text), stored = vxLoaderReadImage(image.bytes);
    ASSERT_TRUE(stored);
    // The trees must be equal after reading, and each expression must also find as many aggregates
    // as before, since the image holds just their indexes.
    for (std::size_t i = 0; i < 4; ++i) {
        const Attr& before = as<VX_GOB_COMPUTE>(first->detail.objects[i].get())->expression;
        const Attr& after = as<VX_GOB_COMPUTE>(stored->detail.objects[i].get())->expression;
        EXPECT_TRUE(vxExprEqual(after->tree, before->tree)) << toUtf8(before->source);
        EXPECT_EQ(after->aggregates.size(), before->aggregates.size());
    }
    EXPECT_EQ(aggregatesOf(*stored, allRows).size(), 3u);
}

TEST(Image, ofACompiledDefinitionKeepsExpressionsOfManyKinds) {
    const char* expressions[] = {
        "1 + price + 2 + price[-1] * price.original",
        "'a' + fruit + 'b'",
        "price > 1 and price < 5 and fruit = 'x' or isselected()",
        "case(price when 1, 2 to 3 then 'a' when is > 5 then 'b' else 'c')",
        "case(price when 1 then 2)",
        "fruit in ('a', 'b', 'c')",
        "price not between 1 and 2",
        "fruit like 'a%' escape '#'",
        "if(day > 2020-01-02, today(), day)",
        "datetime(day)",
        "mid(fruit, 2)",
        "pos(fruit, 'a', 2)",
        "string(price, '0.0')",
        "getrow() + page()",
        "large(fruit, price, 1 for all)",
        "percent(price for all)",
        "lookupdisplay(fruit)",
        "profileint('a', 'b', 'c', 1)",
        "least + 1",
        "other * 2",
        "count(price for all distinct)",
        "10:30:00",
        "sum(if(price > 1, price, 0) for page)",
        "high",
    };
    for (const std::string expression : expressions) {
        // The tested expression goes into the last object. The argument least and the fields other
        // and high are there for the expressions that refer to them by name.
        const auto first =
            compiled(table + R"(arguments=(("least", number))) compute(name=other )" + place +
                     R"(expression="price") compute(name=high )" + place + R"(expression="price > 5") compute()" +
                     place + "expression=\"" + expression + "\")");
        const Attr& before = as<VX_GOB_COMPUTE>(first->detail.objects.back().get())->expression;
        // A definition can compile although one of its expressions does not. Such an expression is
        // still pending and has no result to compare, so it is reported here and the loop goes on
        // with the next one.
        if (before->pending) {
            ADD_FAILURE() << expression << " does not compile";
            continue;
        }
        const auto stored = vxLoaderReadImage(vxSerialWriteInstance(*first));
        ASSERT_TRUE(stored) << expression;
        const Attr& after = as<VX_GOB_COMPUTE>(stored->detail.objects.back().get())->expression;
        EXPECT_TRUE(vxExprEqual(after->tree, before->tree)) << expression;
        EXPECT_EQ(after->root, before->root) << expression;
        EXPECT_EQ(vxExprResultType(after->tree.get()), vxExprResultType(before->tree.get())) << expression;
    }
}

// The field `holds` is a condition. After the definition was stored, CASE can still compare the field with a number.
TEST(Image, keepsCaseExpressionsThatCompareAConditionWithANumber) {
    // The second raw string needs the delimiter _, because its text contains a parenthesis
    // followed by a quotation mark, which would end a plain raw string.
    const auto stored = vxLoaderReadImage(
        vxSerialWriteInstance(*compiled(table + ") compute(name=holds " + place + R"(expression="1 = 1") compute()" +
                                        place + R"_(expression="case(holds when 1 then 'one' else 'other')"))_")));
    ASSERT_TRUE(stored);
    const EvaluationRow row(*stored, 0);
    // The condition 1 = 1 is true and must count as equal to the number 1, so CASE takes its first
    // branch.
    EXPECT_EQ(vxEvalExprText(*stored, as<VX_GOB_COMPUTE>(stored->detail.objects[1].get())->expression), u"one");
}

// The image is the binary form of a definition. It must also keep the parts that are not attributes: the select and its
// arguments, data, groups, bands and rich text.
TEST(Image, keepsWholeDefinitions) {
    // Each text closes the table itself. Where orvex(...) has to stand before the table,
    // substr(11) removes the 11 characters of "release 10;" from the shared text, and the new text
    // supplies them again.
    const std::string texts[] = {
        table + R"(retrieve="select 'Ā', :least from t where ':no' < :least" arguments=(("least", number) ("all", )"
                R"(stringlist)) insert.method="i" insert.method.type=SP insert.method.arguments=(("a", )"
                R"(column=("fruit", orig, inout)), ("b", compute=("c")) ("d", expression=("1 + 1")) ("e", )"
                R"(unused)) delete.method="d" updatewhere=2 updatekeyinplace=yes retrieve.asneeded=yes )"
                R"(data.storage=disk sort="price D, upper(fruit) A" filter="price > 1" language="l") )"
                R"(data("a", 1.5, -2.25, 2007-01-31 null -2 null null))",
        table +
            R"(procedure="exec p" update="t" sort="unknown A") )"
            R"(group(level=2 header.height=1 trailer.height=2 by=(2) newpage=yes trailer.color="3" sort="price A") )"
            R"(group(level=1 header.height=3 by=("fruit", "price") resetpagecount=yes) header[2](height=4) )"
            R"(text(text="a" )" +
            place +
            R"() text(text="b" x="1" y="1" width="1" height="1" band=trailer.2) )"
            R"(sparse(names="fruit"))",
        table + R"() export.xhtml(usetemplate="a" template=(name="a" xhtml="<a/>") template=(name="b")) )"
                R"(import.xml(trace=yes tracefile="f"))",
        table + R"() export.xml(headgroups="0~tprice > 1" metadatatype=2 template=(name="a" comment="c" encoding="e" )"
                R"(xml="<a/>" options="o")) export.pdf(method=1 xslfop.print="1") htmlgen() )"
                R"(htmlgen(selflink="s" selflinkargs="a='1'|b='price'" pagesize="3"))",
        R"(release 10; orvex(processing=7 richtext.initialfile="f" richtext.toolbar=yes) )" + table.substr(11) +
            R"() detail(text="d") header(text="h") column(id=2 name=n) compute(name=a expression="price") )"
            R"(compute(name=b expression="a + 1"))",
        "release 10; orvex(processing=4 crosstab.dynamic=yes) " + table.substr(11) +
            R"(crosstabdata="x" crosstabdata(2)="z") crosstab(band=foreground columns="fruit" rows="price" )"
            R"_(values="sum(price for crosstab)" sourcenames="a, b, c, d"))_",
    };
    for (const std::string& text : texts) {
        const auto first = compiled(text);
        first->print.copies = 1;  // a report from an image prints at least one copy
        const std::vector<std::byte> image = vxSerialWriteInstance(*first);
        const auto stored = vxLoaderReadImage(image);
        ASSERT_TRUE(stored) << text;
        // Writing the loaded report again must give the same bytes. This alone would not show a
        // value that is missing from both images, so the syntax and the rows are also compared
        // with those of the compiled report.
        EXPECT_TRUE(vxSerialWriteInstance(*stored) == image) << text;
        EXPECT_EQ(syntaxOf(*stored), syntaxOf(*first));
        EXPECT_EQ(rowsOf(*stored), rowsOf(*first));
        EXPECT_EQ(stored->table->keyColumns, first->table->keyColumns);
        // Serves as the projection for both ranges, so the columns are compared by their lengths.
        // Ranges with different numbers of columns are not equal either.
        constexpr auto length = &VX_COLUMN_DESC::length;
        EXPECT_TRUE(std::ranges::equal(stored->table->columns, first->table->columns, {}, length, length)) << text;
        EXPECT_EQ(stored->table->sql.pieces.size(), first->table->sql.pieces.size());
        EXPECT_EQ(stored->objectNames.size(), first->objectNames.size());
        EXPECT_EQ(stored->rightmostEdge, first->rightmostEdge);
    }
}

// The binary form of a definition, written by a machine that stores the highest byte first.
TEST(Image, isReadInEitherByteOrder) {
    std::vector<std::byte> bytes(12);
    // Writes the highest byte first on any machine: 0x1234 with a width of 4 becomes 00 00 12 34.
    const auto put = [&](std::size_t at, std::uint32_t value, int width) {
        for (int i = 0; i < width; ++i) bytes[at + i] = static_cast<std::byte>(value >> 8 * (width - 1 - i));
    };
    std::memcpy(bytes.data(), "KVX1000\1", 8);
    put(8, 2, 4);
    // Appends a length and a block of zeros, and returns where the contents begin. The first call
    // finds 12 bytes, puts the length at 12 and returns 16. The result is a position and not a
    // pointer, so it stays valid when the vector grows.
    const auto add = [&](std::uint32_t size) {
        bytes.resize(bytes.size() + 4 + size);
        put(bytes.size() - size - 4, size, 4);
        return bytes.size() - size;
    };
    const std::size_t report = add(998);
    // Blocks are numbered in the order in which they are added, so the table has to be the second
    // one.
    put(report + 28, 2, 4);        // its table
    put(report + 270, 3, 2);       // units
    put(report + 416, 0x1234, 4);  // left margin
    put(report + 452, 1, 2);       // print columns
    put(report + 520, 1, 4);       // rows beside each other in the detail band
    const std::size_t columns = add(272 + 64);
    // The single entry is the one before the first column, so the report has no columns.
    put(columns + 234, 1, 2);
    put(columns + 260, 1, 1);

    const auto stored = vxLoaderReadImage(bytes);
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->units, DisplayUnits::thousandthsOfCentimetre);
    // Read in the wrong byte order, this margin would be 0x34120000.
    EXPECT_EQ(stored->print.marginLeft, 0x1234);
    EXPECT_EQ(stored->print.copies, 1);  // the stored number of copies to print is 0, which means 1
    EXPECT_EQ(stored->table->columnCount(), 0);
}

TEST(Image, ofACompiledDefinitionIsRefusedWhenDamaged) {
    const std::string text = table + R"() group(level=1 by=("fruit")) text()" + place + R"(text="0~tfruit + 'a'"))";
    const Image sound(text);
    // The undamaged image must be accepted. Otherwise, the refusals below would prove nothing.
    ASSERT_TRUE(vxLoaderReadImage(sound.bytes));
    // Tries every shorter length, from an empty image to one that lacks just its last byte.
    for (std::size_t length = 0; length < sound.bytes.size(); ++length)
        EXPECT_FALSE(vxLoaderReadImage(std::span(sound.bytes).first(length))) << length;

    const std::uint32_t group = sound.in(1, 56), object = sound.in(sound.in(1, 40), 16), shown = sound.in(object, 76);
    // Each change overwrites four bytes, at a position counted from the beginning of the image.
    // The old version turns KVX1000 into KVX0900 and leaves the byte for the byte order as it is.
    // Two changes make a block refer to itself, and a reader that simply followed such references
    // would never finish.
    const struct {
        const char* what;
        std::size_t at;
        std::uint32_t number;
    } changes[] = {
        {"letters", 0, 0},
        {"an old version", 3, 0x30303930},
        {"a huge count", 8, 0xFFFFFFFF},
        {"a huge block", 12, 0xFFFFFFF0},
        {"a block that is not there", sound.begins[0] + 28, 9999},
        {"another kind of block", sound.begins[0] + 28, sound.in(object, 12) + 1},
        {"a group behind itself", sound.begins[group - 1], group},
        {"an expression within itself", sound.begins[sound.in(shown, 8) - 1] + 4, sound.in(shown, 8)},
        {"an unknown kind of object", sound.begins[object - 1] + 32, 77},
    };
    for (const auto& [what, at, number] : changes) {
        // Each change starts from a fresh copy, so an image is refused for this damage and not for
        // an earlier one.
        std::vector<std::byte> damaged = sound.bytes;
        std::memcpy(damaged.data() + at, &number, sizeof number);
        EXPECT_FALSE(vxLoaderReadImage(damaged)) << what;
    }
}

}  // namespace

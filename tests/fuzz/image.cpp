// Fuzz test: any image of a report (its binary form) is refused, or gives a report that can be evaluated, written as
// text and stored again.
//
// The first byte of the input chooses a valid image. Then follow changes of eight bytes each: the position of a number,
// and the new number.
#include "engine/storage/image/image.h"
#include "engine/compiler/compile.h"
#include "engine/compiler/walk.h"
#include "engine/compiler/write.h"
#include "engine/expr/eval.h"
#include "engine/rows/rows.h"
#include "known_texts.h"

#include <vector>

namespace {

constexpr const char* definitions[] = {
    R"~(release 10; orvex(units=1 print.page.range="1") header[2](height=4)
table(column=(type=char(9) key=yes name=fruit dbname="f" validation="len(fruit) > 1")
 column=(type=number name=price dbname="p") column=(type=date name=day dbname="d") column=(type=blob name=plan dbname="b")
 retrieve="select :least" arguments=(("least", number)) sort="price A" filter="price > 1" insert.method="i"
 insert.method.arguments=(("a", column=("fruit", new, in)) ("b", expression=("1")))) data("a", 1, 2007-01-02)
group(level=1 by=("fruit" 2) sort="fruit D")
compute(name=more band=detail x="1" y="1" width="9" height="9"
 expression="sum(price for group 1) + max(price) + case(price when 1, 2 to 3 then 1 else 2)")
column(band=detail id=1 x="1" y="1" width="9" height="9" ddvx.name=n ddvx.datacolumn=d ddvx.displaycolumn=s)
column(band=detail id=2 x="1" y="1" width="9" height="9" edit.format="0.0")
text(band=trailer.1 text="a~tfruit + 'a' + 'b'" x="1" y="1" width="9" height="9" html.linkargs="a='1'|b='price'")
tableblob(band=detail id=4 table="t" keyclause="k" clientname="'a'" oleclass="o" x="1" y="1" width="9" height="9"))~",
    R"~(release 10; table(column=(type=char(9) name=fruit dbname="f") column=(type=decimal(2) name=price dbname="p"))
graph(band=background x="1" y="1" width="9" height="9" category="fruit, price" values="sum(price for graph)")
report(band=detail x="1" y="1" width="9" height="9" nest_arguments=(("price") ("fruit")))
button(band=detail x="1" y="1" width="9" height="9" page="1") data("a" 1.25)
htmlgen(browser="x") export.xml(template=(name="a" xml="b")) export.xhtml(template=(name="a")))~",
    R"~(release 10; orvex(processing=7 richtext.initialfile="f") table(column=(type=number name=price dbname="p"))
detail(text="t") column(id=1 name=n inkedit.limit=3 ink.width=2) compute(name=a expression="price"))~",
};

const std::vector<std::vector<std::byte>>& images() {
    static const auto& known = *new std::vector<std::vector<std::byte>>([] {
        std::vector<std::vector<std::byte>> all;
        for (const char* text : definitions) {
            const CompiledReport report = compileText(fromUtf8(text));
            require(report.instance != nullptr);
            all.push_back(vxSerialWriteInstance(*report.instance));
            require(vxLoaderReadImage(all.back()) != nullptr);
        }
        return all;
    }());
    return known;
}

// Writes a number somewhere into a stored definition. Most of these numbers are small, because the stored numbers of
// blocks, kinds and columns are small, too.
void change(std::vector<std::byte>& image, const std::uint8_t* data) {
    std::uint32_t place, number;
    std::memcpy(&place, data, 4);
    std::memcpy(&number, data + 4, 4);
    const std::size_t width = place % 3 == 0 ? 2 : 4;
    if (place % 5 != 0) number %= 512;
    std::memcpy(image.data() + place / 15 % (image.size() - width), &number, width);
}

void evaluate(VX_INSTANCE& instance) {
    instance.rows = {std::make_shared<RowSet>(*instance.table), std::make_shared<RowView>()};
    instance.rows.set->append();
    forEachValue(instance, [&](Attr& value) {
        VX_EVAL_CONTEXT context(instance, 0);
        evalValue(value, context);
    });
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    std::vector<std::byte> image = images()[*data % images().size()];
    for (std::size_t at = 1; at + 8 <= size; at += 8) change(image, data + at);
    const auto first = vxLoaderReadImage(image);
    if (!first) return 0;
    evaluate(*first);
    const auto second = vxLoaderReadImage(vxSerialWriteInstance(*first));
    require(second != nullptr);
    require(vxWriteSyntax(*second) == vxWriteSyntax(*first));
    return 0;
}

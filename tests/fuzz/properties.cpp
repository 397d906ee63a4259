// Texts for Modify and Describe, one below the other, against a live report. Whatever they do, the report can be
// written and read again.
#include "orvex/properties.h"
#include "orvex/report.h"
#include "platform/text/encoding.h"

#include <cstdlib>
#include <string>

namespace {

constexpr const char16_t* definition =
    u"release 10; orvex(units=1) header(height=20) detail(height=30) summary(height=4)"
    u"table(column=(type=char(10) name=fruit dbname=\"fruit\") column=(type=long name=stock dbname=\"stock\")"
    u" column=(type=decimal(2) name=price dbname=\"price\") sort=\"stock A\")"
    u"data(\"Apple\", 30, 1.25, \"Plum\", null, 2)"
    u"group(level=1 header.height=5 trailer.height=5 by=(\"fruit\"))"
    u"text(name=a band=header text=\"a\" x=\"1\" y=\"1\" width=\"9\" height=\"9\")"
    u"column(name=b band=detail id=1 x=\"5\" y=\"2\" width=\"30\" height=\"4\")"
    u"compute(name=c band=summary expression=\"sum(stock for all)\" x=\"0\" y=\"0\" width=\"1\" height=\"1\")";

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    const std::string all(reinterpret_cast<const char*>(data), size);
    std::size_t begin = 0;
    for (bool modifies = true; begin <= all.size(); modifies = !modifies) {
        const std::size_t end = std::min(all.find('\n', begin), all.size());
        const std::u16string text(fromUtf8(std::string_view(all).substr(begin, end - begin)));
        vxStgFree(report, modifies ? vxModify(report, text.c_str()) : vxDescribe(report, text.c_str()));
        begin = end + 1;
    }
    const char16_t* syntax = vxDescribe(report, u"orvex.syntax");
    const VX_HANDLE again = vxCompile(syntax, nullptr, nullptr, nullptr);
    if (!again) std::abort();
    vxFree(again);
    vxStgFree(report, syntax);
    vxFree(report);
    return 0;
}

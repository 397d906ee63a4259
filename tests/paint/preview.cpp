// The preview at any zoom shows what the printer prints: the same lines on the same pages, at the same places.
#include "engine/layout/paper.h"
#include "engine/print/print_job.h"
#include "platform/print/pdf_printer.h"
#include "platform/print/test_printer.h"
#include "report.h"

#include <cmath>

namespace {

using Texts = std::vector<Recording::DrawnText>;

Texts shownOn(VX_INSTANCE& instance, int page, int sheet) {
    LayoutTarget& target = targetOf(instance);
    target.scroll.page = page;
    target.scroll.pageLeft = sheet * vxGetHorizontalExtent(instance).pageWidth;
    Recording recording({.size = target.client});
    DeviceContext device(recording);
    vxPaint(instance, device);
    return recording.texts();
}

void comparePages(const CompiledFromText& report, int zoom) {
    const std::shared_ptr<PrintSystem> files = usePrintSystem(std::make_shared<NoPrinters>());
    const DeviceTraits traits =
        openPdfPrinter(fromUtf8(testing::TempDir() + "none.pdf"), {.paper = 9})->device().traits();
    const auto system = std::make_shared<TestPrinter>(traits);
    usePrintSystem(system);
    VX_INSTANCE& instance = report.instance();
    instance.print.preview = false;
    const auto printer = system->open(u"", u"", {.paper = 9});
    ASSERT_EQ(vxPrintJob(instance, {.printer = printer.get()}), Status::ok);

    instance.print.preview = true;
    instance.previewZoom = zoom;
    vxSetupPreviewPage(instance);
    vxLayoutBandsForClient(instance, 3000, 3000);
    const int columns = std::max(1, instance.print.columns), across = vxGetHorizontalExtent(instance).count;
    const double scale = 96.0 / traits.dotsPerInchDown * zoom / 100;
    const double middled = 2.5 + 3 * zoom / 100.0;  // paper has a single line in the middle of its box
    int page = 0;
    for (const auto& printed : system->documents.at(0).pages) {
        const Texts paper = printed->texts(), preview = shownOn(instance, page / across * columns, page % across);
        ++page;
        for (std::size_t i = 0; i < std::min(paper.size(), preview.size()); ++i) {
            const Recording::DrawnText &one = paper[i], &other = preview[i];
            ASSERT_EQ(toUtf8(other.text), toUtf8(one.text)) << "page " << page << " at " << zoom << " %";
            const double foot = (one.box.bottom + traits.printableCorner.y) * scale;
            EXPECT_NEAR(other.box.bottom, foot, middled)
                << toUtf8(one.text) << ", page " << page << " at " << zoom << " %";
        }
        ASSERT_EQ(preview.size(), paper.size()) << "page " << page << " at " << zoom << " %";
    }
    EXPECT_EQ(page, (geometryOf(instance).pageCount() + columns - 1) / columns * across);
    usePrintSystem(files);
}

class Preview : public testing::TestWithParam<std::string> {};

TEST_P(Preview, showsWhatIsPrinted) {
    const std::string database = testing::TempDir() + "preview_" + GetParam() + ".db";
    std::filesystem::remove(database);
    ASSERT_EQ(std::system(("sqlite3 " + database + " < examples/sample.sql").c_str()), 0);
    CompiledFromText report(CompiledFromText::contentOf("examples/" + GetParam() + ".orvex"));
    report.retrieve(database, 17);
    for (const int zoom : {60, 100, 150}) comparePages(report, zoom);
    std::filesystem::remove(database);
}

// Charts and letters are laid out for the pixels that they are shown in.
std::vector<std::string> examples() {
    const auto isOther = [](const std::string& name) { return name == "chart" || name == "sales" || name == "letter" || name == "statement_orders"; };
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator("examples"))
        if (file.path().extension() == ".orvex" && !isOther(file.path().stem())) names.push_back(file.path().stem());
    std::ranges::sort(names);
    return names;
}
INSTANTIATE_TEST_SUITE_P(, Preview, testing::ValuesIn(examples()), [](const auto& info) { return info.param; });

}  // namespace

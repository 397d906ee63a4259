// Lets vxDescribe return a report as HTML, XHTML, XML or XSL-FO, and the schema or DTD of its XML document.
#include "engine/export/save_as.h"
#include "engine/export/save_xml.h"
#include "engine/export/save_xslfo.h"
#include "engine/props/delegates.h"
#include "engine/web/html/generate.h"
#include "engine/web/xhtml/generate.h"

namespace {

struct PropsExportDelegateImpl final : PropsExportDelegate {
    Html html(VX_INSTANCE& instance, bool noInputForm) override {
        // The page parts are local, so the strings are moved out instead of copied. Only the title
        // and the body are passed on.
        PageParts page = vxGenerateHTMLTable(instance, {.noInputForm = noInputForm});
        return {std::move(page.title), std::move(page.body)};
    }
    std::u16string text(VX_INSTANCE& instance, Document document) override {
        // There is no default case, so a compiler can warn when an enumerator is added without a
        // document for it. A value that matches no case gives an empty string.
        switch (document) {
            case Document::xhtml:
                return describeDataXHTML(instance);
            case Document::xmlWeb:
                return describeDataXMLWeb(instance);
            case Document::xml:
                return vxDescribeDataXML(instance);
            case Document::xmlSchema:
                return vxDescribeDataXMLSchema(instance);
            case Document::xmlDtd:
                return vxDescribeDataXMLDTD(instance);
            case Document::xslFo:
                return vxRenderXSLFO(instance);
        }
        return {};
    }
};

}  // namespace

void connectExportDelegates() {
    // Static, so the object still exists after this function returns, and later requests can reach
    // it.
    static PropsExportDelegateImpl documents;
    useDocumentsOfReports(documents);
}

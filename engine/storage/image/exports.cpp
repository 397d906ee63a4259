/*
 * Stores the export and import settings of a report and restores them. fillExports() creates and
 * links the records of the export chain before it fills them, so that each has its fixed place,
 * and the templates of XML and XHTML become chains of their own below these records. readExports()
 * goes the same way back. It makes sure that the ExportState exists before it calls the two
 * loaders, which both rely on it.
 */
#include "engine/expr/node.h"
#include "engine/model/export_settings.h"
#include "engine/storage/image/parts.h"

namespace {

using XmlList = CVX_ExportDataXMLTemplateList;
using XhtmlList = CVX_ExportDataXHTMLTemplateList;
using XmlTemplate = CVX_ExportDataXMLTemplate;
using XhtmlTemplate = CVX_ExportDataXHTMLTemplate;

constexpr int exportsAt = 866, importsAt = 870;  // offsets in the record of the report
constexpr int xmlSize = 24, pdfSize = 20, xhtmlSize = 16, importSize = 8;
constexpr int firstText = 8;  // offset in a template, after the block numbers of the next and the previous template

// The position in the list decides the offset in the block: name is at 8, comment at 12 and
// options at 36. Writing and reading both use this list, so with another order the texts of stored
// images would end up in the wrong members.
constexpr Text XmlTemplate::*xmlTexts[] = {&XmlTemplate::name,           &XmlTemplate::comment,  &XmlTemplate::xml,
                                           &XmlTemplate::encoding,       &XmlTemplate::publicId, &XmlTemplate::systemId,
                                           &XmlTemplate::internalSubset, &XmlTemplate::options};
constexpr Text XhtmlTemplate::*xhtmlTexts[] = {&XhtmlTemplate::name, &XhtmlTemplate::comment, &XhtmlTemplate::xhtml};

// The settings for exports are a chain of up to three records, always in this order: XML, PDF, XHTML. If a format has
// settings, the records before its own are also written, even if they are empty. So a record can exist although its
// format has no settings. The second record contains these flags for the formats that do have settings.
enum Given : std::uint16_t { givenXml = 1, givenPdf = 2, givenXhtml = 4 };

// The size follows from the number of texts: 8 + 4 * 8 = 40 bytes for an XML template and 8 + 4 *
// 3 = 20 for an XHTML template.
template <class Template, std::size_t count>
BlockId copyTemplates(ReportWriter& out, const std::vector<Template>& templates,
                      Text Template::*const (&texts)[count]) {
    std::vector<OutBlock> blocks;
    for (const Template& each : templates) {
        blocks.push_back(newBlock(out.image, firstText + 4 * count));
        int offset = firstText;
        for (const auto text : texts) {
            blocks.back().set(offset, vxSerialCopyString(out.image, each.*text));
            offset += 4;
        }
    }
    return chained(blocks);
}

template <class Template, std::size_t count>
void readTemplates(ReportReader& in, InBlock next, std::vector<Template>& templates,
                   Text Template::*const (&texts)[count]) {
    for (; next; next = next.block(0)) {
        // Each template spends from the limit for parts, so a chain that runs in a circle comes to
        // an end.
        in.image.countParts(1);
        Template& added = templates.emplace_back();
        int offset = firstText;
        for (const auto text : texts) {
            added.*text = next.text(offset);
            offset += 4;
        }
    }
}

}  // namespace

void fillExports(ReportWriter& out, const OutBlock& report) {
    if (!out.instance.exports) return;
    const ExportState& exports = *out.instance.exports;
    std::vector<OutBlock> records;
    // If only PDF has settings, this gives two records, and the flags are 2. If only XHTML has
    // settings, there are three records, and the flags are 4.
    if (exports.xml || exports.pdf || exports.xhtml) records.push_back(newBlock(out.image, xmlSize));
    if (exports.pdf || exports.xhtml) records.push_back(newBlock(out.image, pdfSize));
    if (exports.xhtml) records.push_back(newBlock(out.image, xhtmlSize));
    report.set(exportsAt, chained(records));
    if (exports.xml) {
        out.fill(records[0], xmlExportLayout(), exports.xml.get());
        records[0].set(20, copyTemplates(out, exports.xml->templates, xmlTexts));
    }
    // A single record can only belong to XML, so it needs no flags.
    if (records.size() > 1)
        records[1].set(10, static_cast<std::uint16_t>((exports.xml ? givenXml : 0) | (exports.pdf ? givenPdf : 0) |
                                                      (exports.xhtml ? givenXhtml : 0)));
    if (exports.pdf) out.fill(records[1], pdfExportLayout(), exports.pdf.get());
    if (exports.xhtml) {
        out.fill(records[2], xhtmlExportLayout(), exports.xhtml.get());
        records[2].set(12, copyTemplates(out, exports.xhtml->templates, xhtmlTexts));
    }
    // The import settings are not part of the chain. They have their own offset in the report and
    // can exist without any export record.
    if (!exports.xmlImport) return;
    const OutBlock import = newBlock(out.image, importSize);
    out.fill(import, xmlImportLayout(), exports.xmlImport.get());
    report.set(importsAt, import.id);
}

void vxLoadExportXMLTemplateList(ReportReader& in, const InBlock& xml) {
    if (!xml) return;
    const InBlock pdf = xml.block(0, pdfSize), xhtml = pdf ? pdf.block(0, xhtmlSize) : InBlock();
    int given = pdf ? pdf.get<std::uint16_t>(10) : 0;
    // Without a second record, or if it contains no flags, every format counts as given. PDF and
    // XHTML are then still read only if their records exist.
    if (given == 0) given = givenXml | givenPdf | givenXhtml;
    ExportState& exports = *in.instance.exports;
    if (given & givenXml) {
        in.read(xml, xmlExportLayout(), &exports.xml.make());
        readTemplates(in, xml.block(20), exports.xml->templates, xmlTexts);
    }
    if (pdf && (given & givenPdf)) in.read(pdf, pdfExportLayout(), &exports.pdf.make());
    if (xhtml && (given & givenXhtml)) {
        in.read(xhtml, xhtmlExportLayout(), &exports.xhtml.make());
        readTemplates(in, xhtml.block(12), exports.xhtml->templates, xhtmlTexts);
    }
}

void vxLoadImportXMLTemplateList(ReportReader& in, const InBlock& import) {
    if (import) in.read(import, xmlImportLayout(), &in.instance.exports->xmlImport.make());
}

void readExports(ReportReader& in, const InBlock& report) {
    // Both blocks are looked up, and their sizes checked, before anything is created. If the
    // report refers to neither, the exports of the instance stay as they are.
    const InBlock exports = report.block(exportsAt, xmlSize), imports = report.block(importsAt, importSize);
    if (!exports && !imports) return;
    if (!in.instance.exports) in.instance.exports.make();
    vxLoadExportXMLTemplateList(in, exports);
    vxLoadImportXMLTemplateList(in, imports);
}

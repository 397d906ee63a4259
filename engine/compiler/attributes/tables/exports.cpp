// The attributes of exports and imports. The templates for exported XML and XHTML documents are such attributes, too.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/template_parts.h"
#include "engine/compiler/write.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <iterator>

using enum Form;
using enum Then;

namespace {

// Reads one "template=(...)" value. Each call appends its own entry to `templates`, so several
// templates in a definition keep their order. `parts` is a table that pairs the name of a part
// with the member of the entry that holds its text. "()" is accepted and gives an entry with no
// part filled in.
template <class List, const auto& parts>
bool readTemplate(CompileContext& context, Subject subject, const AttributeEntry&) {
    Scanner& scanner = context.scanner;
    auto& added = static_cast<List*>(subject.owner)->templates.emplace_back();
    if (!scanner.accept(TokenKind::open)) return false;
    while (const auto word = scanner.take(TokenKind::word)) {
        const auto part =
            std::ranges::find_if(parts, [&](const auto& each) { return isWord(word->content, each.name); });
        // An unknown name ends the reading as a failure, so a new part has to be in the `parts`
        // table before a definition may contain it.
        if (part == std::end(parts) || !scanner.accept(u'=')) return false;
        const auto text = readQuoted(scanner);
        if (!text) return false;
        // A part that occurs twice keeps the later text.
        added.*part->text = *text;
    }
    return scanner.accept(TokenKind::close);
}

// The counterpart of readTemplate. It goes through `parts`, not through the text that was read, so
// the parts come out in the order of that table whatever their order in the definition was.
template <class List, const auto& parts>
void writeTemplates(std::u16string& out, Subject subject, const AttributeEntry&) {
    for (const auto& each : static_cast<const List*>(subject.owner)->templates) {
        out += u" template=(";
        for (const auto& part : parts) {
            const Text& text = each.*part.text;
            // A part that was not given is left out altogether, which keeps it apart from one
            // given as an empty text.
            if (!text.given()) continue;
            out.append(part.name.begin(), part.name.end());
            out += u'=' + quotedText(text);
            // The test looks at the first letter only, so it also applies to any part added later
            // whose name begins with "x".
            if (!part.name.starts_with('x')) out += u' ';  // no space follows the parts named "xml" and "xhtml"
        }
        out += u')';
    }
}

using XmlList = CVX_ExportDataXMLTemplateList;
using XhtmlList = CVX_ExportDataXHTMLTemplateList;
using ImportList = CVX_ImportDataXMLTemplateList;
using Pdf = CVX_ExportDataPDF;

// With Compile and Modify refused, Describe is what remains for the rows that use this.
constexpr AttributeOptions told{.refuse = By::compile | By::modify};
// "template" and "templatecount" have the form `own`. The first brings its own functions for
// reading and writing, the second has no member behind it.
constexpr Attribute xmlExportRows[] = {
    {"usetemplate", at<&XmlList::useTemplate>, text},
    {"headgroups", at<&XmlList::headGroups>, wholeOrBoolean},
    {"includewhitespace", at<&XmlList::includeWhitespace>, wholeOrBoolean},
    {"metadatatype", at<&XmlList::metadataType>, number, nothing, {.range = {0, 2}}},
    {"savemetadata", at<&XmlList::savesMetadata>, zeroOne, nothing, {.range = {0, 1}}},
    {"template",
     at<&XmlList::templates>,
     own,
     nothing,
     {.refuse = By::modify,
      .compile = readTemplate<XmlList, xmlTemplateParts>,
      .write = writeTemplates<XmlList, xmlTemplateParts>}},
    {"templatecount", itself, own, nothing, told},
};
constexpr WrittenItem xmlExportOrder[] = {
    "useTemplate", "headGroups", "includewhitespace", {"metadatatype", When::always}, {"savemetadata", When::always},
    "template"};

constexpr Attribute xhtmlExportRows[] = {
    {"usetemplate", at<&XhtmlList::useTemplate>, text},
    {"template",
     at<&XhtmlList::templates>,
     own,
     nothing,
     {.refuse = By::modify,
      .compile = readTemplate<XhtmlList, xhtmlTemplateParts>,
      .write = writeTemplates<XhtmlList, xhtmlTemplateParts>}},
    {"templatecount", itself, own, nothing, told},
};
constexpr WrittenItem xhtmlExportOrder[] = {"useTemplate", "template"};

constexpr Attribute pdfExportRows[] = {
    {"method", at<&Pdf::method>, number, nothing, {.range = {0, 1}}},
    {"distill.custompostscript", at<&Pdf::customPostscript>, wholeOrBoolean},
    {"xslfop.print", at<&Pdf::print>, wholeOrBoolean},
};
constexpr WrittenItem pdfExportOrder[] = {{"method", When::always}, "distill.customPostScript", "xslfop.print"};

constexpr Attribute xmlImportRows[] = {
    {"usetemplate", at<&ImportList::useTemplate>, text},
    {"trace", at<&ImportList::trace>, yesNo, Then::nothing, {.noPart = "no"}},
    {"tracefile", at<&ImportList::traceFile>, quoted, nothing, {.absent = "", .noPart = ""}},
};
// The "@" stands for the value and the spaces belong to the written text.
constexpr WrittenItem xmlImportOrder[] = {"useTemplate", " trace=@", " tracefile=@ "};

}  // namespace

// These four tables stand outside the unnamed namespace because the groups of "orvex" in
// report.cpp refer to them.
const AttributeTable xmlExportTable{"export.xml", xmlExportRows, {}, xmlExportOrder};
const AttributeTable xhtmlExportTable{"export.xhtml", xhtmlExportRows, {}, xhtmlExportOrder};
const AttributeTable pdfExportTable{"export.pdf", pdfExportRows, {}, pdfExportOrder};
const AttributeTable xmlImportTable{"import.xml", xmlImportRows, {}, xmlImportOrder};

// Functions with which Describe and Modify handle the attributes for exports and web pages: settings, templates, and
// the documents themselves.
#include "engine/compiler/template_parts.h"
#include "engine/data/database/retrieve.h"
#include "engine/model/web_settings.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// Attributes whose value is a web page or another document, or a part of one. Describe adds these values to its result
// without a line break before them.

VX_INSTANCE& shownBy(const DescribeRequest& request) { return request.crosstab ? *request.crosstab : *request.target; }

template <bool noInputForm>
bool describeHtml(DescribeRequest& request, Subject, const AttributeEntry&) {
    return retrieveRest(shownBy(request)) &&
           request.append(documentsOfReports().html(shownBy(request), noInputForm).body);
}
template <PropsExportDelegate::Document document>
bool describeDocument(DescribeRequest& request, Subject, const AttributeEntry&) {
    return retrieveRest(shownBy(request)) && request.append(documentsOfReports().text(shownBy(request), document));
}
bool describeHtmlTitle(DescribeRequest& request, Subject, const AttributeEntry&) {
    return request.append(documentsOfReports().html(shownBy(request), true).title);
}

// Pages

void forgetPageSize(ModifyRequest&, Subject subject, const AttributeEntry&) {
    subject.instance.web->page.size = WebPage::notKnown;
}

// Switches "htmlgen.fourglweb" on or off. If the value cannot be read, the setting is switched off.
Outcome changeFourGlWeb(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    const Outcome outcome = changeByRow(change, subject, entry);
    if (outcome != Outcome::done && change.target.web && change.target.web->htmlGen)
        change.target.web->htmlGen->switches.fourGlWeb = false;
    return outcome;
}

// These settings have named values. Describe returns the name with an exclamation mark, such as "XMLSchema!". Modify
// takes the same text, in upper or lower case, or the index of the name in these lists, counted from 0.

constexpr std::string_view methods[] = {"Distill", "XSLFOP"}, metadataTypes[] = {"XMLNone", "XMLSchema", "XMLDTD"},
                           metadataPlaces[] = {"MetaDataInternal", "MetaDataExternal"};

template <const auto& names>
bool describeNamed(DescribeRequest& request, Subject subject, const AttributeEntry& entry) {
    const auto* code = entry.look<std::uint8_t>(subject.owner);  // also reads flags, which have the same size
    return request.answer(std::string(names[code ? *code : 0]) + '!');
}

template <const auto& names>
Outcome changeNamed(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    Scanner& scanner = change.scanner();
    const auto word = scanner.take(TokenKind::word);
    if (!word) return changeByRow(change, subject, entry);
    if (!scanner.accept(u'!')) return Outcome::failed;
    for (int code = 0; code < static_cast<int>(std::size(names)); ++code) {
        if (!sameName(word->content, fromUtf8(names[code]))) continue;
        changeTo(change, subject, entry, std::int32_t{code});
        change.follow(entry.then);
        return Outcome::done;
    }
    return Outcome::failed;
}

// Templates

template <class List>
const List* listOf(const VX_INSTANCE& instance, Block<List> ExportState::*list) {
    return instance.exports ? ((*instance.exports).*list).get() : nullptr;
}

template <auto list>
bool describeCount(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const auto* found = listOf(subject.instance, list);
    return request.answerNumber(found ? static_cast<std::int64_t>(found->templates.size()) : 0);
}

// Returns a text of a template, as in export.xml.template[2].name.
template <auto list, const auto& parts>
bool describeTemplate(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    Scanner& scanner = request.scanner;
    const auto* found = listOf(subject.instance, list);
    if (!found || found->templates.empty()) return request.answer(u"?") && false;
    if (!scanner.accept(u'[')) return true;
    const auto digits = scanner.take(TokenKind::integer);
    if (!digits || !scanner.accept(u']') || !scanner.accept(u'.')) return false;
    const auto name = scanner.take(TokenKind::word);
    const int number = std::max(1, leadingLong(digits->content));
    if (!name || static_cast<std::size_t>(number) > found->templates.size()) return false;
    for (const auto& part : parts)
        if (isWord(name->content, part.name)) return request.answer(found->templates[number - 1].*part.text);
    return false;
}

// Sets the name of the template that is used. If there is no template with this name, the setting stays as it is, but
// the statement does not fail. An empty text, or an expression that returns the name, is stored without looking for a
// template.
template <auto list>
Outcome changeUsed(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    FormValue value = readChange(change.compile, Form::text);
    const Attr* name = std::get_if<Attr>(&value);
    if (!name) return Outcome::failed;
    const Text& source = (*name)->source;
    const auto* found = listOf(subject.instance, list);
    const bool isKnown = source.empty() || source.view().find(u'\t') != std::u16string_view::npos ||
                         (found && std::ranges::any_of(found->templates, [&](const auto& each) {
                              return each.name.given() && each.name == source;
                          }));
    if (isKnown) changeTo(change, subject, entry, std::move(value));
    change.follow(entry.then);
    return Outcome::done;
}

using Document = PropsExportDelegate::Document;
constexpr auto xml = &ExportState::xml;
constexpr auto xhtml = &ExportState::xhtml;
constexpr AttributeHandler exports[] = {
    {.name = "data.html", .describe = describeHtml<false>},
    {.name = "data.htmltable", .describe = describeHtml<true>},
    {.name = "data.xhtml", .describe = describeDocument<Document::xhtml>},
    {.name = "data.xmlweb", .describe = describeDocument<Document::xmlWeb>},
    {.name = "data.xml", .describe = describeDocument<Document::xml>},
    {.name = "data.xmlschema", .describe = describeDocument<Document::xmlSchema>},
    {.name = "data.xmldtd", .describe = describeDocument<Document::xmlDtd>},
    {.name = "data.xslfo", .describe = describeDocument<Document::xslFo>},
    {.name = "htmltable.stylesheet", .describe = describeHtmlTitle},
    {.name = "htmlgen.pagesize", .after = forgetPageSize},
    {.name = "htmlgen.fourglweb", .modify = changeFourGlWeb},
    {.name = "export.pdf.method", .describe = describeNamed<methods>, .modify = changeNamed<methods>},
    {.name = "export.xml.metadatatype", .describe = describeNamed<metadataTypes>, .modify = changeNamed<metadataTypes>},
    {.name = "export.xml.savemetadata",
     .describe = describeNamed<metadataPlaces>,
     .modify = changeNamed<metadataPlaces>},
    {.name = "export.xml.usetemplate", .modify = changeUsed<xml>},
    {.name = "export.xhtml.usetemplate", .modify = changeUsed<xhtml>},
    {.name = "import.xml.usetemplate", .modify = changeUsed<xml>},
    {.name = "export.xml.templatecount", .describe = describeCount<xml>},
    {.name = "export.xhtml.templatecount", .describe = describeCount<xhtml>},
    {.name = "export.xml.template", .describe = describeTemplate<xml, xmlTemplateParts>},
    {.name = "export.xhtml.template", .describe = describeTemplate<xhtml, xhtmlTemplateParts>},
};

}  // namespace

const std::span<const AttributeHandler> exportCode = exports;

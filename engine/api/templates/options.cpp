// The options of TemplateList: settings for exports and imports, such as the template to use. Each option is an
// attribute of the report.
#include "engine/api/entry.h"
#include "engine/api/templates/objects.h"
#include "engine/props/modify.h"
#include "platform/values/number_text.h"

#include <cstdint>
#include <type_traits>

namespace {

using Option = TemplateList::Option;

enum Place : std::uint8_t {  // index of an option in TemplateList::options
    headGroups = 1,
    includeWhitespace = 2,
    metadataType = 3,
    saveMetadata = 4,
    customPostscript = 1,
    print = 2,
    method = 3,
};
constexpr int firstPlain = 3;  // options from this index on cannot be expressions

// The attribute of the report for each option of a TemplateList, by TemplateList::kind and the index of the option.
constexpr const char16_t* reportAttributes[][5] = {
    {u"orvex.export.xml.usetemplate", u"orvex.export.xml.headgroups", u"orvex.export.xml.includewhitespace",
     u"orvex.export.xml.metadatatype", u"orvex.export.xml.savemetadata"},
    {nullptr, u"orvex.export.pdf.distill.custompostscript", u"orvex.export.pdf.xslfop.print",
     u"orvex.export.pdf.method"},
    {u"orvex.export.xhtml.usetemplate"},
    {u"orvex.import.xml.usetemplate"},
};

TemplateList& listOf(IVX_ExportDataXMLTemplateListProp* of) {
    return *static_cast<TemplateList::XmlOptions*>(of)->list;
}
TemplateList& listOf(IVX_ExportDataPDFProperties* of) { return *static_cast<TemplateList::PdfOptions*>(of)->list; }

template <int place, class Face>
int getNumber(Face* of) {
    const Text& value = listOf(of).options[place].value;
    constexpr bool isYesAtFirst = place == headGroups && std::is_same_v<Face, IVX_ExportDataXMLTemplateListProp>;
    return value.given() ? leadingLong(value) : int{isYesAtFirst};
}
template <int place, class Face>
void setNumber(Face* of, int value) {
    listOf(of).options[place].value = Text(decimalText(value));
    tellOption(listOf(of), place);
}
template <int place, class Face>
const char16_t* getExpression(Face* of) {
    return given(listOf(of).options[place].expression);
}
template <int place, class Face>
void setExpression(Face* of, const char16_t* text) {
    Option& option = listOf(of).options[place];
    // An expression is stored together with a value: the one that was set before, or the default of the option.
    option.value = Text(decimalText(getNumber<place>(of)));
    option.expression = text;
    tellOption(listOf(of), place);
}

Option optionOf(const Attr& value) {
    if (!value) return {};
    const std::u16string_view text = value->source;
    const std::size_t tab = text.find(u'\t');
    if (tab == text.npos) return {value->source, {}};
    return {Text(text.substr(0, tab)), Text(text.substr(tab + 1))};
}
Option optionOf(int value) { return {Text(decimalText(value)), {}}; }

}  // namespace

const IVX_ExportDataXMLTemplateListPropTable xmlOptionsTable = {
    .GetHeadGroups = getNumber<headGroups>,
    .GetHeadGroupsExpr = getExpression<headGroups>,
    .SetHeadGroups = setNumber<headGroups>,
    .SetHeadGroupsExpr = setExpression<headGroups>,
    .GetIncludeWhitespace = getNumber<includeWhitespace>,
    .GetIncludeWhitespaceExpr = getExpression<includeWhitespace>,
    .SetIncludeWhitespace = setNumber<includeWhitespace>,
    .SetIncludeWhitespaceExpr = setExpression<includeWhitespace>,
    .GetMetadataType = getNumber<metadataType>,
    .SetMetadataType = setNumber<metadataType>,
    .GetSaveMetadata = getNumber<saveMetadata>,
    .SetSaveMetadata = setNumber<saveMetadata>,
};
const IVX_ExportDataPDFPropertiesTable pdfOptionsTable = {
    .GetMethod = getNumber<method>,
    .SetMethod = setNumber<method>,
    .GetDistillCustomPostscript = getNumber<customPostscript>,
    .GetDistillCustomPostscriptExpr = getExpression<customPostscript>,
    .SetDistillCustomPostscript = setNumber<customPostscript>,
    .SetDistillCustomPostscriptExpr = setExpression<customPostscript>,
    .GetXslfopPrint = getNumber<print>,
    .GetXslfopPrintExpr = getExpression<print>,
    .SetXslfopPrint = setNumber<print>,
    .SetXslfopPrintExpr = setExpression<print>,
};

void readOptions(TemplateList& list, const ExportState& settings) {
    using Kind = TemplateList::Kind;
    if (list.kind == Kind::xml && settings.xml)
        list.options = {optionOf(settings.xml->useTemplate), optionOf(settings.xml->headGroups),
                        optionOf(settings.xml->includeWhitespace),
                        optionOf(static_cast<int>(settings.xml->metadataType)), optionOf(settings.xml->savesMetadata)};
    else if (list.kind == Kind::pdf && settings.pdf)
        list.options = {Option(), optionOf(settings.pdf->customPostscript), optionOf(settings.pdf->print),
                        optionOf(static_cast<int>(settings.pdf->method))};
    else if (list.kind == Kind::xhtml && settings.xhtml)
        list.options = {optionOf(settings.xhtml->useTemplate)};
    else if (list.kind == Kind::xmlImport && settings.xmlImport)
        list.options = {optionOf(settings.xmlImport->useTemplate)};
}

void tellOption(const TemplateList& list, int place) {
    const char16_t* const attribute = reportAttributes[static_cast<int>(list.kind)][place];
    if (!list.report || !attribute) return;
    const Option& option = list.options[place];
    std::u16string value(option.value);
    if (option.expression.given()) (value += u'\t') += option.expression.view();
    answerHost<int>("IVX_DataTemplateList", list.report, 0, [&](VX_INSTANCE& instance) {
        const bool isPlain = place >= firstPlain;
        assignAttribute(instance, attribute, isPlain ? Value(leadingLong(value) + 0.0) : Value(Text(value)));
        return 0;
    });
}

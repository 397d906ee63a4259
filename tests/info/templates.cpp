// Design tools create and change the templates that a report uses for exports.
#include "orvex/templates.h"
#include "orvex/info.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

namespace {

std::string plain(const char16_t* text) { return text ? toUtf8(text) : "-"; }

IVX_ExportDataXMLTemplate* newTemplate(const char16_t* name, const char16_t* xml = nullptr) {
    IVX_ExportDataXMLTemplate* const made = CreateXMLTemplate();
    made->table->SetName(made, name);
    made->table->SetXML(made, xml);
    return made;
}

std::string namesFrom(IVX_DataTemplateList* list) {
    std::string names;
    auto* each = static_cast<IVX_ExportDataXMLTemplate*>(list->table->GetFirstTemplate(list));
    for (; each; each->table->GetNext(each, &each)) names += plain(each->table->GetName(each)) + " ";
    return names;
}

TEST(ExportTemplates, areLinkedLists) {
    IVX_DataTemplateList* const xml = CreateExportDataList();
    const auto* const table = xml->table;
    IVX_DataTemplateList* const pdf = table->FindById(xml, 1);
    EXPECT_EQ(table->FindById(xml, 0), xml);
    EXPECT_EQ(table->GetNext(pdf), table->FindById(xml, 2));
    EXPECT_EQ(table->GetPrev(pdf), xml);
    EXPECT_EQ(table->FindById(xml, 3), nullptr);
    EXPECT_EQ(table->GetProperties(table->GetNext(pdf)), nullptr);

    auto* const options = static_cast<IVX_ExportDataXMLTemplateListProp*>(table->GetProperties(xml));
    EXPECT_EQ(options->table->GetHeadGroups(options), 1);
    EXPECT_EQ(options->table->GetIncludeWhitespace(options), 0);

    IVX_ExportDataXMLTemplate* const b = newTemplate(u"b");
    table->SetFirstTemplate(xml, b);
    b->table->InsertBefore(b, newTemplate(u"a"));
    IVX_ExportDataXMLTemplate *const d = newTemplate(u"d"), *found = nullptr;
    b->table->InsertAfter(b, d);
    b->table->InsertAfter(b, newTemplate(u"c"));
    EXPECT_EQ(namesFrom(xml), "a b c d ");
    b->table->InsertAfter(d, b);
    EXPECT_EQ(namesFrom(xml), "a c d b ");
    d->table->FindByName(d, u"a", &found);
    EXPECT_EQ(found, nullptr);
    d->table->FindByName(static_cast<IVX_ExportDataXMLTemplate*>(table->GetFirstTemplate(xml)), u"d", &found);
    EXPECT_EQ(found, d);
    found = static_cast<IVX_ExportDataXMLTemplate*>(table->GetFirstTemplate(xml));
    found->table->Destroy(found);
    EXPECT_EQ(namesFrom(xml), "c d b ");

    IVX_DataTemplateList* const import = CreateImportDataList();
    import->table->SetFirstTemplate(import, d->table->GetImportTemplate(d));
    auto* for_import = static_cast<IVX_ImportDataXMLTemplate*>(import->table->GetFirstTemplate(import));
    EXPECT_EQ(plain(for_import->table->GetName(for_import)), "d");
    for_import->table->GetNext(for_import, &for_import);
    EXPECT_EQ(plain(for_import->table->GetName(for_import)), "b");
    EXPECT_EQ(import->table->Release(import), 0u);

    EXPECT_EQ(table->AddRef(xml), 2u);
    EXPECT_EQ(table->Release(xml), 1u);
    EXPECT_EQ(table->Release(xml), 0u);
}

TEST(ExportTemplates, ofAReportCanBeEdited) {
    const VX_HANDLE report = vxCompile(
        uR"(release 10; table(column=(type=char(9) name=fruit dbname="f")) data("Fig"))"
        u" export.xml(headgroups=\"0\ttrue\" template=(name=\"old\" comment=\"c\"))",
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    VX_INFO_CONTEXT context;
    VX_INFO_ORVEX record;
    vxInfoBegin(report, &context);
    vxInfoOrvex(&context, &record);
    IVX_DataTemplateList* const xml = record.export_templates;
    auto* const options = static_cast<IVX_ExportDataXMLTemplateListProp*>(xml->table->GetProperties(xml));
    EXPECT_EQ(options->table->GetHeadGroups(options), 0);
    EXPECT_EQ(plain(options->table->GetHeadGroupsExpr(options)), "true");

    xml->table->SetUseTemplateName(xml, u"new");  // there is no such template yet
    EXPECT_EQ(plain(vxDescribe(report, u"orvex.export.xml.usetemplate")), "?");
    auto* const old = static_cast<IVX_ExportDataXMLTemplate*>(xml->table->GetFirstTemplate(xml));
    EXPECT_EQ(plain(old->table->GetComment(old)), "c");
    IVX_ExportDataXMLTemplate* const added = newTemplate(u"new", uR"(<fruits><a __krband="detail">fruit</a></fruits>)");
    old->table->InsertAfter(old, added);
    EXPECT_EQ(plain(vxDescribe(report, u"orvex.data.xml")), "<fruits><a>Fig</a></fruits>");
    old->table->Destroy(old);
    options->table->SetMetadataType(options, 2);
    options->table->SetHeadGroupsExpr(options, nullptr);
    IVX_DataTemplateList* const pdf = xml->table->FindById(xml, 1);
    auto* const printing = static_cast<IVX_ExportDataPDFProperties*>(pdf->table->GetProperties(pdf));
    printing->table->SetXslfopPrintExpr(printing, u"1 = 1");
    IVX_DataTemplateList* const import = record.import_templates;
    import->table->SetUseTemplateName(import, u"new");

    const std::string syntax = plain(vxDescribe(report, u"orvex.syntax"));
    EXPECT_EQ(syntax.substr(syntax.find("export.xml(")),
              R"(export.xml(useTemplate="new" headGroups="0" metadatatype=2 savemetadata=0  template=(name="new" )"
              "xml=\"<fruits><a __krband=~\"detail~\">fruit</a></fruits>\"))\r\nimport.xml(useTemplate=\"new\" )\r\n"
              "export.pdf(method=0 xslfop.print=\"0\t1 = 1\" )\r\n");
    vxFree(report);
    added->table->SetName(added, u"late");
    vxInfoEnd(&context);
}

TEST(ExportTemplates, canBeEditedWithoutLosingOtherSettings) {
    const VX_HANDLE report = vxCompile(
        uR"(release 10; table(column=(type=char(9) name=fruit dbname="f")))"
        uR"(export.xml(metadatatype=1 template=(name="a")) export.pdf(method=1) export.xhtml(template=(name="p")))",
        nullptr, nullptr, nullptr);
    VX_INFO_CONTEXT context;
    VX_INFO_ORVEX record;
    vxInfoBegin(report, &context);
    vxInfoOrvex(&context, &record);
    IVX_DataTemplateList* const xml = record.export_templates;
    auto* const changed = static_cast<IVX_ExportDataXMLTemplate*>(xml->table->GetFirstTemplate(xml));
    changed->table->SetComment(changed, u"c");
    vxInfoEnd(&context);
    EXPECT_EQ(plain(vxDescribe(report, u"orvex.export.xml.metadatatype")), "XMLSchema!");
    EXPECT_EQ(plain(vxDescribe(report, u"orvex.export.pdf.method")), "XSLFOP!");
    EXPECT_EQ(plain(vxDescribe(report, u"orvex.export.xhtml.templatecount")), "1");
    vxFree(report);
}

}  // namespace

// The lists of settings by which programs read and change how a report is exported as XML, PDF or XHTML, and how XML is
// imported (orvex/templates.h). This file makes them from the settings of the report.
#include "engine/api/templates/templates.h"

#include "engine/api/entry.h"
#include "engine/api/templates/objects.h"

#include <new>
#include <utility>

namespace {

using Kind = TemplateList::Kind;
using Option = TemplateList::Option;

TemplateList& listOf(IVX_DataTemplateList* list) { return *static_cast<TemplateList*>(list); }

// Returns the number of a list for FindById. The list for imports is not connected to the others, so it can have the
// same number as one of them.
int idOf(const TemplateList& list) { return list.kind == Kind::xmlImport ? 0 : static_cast<int>(list.kind); }

IVX_DataTemplateList* findById(IVX_DataTemplateList* from, int id) {
    TemplateList* list = &listOf(from);
    while (list && idOf(*list) != id) list = list->next;
    return list;
}

void* firstTemplate(IVX_DataTemplateList* of) {
    const TemplateList& list = listOf(of);
    if (list.kind == Kind::xhtml) return static_cast<IVX_ExportDataXHTMLTemplate*>(list.xhtml);
    if (list.kind != Kind::xmlImport) return static_cast<IVX_ExportDataXMLTemplate*>(list.xml);
    return list.xml ? static_cast<IVX_ImportDataXMLTemplate*>(&list.xml->forImport) : nullptr;
}

template <class Object>
void own(TemplateList& list, Object* first) {
    for (Object* old = firstOf(list, first); old; old = old->next) old->list = nullptr;
    for (Object* each = first; each; each = each->next) {
        if (each->list) firstOf(*each->list, each) = nullptr;
        each->list = &list;
    }
    firstOf(list, first) = first;
    tellTemplates(&list);
}
void setFirstTemplate(IVX_DataTemplateList* of, void* first) {
    TemplateList& list = listOf(of);
    if (list.kind == Kind::xml)
        own(list, first ? &objectOf(static_cast<IVX_ExportDataXMLTemplate*>(first)) : nullptr);
    else if (list.kind == Kind::xhtml)
        own(list, first ? &objectOf(static_cast<IVX_ExportDataXHTMLTemplate*>(first)) : nullptr);
    else if (list.kind == Kind::xmlImport)
        list.xml = first ? &objectOf(static_cast<IVX_ImportDataXMLTemplate*>(first)) : nullptr;
}

void* propertiesOf(IVX_DataTemplateList* of) {
    TemplateList& list = listOf(of);
    if (list.kind == Kind::xml) return static_cast<IVX_ExportDataXMLTemplateListProp*>(&list.xmlOptions);
    return list.kind == Kind::pdf ? static_cast<IVX_ExportDataPDFProperties*>(&list.pdfOptions) : nullptr;
}

template <auto part>
const char16_t* getUsed(IVX_DataTemplateList* of) {
    return given(listOf(of).options[TemplateList::useTemplate].*part);
}
template <auto part>
void setUsed(IVX_DataTemplateList* of, const char16_t* text) {
    listOf(of).options[TemplateList::useTemplate].*part = text;
    tellOption(listOf(of), TemplateList::useTemplate);
}

std::uint32_t addReference(IVX_DataTemplateList* list) {
    const std::uint32_t count = ++listOf(list).references;
    if (listOf(list).next) addReference(listOf(list).next);
    return count;
}
std::uint32_t release(IVX_DataTemplateList* list) {
    if (listOf(list).next) release(listOf(list).next);
    const std::uint32_t left = --listOf(list).references;
    if (left == 0) delete &listOf(list);
    return left;
}

constexpr IVX_DataTemplateListTable listTable = {
    .FindById = findById,
    .GetFirstTemplate = firstTemplate,
    .SetFirstTemplate = setFirstTemplate,
    .GetUseTemplateName = getUsed<&Option::value>,
    .GetUseTemplateExpr = getUsed<&Option::expression>,
    .SetUseTemplateName = setUsed<&Option::value>,
    .SetUseTemplateExpr = setUsed<&Option::expression>,
    .GetNext = [](IVX_DataTemplateList* list) -> IVX_DataTemplateList* { return listOf(list).next; },
    .GetPrev = [](IVX_DataTemplateList* list) -> IVX_DataTemplateList* { return listOf(list).previous; },
    .GetProperties = propertiesOf,
    .AddRef = addReference,
    .Release = release,
};

template <class Object>
void deleteAll(Object* first) {
    while (first) delete std::exchange(first, first->next);
}

TemplateList* newExportLists() {
    auto* const xml = new TemplateList(Kind::xml);
    TemplateList* last = xml;
    for (const Kind kind : {Kind::pdf, Kind::xhtml}) {
        last->next = new TemplateList(kind);
        last->next->previous = last;
        last = last->next;
    }
    return xml;
}

std::shared_ptr<IVX_DataTemplateList> shared(TemplateList* list) {
    return {static_cast<IVX_DataTemplateList*>(list), release};
}

}  // namespace

TemplateList::TemplateList(Kind ofKind) : IVX_DataTemplateList{&listTable}, kind(ofKind) {
    xmlOptions.table = &xmlOptionsTable;
    pdfOptions.table = &pdfOptionsTable;
    xmlOptions.list = pdfOptions.list = this;
}
TemplateList::~TemplateList() {
    if (previous) previous->next = nullptr;
    if (next) next->previous = nullptr;
    if (kind == Kind::xml) deleteAll(xml);
    deleteAll(xhtml);
}

std::shared_ptr<IVX_DataTemplateList> exportListsOf(VX_INSTANCE& instance) {
    TemplateList* const xml = newExportLists();
    const ExportState settings = instance.exports ? *instance.exports : ExportState();
    for (TemplateList* list = xml; list; list = list->next) {
        readOptions(*list, settings);
        if (list->kind == Kind::xml && settings.xml) fill(*list, settings.xml->templates);
        if (list->kind == Kind::xhtml && settings.xhtml) fill(*list, settings.xhtml->templates);
        list->report = instance.handle;  // from now on, changes in the list also change the report
    }
    return shared(xml);
}

std::shared_ptr<IVX_DataTemplateList> importListOf(VX_INSTANCE& instance, IVX_DataTemplateList& exports) {
    auto* const list = new TemplateList(Kind::xmlImport);
    if (instance.exports) readOptions(*list, *instance.exports);
    list->xml = listOf(&exports).xml;
    list->report = instance.handle;
    return shared(list);
}

IVX_DataTemplateList* CreateExportDataList() {
    return guarded<IVX_DataTemplateList*>("CreateExportDataList", newExportLists);
}
IVX_DataTemplateList* CreateImportDataList() { return new (std::nothrow) TemplateList(Kind::xmlImport); }

#include "engine/api/templates/templates.h"

#include "engine/api/entry.h"
#include "engine/model/export_settings.h"
#include "engine/props/modify.h"
#include "platform/values/number_text.h"

#include <array>
#include <atomic>
#include <new>
#include <vector>

namespace {

struct ListObject;

template <class Object, class Face, class Texts>
struct TemplateObject : Face {
    Texts texts;
    Object *next = nullptr, *previous = nullptr;
    ListObject* list = nullptr;  // that it stands in
};
struct XmlTemplate final : TemplateObject<XmlTemplate, IVX_ExportDataXMLTemplate, CVX_ExportDataXMLTemplate> {
    struct ForImport : IVX_ImportDataXMLTemplate {
        XmlTemplate* itself = nullptr;
    } forImport;
};
struct XhtmlTemplate final : TemplateObject<XhtmlTemplate, IVX_ExportDataXHTMLTemplate, CVX_ExportDataXHTMLTemplate> {};

XmlTemplate& objectOf(IVX_ExportDataXMLTemplate* of) { return *static_cast<XmlTemplate*>(of); }
XhtmlTemplate& objectOf(IVX_ExportDataXHTMLTemplate* of) { return *static_cast<XhtmlTemplate*>(of); }
XmlTemplate& objectOf(IVX_ImportDataXMLTemplate* of) { return *static_cast<XmlTemplate::ForImport*>(of)->itself; }

// Lists

enum class Kind : std::uint8_t { xml, pdf, xhtml, xmlImport };
enum Place : std::uint8_t {  // of an option in its list
    useTemplate = 0,
    headGroups = 1,
    includeWhitespace = 2,
    metadataType = 3,
    saveMetadata = 4,
    customPostscript = 1,
    print = 2,
    method = 3,
};
constexpr int firstPlain = 3;  // options that are no expressions stand last
struct KindRow {
    int id;
    const char16_t* attributes[5];  // of the report
};
constexpr KindRow kinds[] = {
    {0,
     {u"orvex.export.xml.usetemplate", u"orvex.export.xml.headgroups", u"orvex.export.xml.includewhitespace",
      u"orvex.export.xml.metadatatype", u"orvex.export.xml.savemetadata"}},
    {1,
     {nullptr, u"orvex.export.pdf.distill.custompostscript", u"orvex.export.pdf.xslfop.print",
      u"orvex.export.pdf.method"}},
    {2, {u"orvex.export.xhtml.usetemplate"}},
    {0, {u"orvex.import.xml.usetemplate"}},
};

struct Option {
    Text value, expression;
};
struct ListObject final : IVX_DataTemplateList {
    explicit ListObject(Kind ofKind);
    ~ListObject();

    const KindRow& row() const { return kinds[static_cast<int>(kind)]; }

    const Kind kind;
    VX_HANDLE report = 0;  // that hears of changes
    std::array<Option, 5> options;
    ListObject *next = nullptr, *previous = nullptr;
    XmlTemplate* xml = nullptr;  // the first one
    XhtmlTemplate* xhtml = nullptr;
    struct XmlOptions : IVX_ExportDataXMLTemplateListProp {
        ListObject* list = nullptr;
    } xmlOptions;
    struct PdfOptions : IVX_ExportDataPDFProperties {
        ListObject* list = nullptr;
    } pdfOptions;
    std::atomic<std::uint32_t> references = 1;
};
ListObject& listOf(IVX_DataTemplateList* list) { return *static_cast<ListObject*>(list); }
ListObject& listOf(IVX_ExportDataXMLTemplateListProp* of) { return *static_cast<ListObject::XmlOptions*>(of)->list; }
ListObject& listOf(IVX_ExportDataPDFProperties* of) { return *static_cast<ListObject::PdfOptions*>(of)->list; }

XmlTemplate*& firstOf(ListObject& list, const XmlTemplate*) { return list.xml; }
XhtmlTemplate*& firstOf(ListObject& list, const XhtmlTemplate*) { return list.xhtml; }

// What the report hears

void tellOption(const ListObject& list, int place) {
    if (!list.report) return;
    const Option& option = list.options[place];
    std::u16string value(option.value);
    if (option.expression.given()) (value += u'\t') += option.expression.view();
    answerHost<int>("IVX_DataTemplateList", list.report, 0, [&](VX_INSTANCE& instance) {
        const bool isPlain = place >= firstPlain;
        vxAssign(instance, list.row().attributes[place],
                 isPlain ? Value(leadingLong(value) + 0.0) : Value(Text(value)));
        return 0;
    });
}

template <class Object>
auto textsFrom(const Object* first) {
    std::vector<decltype(first->texts)> all;
    for (; first; first = first->next) all.push_back(first->texts);
    return all;
}

void tellTemplates(ListObject* list) {
    if (!list || !list->report || list->kind == Kind::xmlImport) return;
    answerHost<int>("IVX_DataTemplateList", list->report, 0, [&](VX_INSTANCE& instance) {
        ExportState& exports = instance.exports.make();
        if (list->kind == Kind::xml)
            exports.xml.make().templates = textsFrom(list->xml);
        else
            exports.xhtml.make().templates = textsFrom(list->xhtml);
        instance.syntaxModified = true;
        return 0;
    });
    if (list->options[useTemplate].value.given())
        tellOption(*list, useTemplate);  // it may have waited for its template
}

const char16_t* given(const Text& text) { return text.given() ? text.c_str() : nullptr; }
Text taken(const char16_t* text) { return text ? Text(text) : Text(); }

// Templates

template <class Face>
void giveObject(Face** found, auto* object) {
    if (!found) return;
    if constexpr (std::is_same_v<Face, IVX_ImportDataXMLTemplate>)
        *found = object ? &object->forImport : nullptr;
    else
        *found = object;
}
template <class Face>
void findByName(Face* from, const char16_t* name, Face** found) {
    auto* object = &objectOf(from);
    while (object && !(name && object->texts.name.given() && object->texts.name == name)) object = object->next;
    giveObject(found, object);
}
template <class Face>
void giveNext(Face* from, Face** found) {
    giveObject(found, objectOf(from).next);
}
template <class Face>
void givePrevious(Face* from, Face** found) {
    giveObject(found, objectOf(from).previous);
}

template <class Object>
void takeOut(Object& object) {
    if (object.previous) object.previous->next = object.next;
    if (object.next) object.next->previous = object.previous;
    if (object.list && firstOf(*object.list, &object) == &object) firstOf(*object.list, &object) = object.next;
    object.next = object.previous = nullptr;
}

template <class Object>
void insert(Object* before, Object& added, Object* behind, ListObject* list) {
    added.previous = before;
    added.next = behind;
    if (before) before->next = &added;
    if (behind) behind->previous = &added;
    if (!before && list) firstOf(*list, &added) = &added;
    ListObject* const from = std::exchange(added.list, list);
    if (from != list) tellTemplates(from);
    tellTemplates(list);
}
template <class Face>
void insertAfter(Face* place, Face* added) {
    if (!added || added == place) return;
    takeOut(objectOf(added));
    insert(&objectOf(place), objectOf(added), objectOf(place).next, objectOf(place).list);
}
template <class Face>
void insertBefore(Face* place, Face* added) {
    if (!added || added == place) return;
    takeOut(objectOf(added));
    insert(objectOf(place).previous, objectOf(added), &objectOf(place), objectOf(place).list);
}
template <class Face>
void destroy(Face* destroyed) {
    auto* const object = &objectOf(destroyed);
    ListObject* const list = object->list;
    takeOut(*object);
    delete object;
    tellTemplates(list);
}

template <class Face>
void setNext(Face* of, Face* next) {
    objectOf(of).next = next ? &objectOf(next) : nullptr;
}
template <class Face>
void setPrevious(Face* of, Face* previous) {
    objectOf(of).previous = previous ? &objectOf(previous) : nullptr;
}

template <auto text, class Face>
const char16_t* getText(Face* of) {
    return given(objectOf(of).texts.*text);
}
template <auto text, class Face>
void setText(Face* of, const char16_t* value) {
    objectOf(of).texts.*text = taken(value);
    tellTemplates(objectOf(of).list);
}

using Xml = CVX_ExportDataXMLTemplate;
using Xhtml = CVX_ExportDataXHTMLTemplate;

// What both kinds of templates have
template <class Table, class Texts>
constexpr Table commonTable() {
    return {
        .FindByName = findByName,
        .GetNext = giveNext,
        .GetPrev = givePrevious,
        .InsertAfter = insertAfter,
        .InsertBefore = insertBefore,
        .Destroy = destroy,
        .GetName = getText<&Texts::name>,
        .SetName = setText<&Texts::name>,
        .GetComment = getText<&Texts::comment>,
        .SetComment = setText<&Texts::comment>,
        .SetNext = setNext,
        .SetPrev = setPrevious,
    };
}

constexpr auto xmlTemplateTable = [] {
    auto table = commonTable<IVX_ExportDataXMLTemplateTable, Xml>();
    table.GetXML = getText<&Xml::xml>;
    table.SetXML = setText<&Xml::xml>;
    table.GetEncoding = getText<&Xml::encoding>;
    table.SetEncoding = setText<&Xml::encoding>;
    table.GetPublicId = getText<&Xml::publicId>;
    table.SetPublicId = setText<&Xml::publicId>;
    table.GetSystemId = getText<&Xml::systemId>;
    table.SetSystemId = setText<&Xml::systemId>;
    table.GetInternalSubset = getText<&Xml::internalSubset>;
    table.SetInternalSubset = setText<&Xml::internalSubset>;
    table.GetOptions = getText<&Xml::options>;
    table.SetOptions = setText<&Xml::options>;
    table.GetImportTemplate = [](IVX_ExportDataXMLTemplate* of) -> IVX_ImportDataXMLTemplate* {
        return &objectOf(of).forImport;
    };
    return table;
}();
constexpr IVX_ImportDataXMLTemplateTable importTemplateTable = {
    .FindByName = findByName,
    .GetNext = giveNext,
    .GetPrev = givePrevious,
    .GetName = getText<&Xml::name>,
    .GetComment = getText<&Xml::comment>,
    .GetXML = getText<&Xml::xml>,
    .GetEncoding = getText<&Xml::encoding>,
    .GetPublicId = getText<&Xml::publicId>,
    .GetSystemId = getText<&Xml::systemId>,
    .GetInternalSubset = getText<&Xml::internalSubset>,
    .GetOptions = getText<&Xml::options>,
};
constexpr auto xhtmlTemplateTable = [] {
    auto table = commonTable<IVX_ExportDataXHTMLTemplateTable, Xhtml>();
    table.GetXHTML = getText<&Xhtml::xhtml>;
    table.SetXHTML = setText<&Xhtml::xhtml>;
    return table;
}();

// Options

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
template <int place, auto part, class Face>
const char16_t* getPart(Face* of) {
    return given(listOf(of).options[place].*part);
}
template <int place, auto part, class Face>
void setPart(Face* of, const char16_t* text) {
    Option& option = listOf(of).options[place];
    // An expression needs a value beside it, and the option has one at first.
    if constexpr (place != useTemplate) option.value = Text(decimalText(getNumber<place>(of)));
    option.*part = taken(text);
    if (listOf(of).row().attributes[place]) tellOption(listOf(of), place);
}

constexpr IVX_ExportDataXMLTemplateListPropTable xmlOptionsTable = {
    .GetHeadGroups = getNumber<headGroups>,
    .GetHeadGroupsExpr = getPart<headGroups, &Option::expression>,
    .SetHeadGroups = setNumber<headGroups>,
    .SetHeadGroupsExpr = setPart<headGroups, &Option::expression>,
    .GetIncludeWhitespace = getNumber<includeWhitespace>,
    .GetIncludeWhitespaceExpr = getPart<includeWhitespace, &Option::expression>,
    .SetIncludeWhitespace = setNumber<includeWhitespace>,
    .SetIncludeWhitespaceExpr = setPart<includeWhitespace, &Option::expression>,
    .GetMetadataType = getNumber<metadataType>,
    .SetMetadataType = setNumber<metadataType>,
    .GetSaveMetadata = getNumber<saveMetadata>,
    .SetSaveMetadata = setNumber<saveMetadata>,
};
constexpr IVX_ExportDataPDFPropertiesTable pdfOptionsTable = {
    .GetMethod = getNumber<method>,
    .SetMethod = setNumber<method>,
    .GetDistillCustomPostscript = getNumber<customPostscript>,
    .GetDistillCustomPostscriptExpr = getPart<customPostscript, &Option::expression>,
    .SetDistillCustomPostscript = setNumber<customPostscript>,
    .SetDistillCustomPostscriptExpr = setPart<customPostscript, &Option::expression>,
    .GetXslfopPrint = getNumber<print>,
    .GetXslfopPrintExpr = getPart<print, &Option::expression>,
    .SetXslfopPrint = setNumber<print>,
    .SetXslfopPrintExpr = setPart<print, &Option::expression>,
};

// Lists

IVX_DataTemplateList* findById(IVX_DataTemplateList* from, int id) {
    ListObject* list = &listOf(from);
    while (list && list->row().id != id) list = list->next;
    return list;
}

void* firstTemplate(IVX_DataTemplateList* of) {
    const ListObject& list = listOf(of);
    if (list.kind == Kind::xhtml) return static_cast<IVX_ExportDataXHTMLTemplate*>(list.xhtml);
    if (list.kind != Kind::xmlImport) return static_cast<IVX_ExportDataXMLTemplate*>(list.xml);
    return list.xml ? static_cast<IVX_ImportDataXMLTemplate*>(&list.xml->forImport) : nullptr;
}

template <class Object>
void own(ListObject& list, Object* first) {
    for (Object* old = firstOf(list, first); old; old = old->next) old->list = nullptr;
    for (Object* each = first; each; each = each->next) {
        if (each->list) firstOf(*each->list, each) = nullptr;
        each->list = &list;
    }
    firstOf(list, first) = first;
    tellTemplates(&list);
}
void setFirstTemplate(IVX_DataTemplateList* of, void* first) {
    ListObject& list = listOf(of);
    if (list.kind == Kind::xml)
        own(list, first ? &objectOf(static_cast<IVX_ExportDataXMLTemplate*>(first)) : nullptr);
    else if (list.kind == Kind::xhtml)
        own(list, first ? &objectOf(static_cast<IVX_ExportDataXHTMLTemplate*>(first)) : nullptr);
    else if (list.kind == Kind::xmlImport)
        list.xml = first ? &objectOf(static_cast<IVX_ImportDataXMLTemplate*>(first)) : nullptr;
}

void* propertiesOf(IVX_DataTemplateList* of) {
    ListObject& list = listOf(of);
    if (list.kind == Kind::xml) return static_cast<IVX_ExportDataXMLTemplateListProp*>(&list.xmlOptions);
    return list.kind == Kind::pdf ? static_cast<IVX_ExportDataPDFProperties*>(&list.pdfOptions) : nullptr;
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
    .GetUseTemplateName = getPart<useTemplate, &Option::value>,
    .GetUseTemplateExpr = getPart<useTemplate, &Option::expression>,
    .SetUseTemplateName = setPart<useTemplate, &Option::value>,
    .SetUseTemplateExpr = setPart<useTemplate, &Option::expression>,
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

ListObject::ListObject(Kind ofKind) : IVX_DataTemplateList{&listTable}, kind(ofKind) {
    xmlOptions.table = &xmlOptionsTable;
    pdfOptions.table = &pdfOptionsTable;
    xmlOptions.list = pdfOptions.list = this;
}
ListObject::~ListObject() {
    if (previous) previous->next = nullptr;
    if (next) next->previous = nullptr;
    if (kind == Kind::xml) deleteAll(xml);
    deleteAll(xhtml);
}

// From a report

Option optionOf(const Attr& value) {
    if (!value) return {};
    const std::u16string_view text = value->source;
    const std::size_t tab = text.find(u'\t');
    if (tab == text.npos) return {value->source, {}};
    return {Text(text.substr(0, tab)), Text(text.substr(tab + 1))};
}
Option optionOf(int value) { return {Text(decimalText(value)), {}}; }

XmlTemplate* newXmlTemplate() {
    auto* const made = new XmlTemplate;
    made->table = &xmlTemplateTable;
    made->forImport.table = &importTemplateTable;
    made->forImport.itself = made;
    return made;
}
XhtmlTemplate* newXhtmlTemplate() {
    auto* const made = new XhtmlTemplate;
    made->table = &xhtmlTemplateTable;
    return made;
}

template <class Texts, class Object>
void fill(ListObject& list, const std::vector<Texts>& templates, Object* (*make)()) {
    Object* last = nullptr;
    for (const Texts& texts : templates) {
        Object* const added = make();
        added->texts = texts;
        insert<Object>(last, *added, nullptr, &list);
        last = added;
    }
}

ListObject* newExportLists() {
    auto* const xml = new ListObject(Kind::xml);
    ListObject* last = xml;
    for (const Kind kind : {Kind::pdf, Kind::xhtml}) {
        last->next = new ListObject(kind);
        last->next->previous = last;
        last = last->next;
    }
    return xml;
}

std::shared_ptr<IVX_DataTemplateList> shared(ListObject* list) {
    return {static_cast<IVX_DataTemplateList*>(list), release};
}

}  // namespace

std::shared_ptr<IVX_DataTemplateList> exportListsOf(VX_INSTANCE& instance) {
    ListObject* const xml = newExportLists();
    ListObject &pdf = *xml->next, &xhtml = *pdf.next;
    const ExportState settings = instance.exports ? *instance.exports : ExportState();
    if (settings.xml) {
        xml->options = {optionOf(settings.xml->useTemplate), optionOf(settings.xml->headGroups),
                        optionOf(settings.xml->includeWhitespace),
                        optionOf(static_cast<int>(settings.xml->metadataType)), optionOf(settings.xml->savesMetadata)};
        fill(*xml, settings.xml->templates, newXmlTemplate);
    }
    if (settings.pdf)
        pdf.options = {Option(), optionOf(settings.pdf->customPostscript), optionOf(settings.pdf->print),
                       optionOf(static_cast<int>(settings.pdf->method))};
    if (settings.xhtml) {
        xhtml.options = {optionOf(settings.xhtml->useTemplate)};
        fill(xhtml, settings.xhtml->templates, newXhtmlTemplate);
    }
    for (ListObject* list = xml; list; list = list->next) list->report = instance.handle;
    return shared(xml);
}

std::shared_ptr<IVX_DataTemplateList> importListOf(VX_INSTANCE& instance, IVX_DataTemplateList& exports) {
    auto* const list = new ListObject(Kind::xmlImport);
    if (instance.exports && instance.exports->xmlImport)
        list->options = {optionOf(instance.exports->xmlImport->useTemplate)};
    list->xml = listOf(&exports).xml;
    list->report = instance.handle;
    return shared(list);
}

IVX_DataTemplateList* CreateExportDataList() {
    return guarded<IVX_DataTemplateList*>("CreateExportDataList", newExportLists);
}
IVX_DataTemplateList* CreateImportDataList() { return new (std::nothrow) ListObject(Kind::xmlImport); }
IVX_ExportDataXMLTemplate* CreateXMLTemplate() {
    return guarded<IVX_ExportDataXMLTemplate*>("CreateXMLTemplate", newXmlTemplate);
}
IVX_ExportDataXHTMLTemplate* CreateXHTMLTemplate() {
    return guarded<IVX_ExportDataXHTMLTemplate*>("CreateXHTMLTemplate", newXhtmlTemplate);
}

// Templates for XML and XHTML documents. Programs get them as objects, and can find, change, insert and destroy them
// (orvex/templates.h).
#include "engine/api/entry.h"
#include "engine/api/templates/objects.h"

#include <type_traits>
#include <utility>

namespace {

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
void insert(Object* before, Object& added, Object* behind, TemplateList* list) {
    added.previous = before;
    added.next = behind;
    if (before) before->next = &added;
    if (behind) behind->previous = &added;
    if (!before && list) firstOf(*list, &added) = &added;
    TemplateList* const from = std::exchange(added.list, list);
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
    TemplateList* const list = object->list;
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
    objectOf(of).texts.*text = value;
    tellTemplates(objectOf(of).list);
}

using Xml = CVX_ExportDataXMLTemplate;
using Xhtml = CVX_ExportDataXHTMLTemplate;

// Makes the part of the function table that is the same for XML and XHTML templates.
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

XmlObject* newXmlTemplate() {
    auto* const made = new XmlObject;
    made->table = &xmlTemplateTable;
    made->forImport.table = &importTemplateTable;
    made->forImport.itself = made;
    return made;
}
XhtmlObject* newXhtmlTemplate() {
    auto* const made = new XhtmlObject;
    made->table = &xhtmlTemplateTable;
    return made;
}

template <class Texts, class Object>
void fillList(TemplateList& list, const std::vector<Texts>& templates, Object* (*make)()) {
    Object* last = nullptr;
    for (const Texts& texts : templates) {
        Object* const added = make();
        added->texts = texts;
        insert<Object>(last, *added, nullptr, &list);
        last = added;
    }
}

template <class Object>
auto textsFrom(const Object* first) {
    std::vector<decltype(first->texts)> all;
    for (; first; first = first->next) all.push_back(first->texts);
    return all;
}

}  // namespace

void fill(TemplateList& list, const std::vector<Xml>& templates) { fillList(list, templates, newXmlTemplate); }
void fill(TemplateList& list, const std::vector<Xhtml>& templates) { fillList(list, templates, newXhtmlTemplate); }

void tellTemplates(TemplateList* list) {
    if (!list || !list->report || list->kind == TemplateList::Kind::xmlImport) return;
    answerHost<int>("IVX_DataTemplateList", list->report, 0, [&](VX_INSTANCE& instance) {
        if (!instance.exports) instance.exports.make();
        ExportState& exports = *instance.exports;
        if (list->kind == TemplateList::Kind::xml)
            exports.xml.make().templates = textsFrom(list->xml);
        else
            exports.xhtml.make().templates = textsFrom(list->xhtml);
        instance.syntaxModified = true;
        return 0;
    });
    if (list->options[TemplateList::useTemplate].value.given())
        // A report ignores the name of a template that it does not have. So set the name again, because the template
        // may have been added just now.
        tellOption(*list, TemplateList::useTemplate);
}

IVX_ExportDataXMLTemplate* CreateXMLTemplate() {
    return guarded<IVX_ExportDataXMLTemplate*>("CreateXMLTemplate", newXmlTemplate);
}
IVX_ExportDataXHTMLTemplate* CreateXHTMLTemplate() {
    return guarded<IVX_ExportDataXHTMLTemplate*>("CreateXHTMLTemplate", newXhtmlTemplate);
}

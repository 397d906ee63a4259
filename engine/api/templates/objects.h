// The objects that programs get for the export settings of a report: lists of templates, the templates in them, and
// options. If a program changes an option or a template, the report changes, too.
#pragma once

#include "engine/model/export_settings.h"
#include "engine/model/instance.h"
#include "orvex/templates.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

struct TemplateList;

template <class Object, class Face, class Texts>
struct TemplateObject : Face {
    Texts texts;
    Object *next = nullptr, *previous = nullptr;
    TemplateList* list = nullptr;  // the list that contains it
};
struct XmlObject final : TemplateObject<XmlObject, IVX_ExportDataXMLTemplate, CVX_ExportDataXMLTemplate> {
    struct ForImport : IVX_ImportDataXMLTemplate {
        XmlObject* itself = nullptr;
    } forImport;
};
struct XhtmlObject final : TemplateObject<XhtmlObject, IVX_ExportDataXHTMLTemplate, CVX_ExportDataXHTMLTemplate> {};

inline XmlObject& objectOf(IVX_ExportDataXMLTemplate* of) { return *static_cast<XmlObject*>(of); }
inline XhtmlObject& objectOf(IVX_ExportDataXHTMLTemplate* of) { return *static_cast<XhtmlObject*>(of); }
inline XmlObject& objectOf(IVX_ImportDataXMLTemplate* of) { return *static_cast<XmlObject::ForImport*>(of)->itself; }

struct TemplateList final : IVX_DataTemplateList {
    enum class Kind : std::uint8_t { xml, pdf, xhtml, xmlImport };
    struct Option {
        Text value, expression;
    };
    // Index of the option that says which template is used. Lists for PDF do not have this option.
    static constexpr int useTemplate = 0;

    explicit TemplateList(Kind ofKind);
    ~TemplateList();

    const Kind kind;
    VX_HANDLE report = 0;  // the report whose settings are changed through this list; 0 if there is none
    std::array<Option, 5> options;
    TemplateList *next = nullptr, *previous = nullptr;
    XmlObject* xml = nullptr;  // the first template
    XhtmlObject* xhtml = nullptr;
    struct XmlOptions : IVX_ExportDataXMLTemplateListProp {
        TemplateList* list = nullptr;
    } xmlOptions;
    struct PdfOptions : IVX_ExportDataPDFProperties {
        TemplateList* list = nullptr;
    } pdfOptions;
    std::atomic<std::uint32_t> references = 1;
};

inline XmlObject*& firstOf(TemplateList& list, const XmlObject*) { return list.xml; }
inline XhtmlObject*& firstOf(TemplateList& list, const XhtmlObject*) { return list.xhtml; }

// Returns a text to a program. Null becomes a null pointer.
inline const char16_t* given(const Text& text) { return text.given() ? text.c_str() : nullptr; }

// Templates (templates.cpp)
void fill(TemplateList& list, const std::vector<CVX_ExportDataXMLTemplate>& templates);
void fill(TemplateList& list, const std::vector<CVX_ExportDataXHTMLTemplate>& templates);
void tellTemplates(TemplateList* list);

// Options (options.cpp)
extern const IVX_ExportDataXMLTemplateListPropTable xmlOptionsTable;
extern const IVX_ExportDataPDFPropertiesTable pdfOptionsTable;
void readOptions(TemplateList& list, const ExportState& settings);
void tellOption(const TemplateList& list, int place);

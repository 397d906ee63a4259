/**
 * @file
 * How reports become XML, XHTML and PDF documents, as objects for design tools.
 *
 * vxInfoOrvex() (orvex/info.h) returns the settings of a report. What you change in them changes in the report at once.
 * This adds a template for XML documents, and uses it:
 *
 *     VX_INFO_CONTEXT context;
 *     VX_INFO_ORVEX settings;
 *     vxInfoBegin(report, &context);
 *     vxInfoOrvex(&context, &settings);
 *     IVX_DataTemplateList *xml = settings.export_templates;
 *
 *     IVX_ExportDataXMLTemplate *added = CreateXMLTemplate();
 *     added->table->SetName(added, u"short");
 *     added->table->SetXML(added, u"<fruits><fruit __krband=\"detail\">name</fruit></fruits>");
 *     IVX_ExportDataXMLTemplate *first = xml->table->GetFirstTemplate(xml);
 *     if (first)
 *         first->table->InsertAfter(first, added);
 *     else
 *         xml->table->SetFirstTemplate(xml, added);
 *     xml->table->SetUseTemplateName(xml, u"short");
 *     vxInfoEnd(&context);
 *
 * A template shows what the document looks like. Its elements contain names of columns or objects, or expressions. The
 * element with __krband="detail" is repeated for each row.
 *
 * ## Lists
 *
 * A report has three lists of settings for exports, one after the other: 0 for XML, 1 for PDF, 2 for XHTML. The lists
 * for XML and XHTML contain templates. The list for imports is separate, and uses the templates of the list for XML.
 * After you have changed which template is the first one there, call vxInfoOrvex() again for a new list for imports:
 * the old one still points to the previous first template.
 *
 * ## Options
 *
 * Some options are a value and an expression. The expression counts, and the value takes its place where it cannot be
 * evaluated. If you set only the value, the option keeps its expression; set that to NULL to remove it.
 *
 * ## Texts
 *
 * A text is NULL if it was not set. It is valid until you change it, or until its object ends.
 */
#ifndef ORVEX_TEMPLATES_H
#define ORVEX_TEMPLATES_H

#include "orvex/export.h"
#include "orvex/types.h"

/** One of the lists of settings that are described at the top of this file. */
typedef struct IVX_DataTemplateList IVX_DataTemplateList;
/** The options for XML documents. */
typedef struct IVX_ExportDataXMLTemplateListProp IVX_ExportDataXMLTemplateListProp;
/** The options for PDF documents. */
typedef struct IVX_ExportDataPDFProperties IVX_ExportDataPDFProperties;
/** A template for XML documents. */
typedef struct IVX_ExportDataXMLTemplate IVX_ExportDataXMLTemplate;
/** A template for XML documents, as the list for imports returns it. It can only be read. */
typedef struct IVX_ImportDataXMLTemplate IVX_ImportDataXMLTemplate;
/** A template for XHTML pages. */
typedef struct IVX_ExportDataXHTMLTemplate IVX_ExportDataXHTMLTemplate;

/**
 * The functions of a list.
 *
 * Its templates are IVX_ExportDataXMLTemplate or IVX_ExportDataXHTMLTemplate; in the list for imports, they are
 * IVX_ImportDataXMLTemplate. The lists for exports own their templates, and end them when they end.
 */
typedef struct IVX_DataTemplateListTable {
    /** Finds this list or one after it by its number: 0 XML, 1 PDF, 2 XHTML. NULL if there is none. */
    IVX_DataTemplateList *(*FindById)(IVX_DataTemplateList *list, int id);
    void *(*GetFirstTemplate)(IVX_DataTemplateList *list); /**< NULL if there is none */
    /** Replaces the templates by this one and those after it. You have to end the old ones yourself, with Destroy(). */
    void (*SetFirstTemplate)(IVX_DataTemplateList *list, void *first);
    /** The name of the template that is used. Without one, the report makes its own. */
    const char16_t *(*GetUseTemplateName)(IVX_DataTemplateList *list);
    const char16_t *(*GetUseTemplateExpr)(IVX_DataTemplateList *list);
    void (*SetUseTemplateName)(IVX_DataTemplateList *list, const char16_t *name);
    void (*SetUseTemplateExpr)(IVX_DataTemplateList *list, const char16_t *expression);
    IVX_DataTemplateList *(*GetNext)(IVX_DataTemplateList *list); /**< the next list; NULL after the last one */
    IVX_DataTemplateList *(*GetPrev)(IVX_DataTemplateList *list);
    /** An IVX_ExportDataXMLTemplateListProp for XML, an IVX_ExportDataPDFProperties for PDF, otherwise NULL. */
    void *(*GetProperties)(IVX_DataTemplateList *list);
    /** Keeps this list and those after it until you call Release(). Returns how many owners it has now. */
    uint32_t (*AddRef)(IVX_DataTemplateList *list);
    /** Ends this list and those after it, unless they have other owners. Returns how many are left. */
    uint32_t (*Release)(IVX_DataTemplateList *list);
} IVX_DataTemplateListTable;

struct IVX_DataTemplateList {
    const IVX_DataTemplateListTable *table;
};

/** The functions for the options of XML documents. */
typedef struct IVX_ExportDataXMLTemplateListPropTable {
    /** 1 if the elements around the rows are repeated for each group of the report, as at first; otherwise 0. */
    int (*GetHeadGroups)(IVX_ExportDataXMLTemplateListProp *options);
    const char16_t *(*GetHeadGroupsExpr)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetHeadGroups)(IVX_ExportDataXMLTemplateListProp *options, int value);
    void (*SetHeadGroupsExpr)(IVX_ExportDataXMLTemplateListProp *options, const char16_t *expression);
    /** 1 if each element begins on a line of its own. At first it is 0. */
    int (*GetIncludeWhitespace)(IVX_ExportDataXMLTemplateListProp *options);
    const char16_t *(*GetIncludeWhitespaceExpr)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetIncludeWhitespace)(IVX_ExportDataXMLTemplateListProp *options, int value);
    void (*SetIncludeWhitespaceExpr)(IVX_ExportDataXMLTemplateListProp *options, const char16_t *expression);
    /** What describes the document: 0 nothing, 1 a schema, 2 a DTD. */
    int (*GetMetadataType)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetMetadataType)(IVX_ExportDataXMLTemplateListProp *options, int value);
    /** Where the schema or DTD is saved: 0 in the document, 1 in a file beside it. */
    int (*GetSaveMetadata)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetSaveMetadata)(IVX_ExportDataXMLTemplateListProp *options, int value);
} IVX_ExportDataXMLTemplateListPropTable;

struct IVX_ExportDataXMLTemplateListProp {
    const IVX_ExportDataXMLTemplateListPropTable *table;
};

/** The functions for the options of PDF documents. The pages are always those that are printed. */
typedef struct IVX_ExportDataPDFPropertiesTable {
    /** What vxOpSaveAs() (orvex/save.h) returns for a PDF file: with 0 it is 1, with 1 it is the number of rows. */
    int (*GetMethod)(IVX_ExportDataPDFProperties *options);
    void (*SetMethod)(IVX_ExportDataPDFProperties *options, int value);
    /** Stored in the definition, but without an effect. */
    int (*GetDistillCustomPostscript)(IVX_ExportDataPDFProperties *options);
    const char16_t *(*GetDistillCustomPostscriptExpr)(IVX_ExportDataPDFProperties *options);
    void (*SetDistillCustomPostscript)(IVX_ExportDataPDFProperties *options, int value);
    void (*SetDistillCustomPostscriptExpr)(IVX_ExportDataPDFProperties *options, const char16_t *expression);
    /** 1 if the report is also printed when it is saved as a PDF file. This needs method 1. */
    int (*GetXslfopPrint)(IVX_ExportDataPDFProperties *options);
    const char16_t *(*GetXslfopPrintExpr)(IVX_ExportDataPDFProperties *options);
    void (*SetXslfopPrint)(IVX_ExportDataPDFProperties *options, int value);
    void (*SetXslfopPrintExpr)(IVX_ExportDataPDFProperties *options, const char16_t *expression);
} IVX_ExportDataPDFPropertiesTable;

struct IVX_ExportDataPDFProperties {
    const IVX_ExportDataPDFPropertiesTable *table;
};

/** The functions of a template for XML documents. */
typedef struct IVX_ExportDataXMLTemplateTable {
    /** Finds a template by its name: this one or one after it. `found` receives NULL if there is none. */
    void (*FindByName)(IVX_ExportDataXMLTemplate *from, const char16_t *name, IVX_ExportDataXMLTemplate **found);
    void (*GetNext)(IVX_ExportDataXMLTemplate *from, IVX_ExportDataXMLTemplate **found); /**< NULL after the last one */
    void (*GetPrev)(IVX_ExportDataXMLTemplate *from, IVX_ExportDataXMLTemplate **found);
    /** Inserts a template into the list of this one. If it was in a list, it is removed there. */
    void (*InsertAfter)(IVX_ExportDataXMLTemplate *place, IVX_ExportDataXMLTemplate *added);
    void (*InsertBefore)(IVX_ExportDataXMLTemplate *place, IVX_ExportDataXMLTemplate *added);
    void (*Destroy)(IVX_ExportDataXMLTemplate *destroyed); /**< removes the template from its list, and ends it */
    const char16_t *(*GetName)(IVX_ExportDataXMLTemplate *of);
    void (*SetName)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetComment)(IVX_ExportDataXMLTemplate *of);
    void (*SetComment)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetXML)(IVX_ExportDataXMLTemplate *of); /**< the template itself */
    void (*SetXML)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    /** The encoding of the document, such as u"UTF-8". It only counts if the template itself begins with <?xml. */
    const char16_t *(*GetEncoding)(IVX_ExportDataXMLTemplate *of);
    void (*SetEncoding)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    /**
     * The public id, the system id and the internal subset are parts of the DOCTYPE. The two ids only count if the
     * template itself has a DOCTYPE.
     */
    const char16_t *(*GetPublicId)(IVX_ExportDataXMLTemplate *of);
    void (*SetPublicId)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetSystemId)(IVX_ExportDataXMLTemplate *of);
    void (*SetSystemId)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetInternalSubset)(IVX_ExportDataXMLTemplate *of);
    void (*SetInternalSubset)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    /**
     * The names for a schema: the element around schema and document, and the namespace.
     *
     *     <options><schema><rootname>data</rootname><prefix>f</prefix><uri>urn:fruits</uri></schema></options>
     */
    const char16_t *(*GetOptions)(IVX_ExportDataXMLTemplate *of);
    void (*SetOptions)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    /** The same template, for SetFirstTemplate() of a list for imports. */
    IVX_ImportDataXMLTemplate *(*GetImportTemplate)(IVX_ExportDataXMLTemplate *of);
    /** Changes only this template, not its neighbours. To move a template, use InsertAfter() or InsertBefore(). */
    void (*SetNext)(IVX_ExportDataXMLTemplate *of, IVX_ExportDataXMLTemplate *next);
    void (*SetPrev)(IVX_ExportDataXMLTemplate *of, IVX_ExportDataXMLTemplate *previous);
} IVX_ExportDataXMLTemplateTable;

struct IVX_ExportDataXMLTemplate {
    const IVX_ExportDataXMLTemplateTable *table;
};

/** The functions of a template for imports. IVX_ExportDataXMLTemplateTable explains them. */
typedef struct IVX_ImportDataXMLTemplateTable {
    void (*FindByName)(IVX_ImportDataXMLTemplate *from, const char16_t *name, IVX_ImportDataXMLTemplate **found);
    void (*GetNext)(IVX_ImportDataXMLTemplate *from, IVX_ImportDataXMLTemplate **found);
    void (*GetPrev)(IVX_ImportDataXMLTemplate *from, IVX_ImportDataXMLTemplate **found);
    const char16_t *(*GetName)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetComment)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetXML)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetEncoding)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetPublicId)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetSystemId)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetInternalSubset)(IVX_ImportDataXMLTemplate *of);
    const char16_t *(*GetOptions)(IVX_ImportDataXMLTemplate *of);
} IVX_ImportDataXMLTemplateTable;

struct IVX_ImportDataXMLTemplate {
    const IVX_ImportDataXMLTemplateTable *table;
};

/** The functions of a template for XHTML pages. IVX_ExportDataXMLTemplateTable explains them. */
typedef struct IVX_ExportDataXHTMLTemplateTable {
    void (*FindByName)(IVX_ExportDataXHTMLTemplate *from, const char16_t *name, IVX_ExportDataXHTMLTemplate **found);
    void (*GetNext)(IVX_ExportDataXHTMLTemplate *from, IVX_ExportDataXHTMLTemplate **found);
    void (*GetPrev)(IVX_ExportDataXHTMLTemplate *from, IVX_ExportDataXHTMLTemplate **found);
    void (*InsertAfter)(IVX_ExportDataXHTMLTemplate *place, IVX_ExportDataXHTMLTemplate *added);
    void (*InsertBefore)(IVX_ExportDataXHTMLTemplate *place, IVX_ExportDataXHTMLTemplate *added);
    void (*Destroy)(IVX_ExportDataXHTMLTemplate *destroyed);
    const char16_t *(*GetName)(IVX_ExportDataXHTMLTemplate *of);
    void (*SetName)(IVX_ExportDataXHTMLTemplate *of, const char16_t *text);
    const char16_t *(*GetComment)(IVX_ExportDataXHTMLTemplate *of);
    void (*SetComment)(IVX_ExportDataXHTMLTemplate *of, const char16_t *text);
    const char16_t *(*GetXHTML)(IVX_ExportDataXHTMLTemplate *of);
    void (*SetXHTML)(IVX_ExportDataXHTMLTemplate *of, const char16_t *text);
    void (*SetNext)(IVX_ExportDataXHTMLTemplate *of, IVX_ExportDataXHTMLTemplate *next);
    void (*SetPrev)(IVX_ExportDataXHTMLTemplate *of, IVX_ExportDataXHTMLTemplate *previous);
} IVX_ExportDataXHTMLTemplateTable;

struct IVX_ExportDataXHTMLTemplate {
    const IVX_ExportDataXHTMLTemplateTable *table;
};

/**
 * Makes the three lists for exports, without a report.
 *
 * @return the first list, to be ended with its function Release()
 */
ORVEX_API IVX_DataTemplateList *CreateExportDataList(void);

/** Makes a list for imports, without a report; see CreateExportDataList(). */
ORVEX_API IVX_DataTemplateList *CreateImportDataList(void);

/**
 * Makes an empty template for XML documents.
 *
 * @return the template. It belongs to the list into which you insert it. If you do not insert it, end it with its
 * function Destroy().
 */
ORVEX_API IVX_ExportDataXMLTemplate *CreateXMLTemplate(void);

/** Makes an empty template for XHTML pages; see CreateXMLTemplate(). */
ORVEX_API IVX_ExportDataXHTMLTemplate *CreateXHTMLTemplate(void);

#endif

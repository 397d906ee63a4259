/* How reports become XML, XHTML and PDF documents, as objects of a design tool.
 *
 * The settings of a report are lists, one behind the other: 0 for XML, 1 for PDF, 2 for XHTML. All but that for PDF have
 * templates. vxInfoOrvex gives out the lists of a report; whatever changes in them changes in the report at once:
 *
 *     IVX_ExportDataXMLTemplate *added = CreateXMLTemplate();
 *     added->table->SetName(added, u"short");
 *     added->table->SetXML(added, u"<fruits><fruit __krband=\"detail\">name</fruit></fruits>");
 *     added->table->InsertAfter(last, added);
 *
 * An option may be an expression; its value is what holds where that cannot be computed. Texts are null when they are not
 * given, and live until they are changed or their object goes. */
#ifndef ORVEX_TEMPLATES_H
#define ORVEX_TEMPLATES_H

#include "orvex/export.h"
#include "orvex/types.h"

typedef struct IVX_DataTemplateList IVX_DataTemplateList;
typedef struct IVX_ExportDataXMLTemplateListProp IVX_ExportDataXMLTemplateListProp;
typedef struct IVX_ExportDataPDFProperties IVX_ExportDataPDFProperties;
typedef struct IVX_ExportDataXMLTemplate IVX_ExportDataXMLTemplate;
typedef struct IVX_ImportDataXMLTemplate IVX_ImportDataXMLTemplate;
typedef struct IVX_ExportDataXHTMLTemplate IVX_ExportDataXHTMLTemplate;

/* Templates are IVX_ExportDataXMLTemplate, IVX_ExportDataXHTMLTemplate, or IVX_ImportDataXMLTemplate in the list of an
 * import. A list owns those that it exports with. AddRef and Release also count for the lists behind it. */
typedef struct IVX_DataTemplateListTable {
    IVX_DataTemplateList *(*FindById)(IVX_DataTemplateList *list, int id); /* this one or one behind it, or null */
    void *(*GetFirstTemplate)(IVX_DataTemplateList *list);
    void (*SetFirstTemplate)(IVX_DataTemplateList *list, void *first); /* the others come along; the old ones are free */
    const char16_t *(*GetUseTemplateName)(IVX_DataTemplateList *list);
    const char16_t *(*GetUseTemplateExpr)(IVX_DataTemplateList *list);
    void (*SetUseTemplateName)(IVX_DataTemplateList *list, const char16_t *name);
    void (*SetUseTemplateExpr)(IVX_DataTemplateList *list, const char16_t *expression);
    IVX_DataTemplateList *(*GetNext)(IVX_DataTemplateList *list);
    IVX_DataTemplateList *(*GetPrev)(IVX_DataTemplateList *list);
    void *(*GetProperties)(IVX_DataTemplateList *list); /* of XML or PDF exports, as below; null for all others */
    uint32_t (*AddRef)(IVX_DataTemplateList *list);
    uint32_t (*Release)(IVX_DataTemplateList *list);
} IVX_DataTemplateListTable;
struct IVX_DataTemplateList {
    const IVX_DataTemplateListTable *table;
};

/* Metadata: 0 none, 1 a schema, 2 a DTD; it is saved in the document (0) or beside it (1). */
typedef struct IVX_ExportDataXMLTemplateListPropTable {
    int (*GetHeadGroups)(IVX_ExportDataXMLTemplateListProp *options);
    const char16_t *(*GetHeadGroupsExpr)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetHeadGroups)(IVX_ExportDataXMLTemplateListProp *options, int value);
    void (*SetHeadGroupsExpr)(IVX_ExportDataXMLTemplateListProp *options, const char16_t *expression);
    int (*GetIncludeWhitespace)(IVX_ExportDataXMLTemplateListProp *options);
    const char16_t *(*GetIncludeWhitespaceExpr)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetIncludeWhitespace)(IVX_ExportDataXMLTemplateListProp *options, int value);
    void (*SetIncludeWhitespaceExpr)(IVX_ExportDataXMLTemplateListProp *options, const char16_t *expression);
    int (*GetMetadataType)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetMetadataType)(IVX_ExportDataXMLTemplateListProp *options, int value);
    int (*GetSaveMetadata)(IVX_ExportDataXMLTemplateListProp *options);
    void (*SetSaveMetadata)(IVX_ExportDataXMLTemplateListProp *options, int value);
} IVX_ExportDataXMLTemplateListPropTable;
struct IVX_ExportDataXMLTemplateListProp {
    const IVX_ExportDataXMLTemplateListPropTable *table;
};

/* The method: 0 as the report is printed, 1 through a formatter. */
typedef struct IVX_ExportDataPDFPropertiesTable {
    int (*GetMethod)(IVX_ExportDataPDFProperties *options);
    void (*SetMethod)(IVX_ExportDataPDFProperties *options, int value);
    int (*GetDistillCustomPostscript)(IVX_ExportDataPDFProperties *options);
    const char16_t *(*GetDistillCustomPostscriptExpr)(IVX_ExportDataPDFProperties *options);
    void (*SetDistillCustomPostscript)(IVX_ExportDataPDFProperties *options, int value);
    void (*SetDistillCustomPostscriptExpr)(IVX_ExportDataPDFProperties *options, const char16_t *expression);
    int (*GetXslfopPrint)(IVX_ExportDataPDFProperties *options);
    const char16_t *(*GetXslfopPrintExpr)(IVX_ExportDataPDFProperties *options);
    void (*SetXslfopPrint)(IVX_ExportDataPDFProperties *options, int value);
    void (*SetXslfopPrintExpr)(IVX_ExportDataPDFProperties *options, const char16_t *expression);
} IVX_ExportDataPDFPropertiesTable;
struct IVX_ExportDataPDFProperties {
    const IVX_ExportDataPDFPropertiesTable *table;
};

/* What is asked for by name or neighbour is null when there is none. Destroy takes a template from its list and ends it;
 * SetNext and SetPrev only change one side. */
typedef struct IVX_ExportDataXMLTemplateTable {
    void (*FindByName)(IVX_ExportDataXMLTemplate *from, const char16_t *name, IVX_ExportDataXMLTemplate **found);
    void (*GetNext)(IVX_ExportDataXMLTemplate *from, IVX_ExportDataXMLTemplate **found);
    void (*GetPrev)(IVX_ExportDataXMLTemplate *from, IVX_ExportDataXMLTemplate **found);
    void (*InsertAfter)(IVX_ExportDataXMLTemplate *place, IVX_ExportDataXMLTemplate *added);
    void (*InsertBefore)(IVX_ExportDataXMLTemplate *place, IVX_ExportDataXMLTemplate *added);
    void (*Destroy)(IVX_ExportDataXMLTemplate *destroyed);
    const char16_t *(*GetName)(IVX_ExportDataXMLTemplate *of);
    void (*SetName)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetComment)(IVX_ExportDataXMLTemplate *of);
    void (*SetComment)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetXML)(IVX_ExportDataXMLTemplate *of);
    void (*SetXML)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetEncoding)(IVX_ExportDataXMLTemplate *of);
    void (*SetEncoding)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetPublicId)(IVX_ExportDataXMLTemplate *of);
    void (*SetPublicId)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetSystemId)(IVX_ExportDataXMLTemplate *of);
    void (*SetSystemId)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetInternalSubset)(IVX_ExportDataXMLTemplate *of);
    void (*SetInternalSubset)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    const char16_t *(*GetOptions)(IVX_ExportDataXMLTemplate *of);
    void (*SetOptions)(IVX_ExportDataXMLTemplate *of, const char16_t *text);
    IVX_ImportDataXMLTemplate *(*GetImportTemplate)(IVX_ExportDataXMLTemplate *of); /* itself, for an import */
    void (*SetNext)(IVX_ExportDataXMLTemplate *of, IVX_ExportDataXMLTemplate *next);
    void (*SetPrev)(IVX_ExportDataXMLTemplate *of, IVX_ExportDataXMLTemplate *previous);
} IVX_ExportDataXMLTemplateTable;
struct IVX_ExportDataXMLTemplate {
    const IVX_ExportDataXMLTemplateTable *table;
};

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

/* New ones: the three lists of exports, that of an import, and a template of each kind. Null when there is no memory. */
ORVEX_API IVX_DataTemplateList *CreateExportDataList(void);
ORVEX_API IVX_DataTemplateList *CreateImportDataList(void);
ORVEX_API IVX_ExportDataXMLTemplate *CreateXMLTemplate(void);
ORVEX_API IVX_ExportDataXHTMLTemplate *CreateXHTMLTemplate(void);

#endif

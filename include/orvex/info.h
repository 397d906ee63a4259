/* What a design tool wants to know of a report: its bands, the objects in them, its columns, and the settings of each as
 * the definition has them.
 *
 * A context is opened on a report. All texts and lists that it gives out live until it is closed:
 *
 *     VX_INFO_CONTEXT context;
 *     VX_INFO_REGION region;
 *     VX_INFO_TEXT title;
 *     vxInfoBegin(report, &context);
 *     for (int found = vxInfoRegionFirst(&context, &region); found; found = vxInfoRegionNext(&context, &region))
 *         for (VX_GOB *object = vxInfoGetFirstObject(&context); object; object = vxInfoGetNextObject(&context))
 *             if (vxInfoGetObjectType(&context, object) == VX_KIND_TEXT) vxInfoText(&context, object, &title);
 *     vxInfoEnd(&context);
 *
 * Members are called like the attributes, with "_" for the period. A text is the source of the attribute, also where that
 * is a number or an expression ("0\tif(stock > 3, 255, 0)"), and null when the definition gives none. Settings that are
 * always plain are numbers: 1 for yes, 0 for no. */
#ifndef ORVEX_INFO_H
#define ORVEX_INFO_H

#include "orvex/export.h"
#include "orvex/syntax.h"
#include "orvex/templates.h"
#include "orvex/types.h"

typedef struct VX_GOB VX_GOB; /* an object of a report */

typedef enum VX_KIND {
    VX_KIND_BITMAP,
    VX_KIND_COLUMN,
    VX_KIND_COMPUTE,
    VX_KIND_ELLIPSE,
    VX_KIND_LINE,
    VX_KIND_RECTANGLE,
    VX_KIND_ROUNDRECTANGLE,
    VX_KIND_TEXT,
    VX_KIND_TABLEBLOB,
    VX_KIND_GRAPH,
    VX_KIND_CROSSTAB,
    VX_KIND_REPORT,
    VX_KIND_OLE,
    VX_KIND_BUTTON,
    VX_KIND_GROUPBOX,
    VX_KIND_INKPIC
} VX_KIND;

typedef struct VX_INFO_TEXTS {
    int32_t count;
    const char16_t *const *texts;
} VX_INFO_TEXTS;

/* The context is filled in by vxInfoBegin. Of a dynamic crosstab it describes the definition that people designed, not
 * the columns made for the rows. A report that ends meanwhile has nothing more to tell. */
typedef struct VX_INFO_CONTEXT {
    VX_HANDLE report;
    struct VX_INFO_LISTS *lists; /* what was given out */
    VX_GOB *object;              /* the current one */
    int32_t column;              /* the next one */
} VX_INFO_CONTEXT;

ORVEX_API void vxInfoBegin(VX_HANDLE report, VX_INFO_CONTEXT *context);
ORVEX_API void vxInfoEnd(VX_INFO_CONTEXT *context);

/* Bands, as they lie in the report: 7 background, 1 page headers, 5 headers of the groups from the outermost, 2 detail, 6
 * trailers of the groups from the innermost, 3 summary, 4 footer, 8 foreground. 1 when there is another one, else 0. */
typedef struct VX_INFO_SORT_KEY {
    const char16_t *expression;
    char order; /* 'a' ascending, 'd' any other */
} VX_INFO_SORT_KEY;
typedef struct VX_INFO_SORT {
    int32_t count;
    const VX_INFO_SORT_KEY *keys;
} VX_INFO_SORT;

typedef struct VX_INFO_REGION {
    VX_GOB *object; /* the first one in it, or null */
    int32_t height;
    int32_t kind;
    int32_t number;   /* of page headers from 0; of group headers and trailers from 1, in the order above */
    VX_INFO_TEXTS by; /* what a group is made by */
    const char16_t *pointer, *color;
    const VX_INFO_SORT *sort; /* of a group header, or null */
    int32_t newpage, resetpagecount, height_autosize;
} VX_INFO_REGION;

ORVEX_API int vxInfoRegionFirst(VX_INFO_CONTEXT *context, VX_INFO_REGION *region);
ORVEX_API int vxInfoRegionNext(VX_INFO_CONTEXT *context, VX_INFO_REGION *region);

/* Objects of the band that was told last, in the order in which they are drawn; null behind the last one. */
ORVEX_API VX_GOB *vxInfoGetFirstObject(VX_INFO_CONTEXT *context);
ORVEX_API VX_GOB *vxInfoGetNextObject(VX_INFO_CONTEXT *context);
ORVEX_API int vxInfoGetObjectType(VX_INFO_CONTEXT *context, const VX_GOB *object); /* VX_KIND, or -1 */

/* Columns of the table: 1 when there was another one. A column of large objects ends them. */
typedef struct VX_INFO_COLUMNDEF {
    const char16_t *name, *dbname, *validation, *validationmsg, *values;
    const char16_t *compute; /* null for a column that is fetched */
    const char16_t *initial;
    int32_t length; /* of a text in characters, of other values in bytes */
    int32_t id;     /* from 1 */
    int32_t type;   /* as vxGetColumnType tells it */
    int32_t key, update, criteria_dialog, identity, updatewhereclause;
    int32_t decimals;
} VX_INFO_COLUMNDEF;

ORVEX_API int vxInfoGetFirstColumn(VX_INFO_CONTEXT *context, VX_INFO_COLUMNDEF *column);
ORVEX_API int vxInfoGetNextColumn(VX_INFO_CONTEXT *context, VX_INFO_COLUMNDEF *column);

/* Objects, a record for each kind. One that is not of the kind, or not of the report, leaves its record empty. Results
 * are typed 1 text, 2 number, 3 date or datetime, 5 time. */

typedef struct VX_INFO_FONT {
    const char16_t *height, *width, *weight, *italic, *underline, *strikethrough, *charset, *pitch, *family, *face;
    const char16_t *orientation, *escapement;
} VX_INFO_FONT;

typedef struct VX_INFO_BITMAP {
    const char16_t *visible, *name, *filename, *x, *y, *width, *height, *invert, *tag, *pointer, *border;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_appendedhtml;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_BITMAP;

typedef struct VX_INFO_COLUMN {
    const char16_t *visible, *name, *format;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *width, *height, *x, *y, *alignment, *border;
    const char16_t *tag, *pointer;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_valueishtml, *html_appendedhtml;
    uint32_t edit_style; /* 1 edit, 2 ddlb, 4 checkbox, 8 radiobuttons, 16 ddvx, 32 editmask, 64 inkedit; and options */
    const char16_t *edit_name;
    /* These belong to one style and are empty for the others. */
    const char16_t *ddvx_name, *ddvx_displaycolumn, *editmask_spinrange, *ddvx_datacolumn, *edit_format, *editmask_mask;
    const char16_t *protect;
    int32_t row_in_detail, ddvx_percentwidth;
    int32_t limit;    /* of any style */
    int32_t id;       /* of the table's column */
    int32_t taborder; /* 32766: the Tab key passes over it */
    int32_t ddvx_lines, bitmapname;
    int32_t focusrectangle; /* of edit, editmask and inkedit */
    char16_t accelerator;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t criteria_required, criteria_override_edit, crosstab_repeat, righttoleft;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
    int32_t ink_color, ink_height, ink_width, ink_pentip, ink_transparency, ink_rasteroperation;
    int32_t ink_antialiased, ink_fittocurve, ink_ignorepressure;
    const char16_t *inkedit_factoid;
    int32_t inkedit_recognitiontimer, inkedit_inkmode, inkedit_zoomfactor;
    int32_t inkedit_editbar, inkedit_insertastext, inkedit_usemouseforinput;
} VX_INFO_COLUMN;

typedef struct VX_INFO_COMPUTE {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *x, *y, *width, *height, *format, *expression;
    const char16_t *alignment, *border, *tag, *pointer;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_valueishtml, *html_appendedhtml;
    int32_t type; /* of its result */
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t crosstab_repeat;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_COMPUTE;

/* Rectangles and ellipses */
typedef struct VX_INFO_SHAPE {
    const char16_t *visible, *name, *pen_style, *pen_width, *pen_color, *brush_color, *brush_hatch;
    const char16_t *background_mode, *background_color, *x, *y, *width, *height, *tag, *pointer;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
} VX_INFO_SHAPE;

typedef struct VX_INFO_ROUNDRECT {
    const char16_t *visible, *name, *pen_style, *pen_width, *pen_color, *brush_color, *brush_hatch;
    const char16_t *background_mode, *background_color, *x, *y, *width, *height, *ellipsewidth, *ellipseheight;
    const char16_t *tag, *pointer;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
} VX_INFO_ROUNDRECT;

typedef struct VX_INFO_LINE {
    const char16_t *visible, *name, *pen_style, *pen_width, *pen_color, *background_mode, *background_color;
    const char16_t *x1, *y1, *x2, *y2, *tag, *pointer;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
} VX_INFO_LINE;

typedef struct VX_INFO_TEXT {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *alignment, *x, *y, *width, *height, *text, *border;
    const char16_t *tag, *pointer;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_valueishtml, *html_appendedhtml;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_TEXT;

typedef struct VX_INFO_GROUPBOX {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *x, *y, *width, *height, *text, *border, *tag, *pointer;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t righttoleft;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_GROUPBOX;

typedef struct VX_INFO_BUTTON {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *x, *y, *width, *height, *text, *tag, *pointer;
    const char16_t *filename, *action, *vtextalign, *htextalign;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t defaultpicture, suppresseventprocessing, enabled;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_BUTTON;

typedef struct VX_INFO_REPORT {
    const char16_t *visible, *name, *x, *y, *width, *height, *criteria, *dataobject, *tag, *pointer, *border;
    const VX_INFO_TEXTS *nest_arguments; /* null when it has no list */
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, height_autosize, hidesnaked;
    int32_t newpage, trail_footer;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_REPORT;

typedef struct VX_INFO_OLE {
    const char16_t *visible, *name, *x, *y, *width, *height, *tag, *pointer, *border, *target, *groupby, *clientname;
    int32_t type, activation, displaytype, contentsallowed, linkupdateoptions, range;
    int32_t isdragtarget; /* no definition says so yet */
    int32_t binaryindex;  /* whether the definition gives one */
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked, sizetodisplay;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_OLE;

/* What the database keeps for each row: documents and drawings. `column` is its name there. */
typedef struct VX_INFO_BLOB {
    const char16_t *visible, *name, *x, *y, *width, *height, *table, *keyclause, *column, *file_template, *oleclass;
    const char16_t *clientname, *tag, *pointer, *border;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_BLOB;

typedef struct VX_INFO_INKPIC {
    const char16_t *visible, *name, *x, *y, *width, *height, *table, *keyclause, *column, *backimage;
    int32_t inkpic_autoerase, inkpic_backcolor, inkpic_collectionmode, inkpic_dynamicrendering, inkpic_editmode, enabled;
    int32_t inkpic_erasermode, inkpic_eraserwidth, inkpic_highcontrastink, inkpic_inkenabled, inkpic_marginx;
    int32_t inkpic_marginy, inkpic_picturesizemode;
    int32_t ink_antialiased, ink_ignorepressure, ink_color, ink_height, ink_width, ink_pentip, ink_transparency;
    const char16_t *tag, *pointer, *border;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_INKPIC;

typedef struct VX_INFO_CROSSTAB {
    const char16_t *columns, *rows, *values;
    const VX_INFO_TEXTS *sourcenames; /* null when they are not given, or are no names */
    void *context;                    /* the program's own: stays as it is */
    int32_t crosstabonly, dynamic;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_CROSSTAB;

typedef struct VX_INFO_DISPATTR { /* a text in a chart */
    VX_INFO_FONT font;
    const char16_t *backcolor, *textcolor, *alignment, *format, *autosize, *displayexpression;
} VX_INFO_DISPATTR;

typedef struct VX_INFO_AXIS {
    const char16_t *autoscale, *displayeverynlabels, *droplines, *frame, *label, *majordivisions, *majorgridline;
    const char16_t *majortic, *maximumvalue, *minimumvalue, *maxvaldatetime, *minvaldatetime, *minordivisions;
    const char16_t *minorgridline, *minortic, *originline, *primaryline, *roundto, *roundtounit, *scaletype, *scalevalue;
    const char16_t *secondaryline, *shadebackedge;
    VX_INFO_DISPATTR dispattr, labeldispattr;
} VX_INFO_AXIS;

typedef struct VX_INFO_GRAPH {
    const char16_t *visible, *name, *x, *y, *width, *height, *tag, *pointer, *graphtype, *color, *backcolor, *shadecolor;
    const char16_t *perspective, *rotation, *title;
    VX_INFO_DISPATTR title_dispattr, pie_dispattr;
    VX_INFO_AXIS series_axis, category_axis, values_axis;
    const char16_t *series, *series_sort, *category, *category_sort, *values, *spacing, *depth, *elevation;
    const char16_t *overlappercent, *border, *legend, *plotnulldata;
    VX_INFO_DISPATTR legend_dispattr;
    int32_t range, resizeable, moveable, sizetodisplay, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t series_type, category_type, values_type; /* of their results; 0 without an expression */
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_GRAPH;

ORVEX_API void vxInfoBitmap(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_BITMAP *record);
ORVEX_API void vxInfoColumn(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_COLUMN *record);
ORVEX_API void vxInfoCompute(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_COMPUTE *record);
ORVEX_API void vxInfoOval(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_SHAPE *record);
ORVEX_API void vxInfoRect(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_SHAPE *record);
ORVEX_API void vxInfoRoundRect(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_ROUNDRECT *record);
ORVEX_API void vxInfoLine(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_LINE *record);
ORVEX_API void vxInfoText(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_TEXT *record);
ORVEX_API void vxInfoGroupBox(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_GROUPBOX *record);
ORVEX_API void vxInfoButton(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_BUTTON *record);
ORVEX_API void vxInfoReport(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_REPORT *record);
ORVEX_API void vxInfoOle(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_OLE *record);
ORVEX_API void vxInfoBlob(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_BLOB *record);
ORVEX_API void vxInfoInkpic(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_INKPIC *record);
ORVEX_API void vxInfoGraph(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_GRAPH *record);
ORVEX_API void vxInfoCrosstab(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_CROSSTAB *record);

/* The report as a whole. Settings of labels are there for a report of labels, those of a rich text for a rich text. */

typedef struct VX_INFO_INPUT_FIELD { /* in a rich text: the first one, then the others from the last to the second */
    const struct VX_INFO_INPUT_FIELD *next;
    const char16_t *name;
    const char16_t *expression; /* of a computed field, else null */
    const char16_t *format;
    int32_t lineremove, width_autosize, multiline;
    int32_t isright; /* its alignment, and */
    int32_t width;   /* its width, for the current row */
    int32_t type;    /* of the result of a computed field */
} VX_INFO_INPUT_FIELD;

typedef struct VX_INFO_ORVEX {
    int32_t timer_interval, color, rows_per_detail;
    const char16_t *pointer;
    int32_t units, processing;
    char16_t print_documentname[32], print_printername[64]; /* cut when they are longer */
    int32_t print_orientation, print_margin_left, print_margin_right, print_margin_top, print_margin_bottom;
    int32_t print_columns_width, print_columns, print_paper_size, print_paper_source, print_canusedefaultprinter;
    int32_t print_prompt, print_buttons, print_preview_buttons, print_overrideprintjob, print_cliptext, print_collate;
    const char16_t *ole_client_class, *ole_client_name;
    const char16_t *label_name;
    int32_t label_width, label_height, label_rows, label_rows_spacing, label_columns, label_columns_spacing;
    int32_t label_topdown, label_sheet;
    int32_t label_shape; /* 3 oval, 5 rectangle, 6 roundrectangle */
    int32_t label_ellipse_height, label_ellipse_width;
    int32_t grid_lines, row_resize, grid_columnmove, selected_mouse, htmlvx;
    const char16_t *htmltable_generatecss, *htmltable_nowrap, *htmltable_border, *htmltable_cellspacing;
    const char16_t *htmltable_cellpadding, *htmltable_stylesheet, *htmltable_width;
    const char16_t *htmlgen_generatejavascript, *htmlgen_clientevents, *htmlgen_clientvalidation;
    const char16_t *htmlgen_clientcomputedfields, *htmlgen_clientformatting, *htmlgen_clientscriptable;
    const char16_t *htmlgen_firstonpage, *htmlgen_pagesize, *htmlgen_selflink, *htmlgen_selflinkargs;
    const char16_t *htmlgen_encodeselflinkargs, *htmlgen_objectname, *htmlgen_browser, *htmlgen_htmlversion;
    const char16_t *htmlgen_resourcebase, *htmlgen_commonjsfile, *htmlgen_datejsfile, *htmlgen_numberjsfile;
    const char16_t *htmlgen_stringjsfile, *htmlgen_userjsfile, *htmlgen_netscapelayers, *htmlgen_tabindexbase;
    const char16_t *xhtmlgen_browser, *cssgen_resourcebase, *cssgen_publishpath, *cssgen_sessionspecific;
    const char16_t *xmlgen_resourcebase, *xmlgen_publishpath, *xmlgen_inline;
    const char16_t *xsltgen_resourcebase, *xsltgen_publishpath, *jsgen_resourcebase, *jsgen_publishpath;
    const VX_INFO_TEXTS *export_xml_templates; /* their names; null without "export.xml(" */
    const char16_t *import_xml_usetemplate;
    int32_t import_xml_trace;
    const char16_t *import_xml_tracefile;
    IVX_DataTemplateList *export_templates, *import_templates; /* to read and change them */
    const char16_t *detail_text, *header_text, *footer_text;
    const VX_INFO_INPUT_FIELD *computes, *columns;
    int32_t richtext_headerfooter, richtext_wordwrap, richtext_returnsvisible, richtext_spacesvisible;
    int32_t richtext_tabsvisible, richtext_inputfieldsvisible, richtext_pictureframe, richtext_inputfieldnamesvisible;
    int32_t richtext_popmenu, richtext_toolbar, richtext_tabbar, richtext_rulerbar, richtext_readonly;
    int32_t richtext_measure; /* how many of its units make an inch: 1000 or 2540 */
    int32_t richtext_inputfieldbackcolor, richtext_backcolor;
    const char16_t *richtext_initialfile;
    int32_t hidegrayline;
} VX_INFO_ORVEX;

typedef VX_ARGUMENT_LIST VX_INFO_ARGS; /* as vxSyntaxFromSQL and vxDefaultArgs take them */

typedef struct VX_INFO_METHOD_ARGUMENT {
    const char16_t *name;
    const char16_t *source;     /* the column or computed field, or null */
    const char16_t *expression; /* or null */
    int32_t direction;          /* 1 in, 2 out, 3 both */
    int32_t original;           /* the value that was retrieved, not the new one */
} VX_INFO_METHOD_ARGUMENT;
typedef struct VX_INFO_METHOD {
    const char16_t *name;
    int32_t count;
    const VX_INFO_METHOD_ARGUMENT *arguments;
} VX_INFO_METHOD;

typedef struct VX_INFO_TABLE {
    const VX_INFO_SORT *sort;
    const VX_INFO_ARGS *arguments;
    const char16_t *update; /* the table that changes go to */
    const char16_t *filter;
    const char16_t *source; /* the select or procedure, as written */
    const char16_t *language;
    const char16_t *data; /* "data(...) ": the rows of the definition */
    int32_t columns;
    int32_t sourcekind; /* 2 select, 3 procedure, 4 unbound, 1 none of these */
    int32_t updatewhere, updatekeyinplace;
    int32_t canupdate; /* there is a table for changes, and columns that may change */
    int32_t retrieve_asneeded;
    int32_t inmemory;                   /* rows are not kept on disk */
    const VX_INFO_TEXTS *crosstabdata;  /* null without any */
    const VX_INFO_METHOD *insertmethod, *deletemethod, *updatemethod;
} VX_INFO_TABLE;

ORVEX_API void vxInfoOrvex(VX_INFO_CONTEXT *context, VX_INFO_ORVEX *record);
ORVEX_API void vxInfoTable(VX_INFO_CONTEXT *context, VX_INFO_TABLE *record);
ORVEX_API const char16_t *vxInfoSparse(VX_INFO_CONTEXT *context); /* the columns whose repeated values stay blank */

/* Without a context */
/* 0 form, 1 grid, 2 label, 3 graph, 4 crosstab, 5 nested, 6 ole, 7 rich text */
ORVEX_API int vxInfoProcessType(VX_HANDLE report);
ORVEX_API int vxInfoGetVXWidth(VX_HANDLE window); /* in pixels; -5 without a report */
ORVEX_API const struct VX_TABLE *vxInfoTableExtract(VX_HANDLE report); /* lives as long as the report; null for none */

/* Texts that people type, checked against columns that need not exist yet. `error` then says what is wrong. What these
 * and the next functions answer as a pointer goes back with vxDefaultArgsFree. */
typedef struct VX_INFO_STATEMENT_COLUMN {
    const char16_t *name;
    uint8_t type; /* as vxGetColumnType tells it */
    int32_t length;
} VX_INFO_STATEMENT_COLUMN;
typedef struct VX_INFO_STATEMENT {
    VX_HANDLE report; /* whose computed fields, groups and retrieval arguments the text may name; or 0 */
    const char16_t *text;
    int32_t count;
    const VX_INFO_STATEMENT_COLUMN *columns;
    char16_t error[256];
} VX_INFO_STATEMENT;

ORVEX_API int vxInfoVerifyCompute(VX_INFO_STATEMENT *statement); /* 1: any expression */
ORVEX_API int vxInfoVerifyFilter(VX_INFO_STATEMENT *statement);  /* 1: true or false, without aggregates */
/* Expressions with commas between them, each by itself. Null when one is wrong. */
ORVEX_API const VX_INFO_TEXTS *vxInfoVerifyStmt(VX_INFO_STATEMENT *statement);
ORVEX_API const VX_INFO_TEXTS *vxInfoParseStmt(VX_INFO_STATEMENT *statement);

/* The functions of expressions with names for their arguments, "round( x, x )": into a list box, where aggregates are
 * those of a range (a group from 1 on, -1 all, -2 page, -3 crosstab), or else as texts, which have "%s" for the range. */
ORVEX_API void vxInfoFunctions(VX_HANDLE listBox, int range, int *count, const VX_INFO_TEXTS **texts);

/* A select that can run without its retrieval arguments: each is replaced by a value that means nothing. Null when it
 * names one that is not there, or a date or time without a transaction. `unused` gets the number of the first argument
 * that it never names, from 0; 0xFFFF when there is none, 0xFFFE after a failure. */
ORVEX_API const char16_t *vxDefaultArgs(const char16_t *select, VX_HANDLE transaction, const VX_INFO_ARGS *arguments,
                                        int *unused);
ORVEX_API void vxDefaultArgsFree(const void *given);

/* What a report of a library needs besides itself, a name for each use: pictures, reports ("list.vxo"), functions of the
 * program ("tax.fun"). Empty when there is no such report. */
ORVEX_API const VX_INFO_TEXTS *vxInfoResourceNames(const char16_t *library, const char16_t *entry);

/* Lets a report find those that it names in a stored report. The first file stays. */
ORVEX_API void vxInfoSetVXRFileName(VX_HANDLE report, const char16_t *fileName);

#endif

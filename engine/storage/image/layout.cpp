/*
 * Ties the places in stored records to the attributes of a report. Constant lists give an offset,
 * a form and one or more names, and RecordLayout turns each name into a place by looking it up in
 * the schema of an attribute table. The layouts are built on first use and then kept, and the
 * writer and the reader use the same ones, so a changed offset, order or form changes the stored
 * form for both. Further tables give the record size for each kind of object, edit style and group
 * of web settings.
 */
#include "engine/storage/image/layout.h"

#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/model/embedded.h"
#include "engine/model/instance.h"
#include "engine/model/rich_text.h"

#include <sstream>
#include <type_traits>

using enum As;

namespace {

// These members of a report are part of its stored binary form, but not attributes of the statement orvex( … ) in a
// definition.
constexpr Attribute reportRows[] = {
    {"rightmostedge", at<&VX_INSTANCE::rightmostEdge>, Form::number},
    {"lastcompute", at<&VX_INSTANCE::nextComputeNumber>, Form::number},
    {"hasexpressions", at<&VX_INSTANCE::hasRowDependentAttributes>, Form::yesNo},
    {"haspointers", at<&VX_INSTANCE::hasPointers>, Form::yesNo},
    {"hasgraphs", at<&VX_INSTANCE::hasGraphs>, Form::yesNo},
    {"hasole", at<&VX_INSTANCE::hasOleObjects>, Form::yesNo},
    {"hasreports", at<&VX_INSTANCE::hasReports>, Form::yesNo},
    {"filter", at<&VX_INSTANCE::table, &VX_TABLE::filter>, Form::expression},
    {"datasource", at<&VX_INSTANCE::table, &VX_TABLE::dataSource>, Form::number, Then::nothing, {.range = {1, 4}}},
    {"sort.sequence", at<&VX_INSTANCE::table, &VX_TABLE::sortSequence>, Form::quoted},
    {"detailtext", at<&VX_INSTANCE::richText, &RichTextSettings::detailText>, Form::quoted},
    {"headertext", at<&VX_INSTANCE::richText, &RichTextSettings::headerText>, Form::quoted},
    {"footertext", at<&VX_INSTANCE::richText, &RichTextSettings::footerText>, Form::quoted},
};
// The empty prefix with the place `itself` takes in the whole of orvexTable, so the lists for the
// report can name its attributes and the rows above alike.
constexpr AttributeGroup reportGroups[] = {{"", itself, orvexTable}};
const AttributeTable wholeReportTable{"", reportRows, reportGroups};

// These rows are added to those of commonTable, so that objectFields can name both.
constexpr Attribute objectRows[] = {
    {"height.autosize", at<&VX_GOB::heightAutosize>, Form::yesNo},
    {"width.autosize", at<&VX_GOB::widthAutosize>, Form::yesNo},
    {"sizetodisplay", at<&VX_GOB::sizeToDisplay>, Form::yesNo},
    {"righttoleft", at<&VX_GOB::rightToLeft>, Form::yesNo},
};
constexpr AttributeGroup objectGroups[] = {{"", itself, commonTable}};
const AttributeTable objectTable{"", objectRows, objectGroups};

// The number of a compute is stored at offset 100 of its record (computeFields).
constexpr Attribute computeRows[] = {{"number", at<&VX_GOB_COMPUTE::number>, Form::number}};
constexpr AttributeGroup computeGroups[] = {{"", itself, computeTable}};
const AttributeTable numberedComputeTable{"", computeRows, computeGroups};

// This is stored as the byte at offset 61, right behind crosstabonly.
constexpr Attribute crosstabRows[] = {{"isdynamic", at<&VX_GOB_CROSSTAB::isDynamic>, Form::yesNo}};
constexpr AttributeGroup crosstabGroups[] = {{"", itself, crosstabTable}};
const AttributeTable dynamicCrosstabTable{"", crosstabRows, crosstabGroups};

// Together with tableColumnTable these rows supply the names in descriptorFields.
constexpr Attribute descriptorRows[] = {
    {"displaylength", at<&VX_COLUMN_DESC::displayLength>, Form::number},
    {"decimals", at<&VX_COLUMN_DESC::decimalPlaces>, Form::number},
    {"isdestroyed", at<&VX_COLUMN_DESC::isDestroyed>, Form::yesNo},
};
constexpr AttributeGroup descriptorGroups[] = {{"", itself, tableColumnTable}};
const AttributeTable descriptorTable{"", descriptorRows, descriptorGroups};

// Names in one entry follow each other without gaps, each as wide as its form. The 16-bit entry at
// 436 thus has print.orientation at 436, print.paper.size at 438 and print.copies at 442. Entries
// with a bit mask share one word, as those at 480, 886, 890 and 894 do. The last entry fills 990
// to 997, which is the end of the 998 bytes of the record. Links such as those to bands and groups
// are missing here because fillReport() sets them.
constexpr Field reportFields[] = {
    {164, number32, "color"},
    {204, number32, "rightmostedge"},
    {270, number16, "units"},
    {336, number32, "timer_interval"},
    {372, text, "sparse"},
    {386, number16, "processing"},
    {392, number32, "grid.color"},
    {400, text, "print.documentname print.printername print.filename"},
    {0, behind, "print.page.range"},
    {416, number32, "print.margin.left print.margin.right print.margin.top print.margin.bottom print.columns.width"},
    {436, number16,
     "print.orientation print.paper.size print.paper.source print.copies print.quality print.color print.duplex "
     "print.scale print.columns print.page.rangeinclude"},
    {480, number32, "print.cliptext", 1u << 30},
    {480, number32, "print.overrideprintjob", 1u << 29},
    {480, number32, "print.canusedefaultprinter", 1u << 27},
    {492, text, "label.name"},
    {496, number16,
     "label.width label.height label.rows label.rows.spacing label.columns label.columns.spacing label.topdown "
     "label.sheet label.shape label.ellipse_height label.ellipse_width"},
    {520, number32, "rows_per_detail"},
    {524, value, "pointer"},
    {528, number16, "lastcompute"},
    {566, number16, "grid.lines"},
    {572, text, "message.title"},
    {684, number16, "font.bias"},
    {686, plain16, "row.resize"},
    {874, text, "import.xml.tracefile"},
    {878, number32, "import.xml.trace"},
    {886, number32, "hasexpressions", 1u << 7},
    {886, number32, "selected.mouse", 1u << 8},
    {886, number32, "print.preview", 1u << 12},
    {886, number32, "hasgraphs", 1u << 14},
    {886, number32, "haspointers", 1u << 17},
    {890, plain32, "nouserprompt", 1u << 7},
    {890, plain32, "hasole", 1u << 10},
    {890, plain32, "grid.columnmove", 1u << 17},
    {890, plain32, "print.collate", 1u << 19},
    {890, plain32, "hasreports", 1u << 25},
    {890, plain32, "print.prompt", 1u << 28},
    {894, number32, "hidegrayline", 1u << 21},
    {894, number32, "htmlvx", 1u << 26},
    {894, number32, "print.preview.buttons", 1u << 30},
    {894, number32, "print.buttons", 1u << 31},
    {990, plain32, "print.custompage.width print.custompage.length"},
};

// These names are looked up from the whole report, as in reportFields, although the offsets count
// from the start of the table's own block.
constexpr Field tableFields[] = {
    {28, number8, "table.data.storage"},
    {88, value, "filter"},
    {144, text, "table.language"},
    {168, text, "sort.sequence ole.client.class ole.client.name"},
    {242, number16, "table.updatewhere"},
    {256, plain32, "table.updatekeyinplace", 1u << 30},
    {256, plain32, "retrieve.asneeded", 1u << 27},
    {260, number8, "datasource"},
};

// The flags of a column share the byte at 63. The last number of updatewhereclause is the value
// for which its bit stands, here 0, so this bit has the opposite sense of the attribute.
constexpr Field descriptorFields[] = {
    {12, text, "name dbname"},
    {20, value, "compute"},
    {24, text, "initial values"},
    {36, value, "validation validationmsg"},
    {48, number32, "id"},
    {56, number16, "displaylength"},
    {59, number8, "decimals"},
    {63, number8, "key", 0x80},
    {63, number8, "update", 0x40},
    {63, number8, "isdestroyed", 0x20},
    {63, number8, "updatewhereclause", 0x08, 0},
    {63, number8, "criteria.dialog", 0x04},
    {63, number8, "identity", 0x02},
};

// The entries need not be in the order of their offsets, because each one states its own.
constexpr Field bandFields[] = {
    {24, value, "pointer"},
    {12, value, "color"},
    {8, number32, "height"},
    {50, number16, "height.autosize"},
};

// The three texts lie at 12, 16 and 20. Offsets 32, 36 and 48 are left out since copyRichText()
// fills them itself.
constexpr Field richTextFields[] = {
    {12, text, "detailtext headertext footertext"},
    {0, behind, "richtext.initialfile"},
    {40, number32, "richtext.backcolor richtext.inputfieldbackcolor"},
    {50, plain32, "richtext.headerfooter", 1u << 31},
    {50, plain32, "richtext.wordwrap", 1u << 30},
    {50, plain32, "richtext.popmenu", 1u << 29},
    {50, plain32, "richtext.pictureframe", 1u << 28},
    {50, plain32, "richtext.inputfieldnamesvisible", 1u << 27},
    {50, plain32, "richtext.inputfieldsvisible", 1u << 26},
    {50, plain32, "richtext.tabsvisible", 1u << 25},
    {50, plain32, "richtext.spacesvisible", 1u << 24},
    {50, plain32, "richtext.returnsvisible", 1u << 23},
    {50, plain32, "richtext.tabbar", 1u << 22},
    {50, plain32, "richtext.rulerbar", 1u << 21},
    {50, plain32, "richtext.toolbar", 1u << 20},
    {50, plain32, "richtext.readonly", 1u << 19},
};

// Objects

constexpr Field objectFields[] = {
    {8, text, "name"},
    {12, value, "visible"},
    {20, value, "tag pointer"},
    {34, number16, "righttoleft", 0x0010},
    {34, number16, "width.autosize", 0x0020},
    {34, number16, "hidesnaked", 0x0040},
    {34, number16, "slideup", 0x0080, static_cast<int>(SlideUp::directlyAbove)},
    {34, number16, "slideup", 0x0100, static_cast<int>(SlideUp::allAbove)},
    {34, number16, "slideleft", 0x0200},
    {34, number16, "sizetodisplay", 0x0400},
    {34, number16, "height.autosize", 0x0800},
    {34, number16, "moveable", 0x2000},
    {34, number16, "resizeable", 0x4000},
};

// The part that all objects share (objectFields) ends at 36, so the fields of each kind begin
// there. The eleven values reach from 36 to 79, and the last number ends at 104, the size given in
// objectLayout().
constexpr Field bitmapFields[] = {
    {36, value, "filename x y height width stretch invert border transparentcolor rotation page"},
    {84, links, "html.linkargs"},
    {88, value, "html.appendedhtml accessiblename accessibledescription"},
    {100, number32, "accessiblerole"},
};
// Offset 92 is left to the word of the edit style, and 120 and 122 to numbers from the options of
// the style. From 133 on the offsets are odd, because the letter takes 2 bytes and the flags
// behind it only one.
constexpr Field columnFields[] = {
    {36, font, "font."},
    {40, value, "background.mode background.color color x y height width alignment border format protect"},
    {84, number32, "row_in_detail"},
    {88, number16, "id tabsequence"},
    {96, links, "html.linkargs"},
    {100, value, "html.appendedhtml html.valueishtml"},
    {112, text, "edit.name"},
    {133, letter, "accelerator"},
    {135, number8, "criteria.required", 0x80},
    {135, number8, "criteria.override_edit", 0x40},
    {135, number8, "bitmapname", 0x20},
    {135, number8, "crosstab.repeat", 0x10},
    {135, number8, "lineremove", 0x04},
    {135, number8, "multiline", 0x02},
    {137, value, "accessiblename accessibledescription"},
    {145, number32, "accessiblerole"},
};
// The two html values stand in the opposite order from those of a column: valueishtml at 88,
// appendedhtml at 92. The three names at 102 have no mask, so each takes its own 2 bytes, at 102,
// 104 and 106.
constexpr Field computeFields[] = {
    {36, font, "font."},
    {40, value, "background.mode background.color color x y height width format expression alignment border"},
    {84, links, "html.linkargs"},
    {88, value, "html.valueishtml html.appendedhtml"},
    {100, number16, "number"},
    {102, plain16, "crosstab.repeat lineremove multiline"},
    {112, value, "accessiblename accessibledescription"},
    {120, number32, "accessiblerole"},
};
// Ellipses and rectangles share this list. It ends at 96, where a round rectangle goes on.
constexpr Field shapeFields[] = {
    {36, value, "pen.style pen.width pen.color"},
    {56, value, "brush.hatch brush.color"},
    {72, value, "background.mode background.color x y height width"},
};
// The empty prefix takes over the shape fields with unchanged names and offsets, and the two
// values behind them bring the record to 104 bytes.
constexpr Field roundRectangleFields[] = {
    {0, "", shapeFields},
    {96, value, "ellipseheight ellipsewidth"},
};
// A line has two end points instead of a position and a size. They fill the record up to its end
// at 80.
constexpr Field lineFields[] = {
    {36, value, "background.mode background.color pen.style pen.width pen.color"},
    {64, value, "x1 y1 x2 y2"},
};
// The ten values from 40 on end at 80, exactly where the link arguments begin, so a name inserted
// among them would move into that place.
constexpr Field textFields[] = {
    {36, font, "font."},
    {40, value, "background.mode background.color color alignment border x y height width text"},
    {80, links, "html.linkargs"},
    {84, value, "html.valueishtml html.appendedhtml accessiblename accessibledescription"},
    {100, number32, "accessiblerole"},
};
// The named fields end at 92, but the record has 116 bytes. The size in objectLayout() counts, not
// the end of the last field.
constexpr Field tableBlobFields[] = {
    {36, value, "x y height width"},
    {52, text, "table keyclause"},
    {60, value, "template oleclass clientname border"},
    {76, plain16, "id"},
    {80, value, "accessiblename accessibledescription"},
    {88, number32, "accessiblerole"},
};

// This part is 84 bytes long: twelve font values up to 48, a gap, and six values from 60 to 83.
// The lists that include it place their next field 84 bytes further on. The font values are named
// one by one here, with no link to a separate font record.
constexpr Field graphTextFields[] = {
    {0, value,
     "font.charset font.face font.family font.height font.italic font.pitch font.strikethrough font.weight font.width "
     "font.underline font.orientation font.escapement"},
    {60, value, "backcolor textcolor alignment format autosize displayexpression"},
};
// An axis takes 260 bytes. Its own values end at 92, and its two text parts follow at 92 and 176,
// each 84 bytes long. The two names with `behind` take no room in the record.
constexpr Field axisFields[] = {
    {0, value,
     "autoscale displayeverynlabels droplines frame label majordivisions majorgridline majortic maximumvalue "
     "minimumvalue"},
    {0, behind, "maxvaldatetime minvaldatetime"},
    {48, value,
     "minordivisions minorgridline minortic originline primaryline roundto roundtounit scaletype scalevalue "
     "secondaryline shadebackedge"},
    {92, "dispattr.", graphTextFields},
    {176, "labeldispattr.", graphTextFields},
};
// The parts fit together without gaps: the title text at 96, the pie text at 180, the legend at
// 264, and the axes at 268, 528 and 788, each 260 bytes long. Prefixes and offsets add up, so
// category.labeldispattr.font.face lies at 268 + 176 + 4 = 448. The legend text ends at 1160,
// where objectLayout() places the run of aggregates.
constexpr Field graphFields[] = {
    {36, value,
     "x y height width border graphtype overlappercent depth rotation elevation perspective color backcolor shadecolor "
     "title"},
    {96, "title.dispattr.", graphTextFields},
    {180, "pie.dispattr.", graphTextFields},
    {264, value, "legend"},
    {268, "category.", axisFields},
    {528, "series.", axisFields},
    {788, "values.", axisFields},
    {1048, value, "category series values category.sort series.sort spacing plotnulldata"},
    {1076, "legend.dispattr.", graphTextFields},
    {1176, number16, "range"},
    {1180, value, "accessiblename accessibledescription"},
    {1188, number32, "accessiblerole"},
};
// The gap behind sourcenames begins at 52, the offset of the run of aggregates in objectLayout().
constexpr Field crosstabFields[] = {
    {36, value, "columns rows values"},      {48, text, "sourcenames"},
    {60, number8, "crosstabonly isdynamic"}, {64, value, "accessiblename accessibledescription"},
    {72, number32, "accessiblerole"},
};
// The two flags are the upper bits of one 16-bit word at 72.
constexpr Field nestedReportFields[] = {
    {36, value, "x y height width border"},
    {56, text, "criteria dataobject"},
    {72, number16, "newpage", 0x8000},
    {72, number16, "trail_footer", 0x4000},
    {76, value, "accessiblename accessibledescription"},
    {84, number32, "accessiblerole"},
};
// The five numbers from 76 on end at 96, where the run of aggregates is placed.
constexpr Field oleFields[] = {
    {36, value, "x y height width border groupby target"},
    {76, number32, "activation displaytype contentsallowed linkupdateoptions binaryindex"},
    {114, number16, "range"},
    {116, text, "clientname"},
    {124, plain16, "type"},
    {128, value, "accessiblename accessibledescription"},
    {136, number32, "accessiblerole"},
};
// The names with `behind` have no place in the record, so the offset 0 in their entry does not
// touch the first field.
constexpr Field buttonFields[] = {
    {36, font, "font."},
    {40, value,
     "background.mode background.color color x y height width text filename action htextalign vtextalign "
     "transparentcolor"},
    {0, behind, "rotation page border"},
    {110, number8, "defaultpicture", 0x80},
    {110, number8, "suppresseventprocessing", 0x40},
    {110, number8, "enabled", 0x20},
    {116, value, "accessiblename accessibledescription"},
    {124, number32, "accessiblerole"},
};
// Unlike in the other lists with a background, there is a gap of 4 bytes between the colour at 48
// and the border at 56, so these values need two entries.
constexpr Field groupBoxFields[] = {
    {36, font, "font."},
    {40, value, "background.mode background.color color"},
    {56, value, "border x y height width text accessiblename accessibledescription"},
    {88, number32, "accessiblerole"},
};
// Here enabled is a whole 32-bit number at 120, while a button stores it as one bit.
constexpr Field inkPictureFields[] = {
    {36, value, "x y height width"},
    {52, text, "table keyclause"},
    {60, value, "template border"},
    {68, number16, "id"},
    {72, number16, "inkpic.collectionmode"},
    {76, number32, "inkpic.backcolor"},
    {80, number16, "inkpic.editmode inkpic.erasermode"},
    {84, number32,
     "inkpic.eraserwidth inkpic.marginx inkpic.marginy inkpic.autoerase inkpic.dynamicrendering "
     "inkpic.highcontrastink inkpic.inkenabled"},
    {112, value, "backimage"},
    {116, number16, "inkpic.picturesizemode ink.pentip"},
    {120, number32, "enabled ink.antialiased ink.ignorepressure ink.color ink.height"},
    {140, number16, "ink.transparency"},
    {142, number32, "ink.width"},
    {152, value, "accessiblename accessibledescription"},
    {160, number32, "accessiblerole"},
};

// Edit styles. The record of an object that shows a column has a number at offset 92. It contains the bit of the style
// (editStyleLayouts()) and the flags of its options.

constexpr Field ddvxOptions[] = {
    {92, number32, "ddvx.allowedit", 1u << 31},   {92, number32, "ddvx.autohscroll", 1u << 30},
    {92, number32, "ddvx.vscrollbar", 1u << 29},  {92, number32, "ddvx.showlist", 1u << 28},
    {92, number32, "ddvx.case", 1u << 27, 1},     {92, number32, "ddvx.case", 1u << 26, 2},
    {92, number32, "ddvx.hscrollbar", 1u << 25},  {92, number32, "ddvx.hsplitscroll", 1u << 24},
    {92, number32, "ddvx.nilisnull", 1u << 23},   {92, number32, "ddvx.required", 1u << 22},
    {92, number32, "ddvx.useasborder", 1u << 21}, {92, number32, "ddvx.autoretrieve", 1u << 20},
    {120, number16, "ddvx.limit ddvx.imemode"},
};
// Texts take 4 bytes and these numbers 2, so the fields lie at 0, 4, 8, 12 and 14.
constexpr Field ddvxRecord[] = {
    {0, text, "ddvx.name ddvx.displaycolumn ddvx.datacolumn"},
    {12, number16, "ddvx.percentwidth ddvx.lines"},
};
// The options use bits 19 to 31, clear of the low bits that tell the style. The attribute
// edit.case needs two bits: 1 sets bit 31, 2 sets bit 30, and any other value sets neither.
constexpr Field editOptions[] = {
    {92, number32, "edit.case", 1u << 31, 1},     {92, number32, "edit.case", 1u << 30, 2},
    {92, number32, "edit.autoselect", 1u << 29},  {92, number32, "edit.password", 1u << 28},
    {92, number32, "edit.autohscroll", 1u << 27}, {92, number32, "edit.autovscroll", 1u << 26},
    {92, number32, "edit.hscrollbar", 1u << 25},  {92, number32, "edit.vscrollbar", 1u << 24},
    {92, number32, "edit.codetable", 1u << 23},   {92, number32, "edit.validatecode", 1u << 22},
    {92, number32, "edit.displayonly", 1u << 21}, {92, number32, "edit.nilisnull", 1u << 20},
    {92, number32, "edit.required", 1u << 19},    {120, number16, "edit.limit edit.imemode"},
};
constexpr Field editRecord[] = {{0, value, "edit.format"}, {4, number32, "edit.focusrectangle"}};
// Options that an edit field has as well keep the same bits as there. Bits 28, 23 and 22, which
// stand for password, codetable and validatecode in editOptions, are left out.
constexpr Field inkEditOptions[] = {
    {92, number32, "inkedit.case", 1u << 31, 1},      {92, number32, "inkedit.case", 1u << 30, 2},
    {92, number32, "inkedit.autoselect", 1u << 29},   {92, number32, "inkedit.autohscroll", 1u << 27},
    {92, number32, "inkedit.autovscroll", 1u << 26},  {92, number32, "inkedit.hscrollbar", 1u << 25},
    {92, number32, "inkedit.vscrollbar", 1u << 24},   {92, number32, "inkedit.displayonly", 1u << 21},
    {92, number32, "inkedit.nilisnull", 1u << 20},    {92, number32, "inkedit.required", 1u << 19},
    {120, number16, "inkedit.limit inkedit.imemode"}, {0, behind, "inkedit.status"},
};
// The name `-` skips a place: inkmode lies at 8, 10 stays unnamed, and zoomfactor lies at 12. The
// flags at 14 share one 16-bit word.
constexpr Field inkEditRecord[] = {
    {0, text, "inkedit.factoid"},
    {4, number32, "inkedit.recognitiontimer"},
    {8, number16, "inkedit.inkmode - inkedit.zoomfactor"},
    {14, number16, "inkedit.editbar", 1},
    {14, number16, "inkedit.insertastext", 2},
    {14, number16, "inkedit.usemouseforinput", 4},
    {14, number16, "inkedit.focusrectangle", 8},
};
// There is no limit in this style, so imemode is placed directly at 122, where it also lies in the
// styles that store a limit at 120.
constexpr Field editMaskOptions[] = {
    {92, number32, "editmask.required", 1u << 31},   {92, number32, "editmask.autoskip", 1u << 30},
    {92, number32, "editmask.spin", 1u << 29},       {92, number32, "editmask.readonly", 1u << 28},
    {92, number32, "editmask.codetable", 1u << 27},  {92, number32, "editmask.useformat", 1u << 26},
    {92, number32, "editmask.ddcalendar", 1u << 25}, {122, number16, "editmask.imemode"},
};
// The fields end at 12, the size of this record in editStyleLayouts().
constexpr Field editMaskRecord[] = {
    {0, value, "editmask.mask"},
    {4, text, "editmask.spinrange"},
    {8, number16, "editmask.focusrectangle editmask.spinincr"},
};
// Bit 30 is not free: editStyleWord() sets it if the box has a text for a third state.
constexpr Field checkBoxOptions[] = {
    {92, number32, "checkbox.lefttext", 1u << 31},
    {92, number32, "checkbox.threed", 1u << 29},
    {92, number32, "checkbox.scale", 1u << 28},
};
// The four texts lie at 0, 4, 8 and 12 and fill the 16 bytes of the record.
constexpr Field checkBoxRecord[] = {{0, text, "checkbox.text checkbox.on checkbox.off checkbox.other"}};
// The bits differ from those of a drop-down orvex even where the names agree. Required is bit 22
// in both, but allowedit is bit 30 here and bit 31 there.
constexpr Field ddlbOptions[] = {
    {92, number32, "ddlb.sorted", 1u << 31},      {92, number32, "ddlb.allowedit", 1u << 30},
    {92, number32, "ddlb.autohscroll", 1u << 29}, {92, number32, "ddlb.vscrollbar", 1u << 28},
    {92, number32, "ddlb.showlist", 1u << 27},    {92, number32, "ddlb.useasborder", 1u << 26},
    {92, number32, "ddlb.case", 1u << 25, 1},     {92, number32, "ddlb.case", 1u << 24, 2},
    {92, number32, "ddlb.nilisnull", 1u << 23},   {92, number32, "ddlb.required", 1u << 22},
    {120, number16, "ddlb.limit ddlb.imemode"},
};
// The attribute threed is bit 30 here but bit 29 for a check box, so the two lists cannot be
// shared.
constexpr Field radioOptions[] = {
    {92, number32, "radiobuttons.lefttext", 1u << 31},
    {92, number32, "radiobuttons.threed", 1u << 30},
    {92, number32, "radiobuttons.scale", 1u << 29},
    {120, number16, "radiobuttons.columns"},
};

constexpr Field inkBehindFields[] = {
    {0, behind,
     "ink.antialiased ink.ignorepressure ink.fittocurve ink.color ink.height ink.width ink.pentip ink.transparency "
     "ink.rasteroperation"},
};
// These are the same nine attributes as in inkBehindFields, but with places in a record: numbers
// at 0, 4, 8, 12, 14 and 16, and three flags in the word at 18.
constexpr Field inkFields[] = {
    {0, number32, "ink.color ink.height ink.width"},
    {12, number16, "ink.pentip ink.transparency ink.rasteroperation"},
    {18, number16, "ink.antialiased", 1},
    {18, number16, "ink.fittocurve", 2},
    {18, number16, "ink.ignorepressure", 4},
};

// Settings of web pages

constexpr Field htmlTableFields[] = {
    {0, value, "generatecss nowrap border cellspacing cellpadding"},
    {20, text, "stylesheet"},
    {24, value, "width"},
};
// The eight values fill 0 to 31, the link arguments take one place at 32, and twelve more values
// reach from 36 to 83.
constexpr Field htmlGenFields[] = {
    {0, value,
     "generatejavascript clientevents clientvalidation clientcomputedfields clientformatting clientscriptable "
     "firstonpage pagesize"},
    {32, links, "selflinkargs"},
    {36, value,
     "encodeselflinkargs objectname browser htmlversion resourcebase commonjsfile datejsfile numberjsfile stringjsfile "
     "userjsfile netscapelayers tabindexbase"},
};
constexpr Field xhtmlGenFields[] = {{0, value, "browser"}};
constexpr Field cssGenFields[] = {{0, value, "resourcebase publishpath sessionspecific"}};
constexpr Field xmlGenFields[] = {{0, value, "resourcebase publishpath inline"}};
// The settings for xslt and for js share this list. Each group supplies its own attribute table in
// settingsLayouts().
constexpr Field publishFields[] = {{0, value, "resourcebase publishpath"}};

// Exports and imports

constexpr Field xmlExportFields[] = {
    {4, value, "usetemplate headgroups includewhitespace"},
    {16, number16, "metadatatype savemetadata"},
};
// The method takes only 2 bytes at 8, and the values start at 12, which leaves 2 bytes between
// them.
constexpr Field pdfExportFields[] = {{8, number16, "method"}, {12, value, "distill.custompostscript xslfop.print"}};
constexpr Field xhtmlExportFields[] = {{8, value, "usetemplate"}};
constexpr Field xmlImportFields[] = {{4, value, "usetemplate"}};

// The order is the same as that of the font values at the start of graphTextFields, so a change in
// one list does not carry over to the other by itself.
constexpr Field fontFields[] = {
    {0, value, "charset face family height italic pitch strikethrough weight width underline orientation escapement"},
};

// Returns how far the next name of the same entry moves on. Values, texts, links and fonts fall
// under the default of 4 bytes, as do 32-bit numbers. The width 0 of `behind` keeps such names
// from moving anything.
int widthOf(As as) {
    switch (as) {
        case number8:
            return 1;
        case letter:
        case number16:
        case plain16:
            return 2;
        case behind:
            return 0;
        default:
            return 4;
    }
}

template <class Style, class... Styles>
consteval std::size_t indexIn(std::type_identity<std::variant<Styles...>>) {
    // Counts the types in front of Style. For the second of three types, the first adds 1, the
    // second sets isFound, and nothing is added from then on, so the result is 1. A type that is
    // not in the variant would give the number of all its types.
    std::size_t index = 0;
    bool isFound = false;
    ((isFound |= std::is_same_v<Style, Styles>, index += !isFound), ...);
    return index;
}
template <class Style>
constexpr std::size_t indexOf = indexIn<Style>(std::type_identity<AnyEditStyle>());

// Gives all styles the same function type, so that a row of editStyleLayouts() can hold a pointer
// to it.
template <class Style>
AnyEditStyle make() {
    return Style();
}

template <const AttributeTable& table, const auto& fields>
const RecordLayout& made() {
    // Each pair of table and fields is a separate instance of the template and so has a layout of
    // its own. It is built by the first call, and later calls return the same object.
    static const RecordLayout layout(table, fields);
    return layout;
}

// Finds a group of attributes by its prefix. If the table includes all attributes of another table, searches that, too.
const AttributeGroup* groupWithin(const AttributeTable& table, std::string_view name) {
    // A direct match wins over one in an included table. The font of a compute is found in the
    // second way: numberedComputeTable has only the group with the empty prefix, so the search
    // goes on in computeTable. Groups with an empty prefix but another place are not followed,
    // since the caller would not learn of the extra step. Returns null if there is no match.
    if (const AttributeGroup* group = groupCalled(table, name)) return group;
    for (const AttributeGroup& same : table.groups)
        if (same.prefix.empty() && same.place.reach == itself.reach)
            if (const AttributeGroup* group = groupWithin(same.table, name)) return group;
    return nullptr;
}

}  // namespace

// The schema must be set before add() runs, because every name is looked up in it.
RecordLayout::RecordLayout(const AttributeTable& table, std::span<const Field> fields) : schema_(schemaOf(table)) {
    add(fields, 0, "");
}

// Flattens the entries into places with final offsets. For a part it calls itself with the offset
// and the prefix added to those so far, so parts can contain parts, as a graph contains axes and
// an axis contains texts.
void RecordLayout::add(std::span<const Field> fields, int offset, const std::string& prefix) {
    for (const Field& field : fields) {
        int at = offset + field.offset;
        if (field.as == part) {
            add({field.rows, field.rowCount}, at, prefix + std::string(field.names));
            continue;
        }
        // A font takes one place that leads to a whole group instead of a single attribute. The
        // prefix is not used in this search, so such entries belong in lists that are not included
        // under a prefix.
        if (field.as == font) {
            places_.push_back({at, font, nullptr, groupWithin(schema_.table(), field.names), 0, 0});
            continue;
        }
        // Names are separated by spaces. C++ joins adjacent string literals without a separator,
        // so in the lists above a literal that is continued on the next line must end with a
        // space, or two names would become one. The offset moves on for `-` too, and every name of
        // an entry gets the same mask.
        std::istringstream names{std::string(field.names)};
        for (std::string name; names >> name; at += widthOf(field.as))
            if (name != "-")
                places_.push_back({at, field.as, schema_.find(prefix + name), nullptr, field.bits, field.when});
    }
}

// This layout and the next two start from the same table, so the owner passed with them is the
// report, whichever block they fill.
const RecordLayout& reportLayout() { return made<wholeReportTable, reportFields>(); }
const RecordLayout& tableLayout() { return made<wholeReportTable, tableFields>(); }
const RecordLayout& richTextLayout() { return made<wholeReportTable, richTextFields>(); }
const RecordLayout& descriptorLayout() { return made<descriptorTable, descriptorFields>(); }
// The names for bands are looked up in the table of the detail band.
const RecordLayout& bandLayout() { return made<detailTable, bandFields>(); }
const RecordLayout& fontLayout() { return made<fontTable, fontFields>(); }
// This covers the shared start of an object's record. There slideup has two entries with different
// bits, one for each of its two stored settings.
const RecordLayout& objectLayout() { return made<objectTable, objectFields>(); }

// Gives the size of the record, the fields behind the shared part, and the offset of the run of
// aggregates. Only graphs, crosstabs and ole objects set this offset; for the other kinds it stays
// 0.
const ObjectLayout& objectLayout(ObjectKind kind) {
    static constexpr struct {
        ObjectKind kind;
        int size;
        const AttributeTable& table;
        std::span<const Field> fields;
        int aggregateRun = 0;
    } records[] = {
        {ObjectKind::bitmap, 104, bitmapTable, bitmapFields},
        {ObjectKind::column, 173, columnTable, columnFields},
        {ObjectKind::compute, 124, numberedComputeTable, computeFields},
        {ObjectKind::ellipse, 96, ellipseTable, shapeFields},
        {ObjectKind::line, 80, lineTable, lineFields},
        {ObjectKind::rectangle, 96, rectangleTable, shapeFields},
        {ObjectKind::roundRectangle, 104, roundRectangleTable, roundRectangleFields},
        {ObjectKind::text, 104, textTable, textFields},
        {ObjectKind::tableBlob, 116, tableBlobTable, tableBlobFields},
        {ObjectKind::graph, 1192, graphTable, graphFields, 1160},
        {ObjectKind::crosstab, 76, dynamicCrosstabTable, crosstabFields, 52},
        {ObjectKind::report, 88, reportTable, nestedReportFields},
        {ObjectKind::ole, 164, oleTable, oleFields, 96},
        {ObjectKind::button, 128, buttonTable, buttonFields},
        {ObjectKind::groupBox, 92, groupBoxTable, groupBoxFields},
        {ObjectKind::inkPicture, 188, inkPictureTable, inkPictureFields},
    };
    // The rows above may stand in any order, because rowOf() picks the one for each kind. The
    // vector follows the order of allKinds, and the cast at the end uses the kind as its index, so
    // allKinds must list the kinds by their values, starting at 0.
    static const std::vector<ObjectLayout> layouts = [] {
        std::vector<ObjectLayout> made;
        for (const ObjectKind each : allKinds<ObjectKind>) {
            const auto& [named, size, table, fields, aggregateRun] = rowOf<records>(each);
            made.push_back({size, {table, fields}, aggregateRun});
        }
        return made;
    }();
    return layouts[static_cast<std::size_t>(kind)];
}

// Each row has the bit of the style, its index in the variant, a function that makes it, the size
// of its own record, the layout of its options and that of its record. The options belong to the
// record of the object and the last layout to a separate one. Styles without such a record have
// size 0 and an empty layout.
std::span<const EditStyleLayout> editStyleLayouts() {
    static const RecordLayout none(columnTable, {});
    static const EditStyleLayout layouts[] = {
        {0x10, indexOf<DropDownOrvex>, make<DropDownOrvex>, 20, {columnTable, ddvxOptions}, {columnTable, ddvxRecord}},
        {0x01, indexOf<EditField>, make<EditField>, 8, {columnTable, editOptions}, {columnTable, editRecord}},
        {0x40, indexOf<InkEdit>, make<InkEdit>, 16, {columnTable, inkEditOptions}, {columnTable, inkEditRecord}},
        {0x20, indexOf<EditMask>, make<EditMask>, 12, {columnTable, editMaskOptions}, {columnTable, editMaskRecord}},
        {0x04, indexOf<CheckBox>, make<CheckBox>, 16, {columnTable, checkBoxOptions}, {columnTable, checkBoxRecord}},
        {0x02, indexOf<DropDownList>, make<DropDownList>, 0, {columnTable, ddlbOptions}, none},
        {0x08, indexOf<RadioButtons>, make<RadioButtons>, 0, {columnTable, radioOptions}, none},
    };
    // A new style in the variant stops the build until it has a row here. Only the number of rows
    // is checked, so a style that is listed twice would hide one that is left out.
    static_assert(std::size(layouts) == std::variant_size_v<AnyEditStyle>, "each edit style has a record");
    return layouts;
}
std::uint32_t editStyleWord(const VX_GOB_COLUMN& column) {
    const auto styles = editStyleLayouts();
    // The result of the search is used without a check, which relies on a row for each alternative
    // of the variant.
    const EditStyleLayout& style = *std::ranges::find(styles, column.edit.index(), &EditStyleLayout::index);
    // An edit field with case 2 and no other option gives 0x01 and bit 30, that is 0x40000001.
    std::uint32_t word = style.bit;
    for (const RecordLayout::Place& place : style.options.places()) {
        // Places without a mask, such as limit and imemode, are numbers of their own and not part
        // of this word.
        if (place.bits == 0) continue;
        // The attributes are reached from the address of the base class VX_GOB, so the pointer is
        // converted to it first. The const_cast is needed because reach() also serves changes;
        // here it only looks. If it finds nothing, the bit stays clear.
        const void* const found =
            place.entry->reach(const_cast<VX_GOB*>(static_cast<const VX_GOB*>(&column)), Purpose::look);
        if (found && numberAt(*place.entry, found) == place.when) word |= place.bits;
    }
    // No attribute has this option by name, so it is derived from the text for the third state.
    // The bit is the one that checkBoxOptions leaves out.
    constexpr std::uint32_t thirdState = 1u << 30;
    const auto* box = as<CheckBox>(column.edit);
    return box && box->other.given() ? word | thirdState : word;
}
const RecordLayout& inkLayout() { return made<columnTable, inkFields>(); }
const RecordLayout& inkBehindLayout() { return made<columnTable, inkBehindFields>(); }

// Each row has the offset of the link in the record of the report, the size of the block, the
// group and its layout. The group leads from the report to the owner of the settings, and the
// layout starts from that owner, so its names have no prefix: browser, not htmlgen.browser.
std::span<const SettingsLayout> settingsLayouts() {
    const auto group = [](std::string_view name) { return groupCalled(orvexTable, name); };
    static const SettingsLayout layouts[] = {
        {830, 28, group("htmltable."), {htmlTableTable, htmlTableFields}},
        {842, 96, group("htmlgen."), {htmlGenTable, htmlGenFields}},
        {846, 12, group("xhtmlgen."), {xhtmlGenTable, xhtmlGenFields}},
        {850, 16, group("cssgen."), {cssGenTable, cssGenFields}},
        {854, 12, group("xmlgen."), {xmlGenTable, xmlGenFields}},
        {858, 12, group("xsltgen."), {xsltGenTable, publishFields}},
        {862, 12, group("jsgen."), {jsGenTable, publishFields}},
    };
    return layouts;
}

// The layouts for exports and imports use the tables of their own groups too, so the owner to pass
// is the group of settings and not the report.
const RecordLayout& xmlExportLayout() { return made<xmlExportTable, xmlExportFields>(); }
const RecordLayout& pdfExportLayout() { return made<pdfExportTable, pdfExportFields>(); }
const RecordLayout& xhtmlExportLayout() { return made<xhtmlExportTable, xhtmlExportFields>(); }
const RecordLayout& xmlImportLayout() { return made<xmlImportTable, xmlImportFields>(); }

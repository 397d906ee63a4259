// The report itself, its bands and the settings of web pages.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/model/web_settings.h"

#include <algorithm>

using enum Form;
using enum Then;

namespace {

constexpr Word labelShapes[] = {{"rectangle", 5}, {"roundrectangle", 6}, {"oval", 3}, {"ellipse", 3}};
constexpr Range positive = from(1), atLeastNone = from(0);

// Texts that are compiled once the table is known.
template <Text CompileContext::*place>
bool keepText(CompileContext& context, Subject, const Entry&) {
    const auto text = readQuoted(context.scanner);
    if (text) context.*place = *text;
    return text.has_value();
}
bool readDynamic(CompileContext& context, Subject, const Entry&) {
    const auto dynamic = readBoolean(context.scanner);
    if (dynamic) context.crosstabIsDynamic = *dynamic;
    return dynamic.has_value();
}
bool readIgnoreNew(CompileContext& context, Subject, const Entry&) {
    const auto ignore = readBoolean(context.scanner);
    if (ignore) context.crosstabIsDynamic = !*ignore;
    return ignore.has_value();
}
bool readCopies(CompileContext& context, Subject subject, const Entry&) {
    const auto copies = readLong(context.scanner);
    if (!copies || *copies < 0) return false;
    subject.instance.print.copies = std::max(1, *copies);
    return true;
}

constexpr Attribute orvexRows[] = {
    {"color", at<&VX_INSTANCE::color>, number, onCrosstab | invalidate},
    {"processing", at<&VX_INSTANCE::processing>, number, nothing, {.range = {0, 7}}},
    {"units", at<&VX_INSTANCE::units>, number, nothing, {.range = {0, 3}}},
    {"timer_interval", at<&VX_INSTANCE::timerInterval>, number},
    {"rows_per_detail", at<&VX_INSTANCE::rowsPerDetail>, number, relayoutNow, {.range = positive}},
    {"pointer", itself, own, watchPointer, {.compile = keepText<&CompileContext::pointerText>}},
    {"message.title", at<&VX_INSTANCE::title>, quoted},
    {"font.bias", at<&VX_INSTANCE::fontBias>, number, invalidate},
    {"row.resize", at<&VX_INSTANCE::rowResize>, number, nothing, {.range = {0, 1}, .compileRange = positive}},
    {"selected.mouse", at<&VX_INSTANCE::selectedMouse>, yesNo},
    {"nouserprompt", at<&VX_INSTANCE::noUserPrompt>, yesNo},
    {"hidegrayline", at<&VX_INSTANCE::hideGrayLine>, yesNo},
    {"htmlvx", at<&VX_INSTANCE::htmlRendering>, yesNo},
    {"grid.color", at<&VX_INSTANCE::gridColor>, number, invalidate, {.listed = false}},
    {"grid.columnmove", at<&VX_INSTANCE::gridColumnMove>, yesNo},
    {"grid.lines", at<&VX_INSTANCE::gridLines>, number, invalidate},
    {"crosstab.dynamic", itself, own, nothing, {.listed = false, .compile = readDynamic}},
    {"crosstab.ignorenew", itself, own, nothing, {.listed = false, .compile = readIgnoreNew}},
    {"ole.client.class", itself, own, nothing, {.compile = keepText<&CompileContext::oleClientClass>}},
    {"ole.client.name", itself, own, nothing, {.compile = keepText<&CompileContext::oleClientName>}},
    {"printer", at<&VX_INSTANCE::print, &PrintSettings::printerName>, quoted, nothing, {.sameAs = "print.printername"}},
};

constexpr Attribute printRows[] = {
    {"documentname", at<&PrintSettings::documentName>, quoted},
    {"filename", at<&PrintSettings::fileName>, quoted},
    {"page.range", at<&PrintSettings::pageRange>, quoted},
    {"printername", at<&PrintSettings::printerName>, quoted, setupPage},
    {"margin.left", at<&PrintSettings::marginLeft>, number, setupPage},
    {"margin.right", at<&PrintSettings::marginRight>, number, setupPage},
    {"margin.top", at<&PrintSettings::marginTop>, number, setupPage},
    {"margin.bottom", at<&PrintSettings::marginBottom>, number, setupPage},
    {"orientation", at<&PrintSettings::orientation>, number, setupPage, {.range = {0, 3}}},
    {"duplex", at<&PrintSettings::duplex>, number, carry, {.lenient = true, .range = {0, 3}}},
    {"paper.size", at<&PrintSettings::paperSize>, number, setupPage, {.range = {0, 32000}}},
    {"paper.source", at<&PrintSettings::paperSource>, number, nothing, {.range = {0, 32000}}},
    {"color", at<&PrintSettings::color>, number, nothing, {.lenient = true, .range = {0, 2}}},
    {"quality", at<&PrintSettings::quality>, number, nothing, {.lenient = true, .range = {0, 4}}},
    {"scale", at<&PrintSettings::scale>, number, nothing, {.lenient = true, .range = atLeastNone}},
    {"copies", at<&PrintSettings::copies>, own, nothing, {.lenient = true, .compile = readCopies}},
    {"page.rangeinclude", at<&PrintSettings::pageRangeInclude>, number, nothing, {.range = {0, 2}, .compileRange = {}}},
    {"columns", at<&PrintSettings::columns>, number, setupPage, {.range = atLeastNone, .compileRange = positive}},
    {"columns.width",
     at<&PrintSettings::columnsWidth>,
     number,
     setupPage,
     {.range = atLeastNone, .compileRange = positive}},
    {"custompage.width", at<&PrintSettings::customPageWidth>, number, setupPage, {.range = positive}},
    {"custompage.length", at<&PrintSettings::customPageLength>, number, setupPage, {.range = positive}},
    {"preview", at<&PrintSettings::preview>, yesNo},
    {"collate", at<&PrintSettings::collate>, yesNo},
    {"prompt", at<&PrintSettings::prompt>, yesNo},
    {"buttons", at<&PrintSettings::buttons>, yesNo},
    {"preview.buttons", at<&PrintSettings::previewButtons>, yesNo},
    {"canusedefaultprinter", at<&PrintSettings::canUseDefaultPrinter>, yesNo},
    {"overrideprintjob", at<&PrintSettings::overridePrintJob>, yesNo},
    {"cliptext", at<&PrintSettings::clipText>, yesNo},
};
const Table printTable{"print.", printRows};

constexpr Attribute labelRows[] = {
    {"name", at<&LabelSettings::name>, quoted},
    {"width", at<&LabelSettings::width>, number, setupLabels, {.range = positive, .compileRange = {}}},
    {"height", at<&LabelSettings::height>, number, setupLabels, {.range = positive, .compileRange = {}}},
    {"rows", at<&LabelSettings::rows>, number, setupLabels, {.range = positive, .compileRange = {}}},
    {"rows.spacing", at<&LabelSettings::rowsSpacing>, number, setupLabels},
    {"columns", at<&LabelSettings::columns>, number, setupLabels, {.range = positive, .compileRange = {}}},
    {"columns.spacing", at<&LabelSettings::columnsSpacing>, number, setupLabels},
    {"ellipse_height", at<&LabelSettings::ellipseHeight>, number, setupLabels},
    {"ellipse_width", at<&LabelSettings::ellipseWidth>, number, setupLabels},
    {"topdown", at<&LabelSettings::topDown>, yesNo, setupLabels},
    {"sheet", at<&LabelSettings::sheet>, yesNo, setupLabels},
    {"shape", at<&LabelSettings::shape>, choice, setupLabels, {.words = labelShapes}},
};
const Table labelTable{"label.", labelRows};

constexpr Attribute richTextRows[] = {
    {"backcolor", at<&RichTextSettings::backColor>, number},
    {"inputfieldbackcolor", at<&RichTextSettings::inputFieldBackColor>, number},
    {"initialfile", at<&RichTextSettings::initialFile>, quoted},
    {"headerfooter", at<&RichTextSettings::headerFooter>, yesNo},
    {"popmenu", at<&RichTextSettings::popMenu>, yesNo},
    {"readonly", at<&RichTextSettings::readOnly>, yesNo},
    {"displayonly", at<&RichTextSettings::readOnly>, yesNo},
    {"tabbar", at<&RichTextSettings::tabBar>, yesNo},
    {"toolbar", at<&RichTextSettings::toolBar>, yesNo},
    {"rulerbar", at<&RichTextSettings::rulerBar>, yesNo},
    {"tabsvisible", at<&RichTextSettings::tabsVisible>, yesNo},
    {"returnsvisible", at<&RichTextSettings::returnsVisible>, yesNo},
    {"spacesvisible", at<&RichTextSettings::spacesVisible>, yesNo},
    {"inputfieldnamesvisible", at<&RichTextSettings::inputFieldNamesVisible>, yesNo},
    {"inputfieldsvisible", at<&RichTextSettings::inputFieldsVisible>, yesNo},
    {"wordwrap", at<&RichTextSettings::wordWrap>, yesNo},
    {"pictureframe", at<&RichTextSettings::pictureFrame>, yesNo},
};
const Table richTextTable{"richtext.", richTextRows};

// Rooms keep these settings with the instance; they are made when first given.
template <class State, RoomState<State> VX_INSTANCE::*place>
void* enterState(void* owner, Purpose purpose) {
    RoomState<State>& state = static_cast<VX_INSTANCE*>(owner)->*place;
    if (!state && purpose != Purpose::look) state.make();
    return state.get();
}
constexpr Place inRichText{&enterState<RichTextSettings, &VX_INSTANCE::richText>};

constexpr Group orvexGroups[] = {
    {"print.", in<&VX_INSTANCE::print>, printTable},
    {"label.", in<&VX_INSTANCE::label>, labelTable},
    {"richtext.", inRichText, richTextTable},
};

constexpr Attribute htmlTableRows[] = {
    {"border", at<&HtmlTableSettings::border>, whole},
    {"cellpadding", at<&HtmlTableSettings::cellPadding>, whole},
    {"cellspacing", at<&HtmlTableSettings::cellSpacing>, whole},
    {"generatecss", at<&HtmlTableSettings::generateCss>, boolean},
    {"nowrap", at<&HtmlTableSettings::noWrap>, boolean},
    {"width", at<&HtmlTableSettings::width>, whole},
    {"stylesheet", at<&HtmlTableSettings::styleSheet>, quoted},
};
constexpr WrittenItem htmlTableOrder[] = {"border", "cellPadding", "cellSpacing",   "generateCSS",
                                          "noWrap", "width",       " styleSheet=@ "};

constexpr Attribute htmlGenRows[] = {
    {"browser", at<&HtmlGenSettings::browser>, text, nothing, {.missing = Missing::answersAndFails}},
    {"clientcomputedfields", at<&HtmlGenSettings::clientComputedFields>, boolean},
    {"clientevents", at<&HtmlGenSettings::clientEvents>, boolean},
    {"clientformatting", at<&HtmlGenSettings::clientFormatting>, boolean},
    {"clientscriptable", at<&HtmlGenSettings::clientScriptable>, boolean},
    {"clientvalidation", at<&HtmlGenSettings::clientValidation>, boolean},
    {"commonjsfile", at<&HtmlGenSettings::commonJsFile>, text},
    {"datejsfile", at<&HtmlGenSettings::dateJsFile>, text},
    {"encodeselflinkargs", at<&HtmlGenSettings::encodeSelfLinkArgs>, boolean},
    {"firstonpage", at<&HtmlGenSettings::firstOnPage>, boolean},
    {"generatejavascript", at<&HtmlGenSettings::generateJavaScript>, boolean},
    {"htmlversion", at<&HtmlGenSettings::htmlVersion>, text},
    {"netscapelayers", at<&HtmlGenSettings::netscapeLayers>, boolean},
    {"numberjsfile", at<&HtmlGenSettings::numberJsFile>, text},
    {"objectname", at<&HtmlGenSettings::objectName>, text},
    {"pagesize", at<&HtmlGenSettings::pageSize>, whole},
    {"resourcebase", at<&HtmlGenSettings::resourceBase>, text},
    {"stringjsfile", at<&HtmlGenSettings::stringJsFile>, text},
    {"tabindexbase", at<&HtmlGenSettings::tabIndexBase>, whole},
    {"userjsfile", at<&HtmlGenSettings::userJsFile>, text},
    {"selflink", at<&HtmlGenSettings::selfLink, &VX_HTML_LINK::link>, text},
    {"selflinkargs", in<&HtmlGenSettings::selfLink>, links},
};
constexpr WrittenItem htmlGenOrder[] = {
    "browser",          "clientComputedFields", "clientEvents",
    "clientFormatting", "clientScriptable",     "clientValidation",
    "commonJSFile",     "dateJSFile",           "encodeSelfLinkArgs",
    "firstOnPage",      "generateJavaScript",   "htmlVersion",
    "netscapeLayers",   "numberJSFile",         "objectName",
    "pageSize",         "resourceBase",         "selfLink",
    " selfLinkArgs=@ ", "stringJSFile",         "tabIndexBase",
    "userJSFile",
};

constexpr Attribute xhtmlGenRows[] = {{"browser", at<&XhtmlGenSettings::browser>, text}};
constexpr WrittenItem xhtmlGenOrder[] = {"browser"};

constexpr Attribute cssGenRows[] = {
    {"publishpath", at<&PublishSettings::publishPath>, text},
    {"resourcebase", at<&PublishSettings::resourceBase>, text},
    {"sessionspecific", at<&PublishSettings::sessionSpecific>, boolean},
};
constexpr WrittenItem cssGenOrder[] = {"publishPath", "resourceBase", "sessionSpecific"};
constexpr Attribute xmlGenRows[] = {
    {"publishpath", at<&PublishSettings::publishPath>, text},
    {"resourcebase", at<&PublishSettings::resourceBase>, text},
    {"inline", at<&PublishSettings::isInline>, boolean},
};
constexpr WrittenItem xmlGenOrder[] = {"publishPath", "resourceBase", "inline"};
constexpr Attribute publishRows[] = {
    {"publishpath", at<&PublishSettings::publishPath>, text},
    {"resourcebase", at<&PublishSettings::resourceBase>, text},
};
constexpr WrittenItem publishOrder[] = {"publishPath", "resourceBase"};

}  // namespace

const Table orvexTable{"orvex", orvexRows, orvexGroups};
const Table htmlTableTable{"htmltable", htmlTableRows, {}, htmlTableOrder};
const Table htmlGenTable{"htmlgen", htmlGenRows, {}, htmlGenOrder};
const Table xhtmlGenTable{"xhtmlgen", xhtmlGenRows, {}, xhtmlGenOrder};
const Table cssGenTable{"cssgen", cssGenRows, {}, cssGenOrder};
const Table xmlGenTable{"xmlgen", xmlGenRows, {}, xmlGenOrder};
const Table xsltGenTable{"xsltgen", publishRows, {}, publishOrder};
const Table jsGenTable{"jsgen", publishRows, {}, publishOrder};

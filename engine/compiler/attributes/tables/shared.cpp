// Attributes that several kinds of objects share.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"
#include "engine/model/embedded.h"
#include "engine/model/shapes.h"

#include "platform/text/unicode.h"

using enum Form;
using enum Then;

namespace {

bool readBandOf(CompileContext& context, Subject subject, const AttributeEntry&) {
    VX_BAND* band = readBand(context);
    static_cast<VX_GOB*>(subject.owner)->band = band;
    return band != nullptr;
}

void writeBandOf(std::u16string& out, Subject subject, const AttributeEntry&) {
    const std::u16string name = bandName(subject.instance, static_cast<VX_GOB*>(subject.owner)->band);
    if (!name.empty()) out += u"band=" + name + u" ";
}

constexpr Word slideUpWords[] = {{"no", 0},    {"allabove", 1}, {"directlyabove", 2},
                                 {"false", 0}, {"off", 0},      {"0", 0, By::compile}};

constexpr Attribute commonRows[] = {
    {"attributes", itself, own, nothing, {.refuse = By::compile | By::modify}},
    {"type", itself, own, nothing, {.refuse = By::compile | By::modify}},
    {"name", at<&VX_GOB::name>, word, nothing, {.refuse = By::modify}},
    {"band", at<&VX_GOB::band>, own, nothing, {.refuse = By::modify, .compile = readBandOf, .write = writeBandOf}},
    {"visible", at<&VX_GOB::visible>, whole, checkGrid | relayoutIfAutosized, {.absent = "1"}},
    {"pointer", at<&VX_GOB::pointer>, pointer, watchPointer | refreshCursor},
    {"tag", at<&VX_GOB::tag>, text, quiet},
    {"moveable", at<&VX_GOB::moveable>, zeroOne, watchPointer},
    {"resizeable", at<&VX_GOB::resizeable>, zeroOne, watchPointer},
    {"slideleft", at<&VX_GOB::slideLeft>, yesNo, invalidate | relayoutIfAutosized},
    {"slideup", at<&VX_GOB::slideUp>, choice, invalidate | relayoutIfAutosized, {.words = slideUpWords}},
    {"hidesnaked", at<&VX_GOB::hideSnaked>, zeroOne, watchPointer, {.listed = false}},
};
constexpr WrittenItem commonOrder[] = {
    "name",        "visible",   "pointer",         "tag",        "moveable", "sizetodisplay", "resizeable",
    "righttoleft", "slideleft", "height.autosize", "hidesnaked", "slideup",  "band",
};

// The attribute "pointer" is the mouse pointer over an object. The tables for some kinds of objects have this row
// instead of the one in commonRows. Modify can then give a new pointer to the copies of the object in a crosstab, and
// need not make the whole crosstab again.
constexpr Attribute carriedPointerRows[] = {
    {"pointer", at<&VX_GOB::pointer>, pointer, watchPointer | refreshCursor | carry},
};

// A grid is laid out again after `x` or `width` has changed, because its titles and sums have the position and the
// width of their column.
constexpr Attribute positionRows[] = {
    {"x", at<&VX_GOB::x>, across, widenReport | layoutGrid | relayoutIfAutosized, {.required = true}},
    {"y", at<&VX_GOB::y>, down, relayoutIfAutosized, {.required = true}},
    {"width", at<&VX_GOB::width>, across, widenReport | layoutGrid | relayoutIfAutosized, {.required = true}},
    {"height", at<&VX_GOB::height>, down, relayoutIfAutosized, {.required = true}},
};
constexpr WrittenItem positionOrder[] = {"x", "y", "height", "width"};

constexpr Attribute accessibleRows[] = {
    {"description", at<&AccessibleAttrs::description>, text, quiet},
    {"name", at<&AccessibleAttrs::name>, text, quiet},
    {"role", at<&AccessibleAttrs::role>, number, nothing, {.lenient = true}},
};
constexpr WrittenItem accessibleOrder[] = {"description", "name", "role"};

void writeLinks(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const auto* link = entry.look<VX_HTML_LINK>(subject.owner);
    if (link && !link->argumentText.empty()) out += u" html.linkArgs=" + quotedText(link->argumentText) + u" ";
}
constexpr Attribute linkRows[] = {
    {"link", at<&VX_HTML_LINK::link>, text, quiet},
    {"linktarget", at<&VX_HTML_LINK::target>, text, quiet},
    {"linkargs", itself, links, quiet, {.write = writeLinks}},
};
constexpr WrittenItem linkOrder[] = {"link", "linkargs", "linkTarget"};

constexpr Attribute fontRows[] = {
    {"charset", at<&VX_FONT_ATTRS::charset>, whole},
    {"face", at<&VX_FONT_ATTRS::face>, text},
    {"family", at<&VX_FONT_ATTRS::family>, whole},
    {"height", at<&VX_FONT_ATTRS::height>, whole},
    {"italic", at<&VX_FONT_ATTRS::italic>, whole},
    {"pitch", at<&VX_FONT_ATTRS::pitch>, whole},
    {"strikethrough", at<&VX_FONT_ATTRS::strikethrough>, whole},
    {"weight", at<&VX_FONT_ATTRS::weight>, whole},
    {"width", at<&VX_FONT_ATTRS::width>, across},
    {"underline", at<&VX_FONT_ATTRS::underline>, whole},
    {"escapement", at<&VX_FONT_ATTRS::escapement>, whole},
    {"orientation", at<&VX_FONT_ATTRS::orientation>, whole},
};
constexpr WrittenItem fontOrder[] = {"charset",       "face",   "family", "height",    "italic",     "pitch",
                                     "strikethrough", "weight", "width",  "underline", "escapement", "orientation"};

constexpr Attribute backgroundRows[] = {
    {"mode", at<&VX_BACKGROUND_ATTRS::mode>, whole},
    {"color", at<&VX_BACKGROUND_ATTRS::color>, whole},
};
constexpr WrittenItem backgroundOrder[] = {"mode", "color"};

constexpr Attribute penRows[] = {
    {"style", at<&VX_PEN_ATTRS::style>, whole},
    {"width", at<&VX_PEN_ATTRS::width>, across, invalidate},
    {"color", at<&VX_PEN_ATTRS::color>, whole},
};
constexpr WrittenItem penOrder[] = {"style", "width", "color"};

constexpr Attribute brushRows[] = {
    {"hatch", at<&VX_BRUSH_ATTRS::hatch>, whole},
    {"color", at<&VX_BRUSH_ATTRS::color>, whole},
};
constexpr WrittenItem brushOrder[] = {"hatch", "color"};

constexpr AttributeGroup shapeGroups[] = {
    {"background.", in<&ShapeAttrs::background>, backgroundTable, By::nobody, carry, true},
    {"brush.", in<&ShapeAttrs::brush>, brushTable, By::nobody, carry, true},
    {"pen.", in<&ShapeAttrs::pen>, penTable, By::nobody, carry, true},
};
constexpr WrittenItem shapeOrder[] = {"pen.", "brush.", "background."};

constexpr Attribute inkRows[] = {
    {"antialiased", at<&InkSettings::antialiased>, yesNo, newEditor | carry},
    {"ignorepressure", at<&InkSettings::ignorePressure>, yesNo, newEditor | carry},
    {"fittocurve", at<&InkSettings::fitToCurve>, yesNo, newEditor | carry},
    {"color", at<&InkSettings::color>, number, newEditor},
    {"height", at<&InkSettings::height>, number, newEditor},
    {"width", at<&InkSettings::width>, number, newEditor},
    {"pentip", at<&InkSettings::penTip>, number, newEditor},
    {"transparency", at<&InkSettings::transparency>, number, newEditor},
    {"rasteroperation", at<&InkSettings::rasterOperation>, number, newEditor},
};

bool readBlobColumn(CompileContext& context, Subject subject, const AttributeEntry& entry) {
    const auto column = readLong(context.scanner);
    if (!column || !context.instance.table || !isBlobColumn(*context.instance.table, *column)) return false;
    *static_cast<int*>(entry.reach(subject.owner, Purpose::compile)) = *column;
    return true;
}
void writeBlobColumn(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const int written = writtenColumnNumber(*subject.instance.table, *entry.look<int>(subject.owner));
    if (written > 0) {
        out += u"id=";
        appendNumber(out, written);
        out += u' ';
    }
}
constexpr Attribute blobRows[] = {
    {"id",
     at<&BlobSource::column>,
     number,
     nothing,
     {.refuse = By::modify, .required = true, .compile = readBlobColumn, .write = writeBlobColumn}},
    {"table", at<&BlobSource::table>, escaped, nothing, {.required = true}},
    {"keyclause", at<&BlobSource::keyClause>, escaped, nothing, {.required = true}},
    {"template", at<&BlobSource::fileTemplate>, text, quiet},
};

}  // namespace

const AttributeTable commonTable{"common.", commonRows, {}, commonOrder};
const AttributeTable carriedPointerTable{"", carriedPointerRows};
const AttributeTable positionTable{"position.", positionRows, {}, positionOrder};
const AttributeTable accessibleTable{"accessible", accessibleRows, {}, accessibleOrder};
const AttributeTable linkTable{"html.", linkRows, {}, linkOrder};
const AttributeTable fontTable{"font.", fontRows, {}, fontOrder};
const AttributeTable backgroundTable{"background.", backgroundRows, {}, backgroundOrder};
const AttributeTable penTable{"pen.", penRows, {}, penOrder};
const AttributeTable brushTable{"brush.", brushRows, {}, brushOrder};
const AttributeTable shapeTable{"shape.", {}, shapeGroups, shapeOrder};
const AttributeTable inkTable{"ink.", inkRows};
const AttributeTable blobTable{"blob.", blobRows};

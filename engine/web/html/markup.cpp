// Writes the texts, links, pictures and buttons of a report into a web page.
#include "engine/edit/button_actions.h"
#include "engine/expr/attr_value.h"
#include "engine/graph/paint.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/layout.h"
#include "engine/layout/objects.h"
#include "engine/markup/object_text.h"
#include "engine/model/life.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "engine/web/escape.h"
#include "engine/web/html/renderer.h"
#include "platform/draw/paragraph.h"

#include <algorithm>

namespace {

// Tests a range of ButtonAction, so the order of the enumeration matters. By the order of
// actionNames, the range runs from DeleteRow at 10 to Update at 13. An action inserted between
// them would count as one that changes rows.
constexpr bool changesRows(ButtonAction action) {
    return action >= ButtonAction::deleteRow && action <= ButtonAction::update;
}
// IsObjectShown leaves out buttons with these actions. The last part covers the actions after
// update, up to queryClear, so it also depends on the order of ButtonAction.
constexpr bool needsWindow(ButtonAction action) {
    return action == ButtonAction::cancelRetrieve || action == ButtonAction::sortRows ||
           action == ButtonAction::filterRows || (action > ButtonAction::update && action <= ButtonAction::queryClear);
}

// The requests that buttons send to the server, in the order of ButtonAction. Empty if there is none.
constexpr std::u16string_view actionNames[] = {u"",          u"Retrieve",  u"Retrieve",  u"",      u"PageNext",
                                               u"PagePrior", u"PageFirst", u"PageLast",  u"",      u"",
                                               u"DeleteRow", u"AppendRow", u"InsertRow", u"Update"};

// The number comes from an evaluated attribute, so it may lie outside the array. Numbers below 0
// or above 13 give an empty name, just like an action without a request.
std::u16string_view nameOf(ButtonAction action) {
    const int number = static_cast<int>(action);
    return number >= 0 && number < static_cast<int>(std::size(actionNames)) ? actionNames[number] : u"";
}

constexpr int marginInGrid = 4;  // pixels of the screen

// Such a field holds the address of a picture instead of a text to display: RenderCompute passes
// its text to RenderImage as the source.
bool isPicture(const VX_GOB& object) {
    const auto* field = as<VX_GOB_COMPUTE>(&object);
    return field && field->expression && field->expression->root == Root::picture;
}

}  // namespace

// Decides by position, then by kind, then by the general test isShown(). The container may be
// null, as in the call from WriteCellEvents; then the position is not tested.
bool CvxHTMLRenderer::IsObjectShown(const VX_GOB& object, const HtmlStyle& style, const HtmlStyle* container) {
    // A container height of 0 or less sets no limit. With a height of 100, an object whose top is
    // at 100 stays, and one at 101 is left out, unless the detail band of an XHTML page adjusts
    // its height.
    const bool isBelow = container && container->height > 0 && style.top > container->height;
    const bool makesRoom = args_->isXhtml && object.band == &instance_->detail && instance_->detail.heightAutosize;
    if (isBelow && !makesRoom) return false;
    switch (object.kind) {
        case ObjectKind::bitmap:
        case ObjectKind::column:
        case ObjectKind::compute:
        case ObjectKind::text:
            break;
        case ObjectKind::line:
            if (style.height == 0) return false;
            break;
        case ObjectKind::report:
            if (!args_->isXhtml) return false;
            break;
        case ObjectKind::graph:
            if (!args_->switches.renderGraph) return false;
            break;
        case ObjectKind::button: {
            // The action is evaluated, not read as a constant, since the attribute can be an
            // expression. Buttons that change rows need the input form; without it they are left
            // out here and never reach RenderButton.
            const auto action = static_cast<ButtonAction>(numberOf(*instance_, as<VX_GOB_BUTTON>(&object)->action));
            if (needsWindow(action) || (changesRows(action) && !args_->inputForm)) return false;
            break;
        }
        default:
            return false;
    }
    return isShown(*instance_, object);
}

// The meaning of the text depends on the kind: a value or label for most, but the address of the
// picture for a bitmap. Graphs get their address from publishGraph instead, and lines and reports
// don't use the text.
void CvxHTMLRenderer::RenderObjectByKind(const VX_GOB& object, HtmlStyle& style, const Text& text) {
    switch (object.kind) {
        case ObjectKind::column:
            // If rows are side by side, the last line may have fewer of them.
            if (currentRow_ >= 0 && shownRow_ < instance_->rows.set->count())
                RenderColumn(*as<VX_GOB_COLUMN>(&object), style, text);
            break;
        case ObjectKind::compute:
            return RenderCompute(object, style, text);
        // Key marks are removed from fixed texts here and from labels in the button functions.
        // Values of columns and computed fields keep their characters, because there such a
        // character is data.
        case ObjectKind::text:
            return RenderDisplayText(object, style, withoutKeyMarks(text));
        case ObjectKind::bitmap:
            return RenderImage(object, style, text);
        case ObjectKind::graph:
            return RenderImage(object, style, publishGraph(object));
        case ObjectKind::button:
            return RenderButton(object, style, text);
        case ObjectKind::line:
            return writer().WriteRule(style);
        case ObjectKind::report:
            return RenderReport(object, style);
        default:
            break;
    }
}

// Links

CvxHTMLRenderer::PageAttrs CvxHTMLRenderer::attrsOf(const VX_GOB& object) {
    // Generic, because columns, computed fields and texts are separate types that have these three
    // members in common. The link is passed as a plain pointer, so the result must not be used
    // after the object is gone.
    const auto ofText = [](const auto& shown) {
        return PageAttrs{shown.link.get(), shown.valueIsHtml, shown.appendedHtml};
    };
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return ofText(*column);
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return ofText(*field);
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return ofText(*text);
    if (const auto* bitmap = as<VX_GOB_BITMAP>(&object)) return {bitmap->link.get(), {}, bitmap->appendedHtml};
    return {};
}

// Whether a script in the browser computes the value of a field. The text of such a field is in an HTML control, which
// can't contain a link or markup. So fields with a link or with markup are not computed in the browser.
bool CvxHTMLRenderer::isComputedInBrowser(const VX_GOB& object) const {
    const PageAttrs attrs = attrsOf(object);
    // A link object without an address expression doesn't count as a link here.
    const bool hasLink = attrs.link && attrs.link->link;
    return script_ && script_->isDefined(object) && !hasLink && numberOf(*instance_, attrs.valueIsHtml) == 0;
}

// On a page for designers, returns whether a value can differ between rows. Such values are left out there: the page
// shows one row, but what designers change applies to all rows. On all other pages, returns false.
bool CvxHTMLRenderer::dependsOnRow(const Attr& value) const { return args_->isTemplate && value && value->tree; }

// Returns an empty text if the markup can differ between rows on a page for designers. Callers
// then write the tag without it.
Text CvxHTMLRenderer::appendedTo(const VX_GOB& object) const {
    const Attr appended = attrsOf(object).appendedHtml;
    return dependsOnRow(appended) ? Text() : vxEvalStringAttr(*instance_, appended);
}

// Returns nothing if no anchor is to be written. On a page for designers, a link that depends on
// the row still gives a result, but with an empty address, so the anchor stays in the page.
std::optional<CvxHTMLRenderer::PageLink> CvxHTMLRenderer::linkOf(const VX_HTML_LINK* link) {
    const bool isOfRow = link && args_->isTemplate && (dependsOnRow(link->link) || !link->arguments.empty());
    PageLink page{isOfRow ? std::u16string() : addressOf(link), {}};
    if (page.address.empty() && !isOfRow) return {};
    // The link can't be null here: a null link has an empty address and is not of a row, so the
    // function has already returned.
    if (!dependsOnRow(link->target)) page.target = vxEvalStringAttr(*instance_, link->target);
    return page;
}

// Appends the arguments as name=value pairs. The caller must already have written the question
// mark; "first" tells whether a pair follows it directly and so needs no "&" before it.
void CvxHTMLRenderer::WriteLinkArgs(std::u16string& address, const VX_HTML_LINK& link, bool first) {
    for (const LinkArgument& argument : link.arguments) {
        if (!std::exchange(first, false)) address += u'&';
        address += argument.name;
        address += u'=';
        // Null is tested separately so that the receiver can tell it from an empty text: null is
        // sent as "a=NULL", an empty text as "a=".
        const bool isNothing = isNull(evalExpr(*instance_, argument.value));
        appendUrlEncoded(address, isNothing ? u"NULL" : vxEvalExprText(*instance_, argument.value).view());
    }
}

// Whether an address is known to be safe for a link. Addresses that are computed from values may have been entered by
// anybody, and must not run a script in the page of another user.
static bool leadsElsewhere(std::u16string_view address) {
    std::u16string scheme;
    for (const char16_t c : address) {
        if (c == u'/' || c == u'?' || c == u'#') return true;  // a relative address
        if (c == u':') return scheme == u"http" || scheme == u"https" || scheme == u"mailto";
        // Browsers drop tabs and line breaks inside an address, so blanks and control characters
        // are skipped here too. Otherwise "java", a tab and "script:" would be compared as a
        // different scheme from the one the browser sees. Setting bit 0x20 turns A to Z into small
        // letters.
        if (c > u' ') scheme += c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c | 0x20) : c;
    }
    // Without a colon there is no scheme, so the address is relative, such as "page.html".
    return true;
}

std::u16string CvxHTMLRenderer::addressOf(const VX_HTML_LINK* link) {
    std::u16string address(link ? vxEvalStringAttr(*instance_, link->link) : Text());
    // Only computed addresses are tested; a constant one is used as the report defines it. The
    // test can precede the arguments, since they are appended after a question mark and can't
    // change the scheme.
    if (link && link->link && link->link->tree && !leadsElsewhere(address)) return {};
    // A null link always leaves the address empty, so the first condition also protects the access
    // to the arguments.
    if (address.empty() || link->arguments.empty()) return address;
    // With the argument id=7, "list" becomes "list?id=7", and "list?x=1" becomes "list?x=1&id=7".
    const bool isFirst = address.find(u'?') == address.npos;
    if (isFirst) address += u'?';
    WriteLinkArgs(address, *link, isFirst);
    return address;
}

// Events

std::u16string CvxHTMLRenderer::events(std::string_view section, const VX_GOB& object) const {
    return hasScript() ? script_->eventsOf({.section = section, .object = &object, .row = rowOf(object)})
                       : std::u16string();
}

// Joins the event handlers and the appended markup into one string, with a blank between them so
// that the attributes don't run together.
std::u16string CvxHTMLRenderer::WriteTextEvents(const VX_GOB& object) const {
    std::u16string written = events("TextEvents", object);
    if (const Text appended = appendedTo(object); !appended.empty()) written += u' ' + std::u16string(appended);
    return written;
}

// Returns nothing if the object is not shown or is not written as plain text, for example as a
// field or a picture. An empty string is different: the object is plain text, but has no events or
// appended markup.
std::optional<std::u16string> CvxHTMLRenderer::WriteCellEvents(const VX_GOB& object, const HtmlStyle& style) {
    if (!IsObjectShown(object, style)) return {};
    // A column that is not written as a field, or any column without an input form, passes the
    // tests below and gets text events.
    if (const auto* column = as<VX_GOB_COLUMN>(&object); column && args_->inputForm) {
        if (isField(*column, style)) return {};
    } else if (object.kind == ObjectKind::compute) {
        if (isPicture(object)) return {};
        if (args_->inputForm && isComputedInBrowser(object)) return {};
    } else if (object.kind != ObjectKind::text && object.kind != ObjectKind::column) {
        return {};
    }
    return WriteTextEvents(object);
}

// Texts and pictures

void CvxHTMLRenderer::clipText(const VX_GOB& object, HtmlStyle& style) {
    // Objects that adjust their height are not clipped, as their box is meant to grow with the
    // text.
    if (!behaves(u"HTMLClipText") || object.heightAutosize) return;
    style.overflow = HtmlStyle::Overflow::hidden;
    // Remembers whether the style came with a height. Only a height filled in here is passed to
    // GrowForBorder; one that was given stays unchanged.
    const bool hadHeight = style.height != HtmlStyle::notGiven;
    if (!hadHeight) style.height = numberOf(onPage(), object.height);
    // Words are broken if fewer than two lines fit: a height of 30 with characters of 16 breaks
    // them, a height of 32 doesn't. The test for 0 must come first, because it prevents a division
    // by zero.
    if (style.characterHeight == 0 || style.height / style.characterHeight < 2) style.breaksWords = true;
    if (!hadHeight) GrowForBorder(style, false, true);
}

// Nests block, anchor and text, and closes them in reverse order. Without a positioned layout
// there is no block, so events and appended markup are not written here; WriteCellEvents provides
// them for a cell.
void CvxHTMLRenderer::RenderDisplayText(const VX_GOB& object, HtmlStyle& style, const Text& text) {
    const PageAttrs attrs = attrsOf(object);
    if (args_->positionedLayout) {
        if (object.kind != ObjectKind::button) clipText(object, style);
        // Keep a distance from the line of the next column.
        if (args_->gridLayout && style.alignment == TextAlignment::right)
            style.width -=
                std::min(style.width, vxUnitsToPixelsX(onPage(), vxPixelsToUnitsX(*instance_, marginInGrid)));
        // Browsers make a box without a height only as high as its text, and don't show it if it is empty.
        const bool isBox = style.border > Border::none || !style.isTransparent;
        if (isBox && !object.heightAutosize) style.minHeight = numberOf(onPage(), object.height);
        const std::u16string name = GetObjectName(object), handlers = textEvents(object, style);
        const Text appended = appendedTo(object);
        writer().writeBlockStart({.name = name, .events = handlers, .appended = appended}, &style);
    }
    const auto link = linkOf(attrs.link);
    if (link) {
        const std::u16string name = GetObjectName(object);
        writer().WriteAnchorStart({.address = link->address, .name = name, .target = link->target});
    }
    // The same attribute makes isComputedInBrowser return false, so a value with markup arrives
    // here and not in an HTML control.
    if (numberOf(*instance_, attrs.valueIsHtml) != 0)
        writer().writeMarkup(text);
    else
        writer().WriteText(text, style.isHeading);
    if (link) writer().WriteAnchorEnd();
    if (args_->positionedLayout) writer().writeBlockEnd();
}

void CvxHTMLRenderer::RenderImage(const VX_GOB& object, HtmlStyle& style, const Text& source) {
    // Without an address, browsers would show the icon for a missing picture.
    if (source.empty() && object.kind != ObjectKind::graph) return;
    const PageAttrs attrs = attrsOf(object);
    const auto link = linkOf(attrs.link);
    const std::u16string name = GetObjectName(object);
    // The handlers go to one tag only: to the anchor if there is a link, otherwise to the image.
    // An XHTML image without a link gets none.
    const std::u16string handlers = link              ? events("AnchorEvents", object)
                                    : !args_->isXhtml ? events("ImgEvents", object)
                                                      : std::u16string();
    if (link)
        writer().WriteAnchorStart({.address = link->address, .name = name, .target = link->target, .events = handlers});
    // In this case a block around the image carries the position, so the image itself is written
    // without a style. Passing the style to both would apply it twice.
    const bool isNetscape = args_->isNetscape(), isPlaced = isNetscape && args_->positionedLayout && !args_->isXhtml;
    const Text appended = appendedTo(object);
    PageWriter::Image image{.name = name, .source = source, .appended = appended};
    if (!link) image.events = handlers;
    if (isPlaced) writer().writeBlockStart({}, &style);
    if (isNetscape) {
        image.width = numberOf(*instance_, object.width);
        image.height = numberOf(*instance_, object.height);
    }
    writer().WriteImage(image, isPlaced ? nullptr : &style);
    if (isPlaced) writer().writeBlockEnd();
    if (link) writer().WriteAnchorEnd();
}

// Draws the graph into a bitmap and lets the host publish it, which returns the address. The
// result is empty if the host has no such function or no graph can be built; RenderImage still
// writes the image then.
Text CvxHTMLRenderer::publishGraph(const VX_GOB& object) {
    const auto publish = instance_->web->publishPicture;
    if (!publish) return {};
    constexpr int longestSide = 10000;
    const Size client = targetOf(*instance_).client;
    const bool isAll = object.sizeToDisplay && client.width > 0 && client.height > 0;
    const Size wanted = isAll ? client : Size{numberOf(*instance_, object.width), numberOf(*instance_, object.height)};
    // Keeps each side between 1 and 10000, so that the surface is never empty and its memory stays
    // limited: a width of 0 becomes 1, and 25000 becomes 10000.
    const Size size = {std::clamp(wanted.width, 1, longestSide), std::clamp(wanted.height, 1, longestSide)};
    const std::shared_ptr<CgrGraph> graph = vxGraphGobBuildGraph(*instance_, *as<VX_GOB_GRAPH>(&object), size);
    checkPinned();
    if (!graph) return {};
    PixelSurface surface(size);
    DeviceContext device(surface);
    // Parts that the graph doesn't paint are white in the picture.
    device.fill(surface.area(), white);
    grDrawElsewhere(*graph, device, surface.area());
    const Text address = publish(*instance_, surface.bitmap(), object.name, currentRow_);
    checkPinned();
    return address;
}

// Chooses between a picture, plain text and a read-only field. The field is used only in an input
// form and only if a script computes the value, since the script needs a control to put its result
// into.
void CvxHTMLRenderer::RenderCompute(const VX_GOB& object, HtmlStyle& style, const Text& text) {
    if (isPicture(object)) return RenderImage(object, style, text);
    if (!args_->inputForm || !isComputedInBrowser(object)) return RenderDisplayText(object, style, text);
    const std::u16string name = GetObjectName(object), handlers = events("ComputeEvents", object);
    const Text appended = appendedTo(object);
    style.isReadOnly = true;
    // Lives until the function returns, so it encloses whichever of the two fields is written
    // below.
    const Control control(*this, style);
    PageWriter::Field field{.name = name, .value = text, .events = handlers, .appended = appended};
    if (style.isMultiLine) {
        style.holdsFrame = args_->positionedLayout;
        if (args_->positionedLayout && !growsWithText(object)) style.height = numberOf(onPage(), object.height);
        // Uses the larger number of lines, so that a style with 2 lines and a text with 5 gives 5.
        return writer().writeTextArea(field, std::max(style.lines, CountTextLines(object, text)), true, style);
    }
    // Gives inOneLine a place for its result, and is declared here so that it lives until the
    // input is written.
    std::u16string memory;
    field.value = inOneLine(text, memory);
    // Converts the width into characters: 200 with characters of 8 gives 25. An unknown character
    // width gives 0 instead of a division by zero.
    field.size = style.characterWidth > 0 ? style.width / style.characterWidth : 0;
    writer().WriteTextInput(field, style);
}

// Buttons

void CvxHTMLRenderer::RenderButton(const VX_GOB& object, HtmlStyle& style, const Text& label) {
    const auto& button = *as<VX_GOB_BUTTON>(&object);
    const auto action = static_cast<ButtonAction>(numberOf(*instance_, button.action));
    // A button that changes rows is also disabled by the switch controlDisable, whatever its own
    // setting is.
    style.isEnabled = button.enabled && !(changesRows(action) && args_->switches.controlDisable);
    if (args_->webOrvex) {
        if (args_->generateJavaScript) return writeActionButton(object, style, label, nameOf(action));
        // A link consists only of its request, so an action without a name writes nothing here.
        // With scripts, such a button is still written.
        if (!nameOf(action).empty()) writeActionLink(object, style, label, nameOf(action));
        return;
    }
    if (!args_->inputForm) return RenderDisplayText(object, style, withoutKeyMarks(label));
    const Control control(*this, style);
    writer().WriteSubmit(object.name, withoutKeyMarks(label), style);
}

void CvxHTMLRenderer::writeActionButton(const VX_GOB& object, HtmlStyle& style, const Text& label,
                                        std::u16string_view action) {
    const auto& button = *as<VX_GOB_BUTTON>(&object);
    const Text own = vxEvalStringAttr(*instance_, button.fileName);
    // The stock picture is named after the request, for example "PageNext.gif", so an action
    // without a name falls back to the button's own file.
    const bool hasStockPicture = button.defaultPicture && !action.empty();
    const std::optional<std::u16string> picture =
        args_->JoinUrl(hasStockPicture ? std::u16string(action) + u".gif" : std::u16string(own));
    const std::u16string name = GetObjectName(object);
    const std::u16string handlers = script_->eventsOf({.section = picture ? "ImageButtonEvents" : "ButtonEvents",
                                                       .object = &object,
                                                       .row = rowOf(object),
                                                       .action = Text(action)});
    const Text shown = withoutKeyMarks(label);
    const PageWriter::Field field{.name = name, .value = shown, .events = handlers};
    // For Netscape, the tag of an image button is written without a position. So the button is put into a block that
    // has the position.
    const bool isBlock = picture && args_->isNetscape() && !args_->isXhtml;
    // A copy, because only the block loses its size; the button below is still written with the
    // full style.
    HtmlStyle place = style;
    if (isBlock) place.width = place.height = HtmlStyle::notGiven;
    const Control control(*this, place, isBlock);
    picture ? writer().WriteImageButton(field, *picture, style) : writer().WriteButton(field, style);
}

// Writes a button as a link, for pages without scripts. The address contains the action and the state of the page.
void CvxHTMLRenderer::writeActionLink(const VX_GOB& object, HtmlStyle& style, const Text& label,
                                      std::u16string_view action) {
    const VX_HTML_LINK* link = args_->selfLink;
    const Text self = link ? vxEvalStringAttr(*instance_, link->link) : Text();
    // Without an address for the page itself, the message becomes part of the link, where the
    // designer of the page can notice it.
    std::u16string address(self.given() ? self.view() : u"****** ERROR NO SELF LINK SPECIFIED! ******");
    const bool isFirst = address.find(u'?') == address.npos;
    if (isFirst) address += u'?';
    if (link && !link->arguments.empty()) WriteLinkArgs(address, *link, isFirst);
    // An "&" is needed only if something already follows the question mark. "page" without
    // arguments gives "page?" and gets none; "page?x=1", or "page" with arguments, gets one.
    if (!isFirst || (link && !link->arguments.empty())) address += u'&';
    // The name of the object precedes both parameters, which keeps them apart from those of other
    // objects on the same page.
    const std::u16string start(args_->objectName);
    address += start + u"_action=";
    appendUrlEncoded(address, action);
    address += u'&' + start + u"_context=";
    // The state comes from script_, so this object must exist even though the page itself runs no
    // script.
    appendUrlEncoded(address, script_->WriteContext());
    const std::u16string name = GetObjectName(object);
    if (args_->positionedLayout) writer().writeBlockStart({.name = name}, &style);
    writer().WriteAnchorStart({.address = address, .name = name});
    writer().WriteText(withoutKeyMarks(label));
    writer().WriteAnchorEnd();
    if (args_->positionedLayout) writer().writeBlockEnd();
}

/*
 * Builds the page as a tree of XML nodes, where at_ is the innermost open element. Methods that
 * start a container move at_ into it and the matching end moves it back to the parent, so starts
 * and ends must be paired; simple elements are added without moving it. Attributes and styles are
 * set on the new node, followed in most cases by the attribute strings of the definition. If the
 * browser makes the document itself, scripts, style sheet links and the form beside the document
 * go to tags_ as plain text.
 */
#include "engine/web/xhtml/element_writer.h"

#include "engine/layout/objects.h"
#include "engine/web/escape.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

constexpr int notGiven = VX_GOB_STYLE::notGiven;

void setNumber(XmlNode element, std::u16string_view attribute, int number) {
    element.setAttribute(attribute, decimalText(number));
}

// XML has no attributes without a value, so a mark repeats its name, as in checked="checked".
void addMark(XmlNode element, std::u16string_view mark) { element.setAttribute(mark, mark); }

// Returns the value of an attribute as plain text. References such as &amp; are replaced by their characters.
std::u16string plainValue(std::u16string_view markup) {
    // The XML parser itself resolves the references: the text becomes the attribute of a small
    // element, which is parsed and read back. For example, a &amp; "b" is wrapped as <a b="a &amp;
    // &quot;b&quot;"/> and comes back as a & "b". Text without an ampersand needs no parser.
    CvxXML holder;
    if (markup.find(u'&') == markup.npos) return std::u16string(markup);
    std::u16string element = u"<a b=\"";
    // A bare < is not allowed in an attribute, and a quote would end it too early.
    for (const char16_t unit : withNumberedCharacters(markup))
        unit == u'<' ? element += u"&lt;"sv : unit == u'"' ? element += u"&quot;"sv : element += unit;
    // Text that is not valid XML, such as a && b, fails to load and is returned unchanged.
    return holder.LoadText(element + u"\"/>") ? std::u16string(holder.root().attribute(u"b")) : std::u16string(markup);
}

}  // namespace

// Each pass of the loop takes one name and its value from the front of the text. From
// onClick="go('x')" size=5 it sets onclick to go('x') and then size to 5. A lone word at the end,
// without an equals sign or blank after it, is ignored.
void vxParseAttributeString(XmlNode element, std::u16string_view text) {
    constexpr std::u16string_view blanks = u" \t\r\n";
    // The count is limited to the rest of the text, so npos from a failed search simply consumes
    // everything, and the loop ends.
    const auto skip = [&](std::size_t count) { text.remove_prefix(std::min(count, text.size())); };
    const auto skipBlanks = [&] { skip(text.find_first_not_of(blanks)); };
    while (true) {
        skipBlanks();
        const std::size_t end = text.find_first_of(u"= \t\r\n"sv);
        if (end == text.npos) return;
        // Names in XHTML are in lower case and XML distinguishes case, but definitions may write
        // onClick.
        const Text name = lowerCase(Text(text.substr(0, end)));
        skip(end);
        skipBlanks();
        skip(1);  // =
        skipBlanks();
        const bool isQuoted = text.starts_with(u'"') || text.starts_with(u'\'');
        // A quoted value ends at the same kind of quote, so it can contain the other kind and
        // blanks. The view still points to the quote after skip has moved past it, because skip
        // changes only the view in text.
        const std::u16string_view closing = isQuoted ? text.substr(0, 1) : blanks;
        skip(isQuoted ? 1 : 0);
        // If the closing character is missing, the value extends to the end of the text.
        const std::u16string_view value = text.substr(0, text.find_first_of(closing));
        skip(value.size() + 1);
        // A name that XML does not allow is dropped together with its value, which has already
        // been skipped.
        if (isXmlName(name)) element.setAttribute(name, plainValue(value));
    }
}

CvxXHTML10::CvxXHTML10(const VX_INSTANCE& instance, const CvxWebGenArgs& page, StyleRules& styles,
                       CVX_XHTMLTemplateParser* byTemplate)
    : instance_(instance),
      page_(page),
      styles_(styles),
      template_(byTemplate),
      // The page of a nested report may become part of the data of its parent, which is XML.
      document_(std::make_unique<CvxXML>(page.isNested ? XmlForm::document : XmlForm::page)) {
    // The key is the name and the row. Two objects called price in rows 0 and 1 give price_0 and
    // price_1, and neither is a repetition; a second price in row 0 is put into again_. Objects
    // without a name are never put there.
    std::unordered_set<Text, NameHash, SameName> names;
    for (const auto& object : instance.detail.objects) {
        const int row = rowShownBy(instance, *object, 0);  // several rows may be side by side
        const bool isNew = names.emplace(std::u16string(object->name) + u'_' + decimalText(row)).second;
        if (!isNew && !object->name.empty()) again_.insert(object.get());
    }
}

// Texts

void CvxXHTML10::WriteText(std::u16string_view text, bool keepsBlanks) {
    std::u16string shown(text);
    // Browsers collapse a run of normal blanks into one, but not no-break spaces.
    if (keepsBlanks) std::ranges::replace(shown, u' ', u'\u00A0');
    at_.addText(shown);
}

// Writes markup that consists of one element. All other values are written as text.
void CvxXHTML10::writeMarkup(std::u16string_view markup) {
    CvxXML value;
    // The markup is parsed separately first, so a text that is not well formed can't damage the
    // page.
    if (value.LoadText(withNumberedCharacters(markup)) && value.root())
        value.root().copyTo(at_, true);
    else
        at_.addText(markup);
    // The mark belongs to the enclosing element, not to the copied one, and is set even if the
    // markup was written as text.
    if (isMarked()) at_.setAttribute(u"valueishtml", u"1");
}

// Blocks

void CvxXHTML10::BeginBand(const Band& band, HtmlStyle& style) {
    // The div stays open for the objects of the band, and the caller closes it with writeBlockEnd.
    // The object of the previous band is forgotten here.
    isDetail_ = band.isDetail;
    object_ = nullptr;
    if (page_.gridLayout) style.border = Border::grooved;
    const XmlNode element = begin(u"div");
    ApplyStyle(element, style, band.name, false);
    if (!band.id.empty()) element.setAttribute(u"id", band.id);
    vxParseAttributeString(element, band.events);
    if (isMarked()) setNumber(element, u"row", band.row);
    // Templates need this attribute too, so the condition is wider than isMarked, which excludes
    // them.
    if (band.isDetail && (page_.xmlWeb || page_.isTemplate)) element.setAttribute(u"__krband", u"detail");
}

void CvxXHTML10::beginObject(const VX_GOB& object, int row) {
    // WriteRule takes its name and row from here, so this call must come before the elements of
    // the object. Only the address is kept.
    object_ = &object;
    row_ = row;
    if (template_) template_->SetContext(object.name);
}

void CvxXHTML10::writeBlockStart(const Block& block, HtmlStyle* style) {
    // The block stays open, and what is written next goes into it until writeBlockEnd.
    const XmlNode element = begin(u"div");
    if (style) ApplyStyle(element, *style, block.name, false);
    if (!block.id.empty()) element.setAttribute(u"id", block.id);
    vxParseAttributeString(element, block.events);
    vxParseAttributeString(element, block.appended);
}

void CvxXHTML10::WriteRule(HtmlStyle& style) {
    // A line object gets its number when it is first written and keeps it in later rows, because
    // try_emplace leaves an existing entry alone. The second line object is hr2, and in row 4 its
    // name is hr2_4 after the prefix.
    const int number = lines_.try_emplace(object_, static_cast<int>(lines_.size()) + 1).first->second;
    const std::u16string name = u"hr" + decimalText(number);
    // The template knows the line without prefix and row, since one entry serves all rows.
    if (template_) template_->SetContext(name);
    ApplyStyle(at_.addElement(u"hr"), style,
               page_.namePrefix + name + (row_ >= 0 ? u'_' + decimalText(row_) : std::u16string()), true);
}

void CvxXHTML10::VerticalRule(std::u16string_view name, HtmlStyle place) {
    // The line and its border are to the left of the column.
    const int before = instance_.units == DisplayUnits::pixels ? 3 : 30;
    // The place is a copy, so the caller's style does not change. The size of the column must not
    // carry over to the line.
    place.width = place.height = notGiven;
    place.top = 0;
    // In pixels, a left edge of 100 becomes 97, but an edge of 2 stays, because it would become
    // negative.
    if (place.left >= before) place.left -= before;
    styles_.addGridLine(classSelector(name));
    styles_.addPlace(classSelector(name), placeOf(place));
    at_.addElement(u"div").setAttribute(u"class", name);
}

// Moves the page of a nested report to the position of its object.
void CvxXHTML10::ImportPositioned(CvxXML& page, const HtmlStyle& place) {
    const XmlNode root = page.root().moveTo(at_);
    // The position is appended directly, so an existing style must end with a semicolon. Later
    // declarations override earlier ones for the same property.
    root.setAttribute(u"style", std::u16string(root.attribute(u"style")) + u"left:" + lengthText(place.left) +
                                    u";top:" + lengthText(place.top) + u';');
    if (isMarked()) root.setAttribute(u"valueishtml", u"1");
}

// Links and pictures

void CvxXHTML10::StyleSheetLink(std::u16string_view address) {
    const XmlNode link = document_->root().insertElement(u"link");
    link.setAttribute(u"rel", u"Stylesheet");
    link.setAttribute(u"href", address);
    link.setAttribute(u"type", u"text/css");
    link.setAttribute(u"media", u"all");
    // The link stays in the document in both cases; the page that is loaded first gets a copy.
    // Scripts, in contrast, are written to only one of the two.
    if (!page_.xmlWeb) return;
    tags_ += u"<link rel=\"Stylesheet\" href=\"";
    appendAttributeValue(tags_, address);
    tags_ += u"\" type=\"text/css\" media=\"all\" />\r\n";
}

void CvxXHTML10::WriteAnchorStart(const Link& link) {
    const XmlNode anchor = begin(u"a");
    // Without href the anchor is no link, but it still has its name and can carry events.
    if (!link.address.empty()) anchor.setAttribute(u"href", link.address);
    anchor.setAttribute(u"name", std::u16string(link.name) + u"_a");
    if (!link.target.empty()) anchor.setAttribute(u"target", link.target);
    vxParseAttributeString(anchor, link.events);
    vxParseAttributeString(anchor, link.appended);
}

void CvxXHTML10::WriteImage(const Image& image, HtmlStyle* style) {
    const XmlNode element = at_.addElement(u"img");
    element.setAttribute(u"src", image.source);
    if (!image.alternative.empty()) element.setAttribute(u"alt", image.alternative);
    if (image.height != notGiven) setNumber(element, u"height", image.height);
    if (image.width != notGiven) setNumber(element, u"width", image.width);
    if (style) {
        // This must be noted before ApplyStyle receives the style. A width that was noted earlier
        // stays noted.
        style->hasWrittenWidth |= image.width != notGiven;
        ApplyStyle(element, *style, image.name, true);
    }
    vxParseAttributeString(element, image.events);
    vxParseAttributeString(element, image.appended);
}

// Forms and their controls

void CvxXHTML10::WriteFormStart(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                                std::u16string_view events) {
    // A form beside the document is only text, so at_ does not move, and the controls of the
    // document do not become its children.
    if (isBeside_) {
        // Each piece after the first begins with the quote that closes the value before it, and
        // the last quote comes with the closing bracket.
        const auto add = [&](std::u16string_view attribute, std::u16string_view value) {
            tags_ += attribute;
            appendAttributeValue(tags_, value);
        };
        add(u"<form name=\"", name);
        add(u"\" method=\"", method);
        add(u"\" action=\"", action);
        tags_ += u"\">\r\n";
        return;
    }
    const XmlNode form = begin(u"form");
    form.setAttribute(u"name", name);
    form.setAttribute(u"method", method);
    form.setAttribute(u"action", action);
    vxParseAttributeString(form, events);
}

// isBeside_ must be the same as at the start of the form. Otherwise end would close an element
// that the form did not open, or leave the form open. The cast gives both branches the type void.
void CvxXHTML10::WriteFormEnd() { isBeside_ ? void(tags_ += u"</form>\r\n") : end(); }

// An input has no content, so at_ stays where it is, and the caller adds further attributes to the
// returned node.
XmlNode CvxXHTML10::addInput(std::u16string_view type, std::u16string_view name, std::u16string_view value) {
    const XmlNode input = at_.addElement(u"input");
    input.setAttribute(u"type", type);
    input.setAttribute(u"name", name);
    input.setAttribute(u"value", value);
    return input;
}

void CvxXHTML10::WriteHidden(std::u16string_view name, std::u16string_view value) {
    // Hidden fields must follow their form, so the same switch decides where they go.
    if (!isBeside_) {
        addInput(u"hidden", name, value);
        return;
    }
    tags_ += u"<input type=\"hidden\" name=\"";
    appendAttributeValue(tags_, name);
    tags_ += u"\" value=\"";
    appendAttributeValue(tags_, value);
    tags_ += u"\" />\r\n";
}

// The style is passed by value, so what is left to the browser here does not change the style of
// the caller.
void CvxXHTML10::writeFieldStyle(XmlNode element, HtmlStyle style, std::u16string_view name) {
    style.leaveFieldToBrowser(page_.isIE());
    ApplyStyle(element, style, name, true);
}

void CvxXHTML10::WriteTextInput(const Field& field, HtmlStyle& style) {
    const XmlNode input = addInput(field.isPassword ? u"password" : u"text", field.name, field.value);
    // A size or limit of 0 means that there is none, and the attribute is left out.
    if (field.size > 0) setNumber(input, u"size", field.size);
    if (field.limit > 0) setNumber(input, u"maxlength", field.limit);
    // A password field is styled directly with the caller's style, without the step that leaves
    // parts of it to the browser.
    field.isPassword ? ApplyStyle(input, style, field.name, true) : writeFieldStyle(input, style, field.name);
    vxParseAttributeString(input, field.events);
    vxParseAttributeString(input, field.appended);
}

void CvxXHTML10::writeTextArea(const Field& field, int rows, bool wraps, HtmlStyle& style) {
    const XmlNode area = at_.addElement(u"textarea");
    area.setAttribute(u"name", field.name);
    if (rows > 0) setNumber(area, u"rows", rows);
    area.setAttribute(u"wrap", wraps ? u"soft" : u"off");
    writeFieldStyle(area, style, field.name);
    vxParseAttributeString(area, field.events);
    vxParseAttributeString(area, field.appended);
    // The value of a text area is its content, not an attribute, so line breaks survive.
    area.addText(field.value);
}

void CvxXHTML10::writeChoice(std::u16string_view type, const Choice& choice) {
    const XmlNode input = addInput(type, choice.name, choice.value);
    if (choice.isChecked) addMark(input, u"checked");
    if (choice.tabIndex != notGiven) setNumber(input, u"tabindex", choice.tabIndex);
    // Browsers ignore readonly for check boxes and radio buttons. Cancelling the click keeps the
    // state, and unlike a disabled control, this one is still submitted. The events of the
    // definition are left out, because they could replace this onclick.
    if (choice.isReadOnly)
        input.setAttribute(u"onclick", u"{return false;}");
    else
        vxParseAttributeString(input, choice.events);
    vxParseAttributeString(input, choice.appended);
}

void CvxXHTML10::WriteSelectStart(const Field& field, HtmlStyle& style) {
    // The element stays open, so that the following calls of WriteOption add to it, until
    // WriteSelectEnd.
    const XmlNode select = begin(u"select");
    select.setAttribute(u"name", field.name);
    ApplyStyle(select, style, field.name, true);
    vxParseAttributeString(select, field.events);
    vxParseAttributeString(select, field.appended);
    if (!style.isEnabled) addMark(select, u"disabled");
}

void CvxXHTML10::WriteOption(const Option& option) {
    const XmlNode element = at_.addElement(u"option");
    element.setAttribute(u"value", option.value);
    if (option.isSelected) addMark(element, u"selected");
    if (!option.isListed && isMarked()) element.setAttribute(u"unlisted", u"1");
    element.addText(option.shown);
}

void CvxXHTML10::WriteSubmit(std::u16string_view name, std::u16string_view value, HtmlStyle& style) {
    // This must come before ApplyStyle, which writes the style. It changes the caller's object,
    // unlike writeFieldStyle, which works with a copy.
    style.leaveButtonToBrowser();
    ApplyStyle(addInput(u"submit", name, value), style, name, true);
}

void CvxXHTML10::WriteButton(const Field& button, HtmlStyle& style) {
    const XmlNode input = addInput(u"button", button.name, button.value);
    style.leaveButtonToBrowser();
    ApplyStyle(input, style, button.name, true);
    if (!style.isEnabled) addMark(input, u"disabled");
    vxParseAttributeString(input, button.events);
}

void CvxXHTML10::WriteImageButton(const Field& button, std::u16string_view source, HtmlStyle& style) {
    const XmlNode input = at_.addElement(u"input");
    input.setAttribute(u"type", u"image");
    input.setAttribute(u"name", button.name);
    input.setAttribute(u"src", source);
    // An image button shows no label, so its value serves as the alternative text.
    if (!button.value.empty()) input.setAttribute(u"alt", button.value);
    // This default is also stored in the caller's style.
    if (style.border == notGiven) style.border = Border::raised3D;
    ApplyStyle(input, style, button.name, true);
    if (!style.isEnabled) {
        addMark(input, u"disabled");
        // The filter is appended to the style attribute, so this must follow ApplyStyle, and a
        // style that is already there must end with a semicolon.
        input.setAttribute(u"style", std::u16string(input.attribute(u"style")) + u"filter:gray");
    }
    vxParseAttributeString(input, button.events);
}

void CvxXHTML10::WriteCalendarFrame(std::u16string_view objectName) {
    const std::u16string id = std::u16string(objectName) + u"_calFrame";
    const XmlNode frame = at_.addElement(u"iframe");
    // The views in this table refer to id, which therefore has to be a variable that lives until
    // the loop ends. The frame is hidden at first and hides itself again when it loses the focus.
    // Its source is a script, so it needs no request to the server.
    const std::u16string_view attributes[][2] = {
        {u"src", u"javascript:false;"},
        {u"style", u"display:none;position:absolute;width:172px;height:182px;z-index:102;border:1px solid gray;"},
        {u"id", id},
        {u"marginheight", u"0"},
        {u"marginwidth", u"0"},
        {u"noresize", u"noresize"},
        {u"frameborder", u"0"},
        {u"scrolling", u"no"},
        {u"onblur", u"{this.style.display='none';}"},
    };
    for (const auto& [name, value] : attributes) frame.setAttribute(name, value);
}

// Scripts. Those within the document are CDATA sections, so that programs can read the page as XML.

void CvxXHTML10::writeScriptFile(std::u16string_view address) {
    if (page_.xmlWeb) {
        tags_ += u"<script type=\"text/javascript\" src=\"";
        appendAttributeValue(tags_, address);
        // The end tag is written separately, because HTML browsers don't accept a script element
        // that closes itself.
        tags_ += u"\"></script>\r\n";
        return;
    }
    const XmlNode script = at_.addElement(u"script");
    script.setAttribute(u"type", u"text/javascript");
    script.setAttribute(u"src", address);
}

void CvxXHTML10::writeScript(const ClientScript& script) {
    // The files come first, so that the code can use what they define.
    for (const std::u16string& file : script.files) writeScriptFile(file);
    if (script.code.empty()) return;
    if (page_.xmlWeb) {
        // This text is not part of the XML document, so the code needs no CDATA section.
        tags_ += u"<script type=\"text/javascript\">\r\n" + script.code + u"</script>\r\n";
        return;
    }
    const XmlNode element = at_.addElement(u"script");
    element.setAttribute(u"type", u"text/javascript");
    element.addText(u"/*");
    element.addCData(u" */\r\n" + script.code + u"//");
}

/*
 * Writes a libxml2 tree as markup that both XML parsers and browsers can read, and replaces named
 * HTML characters by numbers. appendPageNode() chooses the form by the type of the node, and calls
 * appendElement() for elements, which calls it again for each child. All of these functions append
 * to the same string. withNumberedCharacters() works on page text instead of a tree, and does not
 * depend on the others.
 */
#include "platform/xml/page_text.h"

#include "platform/text/unicode.h"
#include "platform/xml/xml.h"

#include <libxml/HTMLparser.h>
#include <libxml/parserInternals.h>
#include <libxml/tree.h>

#include <algorithm>
#include <string_view>

using namespace std::string_view_literals;

namespace {

// These elements never have an end tag. All others need one, otherwise browsers would put the following text into them.
constexpr std::string_view alwaysEmpty[] = {"area",  "base", "br",   "col",   "embed",  "hr",    "img",
                                            "input", "link", "meta", "param", "source", "track", "wbr"};

std::string_view viewOf(const xmlChar* text) { return text ? reinterpret_cast<const char*>(text) : std::string_view(); }

// Copies runs of text without any of the marks at once, and replaces each mark. Marks without a
// name of their own become numbers, so a line feed becomes "&#10;". The marks must be ASCII,
// because the number is taken from a single byte.
void appendEscaped(std::string& to, std::string_view text, std::string_view marks) {
    for (std::size_t plain; !text.empty(); text.remove_prefix(1)) {
        plain = std::min(text.find_first_of(marks), text.size());
        to += text.substr(0, plain);
        text.remove_prefix(plain);
        // The loop removes one more character after each pass, which must not happen when none is
        // left.
        if (text.empty()) return;
        switch (text.front()) {
            case '<':
                to += "&lt;";
                break;
            case '>':
                to += "&gt;";
                break;
            case '&':
                to += "&amp;";
                break;
            case '"':
                to += "&quot;";
                break;
            default:
                to += "&#" + std::to_string(text.front()) + ';';
        }
    }
}

void appendName(std::string& to, const xmlChar* name, const xmlNs* space) {
    if (space && space->prefix) {
        to += viewOf(space->prefix);
        to += ':';
    }
    to += viewOf(name);
}

void appendAttribute(std::string& to, const xmlAttr& attribute) {
    to += ' ';
    appendName(to, attribute.name, attribute.ns);
    to += "=\"";
    // Tabs and line breaks are written as numbers, because an XML parser would turn them into
    // spaces in an attribute.
    for (const xmlNode* part = attribute.children; part; part = part->next)
        appendEscaped(to, viewOf(part->content), "<>&\"\t\n\r");
    to += '"';
}

void appendElement(std::string& to, const xmlNode& element) {
    to += '<';
    appendName(to, element.name, element.ns);
    for (const xmlAttr* attribute = element.properties; attribute; attribute = attribute->next)
        appendAttribute(to, *attribute);
    const std::string_view name = viewOf(element.name);
    // An empty "br" becomes "<br />", but an empty "div" becomes "<div></div>". An element of the
    // list that does have children is written with an end tag, so that they are not lost.
    if (!element.children && std::ranges::find(alwaysEmpty, name) != std::end(alwaysEmpty)) {
        to += " />";
        return;
    }
    to += '>';
    // A text of "\nabc" is written with two line feeds, of which a browser drops one. If the first
    // child is an element, it has no content, and nothing is added.
    const bool beginsLine = element.children && viewOf(element.children->content).starts_with('\n');
    if (name == "textarea" && beginsLine) to += '\n';  // browsers drop the first line feed
    for (const xmlNode* child = element.children; child; child = child->next) appendPageNode(to, *child);
    to += "</";
    appendName(to, element.name, element.ns);
    to += '>';
}

}  // namespace

void appendPageNode(std::string& to, const xmlNode& node) {
    switch (node.type) {
        case XML_ELEMENT_NODE:
            return appendElement(to, node);
        case XML_TEXT_NODE:
            // libxml2 marks text that must not be escaped by this name. The pointer itself is
            // compared, not the characters.
            if (node.name == xmlStringTextNoenc)
                to += viewOf(node.content);
            else
                appendEscaped(to, viewOf(node.content), "<>&\r");
            return;
        case XML_CDATA_SECTION_NODE:
            to += "<![CDATA[";
            to += viewOf(node.content);
            to += "]]>";
            return;
        case XML_COMMENT_NODE:
            to += "<!--";
            to += viewOf(node.content);
            to += "-->";
            return;
        // Nodes of other types, such as processing instructions, are left out.
        default:
            return;
    }
}

std::u16string withNumberedCharacters(std::u16string_view page) {
    // XML itself defines these five names, so they can stay. Other names would need a declaration
    // in the document.
    constexpr std::u16string_view known[] = {u"amp", u"lt", u"gt", u"quot", u"apos"};
    constexpr std::size_t longestName = 10;
    std::u16string text;
    for (std::size_t at = 0; at < page.size();) {
        const std::size_t mark = std::min(page.find(u'&', at), page.size());
        text += page.substr(at, mark - at);
        at = mark;
        if (at == page.size()) break;
        // The ten characters include "&" and ";", which leaves eight for the name, as in
        // "&thetasym;". If there is no semicolon among them, the "&" counts as plain text.
        const std::size_t end = page.substr(at, longestName).find(u';');
        const std::u16string_view name = end == page.npos ? u""sv : page.substr(at + 1, end - 1);
        const bool isKnown = name.empty() || std::ranges::find(known, name) != std::end(known);
        const htmlEntityDesc* const character =
            isKnown ? nullptr : htmlEntityLookup(reinterpret_cast<const xmlChar*>(toUtf8(name).c_str()));
        // "&nbsp;" becomes "&#160;", and the position moves on by the four letters and the two
        // signs around them.
        if (character) {
            text += u"&#";
            appendNumber(text, static_cast<int>(character->value));
            text += u';';
            at += name.size() + 2;
        } else {
            // Copies only the "&". The search goes on right after it, so numbers such as "&#160;"
            // and unknown names remain unchanged.
            text += page[at++];
        }
    }
    return text;
}

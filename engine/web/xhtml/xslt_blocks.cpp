/*
 * Turns elements of a finished page into parts of XSLT templates that can write them again for
 * each row. A RowName carries the expressions for one element, and valueFor() puts them in place
 * of its numbered name, both when an element is copied and when it is described as text. Rows that
 * differ only in their number therefore give equal texts in appendLook() and can share the
 * template that copyWhole() fills. Both functions leave out the address of a row's picture or
 * link, which rowAddressOf() assigns to the data.
 */
#include "engine/web/xhtml/xslt_blocks.h"

#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

// If one of these stayed in the text of appendTag(), a different value in each row would keep rows
// from sharing a template.
constexpr std::u16string_view marks[] = {u"__krband", u"row", u"valueishtml", u"unlisted", u"sortedby"};
constexpr std::u16string_view nameAttributes[] = {u"class", u"id", u"name"};

template <class Range>
bool contains(const Range& range, std::u16string_view text) {
    return std::ranges::find(range, text) != std::end(range);
}

// An empty text counts as blank too, so copyWhole() checks for it separately.
bool isBlank(std::u16string_view text) { return text.find_first_not_of(u" \t\r\n"sv) == text.npos; }

// If the text begins with a reference to a row, such as {@row+0} or {../@row+0}, returns the length of this reference.
// Otherwise returns 0. The style sheet replaces such references with numbers.
std::size_t lengthOfReference(std::u16string_view text) {
    constexpr std::u16string_view starts[] = {u"{@row+", u"{../@row+"};
    for (const std::u16string_view start : starts) {
        if (!text.starts_with(start)) continue;
        // If the digits reach the end of the text, the search returns npos, and min() keeps
        // substr() within range. For {@row+12}, `end` is 8 and the result is 9.
        const std::size_t end = std::min(text.find_first_not_of(u"0123456789"sv, start.size()), text.size());
        if (end > start.size() && text.substr(end).starts_with(u'}')) return end + 1;
    }
    return 0;
}

// Doubles braces, because the style sheet would compute what is between single ones. In events, references to rows such
// as {@row+0} keep their single braces.
std::u16string withPlainBraces(std::u16string_view text, bool isEvent) {
    std::u16string value;
    for (std::size_t at = 0; at < text.size();) {
        // A reference is copied in one step, so its braces are not doubled: in an event,
        // "{f({@row+0})}" becomes "{{f({@row+0})}}".
        const std::size_t reference = isEvent ? lengthOfReference(text.substr(at)) : 0;
        if (reference == 0 && (text[at] == u'{' || text[at] == u'}')) value += text[at];
        value += text.substr(at, std::max(reference, std::size_t{1}));
        at += std::max(reference, std::size_t{1});
    }
    return value;
}

std::u16string valueFor(const XmlAttribute& attribute, const RowName& name) {
    const std::u16string_view value = attribute.value;
    // With `whole` "webVX_fruit_3", the id "webVX_fruit_3_a" becomes "webVX_fruit_{$pagerow}_a".
    // The id "webVX_fruit_31" also starts with `whole`, but its rest "1" is neither empty nor
    // "_a", so it stays as it is.
    const bool isNamed = name.isNumbered() && contains(nameAttributes, attribute.name) && value.starts_with(name.whole);
    const std::u16string_view rest = isNamed ? value.substr(name.whole.size()) : value;
    constexpr std::u16string_view ofAnchor = u"_a", fromElement = u"{../@row+", fromBand = u"{@row+";
    const bool isLook = attribute.name == u"class" && !name.ofLook.empty();
    if (isNamed && (rest.empty() || rest == ofAnchor))
        return (isLook ? name.ofLook : name.ofRow) + std::u16string(rest);
    const bool isEvent = attribute.name.view().starts_with(u"on");
    std::u16string text = withPlainBraces(value, isEvent);
    // The template of a band runs on the row itself, where @row is its own attribute. In the
    // template of a control, the row is the parent.
    const std::size_t row = name.isInBand && isEvent ? text.find(fromElement) : text.npos;
    return row == text.npos ? text : text.replace(row, fromElement.size(), fromBand);
}

}  // namespace

std::optional<NameParts> vxSplitNameSuffix(std::u16string_view name) {
    // Nine digits always fit into an int. A longer suffix is treated as part of the name.
    constexpr std::size_t maxDigits = 9;
    const std::size_t mark = name.rfind(u'_');
    if (mark == name.npos) return {};
    const std::u16string_view suffix = name.substr(mark + 1);
    const bool isNumber = !suffix.empty() && suffix.size() <= maxDigits && std::ranges::all_of(suffix, isDigit);
    if (!isNumber) return {};
    // Both views point into `name`, so the caller must keep that string alive.
    return NameParts{name.substr(0, mark), suffix, static_cast<int>(leadingNumber(suffix, NumberForm::neutral))};
}

// Writes characters that can't be in XML names as numbers: "unit$" becomes "unit_x0024_".
std::u16string elementName(std::u16string_view name) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    if (isXmlName(name)) return std::u16string(name);
    std::u16string safe;
    for (const char16_t unit : name) {
        // Each character is tested behind those already written, because a digit is valid in a
        // name but not at its start: "3a" becomes "_x0033_a". A colon would separate a namespace
        // prefix.
        const bool fits = unit != u':' && isXmlName(safe + unit);
        if (fits) {
            safe += unit;
            continue;
        }
        safe += u"_x";
        for (int shift = 12; shift >= 0; shift -= 4) safe += digits[unit >> shift & 15];
        safe += u'_';
    }
    return safe.empty() ? u"_" : safe;
}

std::u16string xpathText(std::u16string_view text) {
    if (text.find(u'\'') == text.npos) return u'\'' + std::u16string(text) + u'\'';
    if (text.find(u'"') == text.npos) return u'"' + std::u16string(text) + u'"';
    // XPath 1.0 can't escape quotes within a literal. A text with both kinds is joined from
    // pieces: a'b"c becomes concat('a',"'",'b"c').
    std::u16string pieces = u"concat('";
    for (const char16_t unit : text) unit == u'\'' ? pieces += u"',\"'\",'" : pieces += unit;
    return pieces + u"')";
}

// Elements of XSLT

XmlNode addXsl(XmlNode parent, std::u16string_view element, std::initializer_list<XslAttribute> attributes) {
    const XmlNode added = parent.addElement(u"xsl:" + std::u16string(element));
    for (const XslAttribute& attribute : attributes) added.setAttribute(attribute.name, attribute.value);
    return added;
}

// XSLT 1.0 allows attributes to be added only before the content of an element, so call this
// before `parent` gets children.
XmlNode addAttribute(XmlNode parent, std::u16string_view name) {
    return addXsl(parent, u"attribute", {{u"name", name}});
}

void addAttributeFrom(XmlNode parent, std::u16string_view name, std::u16string_view select) {
    addXsl(addAttribute(parent, name), u"value-of", {{u"select", select}});
}

void addMarkWhen(XmlNode parent, std::u16string_view test, std::u16string_view attribute) {
    addAttribute(addXsl(parent, u"if", {{u"test", test}}), attribute).addText(attribute);
}

// Copies

RowAddress rowAddressOf(XmlNode element, const RowName& name) {
    // Controls and elements without a row number keep their address in the template.
    if (!name.isInBand || !name.isNumbered()) return {};
    const Text tag = element.name();
    if (tag == u"img") return {u"src", elementName(name.base)};
    return tag == u"a" ? RowAddress{u"href", elementName(name.base + u"_a")} : RowAddress();
}

// Copies the element and its attributes, but not its children. Callers add those, so that they can
// put instructions between them.
XmlNode copyElement(XmlNode element, XmlNode parent, const RowName& name, Names leftOut) {
    const XmlNode copy = parent.addElement(element.name());
    for (const XmlAttribute& attribute : element.attributes())
        if (!contains(marks, attribute.name) && !contains(leftOut, attribute.name))
            copy.setAttribute(attribute.name, valueFor(attribute, name));
    return copy;
}

void copyWhole(XmlNode node, XmlNode parent, const RowName& name) {
    if (node.kind() == XmlNode::Kind::element) {
        const RowAddress address = rowAddressOf(node, name);
        // For elements without a row address, the name left out is empty and matches no attribute.
        // Otherwise the instruction for the address is added before the children, as XSLT
        // requires.
        const XmlNode copy = copyElement(node, parent, name, {address.attribute});
        if (!address.attribute.empty()) addAttributeFrom(copy, address.attribute, address.data);
        for (XmlNode child = node.firstChild(); child; child = child.next()) copyWhole(child, copy, name);
    } else if (node.kind() == XmlNode::Kind::text && isBlank(node.value())) {  // style sheets drop white space
        if (!node.value().empty()) addXsl(parent, u"text").addText(node.value());
    } else {
        node.copyTo(parent, true);
    }
}

// The control characters \1 to \4 mark where attributes, tags, elements and texts end or begin.
// XML 1.0 does not allow them in a document, so different elements can't run together into equal
// texts.
void appendTag(std::string& to, XmlNode element, const RowName& name, Names leftOut) {
    to += toUtf8(element.name());
    for (const XmlAttribute& attribute : element.attributes()) {
        if (contains(marks, attribute.name) || contains(leftOut, attribute.name)) continue;
        to += '\1';
        to += toUtf8(attribute.name);
        to += '=';
        to += toUtf8(valueFor(attribute, name));
    }
    to += '\2';
}

void appendLook(std::string& to, XmlNode node, const RowName& name) {
    if (node.kind() != XmlNode::Kind::element) {
        to += toUtf8(node.value());
        to += '\4';
        return;
    }
    // The address must be left out here as in copyWhole(), or each row with another picture would
    // need its own template.
    appendTag(to, node, name, {rowAddressOf(node, name).attribute});
    for (XmlNode child = node.firstChild(); child; child = child.next()) appendLook(to, child, name);
    to += '\3';
}

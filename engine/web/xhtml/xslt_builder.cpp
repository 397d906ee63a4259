/*
 * Splits a page into an XSLT style sheet and the XML data of its rows. ConvertNode() first
 * converts the bands: each one becomes an element of the data, and a template is added only when
 * its look is new for that kind of band. It then copies what remains of the page into the template
 * of the root, with instructions that insert the bands. The members isDetail_, line_ and row_
 * describe the current band, and nameOf() depends on the first two, so convertBand() sets them
 * before it names the elements of the band.
 */
#include "engine/web/xhtml/xslt_builder.h"

#include "engine/web/escape.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <vector>

namespace {

using Kind = XmlNode::Kind;

// Counts from the first row of the page: with first="20", the row 23 gets "_3". The path is one
// step shorter than in nameOf(), because a band's template runs on the row and not on a child of
// it.
constexpr std::u16string_view lookOfBand = u"_{@row - ../@first}";

bool isBand(XmlNode element) { return element.name() == u"div" && element.attribute(u"row").given(); }

// Whether an element has a template of its own. All others, such as lines, pictures and buttons, are written by the
// template of their band.
bool isControl(XmlNode element) {
    const Text tag = element.name(), type = element.attribute(u"type");
    if (tag == u"input") return type == u"text" || type == u"password";
    // A div or span without content, such as a line, stays in the template of the band.
    return tag == u"select" || tag == u"textarea" || ((tag == u"div" || tag == u"span") && element.firstChild());
}

template <class Visit>
void forEachElement(XmlNode element, Visit visit) {
    visit(element);
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == Kind::element) forEachElement(child, visit);
}

// Does not look for bands inside a band.
template <class Visit>
void forEachBand(XmlNode element, Visit visit) {
    if (isBand(element)) return visit(element);
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == Kind::element) forEachBand(child, visit);
}

}  // namespace

CvxXSLTBuilder::CvxXSLTBuilder(const XsltPage& page) : page_(page) {
    styleSheet_.version = data_.version = u"1.0";
    styleSheet_.encoding = data_.encoding = u"UTF-8";
    const XmlNode sheet = styleSheet_.makeRoot(u"xsl:stylesheet");
    sheet.setAttribute(u"version", u"1.0");
    sheet.setAttribute(u"xmlns:xsl",
                       page.legacyXsl ? u"http://www.w3.org/TR/WD-xsl" : u"http://www.w3.org/1999/XSL/Transform");
    // Prevent browsers from adding line ends between the elements, which would be visible in texts.
    if (!page.legacyXsl) addXsl(sheet, u"output", {{u"indent", u"no"}});
    const XmlNode data = data_.makeRoot(elementName(page.objectName));
    // The expressions in `ofLook` subtract this number, so it is needed whenever rows can be
    // sorted.
    if (page.isSortable) data.setAttribute(u"first", decimalText(page.firstRow));
    // The empty variant has the number 0, so the pattern gets no condition.
    frame_ = addTemplate(data.name(), {});
}

void CvxXSLTBuilder::linkStyleSheet(std::u16string_view url) {
    std::u16string link = u"type=\"text/xsl\" href=\"";
    appendAttributeValue(link, url);
    data_.addInstructionBeforeRoot(u"xml-stylesheet", link + u'"');
}

// Returns the name of an element. If the style sheet makes this name for each row, the result also contains the
// expressions for it.
RowName CvxXSLTBuilder::nameOf(XmlNode element) const {
    constexpr std::u16string_view ofAnchor = u"_a";
    Text found;
    for (const char16_t* attribute : {u"id", u"class", u"name"})
        if (found.empty()) found = element.attribute(attribute);
    std::u16string_view whole = found;
    if (element.name() == u"a" && whole.ends_with(ofAnchor)) whole.remove_suffix(ofAnchor.size());
    RowName name{std::u16string(whole), std::u16string(whole), {}, {}};
    const auto parts = isDetail_ && !page_.isLabels ? vxSplitNameSuffix(whole) : std::nullopt;
    // With three rows per detail and line_ 2, "webVX_fruit_7" has the offset 7 - 2 * 3 = 1 and
    // becomes "webVX_fruit_{$pagerow*3+1}". A number outside 6 to 8 does not belong to this band,
    // and the name stays fixed.
    const int rows = std::max(1, page_.rowsPerDetail), offset = parts ? parts->number - line_ * rows : -1;
    if (offset < 0 || offset >= rows) return name;
    name.base = parts->base;
    name.ofRow = name.base + u"_{$pagerow";
    if (rows > 1) name.ofRow += u'*' + decimalText(rows);
    if (offset > 0) name.ofRow += u'+' + decimalText(offset);
    name.ofRow += u'}';
    if (page_.isSortable) name.ofLook = name.base + u"_{../@row - ../../@first}";
    return name;
}

RowName CvxXSLTBuilder::nameInBand(XmlNode element) const {
    RowName name = nameOf(element);
    name.isInBand = true;
    if (!name.ofLook.empty()) name.ofLook = name.base + std::u16string(lookOfBand);
    return name;
}

// Finds the variant with this look, or adds one with the number 0. The caller recognizes a new
// variant by the 0, and must make its template and set its number. The row is marked already here,
// with the number that the new variant is going to get.
CvxXSLTBuilder::Variant& CvxXSLTBuilder::variantOf(const std::u16string& element, std::string look, XmlNode data) {
    Variants& variants = templates_[element];
    // Has to be read before the next line, which may add an entry.
    const int next = static_cast<int>(variants.size()) + 1;
    Variant& variant = variants[std::move(look)];
    const int number = variant.number > 0 ? variant.number : next;
    if (number > 1) data.setAttribute(u"variant", decimalText(number));
    return variant;
}

XmlNode CvxXSLTBuilder::addTemplate(std::u16string_view match, const Variant& variant) {
    std::u16string pattern(match);
    // The first variant needs no condition. In XSLT 1.0, a pattern with a condition has a higher
    // default priority than a plain name, so rows marked with variant="2" do not use the first
    // template.
    if (variant.number > 1) pattern += u"[@variant=" + decimalText(variant.number) + u']';
    return addXsl(styleSheet_.root(), u"template", {{u"match", pattern}});
}

// The page around the bands

void CvxXSLTBuilder::ConvertNode(XmlNode page) {
    std::vector<XmlNode> bands;
    // The bands are collected first, because convertBand() removes each from the page, which would
    // disturb a walk through its siblings.
    forEachBand(page, [&](XmlNode band) { bands.push_back(band); });
    for (const XmlNode band : bands) convertBand(band);
    convertFrame(page, copyElement(page, frame_, {}));
}

void CvxXSLTBuilder::convertFrame(XmlNode element, XmlNode copy) {
    if (element == bandsIn_) {
        addXsl(copy, u"apply-templates", {{u"select", u"*[not(self::detail)]"}});
        // Detail rows have an instruction of their own, so that position() in their template
        // counts only them. Sorting as numbers puts row 9 before row 10; as text, "10" would come
        // first.
        const XmlNode rows = addXsl(copy, u"apply-templates", {{u"select", u"detail"}});
        addXsl(rows, u"sort", {{u"select", u"@row"}, {u"data-type", u"number"}});
    }
    for (XmlNode child = element.firstChild(); child; child = child.next())
        child.kind() == Kind::element ? convertFrame(child, copyElement(child, copy, {})) : copyWhole(child, copy, {});
}

// Bands

void CvxXSLTBuilder::convertBand(XmlNode band) {
    bandsIn_ = band.parent();
    const Text row = band.attribute(u"row"), id = band.attribute(u"id"), ofClass = band.attribute(u"class");
    const auto place = vxSplitNameSuffix(ofClass);
    // Still refers to the previous band. A band that follows a detail row ends a group, so after
    // header, detail, footer, header, the next detail row gets group="1". Rows of the first group
    // get no such attribute.
    const bool isBehindRow = isDetail_;
    isDetail_ = band.attribute(u"__krband") == u"detail";
    std::u16string element = u"detail";
    RowName name;
    if (isDetail_) {
        line_ = place ? place->number : 0;
        if (place) name = {std::u16string(ofClass), {}, std::u16string(place->base) + u"_{$pagerow}", {}};
        if (place && page_.bandsKeepLooks) name.ofLook = std::u16string(place->base) + std::u16string(lookOfBand);
    } else {
        groups_ += isBehindRow;
        // An id with a number can't serve as a name for the kind of band, so the class is used: id
        // "band_4" with class "webVX_footer" gives "band_footer".
        const std::u16string_view called = vxSplitNameSuffix(id) ? ofClass : id.empty() ? ofClass : id;
        element = u"band_" + std::u16string(called.substr(called.rfind(u'_') + 1));
    }
    row_ = data_.root().addElement(element);
    row_.setAttribute(u"row", row);
    if (isDetail_ && page_.isSortable && groups_ > 0) row_.setAttribute(u"group", decimalText(groups_));

    std::string look;
    // Controls are left out because they have templates of their own. Rows can thus share a band
    // template even if their controls differ.
    for (XmlNode child = band.firstChild(); child; child = child.next())
        if (child.kind() != Kind::element || !isControl(child)) appendLook(look, child, nameInBand(child));
    Variant& variant = variantOf(element, std::move(look), row_);
    // Only the first band with this look makes the template. Later ones just add their data below.
    if (variant.number == 0) {
        variant.number = static_cast<int>(templates_[element].size());
        const XmlNode made = addTemplate(element, variant);
        // position() counts from 1, but the names of a page count from 0.
        if (isDetail_) addXsl(made, u"variable", {{u"name", u"pagerow"}, {u"select", u"position()-1"}});
        const XmlNode copy = copyElement(band, made, name);
        // Replaces the id that copyElement() has written. The id follows the number in the data,
        // while `ofRow` follows the place on the page.
        if (const auto parts = vxSplitNameSuffix(id); isDetail_ && parts)
            copy.setAttribute(u"id", std::u16string(parts->base) + u"_{@row}");
        fillBand(band, copy);
    }
    // Runs for each band, also when its template exists already, because values and addresses
    // belong to the row.
    for (XmlNode child = band.firstChild(); child; child = child.next()) {
        if (child.kind() != Kind::element) continue;
        isControl(child) ? convertControl(child) : addAddresses(child, nameInBand(child));
    }
    // Otherwise convertFrame() would copy the band into the frame as fixed content.
    band.remove();
}

// Copies the elements of a band into its template, except the controls. In their place, the template gets one
// instruction that inserts all controls of a row. This instruction is where the band has its first control, or at the
// end if the band has none. It is needed even then, because other rows with the same template may have controls.
void CvxXSLTBuilder::fillBand(XmlNode band, XmlNode copy) {
    bool hasControls = false;
    const auto addControls = [&] {
        if (std::exchange(hasControls, true)) return;
        const XmlNode controls = addXsl(copy, u"apply-templates");
        // A variable is visible only in its own template, and position() in the template of a
        // control would count controls instead of rows. The number is therefore passed on.
        if (isDetail_) addXsl(controls, u"with-param", {{u"name", u"pagerow"}, {u"select", u"$pagerow"}});
    };
    for (XmlNode child = band.firstChild(); child; child = child.next()) {
        const bool isOneOfThem = child.kind() == Kind::element && isControl(child);
        isOneOfThem ? addControls() : copyWhole(child, copy, nameInBand(child));
    }
    addControls();
}

void CvxXSLTBuilder::addAddresses(XmlNode still, const RowName& name) {
    forEachElement(still, [&](XmlNode element) {
        const RowAddress address = rowAddressOf(element, name);
        if (address.attribute.empty()) return;
        // The name comes from rowAddressOf(), as in copyWhole(), so the instruction in the
        // template finds this element.
        row_.addElement(address.data).addText(element.attribute(address.attribute));
        // try_emplace() also registers the name, so later rows with the same picture or link add
        // no second template.
        const bool isNew = templates_.try_emplace(address.data).second;
        // Add an empty template for the element with the address. Without it, the browser would show the address as a
        // text of the page.
        if (isNew) addTemplate(address.data, {});
    });
}

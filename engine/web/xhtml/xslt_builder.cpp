#include "engine/web/xhtml/xslt_builder.h"

#include "engine/web/escape.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <vector>

namespace {

using Kind = XmlNode::Kind;

std::u16string decimal(int number) {
    std::u16string text;
    appendNumber(text, number);
    return text;
}

bool isBand(XmlNode element) { return element.name() == u"div" && element.attribute(u"row").given(); }

// What shows data. The rest of a band stands still: lines, pictures and buttons.
bool isControl(XmlNode element) {
    const Text tag = element.name(), type = element.attribute(u"type");
    if (tag == u"input") return type == u"text" || type == u"password";
    return tag == u"select" || tag == u"textarea" || ((tag == u"div" || tag == u"span") && element.firstChild());
}

// Lines are counted through the whole page.
std::string withoutCountOfLine(std::string look) {
    constexpr std::string_view mark = "_hr";
    for (std::size_t at = 0; (at = look.find(mark, at)) != std::string::npos;) {
        at += mark.size();
        look.erase(at, std::min(look.find_first_not_of("0123456789", at), look.size()) - at);
    }
    return look;
}

template <class Visit>
void forEachElement(XmlNode element, Visit visit) {
    visit(element);
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == Kind::element) forEachElement(child, visit);
}

}  // namespace

CvxXSLTBuilder::CvxXSLTBuilder(const XsltPage& page) : page_(page) {
    styleSheet_.version = data_.version = u"1.0";
    styleSheet_.encoding = data_.encoding = u"UTF-8";
    const XmlNode sheet = styleSheet_.makeRoot(u"xsl:stylesheet");
    sheet.setAttribute(u"version", u"1.0");
    sheet.setAttribute(u"xmlns:xsl",
                       page.legacyXsl ? u"http://www.w3.org/TR/WD-xsl" : u"http://www.w3.org/1999/XSL/Transform");
    data_.makeRoot(elementName(page.objectName));
    std::u16string link = u"type=\"text/xsl\" href=\"";
    appendAttributeValue(link, page.styleSheetUrl);
    data_.addInstructionBeforeRoot(u"xml-stylesheet", link + u'"');
}

// The object's name in this row, and in all of them when they can be counted.
RowName CvxXSLTBuilder::nameOf(XmlNode element) const {
    constexpr std::u16string_view ofAnchor = u"_a";
    Text found;
    for (const char16_t* attribute : {u"id", u"class", u"name"})
        if (found.empty()) found = element.attribute(attribute);
    std::u16string_view whole = found;
    if (element.name() == u"a" && whole.ends_with(ofAnchor)) whole.remove_suffix(ofAnchor.size());
    RowName name{std::u16string(whole), std::u16string(whole), {}};
    const auto parts = isDetail_ && !page_.isLabels ? vxSplitNameSuffix(whole) : std::nullopt;
    const int rows = std::max(1, page_.rowsPerDetail), offset = parts ? parts->number - line_ * rows : -1;
    if (offset < 0 || offset >= rows) return name;
    name.base = parts->base;
    name.ofRow = name.base + u"_{$pagerow";
    if (rows > 1) name.ofRow += u'*' + decimal(rows);
    if (offset > 0) name.ofRow += u'+' + decimal(offset);
    name.ofRow += u'}';
    return name;
}

CvxXSLTBuilder::Variant& CvxXSLTBuilder::variantOf(const std::u16string& element, std::string look, XmlNode data) {
    Variants& variants = templates_[element];
    const int next = static_cast<int>(variants.size()) + 1;
    Variant& variant = variants[std::move(look)];
    const int number = variant.number > 0 ? variant.number : next;
    if (number > 1) data.setAttribute(u"variant", decimal(number));
    return variant;
}

XmlNode CvxXSLTBuilder::addTemplate(std::u16string_view match, const Variant& variant) {
    std::u16string pattern(match);
    if (variant.number > 1) pattern += u"[@variant=" + decimal(variant.number) + u']';
    return addXsl(styleSheet_.root(), u"template", {{u"match", pattern}});
}

// The page around the bands

void CvxXSLTBuilder::ConvertNode(XmlNode page) {
    markAddresses(page);
    convertFrame(page, copyElement(page, addTemplate(data_.root().name(), {}), {}));
}

void CvxXSLTBuilder::convertFrame(XmlNode element, XmlNode copy) {
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        if (child.kind() != Kind::element) {
            copyWhole(child, copy, {});
        } else if (!isBand(child)) {
            convertFrame(child, copyElement(child, copy, {}));
        } else {
            if (!std::exchange(hasBands_, true)) {
                addXsl(copy, u"apply-templates", {{u"select", u"*[not(self::detail)]"}});
                const XmlNode rows = addXsl(copy, u"apply-templates", {{u"select", u"detail"}});
                addXsl(rows, u"sort", {{u"select", u"@row"}, {u"data-type", u"number"}});
            }
            convertBand(child);
        }
    }
}

// Bands

void CvxXSLTBuilder::convertBand(XmlNode band) {
    const Text row = band.attribute(u"row"), id = band.attribute(u"id"), ofClass = band.attribute(u"class");
    const auto place = vxSplitNameSuffix(ofClass);
    isDetail_ = band.attribute(u"__krband") == u"detail";
    std::u16string element = u"detail";
    RowName name;
    if (isDetail_) {
        line_ = place ? place->number : 0;
        ++lines_;
        lastRow_ = static_cast<int>(leadingNumber(row, NumberForm::neutral));
        if (place) name = {std::u16string(ofClass), {}, std::u16string(place->base) + u"_{$pagerow}"};
    } else {
        PadLastPage();
        const std::u16string_view called = vxSplitNameSuffix(id) ? ofClass : id.empty() ? ofClass : id;
        element = u"band_" + std::u16string(called.substr(called.rfind(u'_') + 1));
    }
    row_ = data_.root().addElement(element);
    row_.setAttribute(u"row", row);

    std::string look;
    for (XmlNode child = band.firstChild(); child; child = child.next())
        if (child.kind() != Kind::element || !isControl(child)) appendLook(look, child, nameOf(child));
    Variant& variant = variantOf(element, withoutCountOfLine(std::move(look)), row_);
    if (variant.number == 0) {
        variant.number = static_cast<int>(templates_[element].size());
        const XmlNode made = addTemplate(element, variant);
        if (isDetail_) addXsl(made, u"variable", {{u"name", u"pagerow"}, {u"select", u"position()-1"}});
        const XmlNode copy = copyElement(band, made, name);
        if (const auto parts = vxSplitNameSuffix(id); isDetail_ && parts)
            copy.setAttribute(u"id", std::u16string(parts->base) + u"_{@row}");
        fillBand(band, copy);
    }
    for (XmlNode child = band.firstChild(); child; child = child.next()) {
        if (child.kind() != Kind::element) continue;
        isControl(child) ? convertControl(child) : addAddresses(child);
    }
}

// All controls come where the first of them stands.
void CvxXSLTBuilder::fillBand(XmlNode band, XmlNode copy) {
    bool hasControls = false;
    for (XmlNode child = band.firstChild(); child; child = child.next()) {
        if (child.kind() != Kind::element || !isControl(child)) {
            copyWhole(child, copy, nameOf(child));
        } else if (!std::exchange(hasControls, true)) {
            const XmlNode controls = addXsl(copy, u"apply-templates");
            if (isDetail_) addXsl(controls, u"with-param", {{u"name", u"pagerow"}, {u"select", u"$pagerow"}});
        }
    }
}

void CvxXSLTBuilder::PadLastPage() {
    const int rows = std::max(1, page_.rowsPerDetail);
    const bool isEnd = lastRow_ >= 0 && lastRow_ + rows >= page_.rowCount;
    const bool isOnlyPage = page_.pageSize == 0 || lastRow_ < page_.pageSize * rows;
    if (isFilled_ || !isEnd || isOnlyPage || page_.hasSummary) return;
    isFilled_ = true;
    for (int line = lines_; line < page_.pageSize; ++line)
        data_.root().addElement(u"detail").setAttribute(u"row", decimal(lastRow_));
}

// Addresses of pictures and their links that are not the same in all rows

void CvxXSLTBuilder::markAddresses(XmlNode page) {
    struct Place {
        Text address;
        std::vector<XmlNode> elements;
        bool differs = false;
    };
    std::unordered_map<std::u16string, Place> places;
    const auto note = [&](XmlNode element) {
        const std::u16string_view attribute = addressAttributeOf(element);
        const RowName name = attribute.empty() ? RowName() : nameOf(element);
        if (!name.isNumbered()) return;
        Place& place = places[elementName(name.base + (attribute == u"src" ? u"" : u"_a"))];
        const Text address = element.attribute(attribute);
        if (place.elements.empty()) place.address = address;
        place.differs |= place.address != address;
        place.elements.push_back(element);
    };
    forEachElement(page, [&](XmlNode element) {
        if (!isBand(element)) return;
        const auto place = vxSplitNameSuffix(element.attribute(u"class"));
        isDetail_ = element.attribute(u"__krband") == u"detail";
        line_ = place ? place->number : 0;
        for (XmlNode child = element.firstChild(); child && isDetail_; child = child.next())
            if (child.kind() == Kind::element && !isControl(child)) forEachElement(child, note);
    });
    for (const auto& [name, place] : places) {
        if (!place.differs) continue;
        for (const XmlNode element : place.elements) element.setAttribute(addressMark, name);
        addXsl(styleSheet_.root(), u"template", {{u"match", name}});  // not to be shown as a text
    }
}

void CvxXSLTBuilder::addAddresses(XmlNode still) {
    forEachElement(still, [&](XmlNode element) {
        const Text name = element.attribute(addressMark);
        if (name.given()) row_.addElement(name).addText(element.attribute(addressAttributeOf(element)));
    });
}

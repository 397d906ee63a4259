/*
 * Writes a DTD as text from the shape of an XML template. ProcessElement() walks the tree depth
 * first, declares an element with children after them, and sets plain ones aside for Generate() to
 * declare at the end. A nested report goes through dtdOf() again, and its finished text is merged
 * into that of the parent. All text passes through declare(), which keeps the first declaration of
 * a name.
 */
#include "engine/data/nest.h"
#include "engine/export/xml/leaves.h"
#include "engine/export/xml/metadata.h"
#include "engine/model/embedded.h"

#include <algorithm>
#include <set>

namespace {

class CvxXMLDTD {
public:
    CvxXMLDTD(VX_XML_RENDER_CONTEXT& context, const XmlNode& root)
        : context_(context), instance_(context.instance), contents_(context, root) {}

    std::u16string Generate(const XmlNode& root) {
        // The root of a nested report takes the name under which the parent contains it.
        ProcessElement(root, context_.nestedRoot.empty() ? root.name() : context_.nestedRoot);
        for (const CvxXMLSchemaInfo& leaf : leaves_.all) {
            declare(u"<!ELEMENT " + std::u16string(leaf.name) + u" (#PCDATA)>\r\n");
            declareAttributes(leaf.name, leaf.attributes);
        }
        return std::move(text_);
    }

private:
    // Declares an element after the elements that it contains. Elements that contain no others are declared after all
    // others of the same report.
    void ProcessElement(const XmlNode& element, const Text& name) {
        const Content content = contents_.of(element);
        if (content.elements.empty()) {
            content.report ? declareNested(*content.report, name) : leaves_.collect(instance_, element);
            return;
        }
        for (const XmlNode& child : content.elements) ProcessElement(child, child.name());
        std::u16string text = u"<!ELEMENT " + std::u16string(name) + u" (";
        // A DTD allows text mixed with elements only in the form (#PCDATA | a | b)*, so the order
        // and number of the children are lost here.
        if (content.hasText) {
            text += u"#PCDATA";
            std::set<std::u16string> names;  // the same name is not allowed twice
            for (const XmlNode& child : content.elements)
                if (const Text each = child.name(); names.insert(std::u16string(each)).second)
                    text += u" | " + std::u16string(each);
            text += u")*>\r\n";
        } else {
            text += sequenceOf(content);
        }
        declare(std::move(text));
        declareAttributes(name, attributeNames(element));
    }

    // Adds a declaration, unless the name is declared already: a name can be declared only once, and nested reports may
    // have elements with the same name.
    void declare(std::u16string declaration) {
        // The key is the keyword with the name, such as <!ELEMENT a, so an element and its
        // attribute list don't exclude each other. In an attribute list, a line break ends the
        // name.
        const std::size_t name = declaration.find(u' ') + 1;
        const std::size_t end = declaration.find_first_of(u" \r", name);
        if (declared_.insert(declaration.substr(0, end)).second) text_ += declaration;
    }

    // Positions in `repeated` count from 1. For a, b, c with a part from 2 to 3, the result is a,
    // (b, c)*)>, whose last parenthesis closes the one opened by the caller. A single repeated
    // element needs no pair of its own: a*)>.
    static std::u16string sequenceOf(const Content& content) {
        std::u16string text;
        const std::size_t count = content.elements.size();
        const auto add = [&](std::size_t Content::Part::*end, std::size_t element, std::u16string_view mark) {
            for (const Content::Part& part : content.repeated)
                if (part.*end == element) text += mark;
        };
        for (std::size_t i = 1; i <= count; ++i) {
            if (i > 1) text += u", ";
            if (count > 1) add(&Content::Part::from, i, u"(");
            text += content.elements[i - 1].name().view();
            add(&Content::Part::to, i, count > 1 ? u")*" : u"*");
        }
        return text + u")>\r\n";
    }

    void declareNested(const VX_GOB& report, const Text& name) {
        vxNestCreateChild(instance_, *as<VX_GOB_REPORT>(&report), 0);
        checkPinned();
        const EnteredChild child(instance_, report, 0);
        // Without a child for the first row the structure is unknown, so the element may contain
        // anything.
        if (!child) return declare(u"<!ELEMENT " + std::u16string(name) + u" ANY>\r\n");
        VX_XML_RENDER_CONTEXT nested(*child);
        nested.nestedRoot = name;
        const std::unique_ptr<CvxXML> shape = nested.loadTemplate();
        const std::u16string text = shape ? dtdOf(nested, *shape) : std::u16string();
        constexpr std::u16string_view end = u">\r\n";
        // declare() looks only at the first name in its text, so the declarations are passed one
        // by one. If no further end is found, the rest becomes the last piece and the loop stops.
        for (std::size_t at = 0, next = 0; at < text.size(); at = next) {
            next = std::min(text.find(end, at), text.size() - end.size()) + end.size();
            declare(text.substr(at, next - at));
        }
    }

    void declareAttributes(const Text& element, const std::vector<Text>& names) {
        if (names.empty()) return;
        std::u16string text = u"<!ATTLIST " + std::u16string(element);
        for (const Text& name : names) text += u"\r\n\t" + std::u16string(name) + u" CDATA #REQUIRED";
        declare(text + u">\r\n");
    }

    VX_XML_RENDER_CONTEXT& context_;
    VX_INSTANCE& instance_;
    const Contents contents_;
    Leaves leaves_;
    std::u16string text_;
    std::set<std::u16string> declared_;
};

}  // namespace

std::u16string dtdOf(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape) {
    return CvxXMLDTD(context, shape.root()).Generate(shape.root());
}

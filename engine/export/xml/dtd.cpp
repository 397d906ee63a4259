#include "engine/data/nest.h"
#include "engine/export/xml/leaves.h"
#include "engine/export/xml/metadata.h"

namespace {

class CvxXMLDTD {
public:
    explicit CvxXMLDTD(VX_XML_RENDER_CONTEXT& context) : context_(context), instance_(context.instance) {}

    std::u16string Generate(const XmlNode& root) {
        root_ = root;
        ProcessElement(root, context_.nestedRoot.empty() ? root.name() : context_.nestedRoot);
        for (const CvxXMLSchemaInfo& leaf : leaves_.all) {
            text_ += u"<!ELEMENT " + std::u16string(leaf.name) + u" (#PCDATA)>\r\n";
            declareAttributes(leaf.name, leaf.attributes);
        }
        return std::move(text_);
    }

private:
    // Elements stand behind those that they hold.
    void ProcessElement(const XmlNode& element, const Text& name) {
        const Content content = contentOf(instance_, element);
        if (content.elements.empty()) {
            content.report ? declareNested(*content.report, name) : leaves_.collect(instance_, element);
            return;
        }
        for (const XmlNode& child : content.elements) ProcessElement(child, child.name());
        text_ += u"<!ELEMENT " + std::u16string(name) + u" (";
        if (content.hasText) {
            text_ += u"#PCDATA";
            for (const XmlNode& child : content.elements) text_ += u" | " + std::u16string(child.name());
            text_ += u")*>\r\n";
        } else {
            appendSequence(content, element == root_ && context_.headGroups && !instance_.groups.empty());
        }
        declareAttributes(name, attributeNames(element));
    }

    void appendSequence(const Content& content, bool holdsGroups) {
        const std::size_t count = content.elements.size(), repeated = content.repeatedFrom;
        for (std::size_t i = 1; i <= count; ++i) {
            if (i > 1) text_ += u", ";
            if (count > 1 && i == repeated) text_ += u'(';
            text_ += content.elements[i - 1].name().view();
            if (repeated == 0 && holdsGroups) text_ += u'*';
        }
        text_ += repeated == 0 ? u")>\r\n" : count == 1 ? u"*)>\r\n" : u")*)>\r\n";
    }

    void declareNested(const VX_GOB& report, const Text& name) {
        const EnteredChild child(instance_, report, 0);
        if (!child) return;
        VX_XML_RENDER_CONTEXT nested(*child);
        nested.nestedRoot = name;
        if (const std::unique_ptr<CvxXML> shape = nested.loadTemplate()) text_ += dtdOf(nested, *shape);
    }

    void declareAttributes(const Text& element, const std::vector<Text>& names) {
        if (names.empty()) return;
        text_ += u"<!ATTLIST " + std::u16string(element);
        for (const Text& name : names) text_ += u"\r\n\t" + std::u16string(name) + u" CDATA #REQUIRED";
        text_ += u">\r\n";
    }

    VX_XML_RENDER_CONTEXT& context_;
    VX_INSTANCE& instance_;
    XmlNode root_;
    Leaves leaves_;
    std::u16string text_;
};

}  // namespace

std::u16string dtdOf(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape) {
    return CvxXMLDTD(context).Generate(shape.root());
}

#include "engine/web/xhtml/template_parser.h"

#include <algorithm>
#include <vector>

namespace {

using Kind = XmlNode::Kind;
using Attributes = std::vector<XmlAttribute>;

const Text& valueIn(const Attributes& attributes, std::u16string_view name) {
    static const Text none;
    const auto found = std::ranges::find_if(attributes, [&](const XmlAttribute& each) { return each.name == name; });
    return found == attributes.end() ? none : found->value;
}

void setMark(XmlNode element, std::u16string_view mark, bool isSet) {
    isSet ? element.setAttribute(mark, mark) : element.removeAttribute(mark);
}

// The report made the template with a class for each element, called like it. People who give it another have a style
// sheet that knows that one.
bool hasOwnClass(XmlNode found) {
    const Text name = found.attribute(u"name"), ofClass = found.attribute(u"class");
    return !name.empty() && !ofClass.empty() && name != ofClass;
}

// What the report decides stays its own: what an element is called, where its picture is, its place in the tab order,
// its value, and events that name a row.
Attributes attributesToTake(XmlNode found) {
    constexpr std::u16string_view own[] = {u"name", u"src", u"id", u"style", u"tabindex"};
    const bool keepsClass = !found.attribute(u"id").empty() || hasOwnClass(found);
    Attributes attributes = found.attributes();
    std::erase_if(attributes, [&](const XmlAttribute& attribute) {
        const bool isEvent = attribute.value.view().find(u"@row+") != std::u16string_view::npos;
        return isEvent || std::ranges::find(own, attribute.name.view()) != std::end(own) ||
               (attribute.name == u"class" && !keepsClass);
    });
    return attributes;
}

void takeOver(XmlNode element, const Attributes& attributes, bool withValue = false) {
    for (const auto& [name, value] : attributes) {
        if (value.empty())
            element.removeAttribute(name);
        else if (name != u"value" || withValue)
            element.setAttribute(name, value);
    }
}

// Inputs that become another kind. Buttons that belong together lie in one element with their labels.
class Exchange {
public:
    Exchange(XmlNode made, XmlNode found, const Attributes& attributes)
        : made_(made), found_(found), attributes_(attributes), name_(made.attribute(u"name")) {}

    void another() {
        takeOver(made_, attributes_);
        exchangeGroup([](XmlNode) {}, [](XmlNode) {});
    }

    void boxBecomesButtons() {
        const Text value = made_.attribute(u"value"), ofButton = valueIn(attributes_, u"value");
        takeOver(made_, attributes_, true);
        if (!value.empty() && !ofButton.empty()) setMark(made_, u"checked", value == ofButton);
        exchangeGroup([](XmlNode) {},
                      [&](XmlNode copy) {
                          if (copy.attribute(u"name").empty()) return;
                          copy.setAttribute(u"name", name_);
                          if (!value.empty() && copy.attribute(u"value") == value) setMark(copy, u"checked", true);
                      });
    }

    void buttonsBecomeBox() {
        const Text ofButton = labelOf(made_), ofBox = labelOf(found_);
        const bool wasChecked = !made_.attribute(u"checked").empty();
        takeOver(made_, attributes_);
        if (!ofButton.empty() && !ofBox.empty() && ofButton != ofBox) setMark(made_, u"checked", !wasChecked);
        exchangeGroup(
            [&](XmlNode removed) {
                const Text value = removed.attribute(u"value");
                if (!removed.attribute(u"checked").empty() && !value.empty()) made_.setAttribute(u"value", value);
            },
            [](XmlNode) {});
    }

    void listBecomesField() {
        const XmlNode field = made_.parent().addElement(found_.name());
        takeOver(field, attributes_, true);
        if (!name_.empty()) field.setAttribute(u"name", name_);
        takeOver(field, made_.attributes());
        for (XmlNode option = made_.firstChild(); option; option = option.next())
            if (!option.attribute(u"selected").empty()) field.setAttribute(u"value", option.attribute(u"value"));
        field.moveTo(made_.parent(), made_);
        made_.remove();
    }

private:
    static Text labelOf(XmlNode button) {
        const Text behind = button.next().value();
        return behind.empty() ? button.previous().value() : behind;
    }

    template <class Removed, class Copied>
    void exchangeGroup(Removed noteRemoved, Copied finishCopy) {
        const XmlNode group = made_.parent();
        if (name_.empty() || group.attribute(u"class") != name_) return;
        made_.previous().remove();
        while (const XmlNode next = made_.next()) {
            noteRemoved(next);
            next.remove();
        }
        if (found_.parent().attribute(u"class") != found_.attribute(u"name")) return;
        for (XmlNode next = found_.next(); next; next = next.next()) finishCopy(next.copyTo(group, false));
    }

    const XmlNode made_, found_;
    const Attributes& attributes_;
    const Text name_;
};

// False when the element became another kind of input: then all that follows stays as it was made.
bool merge(XmlNode made, XmlNode found) {
    const Attributes attributes = attributesToTake(found);
    const Text type = made.attribute(u"type"), wanted = valueIn(attributes, u"type");
    if (wanted.empty() || wanted == type) {
        takeOver(made, attributes);
        return true;
    }
    Exchange exchange(made, found, attributes);
    if (type.empty() && made.name() == u"select" && wanted == u"text")
        exchange.listBecomesField();
    else if (type == u"checkbox" && wanted == u"radio")
        exchange.boxBecomesButtons();
    else if (type == u"radio" && wanted == u"checkbox")
        exchange.buttonsBecomeBox();
    else
        exchange.another();
    return false;
}

}  // namespace

bool CVX_XHTMLTemplateParser::Parse(std::u16string_view page) {
    constexpr std::u16string_view ofForm = u"_dataForm";
    if (!document_.LoadText(withNumberedCharacters(page))) return false;
    const Text form = document_.root().attribute(u"name");
    const std::size_t end = form.view().find(ofForm);
    if (end == form.view().npos || end == 0) return false;
    objectName_ = form.view().substr(0, end);
    note(document_.root());
    return true;
}

// The first of equal names is the element's.
void CVX_XHTMLTemplateParser::note(XmlNode element) {
    constexpr struct {
        std::u16string_view attribute;
        Match match;
    } names[] = {{u"name", byName}, {u"src", bySource}, {u"id", byId}, {u"class", byAny}};
    for (const auto& [attribute, match] : names) {
        const std::u16string name(element.attribute(attribute));
        if (name.empty()) continue;
        elements_[match].try_emplace(name, element);
        elements_[byAny].try_emplace(name, element);
    }
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == Kind::element) note(child);
}

XmlNode CVX_XHTMLTemplateParser::find(Match match, const std::u16string& name) const {
    const auto found = elements_[match].find(name);
    return found == elements_[match].end() ? XmlNode() : found->second;
}

void CVX_XHTMLTemplateParser::SetContext(std::u16string_view name) {
    const std::u16string plain(name);
    current_ = objectName_ + u'_' + plain;
    if (!find(byAny, current_) && find(byAny, plain)) current_ = plain;
}

StyleProperties CVX_XHTMLTemplateParser::ParseStyle() const {
    return readDeclarations(find(byAny, current_).attribute(u"style"));
}

bool CVX_XHTMLTemplateParser::IsStyledInTemplate() const {
    const XmlNode found = find(byAny, current_);
    return !found.attribute(u"id").empty() || hasOwnClass(found);
}

void CVX_XHTMLTemplateParser::ApplyTemplate(XmlNode made) const {
    std::u16string name = current_;
    if (made.kind() == Kind::element) apply(made, name);
}

bool CVX_XHTMLTemplateParser::apply(XmlNode element, std::u16string& name) const {
    const Match match = !element.attribute(u"name").empty()  ? byName
                        : !element.attribute(u"src").empty() ? bySource
                                                             : byId;
    if (element.name() == u"a") name += u"_a";
    if (const XmlNode found = find(match, name); found && !merge(element, found)) return false;
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == Kind::element && !apply(child, name)) break;
    return true;
}

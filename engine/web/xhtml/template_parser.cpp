#include "engine/web/xhtml/template_parser.h"

#include "engine/web/xhtml/element_writer.h"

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

// Whether a designer has changed the class of an element. In the page that the report makes, the class equals the name.
// A designer who chooses another class has a style sheet for it.
bool hasOwnClass(XmlNode found) {
    const Text name = found.attribute(u"name"), ofClass = found.attribute(u"class");
    return !name.empty() && !ofClass.empty() && name != ofClass;
}

// Returns the attributes that the template can change in an element of the page. The report alone decides the name and
// id of an element, the address of its picture, its tab index, and events that refer to a row. It also decides the
// class, unless the designer has changed the class or added an id. ParseStyle() reads the styles.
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

// Turns a control into one of another kind. Radio buttons that belong together are enclosed in one element with their
// labels.
class Exchange {
public:
    Exchange(XmlNode made, XmlNode found, const Attributes& attributes, const ChoiceInRow& choice)
        : made_(made), found_(found), attributes_(attributes), choice_(choice), name_(made.attribute(u"name")) {}

    void another() {
        takeOver(made_, attributes_);
        exchangeGroup([](XmlNode) {}, [](XmlNode) {});
    }

    // Turns a check box into radio buttons. A check box contains the value of the row only if it is checked. Otherwise
    // `choice_` contains this value.
    void boxBecomesButtons() {
        const bool isOn = made_.attribute(u"checked").given();
        const Text value = choice_.value.given() ? choice_.value : isOn ? made_.attribute(u"value") : Text();
        const auto finish = [&](XmlNode button) {
            setMark(button, u"checked", value.given() && button.attribute(u"value") == value);
        };
        vxParseAttributeString(made_, choice_.buttonEvents);
        takeOver(made_, attributes_, true);
        finish(made_);
        exchangeGroup([](XmlNode) {},
                      [&](XmlNode copy) {
                          if (copy.attribute(u"name").empty()) return;
                          const Attributes own = attributesToTake(copy);
                          for (const XmlAttribute& attribute : copy.attributes()) copy.removeAttribute(attribute.name);
                          copy.setAttribute(u"name", name_);
                          vxParseAttributeString(copy, choice_.buttonEvents);
                          takeOver(copy, own, true);
                          finish(copy);
                      });
    }

    // The check box gets the value of the radio button with the same label, or of the first one if there is none.
    void buttonsBecomeBox() {
        struct Button {
            Text value;
            bool isChecked = false;
        };
        std::vector<Button> others;
        Button on{made_.attribute(u"value"), made_.attribute(u"checked").given()};
        const Text label = labelOf(found_);
        bool isFound = label.empty() || labelOf(made_) == label;
        takeOver(made_, attributes_);
        for (XmlNode next = made_.next(); next; next = next.next()) {
            if (next.name() != u"input") continue;
            Button& other = others.emplace_back(next.attribute(u"value"), next.attribute(u"checked").given());
            if (!isFound && labelOf(next) == label) {
                std::swap(on, other);
                isFound = true;
            }
        }
        exchangeGroup([](XmlNode) {}, [](XmlNode) {});
        made_.setAttribute(u"value", on.value);
        setMark(made_, u"checked", on.isChecked);
        if (choice_.boxEvents && !others.empty())
            vxParseAttributeString(made_, choice_.boxEvents(on.value, others.front().value));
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
    const ChoiceInRow& choice_;
    const Text name_;
};

// Applies an element of the template to an element of the page. Returns false if the element of the page becomes a
// control of another kind. The caller must then skip the elements of the page that follow this one, because they may
// belong to the new control.
bool merge(XmlNode made, XmlNode found, const ChoiceInRow& choice) {
    const Attributes attributes = attributesToTake(found);
    const Text type = made.attribute(u"type"), wanted = valueIn(attributes, u"type");
    if (wanted.empty() || wanted == type) {
        takeOver(made, attributes);
        return true;
    }
    Exchange exchange(made, found, attributes, choice);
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

// Registers an element of the template, and everything in it, by name. If several elements have the same name, the
// first one is used.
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

void CVX_XHTMLTemplateParser::ApplyTemplate(XmlNode made, const ChoiceInRow& choice) const {
    std::u16string name = current_;
    if (made.kind() == Kind::element) apply(made, name, choice);
}

bool CVX_XHTMLTemplateParser::apply(XmlNode element, std::u16string& name, const ChoiceInRow& choice) const {
    const Match match = !element.attribute(u"name").empty()  ? byName
                        : !element.attribute(u"src").empty() ? bySource
                                                             : byId;
    if (element.name() == u"a") name += u"_a";
    if (const XmlNode found = find(match, name); found && !merge(element, found, choice)) return false;
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == Kind::element && !apply(child, name, choice)) break;
    return true;
}

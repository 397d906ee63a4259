/*
 * Builds the text of the results and reads the value of one attribute. describeAttribute() first
 * turns away what cannot be read, then prefers a handler made for the attribute, and otherwise
 * converts the stored value to text. All results pass through append(), and a flag notes whether
 * the next one needs a line break before it.
 */
#include "engine/props/describe_request.h"

#include "engine/compiler/attributes/forms.h"
#include "engine/props/attribute_handlers.h"
#include "platform/text/unicode.h"

DescribeRequest::DescribeRequest(VX_INSTANCE& ofOwner, std::u16string_view text)
    : owner(ofOwner), target(&ofOwner), scanner(text) {}

bool DescribeRequest::append(std::u16string_view text) {
    text_ += text;
    isBegun_ |= !text.empty();
    return true;
}

// The flag is set here even for an empty text, so that empty results keep their line. The answers
// `1`, an empty text and `2` give two line breaks between the digits.
bool DescribeRequest::answer(std::u16string_view text) {
    if (isBegun_) text_ += u'\n';
    isBegun_ = true;
    return append(text);
}

bool DescribeRequest::answer(std::string_view ascii) { return answer(std::u16string(ascii.begin(), ascii.end())); }

bool DescribeRequest::answerNumber(std::int64_t number) {
    std::u16string digits;
    appendNumber(digits, number);
    return answer(digits);
}

bool DescribeRequest::answerEscaped(const Text& text) {
    if (!text.given()) return answer(u"?");
    std::u16string escaped;
    appendEscaped(escaped, text);
    return answer(escaped);
}

namespace {

// Any value but `fails` adds the substitute text, but only `answers` lets the item succeed.
bool answerMissingPart(DescribeRequest& request, const AttributeOptions& more) {
    if (more.missing != Missing::fails) request.answer(more.noPart);
    return more.missing == Missing::answers;
}

}  // namespace

bool describeAttribute(DescribeRequest& request, Subject subject, const AttributeEntry* entry) {
    if (!entry || has(entry->refuse, By::describe)) return false;
    const AttributeOptions& more = entry->attribute->more;
    if (!knows(more.styles, subject.instance.processing)) return false;
    const AttributeHandler* own = handlerOf(*subject.schema, *entry);
    const bool isOwn = own && own->describe;
    // A missing object is not a failure: the item gets a fixed text, unless the handler declares
    // that it can work without an object.
    if (!subject.owner && !(isOwn && own->withoutObject)) return request.answer(more.noObject);
    if (isOwn) return own->describe(request, subject, *entry);
    if (entry->attribute->form == Form::own) return request.answer(u"?");

    const void* place = entry->reach(subject.owner, Purpose::look);
    if (!place) return answerMissingPart(request, more);
    const auto answer = answerOf(*entry, place);
    return answer ? request.answer(*answer) : request.answer(more.absent);
}

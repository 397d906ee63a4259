// The state of a call of Describe: what it is about, and the results so far.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/instance.h"
#include "platform/text/scanner.h"

#include <string>
#include <string_view>

class DescribeRequest {
public:
    DescribeRequest(VX_INSTANCE& ofOwner, std::u16string_view text);

    VX_INSTANCE& owner;               // the report that Describe was called for
    VX_INSTANCE* target;              // the report whose attributes are read, see designOf()
    VX_INSTANCE* crosstab = nullptr;  // the crosstab itself, if `target` is its definition
    Scanner scanner;
    VX_GOB* object = nullptr;  // the object that the request has named most recently
    int column = 0;
    int index = 0;  // the number in parentheses after the name of an attribute

    // Each result begins a new line, even if it is empty. All these functions return true, so that a handler can end
    // with them.
    bool answer(std::u16string_view text);
    bool answer(std::string_view ascii);
    bool answerNumber(std::int64_t number);
    bool answerFlag(bool flag) { return answer(std::string_view(flag ? "yes" : "no")); }
    bool answerEscaped(const Text& text);   // "?" if it is not given()
    bool append(std::u16string_view text);  // continues the last line

    Text text() const { return Text(text_); }

private:
    std::u16string text_;
    bool isBegun_ = false;
};

// Adds the value of an attribute to the results. Returns false if that fails, for example because the attribute is
// unknown.
bool describeAttribute(DescribeRequest& request, Subject subject, const AttributeEntry* entry);

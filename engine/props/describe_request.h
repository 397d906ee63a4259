// One request of Describe: what it addresses, and the answers so far.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/instance.h"
#include "platform/text/scanner.h"

#include <string>
#include <string_view>

class DescribeRequest {
public:
    DescribeRequest(VX_INSTANCE& ofOwner, std::u16string_view text);

    VX_INSTANCE& owner;               // who was asked
    VX_INSTANCE* target;              // whose attributes are read: of a crosstab, its definition
    VX_INSTANCE* crosstab = nullptr;  // then the crosstab itself
    Scanner scanner;
    VX_GOB* object = nullptr;  // that the last item named
    int column = 0;
    int index = 0;  // behind the name of an attribute that has several values

    // An answer begins a new line, also when it is empty. All are true, to end a reader with.
    bool answer(std::u16string_view text);
    bool answer(std::string_view ascii);
    bool answerNumber(std::int64_t number);
    bool answerFlag(bool flag) { return answer(std::string_view(flag ? "yes" : "no")); }
    bool answerEscaped(const Text& text);   // or "?"
    bool append(std::u16string_view text);  // goes on where the answers end

    Text text() const { return Text(text_); }

private:
    std::u16string text_;
    bool isBegun_ = false;
};

// One attribute. False: it is unknown, refused, or cannot be answered now.
bool describeAttribute(DescribeRequest& request, Subject subject, const AttributeEntry* entry);

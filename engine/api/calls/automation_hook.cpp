/*
 * Carries out one numbered command on a report and writes its answer to a text file. A Request is
 * read at the start, and each command takes its details from its own section. A negative result
 * ends the run before the output file is touched. Otherwise that file is replaced, even if the
 * answer is empty, as it is after saving or for an unknown command.
 */
#include "engine/api/calls/automation_hook.h"

#include "engine/model/life.h"
#include "engine/notify/host_codes.h"
#include "engine/props/describe.h"
#include "orvex/items.h"
#include "orvex/save.h"
#include "platform/files/encoded_file.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"

#include <array>

namespace {

constexpr int longestText = 512;

class Request {
public:
    Request() : file_(profileNow(u"vxautotest.ini")) {}
    // A missing key gives an empty text, so callers test for that. Longer values are cut to 512
    // characters without notice.
    Text text(std::u16string_view section, std::u16string_view key) const {
        const std::u16string* found = file_.find(section, key);
        return found ? Text(std::u16string_view(*found).substr(0, longestText)) : Text(u"");
    }
    int number(std::u16string_view section, std::u16string_view key) const { return wholeNumberIn(text(section, key)); }

private:
    const IniFiles file_;
};

int readItem(VX_INSTANCE& instance, const Request& request, Text& answer) {
    const int row = request.number(u"Item", u"Row"), column = request.number(u"Item", u"Column");
    if (row == 0 || column == 0) return codeOf(Status::badArgument);
    // One character longer than the length passed on, and filled with zeros, so that the text has
    // an end even when all 512 characters are used.
    std::array<char16_t, longestText + 1> text{};
    const int result = vxGetItemString(instance.handle, row, column, text.data(), longestText, 0, 0);
    answer = Text(text.data());
    return result;
}

int saveRows(VX_INSTANCE& instance, const Request& request) {
    const Text file = request.text(u"Save", u"Filename");
    if (file.empty()) return codeOf(Status::failed);
    // The request counts formats from 0 and vxOpSaveAs from 1, with a minus sign asking for
    // headings. Type 2 with headings becomes -3. Without the added 1, type 0 could not carry the
    // sign.
    const int format = request.number(u"Save", u"Type") + 1;
    return vxOpSaveAs(instance.handle, file.c_str(), request.number(u"Save", u"Headings") != 0 ? -format : format,
                      VX_ENCODING_UTF16_LITTLE_ENDIAN);
}

}  // namespace

int vxRunAutoTestCommand(VX_INSTANCE& instance, int command) {
    const Request request;
    Text answer;
    int result = 0;
    if (command == 1) {
        const Text wanted = request.text(u"Describe", u"Command");
        if (wanted.empty()) return codeOf(Status::badArgument);
        answer = vxDescribeInstance(instance, wanted);
    } else if (command == 2) {
        result = readItem(instance, request, answer);
    } else if (command == 3) {
        result = saveRows(instance, request);
    }
    checkPinned();
    if (result < 0) return result;

    const Text name = request.text(u"Output", u"Filename");
    if (name.empty()) return codeOf(Status::failed);
    const auto file = EncodedFile::replace(toUtf8(name), Encoding::utf16LittleEndian);
    // Opening, writing and finishing must all succeed; the first that fails skips the rest and
    // gives the failure code.
    return file && file->write(answer.view()) && file->finish() ? 0 : codeOf(Status::failed);
}

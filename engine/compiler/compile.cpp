/*
 * Turns the text of a definition into a report instance, or into an error message. compileText()
 * skips the export lines, checks the release, and then reads one statement after another, choosing
 * the reader by the keyword. All readers share one CompileContext, so each continues where the
 * previous one left the scanner. The first failure ends the reading, and the scanner's position at
 * that moment becomes the position in the message. Names are resolved at the end, by
 * vxParseFinish().
 */
#include "engine/compiler/compile.h"

#include "engine/compiler/context.h"
#include "engine/messages/messages.h"
#include "platform/draw/font.h"
#include "platform/text/unicode.h"

namespace {

constexpr std::size_t longestError = 255;

// Skips the lines with which exported definitions begin. Returns std::nullopt if the text ends within such a line.
std::optional<std::u16string_view> withoutExportLines(std::u16string_view text) {
    while (text.starts_with(u"$KRExport")) {
        const std::size_t end = text.find(u'\n');
        // The caller reports this as a bad release, not as a syntax error.
        if (end == text.npos) return {};
        text.remove_prefix(end + 1);
    }
    return text;
}

// Accepts whole numbers from 2 to 10, and requires the semicolon after them.
bool readRelease(Scanner& scanner) {
    if (!scanner.acceptWord("release")) return false;
    const auto release = readLong(scanner);
    return release && *release >= 2 && *release <= 10 && scanner.accept(u';');
}

// Runs between the parentheses that vxParseStatements() reads, so a reader must stop before the
// closing one.
bool readBody(CompileContext& context, std::u16string_view keyword, std::optional<int> level) {
    const std::string name = toUtf8(lowerCase(Text(keyword)));
    VX_INSTANCE& instance = context.instance;
    if (name == "header") return vxParseHeaderStmt(context, level.value_or(1));
    // Only a header can have a level; "detail[1]" is refused.
    if (level) return false;
    if (name == "table") return vxParseTable(context);
    if (name == "data") return vxParseDataStmt(context);
    if (name == "sparse") return vxParseSparseStmt(context);
    if (name == "orvex") return vxParseOrvexStmt(context);
    if (name == "detail") return parseBandStmt(context, instance.detail);
    if (name == "footer") return parseBandStmt(context, instance.footer);
    if (name == "summary") return parseBandStmt(context, instance.summary);
    if (name == "group") return vxParseGroupStmt(context);
    // Reads nothing, so the closing parenthesis must follow at once.
    if (name == "combine") return true;
    if (isObjectStatement(name)) return parseObjectStmt(context, name) != nullptr;
    if (name == "export.xml" || name == "export.pdf" || name == "export.xhtml" || name == "import.xml")
        return vxParseExportSection(context, name);
    // Names that match nothing above end here, so this call decides whether an unknown statement
    // is an error.
    return parseWebStmt(context, name);
}

// Reads the level in a statement such as "header[2]". Returns false if the level cannot be read. Without a level, skips
// a character such as "=" between the name of the statement and "(".
bool readLevel(Scanner& scanner, std::optional<int>& level) {
    if (!scanner.accept(u'[')) {
        // The result is ignored because the character is optional.
        scanner.take(TokenKind::punctuation);
        return true;
    }
    level = readLong(scanner);
    return level && scanner.accept(u']');
}

bool vxParseStatements(CompileContext& context) {
    Scanner& scanner = context.scanner;
    while (!scanner.atEnd()) {
        const auto keyword = scanner.take(TokenKind::word);
        if (!keyword) return false;
        std::optional<int> level;
        if (!readLevel(scanner, level) || !scanner.accept(TokenKind::open)) return false;
        if (!readBody(context, keyword->content, level) || !scanner.accept(TokenKind::close)) return false;
    }
    // This check must come before vxParseFinish(), which uses the table without testing it.
    if (!context.instance.table) return false;
    vxParseFinish(context);
    return true;
}

}  // namespace

void measureScreen(VX_INSTANCE& instance) {
    const FontMetrics metrics = prepareFont({})->metrics();
    instance.characterHeight = metrics.height;
    instance.characterWidth = metrics.averageWidth;
}

CompiledReport compileText(std::u16string_view syntax, void* hostContext) {
    auto instance = std::make_unique<VX_INSTANCE>();
    instance->hostContext = hostContext;
    measureScreen(*instance);

    const auto text = withoutExportLines(syntax);
    // The scanner starts after the export lines, so positions in messages do not count them: after
    // two such lines, a mistake on the fourth line of the input is on the second line here.
    CompileContext context(*instance, text.value_or(std::u16string_view()));
    if (!text || !readRelease(context.scanner)) return {nullptr, vxFormatMessage(MessageName::badRelease, {})};
    if (!vxParseStatements(context)) {
        const TextPlace place = context.scanner.place();
        const Text error = vxFormatMessage(MessageName::badSyntax,
                                           {MessageValue::whole(place.line), MessageValue::whole(place.column)});
        // The incomplete instance is destroyed on return; only its noUserPrompt setting is passed
        // on.
        return {nullptr, Text(error.view().substr(0, longestError)), instance->noUserPrompt};
    }
    return {std::move(instance), {}};
}

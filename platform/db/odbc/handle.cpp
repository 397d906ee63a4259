#include "platform/db/odbc/handle.h"

#include "platform/db/sql_text.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <algorithm>

SentText::SentText(std::u16string_view text) : units_(text) {
    if (text.find(u'\0') != noPlace)  // drivers would take the zero for the end of the text
        throw DatabaseError(foundHere, u"A text with a zero character can't be sent to this database.");
    for (std::size_t i = 0; i < units_.size(); ++i) {
        if (isSurrogatePair(units_, i))
            ++i;
        else if (isSurrogate(units_[i]))
            units_[i] = u'\xFFFD';
    }
}

Diagnosis diagnose(SQLSMALLINT kind, SQLHANDLE handle) {
    Diagnosis diagnosis;
    char16_t state[6], text[2000];
    SQLINTEGER code;
    SQLSMALLINT length;
    for (SQLSMALLINT record = 1;
         SQL_SUCCEEDED(SQLGetDiagRecW(kind, handle, record, wide(state), &code, wide(text), std::size(text), &length));
         ++record) {
        std::u16string_view words(text, std::min<std::size_t>(static_cast<std::size_t>(length), std::size(text) - 1));
        // A driver may report a greater length than it has written.
        words = words.substr(0, words.find(u'\0'));
        while (words.starts_with(u'[') && words.find(u']') != noPlace)  // skip names such as "[unixODBC]" in front
            words.remove_prefix(words.find(u']') + 1);
        const std::size_t saysNothing =
            words.ends_with(u"executed with that handle") ? words.rfind(u"No query has") : noPlace;
        if (saysNothing == 0 && record > 1) continue;
        // Some drivers append "No query has been executed with that handle" to the actual reason.
        if (saysNothing != 0) words = withoutTrailing(words.substr(0, saysNothing), u'\n');
        if (record == 1) {
            if (code != 0) diagnosis.code = code;
            diagnosis.state = toUtf8(std::u16string_view(state, 5));
        } else {
            diagnosis.text += u'\n';
        }
        diagnosis.text += words;
    }
    if (diagnosis.text.empty()) diagnosis.text = u"The database driver gives no reason.";
    return diagnosis;
}

void fail(SQLSMALLINT kind, SQLHANDLE handle) { throw OdbcError(diagnose(kind, handle)); }

OwnedHandle::OwnedHandle(SQLSMALLINT kind, SQLHANDLE parent) : kind_(kind) {
    if (SQL_SUCCEEDED(SQLAllocHandle(kind, parent, &handle_))) return;
    if (kind == SQL_HANDLE_DBC) throw DatabaseError(foundHere, u"ODBC is not installed.");
    fail(SQL_HANDLE_DBC, parent);
}

#include "platform/db/odbc/connection_text.h"

#include "platform/db/driver.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <odbcinst.h>

#include <algorithm>

namespace {

// Parameters that are added unless the program sets them. Without them, the drivers of PostgreSQL and SQLite read the
// whole result before they return the first row, booleans are returned as texts, savepoints of the driver disturb ours,
// and texts without a limit seem to have one. Other drivers ignore these parameters.
//
// Rows are fetched in parts. If a result ends with a full part, the driver may have dropped the rows after it (see
// mayBeCut()). People often ask for a round number of rows. With parts of 1000 rows, a complete result of 1000 rows
// would end with a full part. So a part has 1009 rows, because round numbers are rarely a multiple of 1009.
constexpr std::u16string_view hints[] = {u"UseDeclareFetch=1",       u"Fetch=1009", u"BoolsAsChar=0",
                                         u"Protocol=7.4-0",          u"StepAPI=1",  u"MaxVarcharSize=32766",
                                         u"MaxLongVarcharSize=32766"};

// The drivers of MariaDB and MySQL count the rows that an UPDATE has changed. With this bit of OPTION, they count the
// rows that the UPDATE has found.
constexpr int countsFoundRows = 2;
bool isBits(std::u16string_view name) { return sameName(name, u"OPTION") || sameName(name, u"OPTIONS"); }

std::u16string withFoundRows(std::u16string_view bits) {
    std::int64_t value = 0;
    for (const char16_t digit : trimmed(bits)) {
        if (!isDigit(digit) || value > 0xFFFFFFFF) return std::u16string(bits);
        value = value * 10 + (digit - u'0');
    }
    std::u16string text;
    appendNumber(text, value | countsFoundRows);
    return text;
}

std::u16string withoutBraces(std::u16string_view value) {
    if (!value.starts_with(u'{') || !value.ends_with(u'}')) return std::u16string(value);
    std::u16string plain;
    for (std::size_t at = 1; at + 1 < value.size(); ++at) {
        plain += value[at];
        if (value[at] == u'}') ++at;  // a "}" is doubled
    }
    return plain;
}

// Returns the OPTION bits that are configured for the data source. An OPTION in the connection string replaces them, so
// the OPTION that we add has to contain them, too.
std::u16string bitsOfSource(const std::vector<DriverParameter>& given) {
    const auto source =
        std::ranges::find_if(given, [](const DriverParameter& each) { return sameName(each.name, u"DSN"); });
    if (source == given.end()) return {};
    const std::string name = toUtf8(withoutBraces(source->value));
    for (const char* key : {"OPTION", "OPTIONS"}) {
        char bits[40] = "";
        if (SQLGetPrivateProfileString(name.c_str(), key, "", bits, sizeof bits, "odbc.ini") > 0) return sqlText(bits);
    }
    return {};
}

std::u16string connectionValue(std::u16string_view value) {
    if (value.find_first_of(u"[]{}(),;?*=!@ ") == noPlace) return std::u16string(value);
    return u'{' + quotedWith(value, u'}').substr(1);
}

}  // namespace

std::u16string connectionText(const ConnectParameters& parameters) {
    const bool isText = parameters.server.view().find(u'=') != noPlace;
    std::u16string text = isText ? std::u16string(parameters.server) : u"DSN=" + connectionValue(parameters.server);
    const auto add = [&](std::u16string_view name, std::u16string_view value) {
        if (!value.empty()) ((text += u';') += name) += u'=' + connectionValue(value);
    };
    add(u"UID", parameters.loginId.empty() ? parameters.userId : parameters.loginId);
    add(u"PWD", parameters.loginPassword.empty() ? parameters.databasePassword : parameters.loginPassword);
    add(u"DATABASE", parameters.database);
    for (const DriverParameter& parameter : driverParameters(parameters.driverParameters))
        if (!sameName(parameter.name, u"Literals")) text += u';' + parameter.name + u'=' + parameter.value;
    std::vector<DriverParameter> given = driverParameters(text);
    const auto bits = std::ranges::find_if(given, isBits, &DriverParameter::name);
    if (bits == given.end())
        text += u";OPTION=" + withFoundRows(bitsOfSource(given));
    else if (const std::u16string value = withFoundRows(bits->value); value != bits->value) {
        bits->value = value;
        text.clear();
        for (const DriverParameter& parameter : given)
            text += (text.empty() ? u"" : u";") + parameter.name + u'=' + parameter.value;
    }
    for (const std::u16string_view hint : hints) {
        const std::u16string_view name = hint.substr(0, hint.find(u'='));
        const bool isGiven = std::any_of(given.begin(), given.end(), [&](const DriverParameter& parameter) {
            return sameName(parameter.name, name);
        });
        if (!isGiven) (text += u';') += hint;
    }
    // With ByteaAsLongVarBinary=0, PostgreSQL's driver stores a number in place of a large object. The last value of a
    // parameter counts, so the 1 at the end replaces a 0 that the program may have set.
    return text += u";ByteaAsLongVarBinary=1";
}

std::u16string withoutSecrets(std::u16string text, const std::u16string& connection) {
    for (const DriverParameter& parameter : driverParameters(connection)) {
        if (!sameName(parameter.name, u"PWD") && !sameName(parameter.name, u"PASSWORD")) continue;
        const std::u16string plain = withoutBraces(parameter.value), written = quotedWith(plain, u'}');
        for (const std::u16string& secret : {written.substr(1, written.size() - 2), plain})
            for (std::size_t at = 0; !secret.empty() && (at = text.find(secret, at)) != noPlace; at += 3)
                text.replace(at, secret.size(), u"***");
    }
    return text;
}

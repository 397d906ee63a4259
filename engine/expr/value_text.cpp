/*
 * Sorts a value by the type it holds, with null first and numbers last, and writes it with a given
 * format, a default format or the plain form for programs.
 */
#include "engine/expr/value_text.h"

#include "engine/expr/default_formats.h"
#include "platform/values/date_time.h"

namespace {

// The text stays empty if the value is neither a decimal nor a double.
Text numberText(const Value& value, const DisplayFormat& format) {
    std::u16string text;
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value))
        format.formatDecimal(*decimal, text);
    else if (const double* number = std::get_if<double>(&value))
        format.formatNumber(*number, text);
    return Text(text);
}

}  // namespace

Text vxValueToEditText(const Value& value, ColumnType type, const DisplayFormat* format) {
    if (isNull(value)) return Text(u"");
    std::u16string text;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) {
        // A given format is used even for a midnight. Without one, a midnight that has no date is
        // written by the last branch.
        if (format)
            format->formatDateTime(*moment, text);
        else if (isMidnight(*moment) && hasDate(*moment))  // shown without the time
            defaultFormats().date.formatDateTime(*moment, text);
        else
            appendWithFraction(*moment, text);
        return Text(text);
    }
    if (const Text* characters = std::get_if<Text>(&value)) {
        if (!format) return *characters;
        format->formatText(*characters, text);
        return Text(text);
    }
    // A blob gives an empty text here, whether or not there is a format.
    return type == ColumnType::blob ? Text(u"") : numberText(value, format ? *format : defaultFormats().number);
}

Text vxValueToPlainText(const Value& value, ColumnType type) {
    if (isNull(value)) return Text(u"");
    if (const Text* characters = std::get_if<Text>(&value)) return *characters;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return plainText(*moment, partsOf(type));
    return numberText(value, defaultFormats().number);
}

// Texts in many writing systems. Everything that shows, stores or writes texts must support all of them.
#pragma once

struct ScriptText {
    const char* script;
    const char16_t* text;
};
constexpr ScriptText scriptTexts[] = {
    {"Latin", u"Größe naïve Łódź"},
    {"Latin with marks", u"cafe\u0301 Vie\u0323\u0302t"},
    {"Greek", u"Καλημέρα κόσμε"},
    {"Cyrillic", u"Жук и мёд"},
    {"Armenian", u"Բարեւ աշխարհ"},
    {"Georgian", u"გამარჯობა მსოფლიო"},
    {"Hebrew", u"שלום עולם טוב"},
    {"Arabic", u"مرحبا بالعالم"},
    {"Persian", u"سلام دنیا می‌خواهم"},
    {"Devanagari", u"नमस्ते हिन्दी"},
    {"Bengali", u"ওহে বিশ্ব"},
    {"Tamil", u"வணக்கம் உலகம்"},
    {"Thai", u"สวัสดีชาวโลก"},
    {"Lao", u"ສະບາຍດີໂລກ"},
    {"Khmer", u"សួស្តីពិភពលោក"},
    {"Burmese", u"မင်္ဂလာပါကမ္ဘာ"},
    {"Ethiopic", u"ሰላም ልዑል"},
    {"Chinese", u"你好，世界。"},
    {"Japanese", u"こんにちは、世界ー"},
    {"Korean", u"안녕 세상"},
    {"Emoji", u"👍👎 🇩🇪🇫🇷 👨‍👩‍👧‍👦"},
};

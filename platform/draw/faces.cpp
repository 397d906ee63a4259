#include "platform/draw/faces.h"

#include "platform/text/unicode.h"

#include <cairo-ft.h>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_TRUETYPE_TABLES_H
#include <hb-ot.h>
#include <hb.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace {

// Replacements for faces that are not installed. They have the same widths as the faces that definitions ask for. The
// system's own search for a similar font is only used if the replacement is missing, too, because the lines of a report
// must break at the same words on every machine.
struct Replacement {
    std::string_view name;  // in lower case
    const char* family;
};
constexpr Replacement replacements[] = {
    {"arial", "Liberation Sans"}, {"times new roman", "Liberation Serif"}, {"courier new", "Liberation Mono"}};
// The narrow style of this family replaces all other missing faces, such as Tahoma.
constexpr const char* narrowFamily = "DejaVu Sans";

// The names of all installed families that can be scaled, or only those that match `name`.
std::vector<std::string> familiesCalled(const char* name = nullptr) {
    FcPattern* const wanted = FcPatternCreate();
    if (name) FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(name));
    FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
    FcObjectSet* const family = FcObjectSetBuild(FC_FAMILY, nullptr);
    FcFontSet* const found = FcFontList(nullptr, wanted, family);
    std::vector<std::string> names;
    for (int number = 0; found && number < found->nfont; ++number) {
        FcChar8* text = nullptr;
        if (FcPatternGetString(found->fonts[number], FC_FAMILY, 0, &text) == FcResultMatch)
            names.emplace_back(reinterpret_cast<const char*>(text));
    }
    if (found) FcFontSetDestroy(found);
    FcObjectSetDestroy(family);
    FcPatternDestroy(wanted);
    return names;
}
bool isInstalled(const std::string& family) { return !familiesCalled(family.c_str()).empty(); }

FaceStyle styleOf(std::u16string_view name) {
    if (std::string family = toUtf8(name); !trimmed(name).empty() && isInstalled(family)) return {std::move(family)};
    for (const Replacement& row : replacements)
        if (isWord(name, row.name)) return {row.family};
    return {narrowFamily, true};
}

FontFile findFile(const FaceStyle& style, bool bold, bool italic) {
    FcPattern* wanted = FcPatternCreate();
    FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(style.family.c_str()));
    FcPatternAddInteger(wanted, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddInteger(wanted, FC_WIDTH, style.condensed ? FC_WIDTH_CONDENSED : FC_WIDTH_NORMAL);
    FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
    FcDefaultSubstitute(wanted);
    FcResult result;
    FcPattern* found = FcFontMatch(nullptr, wanted, &result);
    FontFile file;
    FcChar8* path = nullptr;
    if (found && FcPatternGetString(found, FC_FILE, 0, &path) == FcResultMatch) {
        file.path = reinterpret_cast<const char*>(path);
        FcPatternGetInteger(found, FC_INDEX, 0, &file.index);
    }
    if (found) FcPatternDestroy(found);
    FcPatternDestroy(wanted);
    return file;
}

// These characters are drawn side by side, in the order of the text. Combining marks, letters that join, and scripts
// that change the order are not among them, because they need the shaper. For Chinese, Japanese and Korean characters,
// see fallback_glyphs.cpp.
struct CharacterRange {
    char16_t first, last;
};
constexpr CharacterRange plainCharacters[] = {
    {0x0020, 0x007E}, {0x00A0, 0x00AC}, {0x00AE, 0x02FF}, {0x0370, 0x0482}, {0x048A, 0x0556}, {0x0559, 0x058A},
    {0x10A0, 0x10FF}, {0x1E00, 0x1FFF}, {0x2000, 0x200A}, {0x2010, 0x2027}, {0x202F, 0x205F}, {0x2070, 0x20CF},
    {0x2100, 0x2BFF}, {0x2C60, 0x2C7F}, {0xA720, 0xA7FF}, {0xFB00, 0xFB06},
};

bool isPlain(char16_t character) {
    return std::ranges::any_of(plainCharacters, [=](const CharacterRange& range) {
        return character >= range.first && character <= range.last;
    });
}

// How often each letter occurs in a text of 1000 letters. Definitions and dialogs expect the average width of a letter
// in a text. Many font files only have another average, which counts all characters equally.
struct LetterShare {
    char16_t letter;
    int share;
};
constexpr LetterShare letterShares[] = {
    {u'a', 64}, {u'b', 14}, {u'c', 27}, {u'd', 35}, {u'e', 100}, {u'f', 20}, {u'g', 14}, {u'h', 42}, {u'i', 63},
    {u'j', 3},  {u'k', 6},  {u'l', 35}, {u'm', 20}, {u'n', 56},  {u'o', 56}, {u'p', 17}, {u'q', 4},  {u'r', 49},
    {u's', 56}, {u't', 71}, {u'u', 31}, {u'v', 10}, {u'w', 18},  {u'x', 3},  {u'y', 18}, {u'z', 2},  {u' ', 166},
};

// The library that reads font files. Threads share it, so they must hold the lock while they open or close a file.
struct FontReader {
    std::mutex mutex;
    FT_Library library = nullptr;

    FontReader() { FT_Init_FreeType(&library); }
};
FontReader& fontReader() {
    static FontReader* const reader = new FontReader;
    return *reader;
}

}  // namespace

FT_FaceRec_* openFontFile(const FontFile& origin) {
    FontReader& reader = fontReader();
    const std::lock_guard lock(reader.mutex);
    FT_Face face = nullptr;
    if (origin.path.empty() || !reader.library ||
        FT_New_Face(reader.library, origin.path.c_str(), origin.index, &face) != 0)
        return nullptr;
    return face;
}

void closeFontFile(FT_FaceRec_* file) {
    const std::lock_guard lock(fontReader().mutex);
    FT_Done_Face(file);
}

Face::Face(const FaceStyle& faceStyle, bool isBold, bool isItalic) : style(faceStyle), bold(isBold), italic(isItalic) {
    origin_ = findFile(style, bold, italic);
    open();
}

Face::Face(const Face& replaced, const FontFile& origin)
    : style(replaced.style), bold(replaced.bold), italic(replaced.italic), origin_(origin) {
    open();
}

void Face::open() {
    file_ = openFontFile(origin_);
    if (!file_) return;
    readMetrics();
    readCharacters();

    hb_blob_t* blob = hb_blob_create_from_file(origin_.path.c_str());
    hb_face_t* face = hb_face_create(blob, static_cast<unsigned>(origin_.index));
    shaper_ = hb_font_create(face);
    hb_font_set_scale(shaper_, unitsPerEm, unitsPerEm);
    hb_font_make_immutable(shaper_);
    hb_face_destroy(face);
    hb_blob_destroy(blob);
}

void Face::readMetrics() {
    unitsPerEm = file_->units_per_EM ? file_->units_per_EM : 1000;
    ascent = file_->ascender;
    descent = -file_->descender;
    underlinePosition = file_->underline_position;
    underlineThickness = file_->underline_thickness;
    strikeOutPosition = ascent / 3;
    const auto* header = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(file_, FT_SFNT_HHEA));
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(file_, FT_SFNT_OS2));
    if (!os2 || os2->version == 0xFFFF) return;
    ascent = os2->usWinAscent;
    descent = os2->usWinDescent;
    strikeOutPosition = os2->yStrikeoutPosition;
    // Ascent and descent can already include a part of the space between two lines. Leave this part out here.
    if (header) lineGap = std::max(0, header->Line_Gap - (ascent + descent - header->Ascender + header->Descender));
}

void Face::readCharacters() {
    FT_UInt number = 0;
    for (FT_ULong code = FT_Get_First_Char(file_, &number); number; code = FT_Get_Next_Char(file_, code, &number)) {
        if (code > 0xFFFF) break;
        const auto character = static_cast<char16_t>(code);
        FT_Fixed advance = 0;
        if (number > 0xFFFF || !isPlain(character) ||
            FT_Get_Advance(file_, number, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING, &advance) != 0)
            continue;
        std::unique_ptr<GlyphPage>& page = pages_[character >> 8];
        if (!page) page = std::make_unique<GlyphPage>();
        (*page)[character & 0xFF] = {static_cast<std::uint16_t>(number), static_cast<std::uint16_t>(advance)};
    }
    int thousandLetters = 0;
    for (const LetterShare& row : letterShares) thousandLetters += row.share * glyphOf(row.letter).advance;
    if (thousandLetters) averageWidth = thousandLetters / 1000;
}

int Face::measurePair(char16_t first, char16_t second, Glyph firstGlyph, Glyph secondGlyph) const {
    const std::uint16_t pair[] = {first, second};
    constexpr hb_feature_t features[] = {
        {HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
        {HB_TAG('c', 'l', 'i', 'g'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
    };
    hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_add_utf16(buffer, pair, 2, 0, 2);
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(shaper_, buffer, features, std::size(features));
    unsigned count = 0;
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
    int width = 0;
    for (unsigned i = 0; i < count; ++i) width += positions[i].x_advance;
    hb_buffer_destroy(buffer);
    return width - firstGlyph.advance - secondGlyph.advance;
}

_cairo_font_face* Face::forCairo() const {
    if (_cairo_font_face* ready = forCairo_.load()) return ready;
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    if (forCairo_.load()) return forCairo_.load();
    // Open the file once more for cairo, which may change the size of its face at any time.
    const FT_Face file = openFontFile(origin_);
    if (file) forCairo_ = cairo_ft_font_face_create_for_ft_face(file, FT_LOAD_NO_HINTING);
    return forCairo_.load();
}

namespace {

// The four faces of a family: regular, italic, bold and bold italic.
struct Family {
    const Face& face(const FaceStyle& style, bool bold, bool italic) {
        auto& [once, face] = faces[bold * 2 + italic];
        std::call_once(once, [&] { face = std::make_unique<Face>(style, bold, italic); });
        return *face;
    }
    std::pair<std::once_flag, std::unique_ptr<Face>> faces[4];
};

struct Families {
    std::shared_mutex mutex;
    std::map<FaceStyle, Family> all;
    std::unordered_map<Text, std::pair<const FaceStyle, Family>*, NameHash, SameName> byName;
};

}  // namespace

const Face& findFace(std::u16string_view name, bool bold, bool italic) {
    static Families& families = *new Families;
    const auto find = [&]() -> std::pair<const FaceStyle, Family>* {
        const std::shared_lock lock(families.mutex);
        const auto known = families.byName.find(name);
        return known == families.byName.end() ? nullptr : known->second;
    };
    std::pair<const FaceStyle, Family>* family = find();
    if (!family) {
        const std::unique_lock lock(families.mutex);
        family = &*families.all.try_emplace(styleOf(name)).first;
        families.byName[Text(name)] = family;
    }
    return family->second.face(family->first, bold, italic);
}

// Returns the fonts that the user can choose. They always include the four that most definitions use. If one of these
// is not installed, it is drawn with its replacement.
std::vector<Text> faceNames() {
    std::vector<Text> names = {u"Arial", u"Courier New", u"Tahoma", u"Times New Roman"};
    for (const std::string& family : familiesCalled()) names.push_back(fromUtf8(family));
    std::ranges::sort(names, [](const Text& a, const Text& b) { return compareNames(a, b) < 0; });
    const auto same = std::ranges::unique(names, [](const Text& a, const Text& b) { return compareNames(a, b) == 0; });
    names.erase(same.begin(), same.end());
    return names;
}

bool canDrawLetters() { return findFace({}, false, false).file() != nullptr; }

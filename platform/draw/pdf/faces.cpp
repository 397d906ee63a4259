#include "platform/draw/pdf/faces.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_CID_H
#include <hb-ot.h>
#include <hb-subset.h>

#include <array>
#include <cctype>
#include <cmath>

namespace {

// The tables with the outlines of glyphs: `lines` in TrueType fonts, `curves` in PostScript fonts.
constexpr hb_tag_t lines = HB_TAG('g', 'l', 'y', 'f'), curves = HB_TAG('C', 'F', 'F', ' ');

bool hasTable(hb_face_t* face, hb_tag_t tag) {
    hb_blob_t* const table = hb_face_reference_table(face, tag);
    const bool isThere = hb_blob_get_length(table) > 0;
    hb_blob_destroy(table);
    return isThere;
}

std::string bytesOf(hb_blob_t* blob) {
    unsigned size = 0;
    const char* const bytes = hb_blob_get_data(blob, &size);
    std::string copy(bytes, size);
    hb_blob_destroy(blob);
    return copy;
}

// Returns the code of each glyph if the font numbers its characters by codes of its own (CID), as some fonts with very
// many characters do. Returns an empty list for all other fonts.
std::vector<std::uint16_t> codesIn(const FontFile& origin, unsigned count) {
    std::vector<std::uint16_t> codes;
    const FT_Face file = openFontFile(origin);
    if (!file) return codes;
    FT_UInt code = 0;
    for (unsigned glyph = 0; glyph < count && FT_Get_CID_From_Glyph_Index(file, glyph, &code) == 0; ++glyph)
        codes.push_back(static_cast<std::uint16_t>(code));
    closeFontFile(file);
    return codes;
}

}  // namespace

PdfFace::PdfFace(int numberInFile, const FontFile& origin, hb_face_t* face)
    : number(numberInFile), font_(hb_font_create(face)), hasCurves_(hasTable(face, curves)) {
    const unsigned count = hb_face_get_glyph_count(face);
    widths_.assign(count, -1);
    if (hasCurves_) codes_ = codesIn(origin, count);
}

PdfFace::~PdfFace() { hb_font_destroy(font_); }

int PdfFace::measure(unsigned glyph) {
    const int unitsPerEm = static_cast<int>(hb_face_get_upem(hb_font_get_face(font_)));
    return widths_[glyph] = (hb_font_get_glyph_h_advance(font_, glyph) * 1000 + unitsPerEm / 2) / unitsPerEm;
}

// Texts

void PdfFace::findTexts() {
    texts_.resize(widths_.size());
    hb_set_t* const characters = hb_set_create();
    hb_face_collect_unicodes(hb_font_get_face(font_), characters);
    // Ignore the presentation forms of Arabic and Hebrew letters, because texts usually contain the letters themselves.
    constexpr hb_codepoint_t firstForm = 0xFB1D, lastForm = 0xFDFF, firstOther = 0xFE70, lastOther = 0xFEFF;
    hb_set_del_range(characters, firstForm, lastForm);
    hb_set_del_range(characters, firstOther, lastOther);
    for (hb_codepoint_t character = HB_SET_VALUE_INVALID; hb_set_next(characters, &character);) {
        hb_codepoint_t glyph = 0;
        // If several characters have the same glyph, take the first one, for example the space and not the no-break
        // space.
        if (!hb_font_get_nominal_glyph(font_, character, &glyph) || !texts_[glyph].empty()) continue;
        if (character > 0xFFFF)
            texts_[glyph] = {static_cast<char16_t>(0xD7C0 + (character >> 10)),
                             static_cast<char16_t>(0xDC00 + (character & 0x3FF))};
        else
            texts_[glyph] = static_cast<char16_t>(character);
    }
    hb_set_destroy(characters);
}

bool PdfFace::standsFor(unsigned glyph, std::u16string_view text) {
    if (texts_.empty()) findTexts();
    if (texts_[glyph].empty()) texts_[glyph] = text;  // a ligature, for example, has no character of its own
    return texts_[glyph] == text;
}

std::string PdfFace::textsOfCodes() {
    if (texts_.empty()) findTexts();
    std::vector<std::string> rows;
    for (unsigned glyph = 0; glyph < widths_.size(); ++glyph) {
        if (widths_[glyph] < 0 || texts_[glyph].empty()) continue;
        std::string& row = rows.emplace_back('<' + pdfHex(static_cast<char16_t>(codeOf(glyph))) + "><");
        for (const char16_t unit : texts_[glyph]) row += pdfHex(unit);
        row += ">\n";
    }
    std::string map =
        "/CIDInit/ProcSet findresource begin\n12 dict begin\nbegincmap\n"
        "/CIDSystemInfo<</Registry(Adobe)/Ordering(UCS)/Supplement 0>>def\n"
        "/CMapName/Adobe-Identity-UCS def\n/CMapType 2 def\n"
        "1 begincodespacerange\n<0000><FFFF>\nendcodespacerange\n";
    constexpr std::size_t maxRows = 100;  // the most rows that a list in this format may have
    for (std::size_t first = 0; first < rows.size(); first += maxRows) {
        const std::size_t count = std::min(maxRows, rows.size() - first);
        map += std::to_string(count) + " beginbfchar\n";
        for (std::size_t i = 0; i < count; ++i) map += rows[first + i];
        map += "endbfchar\n";
    }
    return map + "endcmap\nCMapName currentdict/CMap defineresource pop\nend\nend\n";
}

// The following functions make the PDF objects that describe a font.

std::string PdfFace::partOfFile() const {
    hb_subset_input_t* const wanted = hb_subset_input_create_or_fail();
    hb_set_t* const glyphs = hb_subset_input_glyph_set(wanted);
    for (unsigned glyph = 0; glyph < widths_.size(); ++glyph)
        if (widths_[glyph] >= 0) hb_set_add(glyphs, glyph);
    // Texts in the PDF file refer to glyphs either by the codes in codes_ or, if codes_ is empty, by the numbers of the
    // glyphs. In the second case, the glyphs have to keep their numbers.
    const unsigned numbers = codes_.empty() ? HB_SUBSET_FLAGS_RETAIN_GIDS : HB_SUBSET_FLAGS_DEFAULT;
    hb_subset_input_set_flags(wanted, numbers | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    // Leave out the tables that viewers don't need. For example, viewers need not find and position glyphs, because
    // this has already been done.
    hb_set_t* const dropped = hb_subset_input_set(wanted, HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (const char* tag : {"cmap", "name", "post", "OS/2", "GSUB", "GPOS", "GDEF", "kern", "gasp", "DSIG", "vhea",
                            "vmtx", "VORG", "hdmx", "VDMX", "LTSH", "fvar", "gvar", "avar", "HVAR", "MVAR", "STAT"})
        hb_set_add(dropped, hb_tag_from_string(tag, -1));
    hb_face_t* part = hb_subset_or_fail(hb_font_get_face(font_), wanted);
    if (!part) part = hb_face_reference(hb_font_get_face(font_));  // the whole font is larger, but correct, too
    hb_subset_input_destroy(wanted);
    std::string program = bytesOf(hasCurves_ ? hb_face_reference_table(part, curves) : hb_face_reference_blob(part));
    hb_face_destroy(part);
    return program;
}

std::string PdfFace::widthsOfCodes() const {
    std::map<unsigned, int> widths;
    for (unsigned glyph = 0; glyph < widths_.size(); ++glyph)
        if (widths_[glyph] >= 0) widths[codeOf(glyph)] = widths_[glyph];
    std::string list;
    unsigned next = 0;
    for (const auto& [code, width] : widths) {
        if (list.empty() || code != next) list += (list.empty() ? "" : "]") + std::to_string(code) + '[';
        list += std::to_string(width) + ' ';
        next = code + 1;
    }
    return list.empty() ? list : list + ']';
}

std::string PdfFace::describe(const std::string& name, int program) const {
    hb_face_t* const face = hb_font_get_face(font_);
    const double perUnit = 1000.0 / hb_face_get_upem(face);
    const auto thousandths = [=](int units) { return std::to_string(std::lround(units * perUnit)) + ' '; };
    hb_font_extents_t line = {};
    hb_font_get_h_extents(font_, &line);
    hb_position_t capitals = line.ascender;
    hb_ot_metrics_get_position(font_, HB_OT_METRICS_TAG_CAP_HEIGHT, &capitals);

    std::string box;
    const std::string header = bytesOf(hb_face_reference_table(face, HB_TAG('h', 'e', 'a', 'd')));
    constexpr std::size_t boxInHeader = 36;
    for (std::size_t at = boxInHeader; at < boxInHeader + 8 && at + 1 < header.size(); at += 2)
        box += thousandths(static_cast<std::int16_t>(static_cast<unsigned char>(header[at]) << 8 |
                                                     static_cast<unsigned char>(header[at + 1])));
    const int slant = static_cast<int>(std::lround(hb_style_get_value(font_, HB_STYLE_TAG_SLANT_ANGLE)));
    constexpr const char* anyLetters = "4 ";  // the font also has characters outside the standard Latin set
    return "<</Type/FontDescriptor/FontName/" + name + "/Flags " + anyLetters + "/FontBBox[" + box + "]/ItalicAngle " +
           std::to_string(slant) + "/Ascent " + thousandths(line.ascender) + "/Descent " + thousandths(line.descender) +
           "/CapHeight " + thousandths(capitals) + "/StemV 80" + (hasCurves_ ? "/FontFile3 " : "/FontFile2 ") +
           pdfReference(program) + ">>";
}

// The name of a font that has only some of its glyphs: six letters, and then the name of the face.
std::string PdfFace::nameOfPart(std::string_view program) const {
    std::size_t hash = std::hash<std::string_view>()(program);
    std::string name;
    for (int i = 0; i < 6; ++i, hash /= 26) name += static_cast<char>('A' + hash % 26);
    std::array<char, 64> face = {};
    unsigned size = face.size();
    hb_ot_name_get_utf8(hb_font_get_face(font_), HB_OT_NAME_ID_POSTSCRIPT_NAME, nullptr, &size, face.data());
    name += '+';
    for (const char letter : std::string_view(face.data(), size))
        if (std::isalnum(static_cast<unsigned char>(letter)) || letter == '-') name += letter;
    return name;
}

std::string PdfFace::write(PdfFile& file) {
    const int program = file.reserve(), description = file.reserve(), glyphs = file.reserve(), texts = file.reserve();
    const std::string part = partOfFile(), name = nameOfPart(part);
    file.writeStream(program, hasCurves_ ? "/Subtype/CIDFontType0C" : "/Length1 " + std::to_string(part.size()), part);
    file.write(description, describe(name, program));
    file.write(glyphs, std::string("<</Type/Font/Subtype/") + (hasCurves_ ? "CIDFontType0" : "CIDFontType2") +
                           "/BaseFont/" + name + "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>" +
                           (hasCurves_ ? "" : "/CIDToGIDMap/Identity") + "/FontDescriptor " +
                           pdfReference(description) + "/W[" + widthsOfCodes() + "]>>");
    file.writeStream(texts, "", textsOfCodes());
    return "<</Type/Font/Subtype/Type0/BaseFont/" + name + "/Encoding/Identity-H/DescendantFonts[" +
           pdfReference(glyphs) + "]/ToUnicode " + pdfReference(texts) + ">>";
}

// All faces

PdfFace* PdfFaces::of(const Face& face) {
    const auto [known, isNew] = known_.try_emplace(&face);
    if (isNew && face.shaper()) known->second = of(face.origin(), hb_font_get_face(face.shaper()));
    return known->second;
}

PdfFace* PdfFaces::of(const FontFile& origin, hb_face_t* face) {
    if (const auto known = faces_.find(origin); known != faces_.end()) return &known->second;
    if (!hasTable(face, lines) && !hasTable(face, curves)) return nullptr;
    return &faces_.try_emplace(origin, static_cast<int>(faces_.size()) + 1, origin, face).first->second;
}

void PdfFaces::write() {
    std::string list = "<<";
    for (auto& [origin, face] : faces_) {
        const int object = file_.reserve();
        file_.write(object, face.write(file_));
        list += "/F" + std::to_string(face.number) + ' ' + pdfReference(object);
    }
    file_.write(object, list + ">>");
}

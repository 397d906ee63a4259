// The fonts of a PDF file. Each has only the glyphs that texts use, their widths, and the characters they stand for.
#pragma once

#include "platform/draw/faces.h"
#include "platform/draw/pdf/file.h"

#include <map>
#include <string>
#include <vector>

struct hb_face_t;

class PdfFace {
public:
    PdfFace(int numberInFile, const FontFile& origin, hb_face_t* face);
    ~PdfFace();
    PdfFace(const PdfFace&) = delete;
    PdfFace& operator=(const PdfFace&) = delete;

    const int number;  // pages refer to the font as /F and this number, such as /F1

    // Returns the width of a glyph, in thousandths of the font size. From then on, the glyph is part of the file.
    int use(unsigned glyph) { return widths_[glyph] >= 0 ? widths_[glyph] : measure(glyph); }
    // Returns the code by which texts in the file refer to a glyph.
    unsigned codeOf(unsigned glyph) const { return codes_.empty() ? glyph : codes_[glyph]; }
    // Whether viewers copy this text if the user selects the glyph
    bool standsFor(unsigned glyph, std::u16string_view text);

    // Writes the PDF objects of the font to the file, except for the main one, the font dictionary. Returns the value
    // of this object, which the caller has to write.
    std::string write(PdfFile& file);

private:
    int measure(unsigned glyph);
    void findTexts();
    std::string partOfFile() const;  // the font data for the PDF file, with only the used glyphs
    std::string nameOfPart(std::string_view program) const;
    std::string describe(const std::string& name, int program) const;
    std::string widthsOfCodes() const;
    std::string textsOfCodes();

    hb_font_t* font_;
    bool hasCurves_;                     // outlines are in the format of PostScript, not of TrueType
    std::vector<int> widths_;            // width of each glyph; -1 if it is not used
    std::vector<std::uint16_t> codes_;   // code of each glyph; empty if codes are the numbers of the glyphs
    std::vector<std::u16string> texts_;  // the characters of each glyph, for copying and searching; empty until needed
};

class PdfFaces {
public:
    explicit PdfFaces(PdfFile& file) : object(file.reserve()), file_(file) {}

    const int object;  // the object that lists all fonts

    // These functions return the font of a face, and add it to the file if necessary. They return null if the face has
    // no outlines that a PDF can contain. The letters have to be drawn as shapes then.
    PdfFace* of(const Face& face);
    PdfFace* of(const FontFile& origin, hb_face_t* face);
    void write();

private:
    PdfFile& file_;
    std::map<FontFile, PdfFace> faces_;
    std::map<const Face*, PdfFace*> known_;
};

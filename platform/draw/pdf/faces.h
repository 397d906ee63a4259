// Faces of a PDF file: of each the glyphs that texts use, what they stand for, and the font file with nothing else.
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

    const int number;  // in the PDF file

    // How far a glyph moves the next one, in thousandths of the height of the letters. It is in the file from then on.
    int use(unsigned glyph) { return widths_[glyph] >= 0 ? widths_[glyph] : measure(glyph); }
    // What texts call it
    unsigned codeOf(unsigned glyph) const { return codes_.empty() ? glyph : codes_[glyph]; }
    // Whether it is copied from the page as this text
    bool standsFor(unsigned glyph, std::u16string_view text);

    std::string write(PdfFile& file);  // answers the value of the object that pages know

private:
    int measure(unsigned glyph);
    void findTexts();
    std::string partOfFile() const;  // with the used glyphs
    std::string nameOfPart(std::string_view program) const;
    std::string describe(const std::string& name, int program) const;
    std::string widthsOfCodes() const;
    std::string textsOfCodes();

    hb_font_t* font_;
    bool hasCurves_;                     // in the format of PostScript
    std::vector<int> widths_;            // -1: not used
    std::vector<std::uint16_t> codes_;   // none: the numbers of the glyphs
    std::vector<std::u16string> texts_;  // none until somebody asks
};

class PdfFaces {
public:
    explicit PdfFaces(PdfFile& file) : object(file.reserve()), file_(file) {}

    const int object;  // lists all of them

    // Null where a file has no outlines of a format that can be in a PDF: its letters have to be drawn.
    PdfFace* of(const Face& face);
    PdfFace* of(const FontFile& origin, hb_face_t* face);
    void write();

private:
    PdfFile& file_;
    std::map<FontFile, PdfFace> faces_;
    std::map<const Face*, PdfFace*> known_;
};

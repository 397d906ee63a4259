// A PDF file, with the fonts and pictures that its pages share.
//
// A page is written to the file as soon as it is complete, so long reports need little memory. The fonts are written
// after the last page, with only the glyphs that were used.
#pragma once

#include "platform/draw/pdf/faces.h"
#include "platform/draw/pdf/pictures.h"

struct PdfDocument {
    explicit PdfDocument(PdfFile::Writer writer) : file(std::move(writer)), faces(file), pictures(file) {}

    PdfFile file;
    PdfFaces faces;
    PdfPictures pictures;
};

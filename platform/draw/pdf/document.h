// A PDF file that pages are drawn for, and what they share.
#pragma once

#include "platform/draw/pdf/faces.h"
#include "platform/draw/pdf/pictures.h"

struct PdfDocument {
    explicit PdfDocument(PdfFile::Writer writer) : file(std::move(writer)), faces(file), pictures(file) {}

    PdfFile file;
    PdfFaces faces;
    PdfPictures pictures;
};

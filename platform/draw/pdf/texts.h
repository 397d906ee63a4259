// Texts on a page of a PDF file. They stay texts: people can select, copy and find them.
#pragma once

#include "platform/draw/pdf/document.h"
#include "platform/draw/primitives.h"

void writeText(PdfContent& page, PdfDocument& document, const Region& clip, const TextLine& line);

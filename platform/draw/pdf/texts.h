// Writes text to a PDF page, usually so that it can be selected, copied and searched.
#pragma once

#include "platform/draw/pdf/document.h"
#include "platform/draw/primitives.h"

void writeText(PdfContent& page, PdfDocument& document, const Region& clip, const TextLine& line);

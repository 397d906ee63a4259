// Writes a document of formatting objects (XSL-FO 1.0) for programs that lay out pages.
//
// The text of the pages, and of what is repeated above and below them, is written as it comes; the head of the document
// is added at the end, when the size of the pages is known.
#pragma once

#include "engine/export/xslfo/style.h"
#include "platform/files/long_text.h"

#include <functional>
#include <string>
#include <string_view>

class CvxXSLFO {
public:
    explicit CvxXSLFO(const VX_INSTANCE& instance) : instance_(instance) {}

    // Where the next elements go
    void BeginRegionBefore();  // above every page
    void BeginRegionAfter();   // below every page
    void EndRegion();          // back to the pages

    void BeginBlockContainer(VX_GOB_STYLE& style);
    void EndBlockContainer();
    void Block(std::u16string_view text, const VX_GOB_STYLE& style);
    void Picture(std::u16string_view fileName, const VX_GOB_STYLE& style);
    void PictureButton(std::u16string_view fileName, const VX_GOB_STYLE& style);
    void TextButton(std::u16string_view text, VX_GOB_STYLE style);
    struct Box {
        bool isOn = false, threeD = false, scales = false;
    };
    int ButtonSize(const VX_GOB_STYLE& style, Box box) const;
    void CheckBox(const VX_GOB_STYLE& style, Box box);
    void RadioButton(const VX_GOB_STYLE& style, Box box);
    void Line(const VX_GOB_STYLE& style);
    void PageBreak();
    void Indent() { *target_ += u"     "; }
    void NewLine() { *target_ += u"\r\n"; }

    struct Pages {
        int width = 0, height = 0;  // of what is on them
        int below = 0;              // height of what is repeated below; 0 for nothing
        int count = 1;
    };
    void PassOn() { pages_.add(body_); }  // between two rows
    bool EndDocument(const Pages& pages, const std::function<bool(std::u16string_view part)>& take);

private:
    void length(std::string_view name, int value);  // an attribute, unless it is not given
    void AppendLength(int value) { appendLength(*target_, value); }
    void appendLength(std::u16string& to, int value) const;
    void AppendColor(Color color);
    void background(const VX_GOB_STYLE& style);
    void border(int code);
    void WriteContainerAttributes(VX_GOB_STYLE& style);
    void WriteFontAttributes(const VX_GOB_STYLE& style);
    void write(std::string_view ascii) { target_->append(ascii.begin(), ascii.end()); }
    void WriteText(std::u16string_view text);
    std::string sizeOf(const VX_GOB_STYLE& style, Box box, const char* fixed) const;
    void beginImage();
    void beginDrawing(std::string_view size, std::string_view look);
    void endDrawing();

    const VX_INSTANCE& instance_;
    std::u16string body_, above_, below_;
    std::u16string* target_ = &body_;
    LongText pages_;  // the body as far as it was passed on
    int breaks_ = 0;
};

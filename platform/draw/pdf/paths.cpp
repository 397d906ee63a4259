/*
 * Turns paths that are built with cairo into PDF operators. drawPaths() hands out a painter whose
 * cairo context only collects paths and settings. When the caller fills, strokes or clips,
 * PagePainter reads them back and appends them to the page. The page and the context have separate
 * states, so a clip is set and undone in both.
 */
#include "platform/draw/pdf/paths.h"

#include <cairo.h>

#include <vector>

namespace {

// A context in which cairo only builds paths, and draws nothing.
class PathContext {
public:
    explicit PathContext(Size size) {
        const cairo_rectangle_t extents = {0, 0, double(size.width), double(size.height)};
        surface_ = cairo_recording_surface_create(CAIRO_CONTENT_COLOR, &extents);
        context_ = cairo_create(surface_);
    }
    ~PathContext() {
        cairo_destroy(context_);
        cairo_surface_destroy(surface_);
    }
    PathContext(const PathContext&) = delete;
    PathContext& operator=(const PathContext&) = delete;

    cairo_t* get() const { return context_; }

private:
    cairo_surface_t* surface_;
    cairo_t* context_;
};

class PagePainter final : public PathPainter {
public:
    PagePainter(cairo_t* context, PdfContent& page, PdfFile& file) : PathPainter(context), page_(page), file_(file) {}

    void fill() override {
        writeColor("rg ");
        writePath();
        page_ << (isEvenOdd() ? "f*\n" : "f\n");
    }

    void stroke() override {
        writeColor("RG ");
        // cairo numbers its caps and joins as PDF does, from 0 to 2, so the values are written
        // unchanged. An empty dash array is written too, because it ends the dashes of an earlier
        // stroke.
        page_ << cairo_get_line_width(context) << "w " << static_cast<int>(cairo_get_line_cap(context)) << "J "
              << static_cast<int>(cairo_get_line_join(context)) << "j " << cairo_get_miter_limit(context) << "M [";
        std::vector<double> dashes(cairo_get_dash_count(context));
        if (!dashes.empty()) cairo_get_dash(context, dashes.data(), nullptr);
        for (const double length : dashes) page_ << length;
        page_ << "]0 d ";
        // The pen is distorted in the same way as the path, so write the matrix, too.
        cairo_matrix_t matrix;
        cairo_get_matrix(context, &matrix);
        page_ << "q ";
        page_.concatenate({matrix.xx, matrix.yx, matrix.xy, matrix.yy, matrix.x0, matrix.y0});
        writeOperators();
        page_ << "S Q\n";
    }

    void beginClip() override {
        page_ << "q ";
        cairo_save(context);
        // cairo_clip() below still needs the path, and then clears it.
        writePath(Keep::yes);
        page_ << (isEvenOdd() ? "W* n\n" : "W n\n");
        cairo_clip(context);  // so that cairo_clip_extents() returns this area
    }
    void endClip() override {
        cairo_restore(context);
        page_ << "Q\n";
    }

    // There is only one place for the outer content, so a layer must end before the next one
    // begins.
    void beginLayer() override { outside_ = page_.exchange({}); }
    void endLayer(double opacity) override {
        // The outer content comes back first, so that the operators below go there and not into
        // the layer.
        const std::string layer = page_.exchange(std::move(outside_));
        double left, top, right, bottom;
        cairo_clip_extents(context, &left, &top, &right, &bottom);
        PdfContent box({});
        box << left << top << right << bottom;
        const int object = file_.reserve();
        // A transparency group is blended as a whole. At an opacity of 0.5, the area where two of
        // its opaque shapes overlap does not become darker than the rest.
        file_.writeStream(object, "/Type/XObject/Subtype/Form/Group<</S/Transparency>>/BBox[" + box.bytes() + "]",
                          layer);
        page_ << "q " << page_.nameOfOpacity(opacity) << "gs " << page_.nameOf(object) << "Do Q\n";
    }

private:
    enum class Keep { no, yes };

    bool isEvenOdd() const { return cairo_get_fill_rule(context) == CAIRO_FILL_RULE_EVEN_ODD; }

    void writeColor(std::string_view command) {
        double red = 0, green = 0, blue = 0, alpha = 1;
        cairo_pattern_get_rgba(cairo_get_source(context), &red, &green, &blue, &alpha);
        page_ << red << green << blue << command;
    }

    void writePath(Keep keep = Keep::no) {
        cairo_matrix_t matrix;
        cairo_get_matrix(context, &matrix);
        // cairo_copy_path() returns coordinates as seen through the current matrix. With the
        // identity matrix, they are pixels of the surface.
        cairo_identity_matrix(context);
        writeOperators(keep);
        cairo_set_matrix(context, &matrix);
    }

    void writeOperators(Keep keep = Keep::no) {
        cairo_path_t* const path = cairo_copy_path(context);
        for (int i = 0; i < path->num_data; i += path->data[i].header.length) {
            const cairo_path_data_t* const step = path->data + i;
            // The length includes the header. A curve has a length of 4, so three points precede
            // its command. The end of a closed figure has a length of 1 and no points.
            for (int point = 1; point < step->header.length; ++point)
                page_ << step[point].point.x << step[point].point.y;
            constexpr std::string_view commands[] = {"m ", "l ", "c ", "h "};
            page_ << commands[step->header.type];
        }
        cairo_path_destroy(path);
        if (keep == Keep::no) cairo_new_path(context);
    }

    PdfContent& page_;
    PdfFile& file_;
    std::string outside_;  // the content of the page up to beginLayer(), while a layer is drawn
};

}  // namespace

void drawPaths(PdfContent& page, PdfFile& file, const std::function<void(PathPainter&)>& draw) {
    const PathContext context(page.size());
    PagePainter painter(context.get(), page, file);
    page.endText();
    page << "q ";
    // In PDF, y grows upwards. On a page with a height of 800, this matrix moves y = 10 to 790.
    page.concatenate({1, 0, 0, -1, 0, double(page.size().height)});
    draw(painter);
    page << "Q\n";
}

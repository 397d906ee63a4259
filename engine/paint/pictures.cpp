// Draws picture objects, and cells that show a picture because their value is the name of its file.
#include "engine/data/report_library.h"
#include "engine/expr/attr_value.h"
#include "engine/model/life.h"
#include "engine/paint/context.h"

namespace {

// Fetches pictures from the web through the function of the program, and takes other names as
// files. An empty file name from that function is remembered as well: the store then returns null,
// and the address is not asked for again until fetchPicturesBy() clears the list.
std::shared_ptr<Picture> load(VX_INSTANCE& instance, const Text& name, const PictureOptions& options,
                              PictureBox box = {}) {
    PaintState& state = paintState(instance);
    const bool isOnWeb = name.view().starts_with(u"http://") || name.view().starts_with(u"https://");
    if (!isOnWeb) return state.pictures.load(fileNamed(instance, name), options, box);
    if (!state.fetch) return nullptr;
    if (!state.fetched.contains(name)) {
        const Text file = state.fetch(instance, name);
        // The function of the program may have destroyed the report, and `state` with it. So the
        // result waits in `file` until this check is done.
        checkPinned();
        state.fetched[name] = file;
    }
    return state.pictures.load(state.fetched[name], options, box);
}

}  // namespace

void fetchPicturesBy(VX_INSTANCE& instance, FetchFromWeb fetch) {
    PaintState& state = paintState(instance);
    // These file names came from the former function, so they are not kept for the new one.
    state.fetched.clear();
    state.fetch = std::move(fetch);
}

// A Recording gets an empty box, and so the picture in its own size. Any other surface that is not
// a PixelSurface counts as paper, where isTooFine() chooses a smaller copy sooner.
PictureBox pixelsOf(const VX_PAINT_CONTEXT& context, const Rect& box) {
    const Surface* const surface = &context.device.surface();
    if (dynamic_cast<const Recording*>(surface)) return {};
    return {box.size(), dynamic_cast<const PixelSurface*>(surface) == nullptr};
}

void drawPicture(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box, const Text& fileName,
                 const PictureOptions& options, int row) {
    PictureStore& store = paintState(context.instance).pictures;
    const std::shared_ptr<Picture> picture = load(context.instance, fileName, options, pixelsOf(context, box));
    // On paper no animation is begun for the object. `picture` has to live until draw() returns,
    // because `frame` can point into it.
    const Bitmap* frame =
        context.onPaper() ? (picture ? &picture->bitmap() : nullptr) : store.frameOf(picture, object, row, fileName);
    if (frame) context.device.draw(*frame, box);
}

void vxDrawPictureCell(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box, const Text& fileName,
                       int row) {
    drawPicture(context, object, box, fileName, {}, row);
}

namespace {

void drawPictureOf(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& picture = static_cast<const VX_GOB_BITMAP&>(object);
    VX_INSTANCE& instance = context.instance;
    // A page below 1 counts as the first page.
    PictureOptions options = {std::max(1, numberOf(instance, picture.page)), numberOf(instance, picture.rotation), {}};
    if (picture.transparentColor)
        options.transparent = vxColorToRGB(static_cast<std::uint32_t>(numberOf(instance, picture.transparentColor)));
    const Text fileName = vxEvalStringAttr(instance, picture.fileName);
    if (numberOf(instance, picture.invert) == 0) return drawPicture(context, object, box, fileName, options);

    // Asks for the original size and does not use frameOf(), so an inverted picture is not
    // animated. The store shares `loaded` with other objects, so only a copy of its bitmap is
    // inverted.
    const std::shared_ptr<Picture> loaded = load(instance, fileName, options);
    if (!loaded) return;
    Bitmap inverted = loaded->bitmap();
    invert(inverted);
    context.device.draw(inverted, box);
}

}  // namespace

// Draws a picture with its border. On paper, the picture would cover half of a thin border, so the border is drawn
// last.
void vxDrawPictureObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    drawPictureOf(context, object, box);
    vxDrawBorder(context, box, borderOf(context, object));
}

/*
 * Builds a compound file with one stream in memory with libgsf, and passes its bytes to the output
 * file in one call, only after the stream and the container were closed without an error.
 */
#include "platform/tables/compound_file.h"

#include <gsf/gsf.h>

#include <memory>

namespace {

struct LetGo {
    void operator()(void* object) const { g_object_unref(object); }
};
template <class Object>
std::unique_ptr<Object, LetGo> owned(Object* object) {
    return std::unique_ptr<Object, LetGo>(object);
}

}  // namespace

bool writeCompoundFile(OutputFile& file, const char* streamName, std::string_view stream) {
    const auto memory = owned(gsf_output_memory_new());
    const auto container = owned(gsf_outfile_msole_new(memory.get()));
    const auto content = owned(gsf_outfile_new_child(container.get(), streamName, FALSE));
    const auto* bytes = reinterpret_cast<const guint8*>(stream.data());
    // The stream is closed before its container, because closing the container is what completes
    // the compound file in `memory`.
    if (!gsf_output_write(content.get(), stream.size(), bytes) || !gsf_output_close(content.get()) ||
        !gsf_output_close(GSF_OUTPUT(container.get())))
        return false;
    const guint8* whole = gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory.get()));
    return file.write(std::as_bytes(std::span(whole, static_cast<std::size_t>(gsf_output_size(memory.get())))));
}

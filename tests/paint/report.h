// Reports that are compiled from the text of a definition. They are painted as a picture, or as a list of everything
// that was drawn.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/life.h"
#include "engine/paint/paint.h"
#include "orvex/database.h"
#include "orvex/library.h"
#include "orvex/report.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <string>

// Owns a compiled report and, after retrieve, its database connection. Tests change the report
// through instance and either print it or call painted, which lays it out, records the drawing and
// turns it into text that can be compared.
class CompiledFromText {
public:
    explicit CompiledFromText(const std::string& definition) {
        char16_t error[256];
        handle_ = vxCompile(fromUtf8(definition).c_str(), error, nullptr, nullptr);
        // The instance is initialised only if the compilation gave a handle. A failure throws, so
        // a test never gets a report without an instance.
        if (!handle_ || vxInstanceInit(handle_) != 1) throw std::runtime_error(toUtf8(error));
        findIn("examples");
    }
    ~CompiledFromText() {
        // The report uses the transaction, so it is freed before the connection is closed.
        vxFree(handle_);
        if (transaction_) vxTransDisconnect(transaction_);
    }
    // A copy would free the same handles a second time.
    CompiledFromText(const CompiledFromText&) = delete;
    CompiledFromText& operator=(const CompiledFromText&) = delete;

    // Sets the folder that contains the definitions of nested reports.
    void findIn(const std::string& folder) const {
        const std::u16string name = std::filesystem::path(folder).u16string();
        const char16_t* const folders[] = {name.c_str()};
        vxSetLibrary(handle_, folders, 1);
    }

    static std::string contentOf(const std::filesystem::path& path) {
        std::ifstream file(path);
        // Reads the file with its spaces and line breaks. A file that cannot be opened gives an
        // empty string.
        return {std::istreambuf_iterator<char>(file), {}};
    }

    VX_INSTANCE& instance() const { return *findInstance(handle_); }

    void retrieve(const std::string& database, double argument) {
        transaction_ = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
        vxSetTrans(handle_, transaction_);
        // These structures hold pointers to each other and to the argument, which all last until
        // vxRetrieve returns.
        const VX_ARG_VALUE value = {2, -1, &argument};
        const VX_ARG_VALUES values = {1, &value};
        ASSERT_GT(vxRetrieve(handle_, &values, 0), 0);
    }

    // Lists what was drawn, one object in each line: the kind, the rectangle, and the text or the fill colour.
    static std::string listOf(const Recording& recording) {
        // The kind is used as an index, so the names must be in the order of Recording::Kind.
        static constexpr const char* names[] = {"fill", "shape", "text", "picture"};
        std::ostringstream list;
        for (const Recording::Drawn& drawn : recording.everything()) {
            list << names[static_cast<int>(drawn.kind)] << ' ' << drawn.box.left << ' ' << drawn.box.top << ' '
                 << drawn.box.right << ' ' << drawn.box.bottom << ' ';
            // Colours are hexadecimal. Without the return to std::dec, the next rectangle would be
            // too.
            if (drawn.kind == Recording::Kind::text)
                list << toUtf8(drawn.text);
            else
                list << std::hex << drawn.color << std::dec;
            list << '\n';
        }
        return list.str();
    }
    std::string painted(Size window) const {
        // The layout must come first, as painting relies on the bands being arranged for this
        // window.
        vxLayoutBandsForClient(instance(), window.width, window.height);
        Recording recording({.size = window});
        DeviceContext device(recording);
        vxPaint(instance(), device);
        return listOf(recording);
    }

private:
    VX_HANDLE handle_ = 0, transaction_ = 0;
};

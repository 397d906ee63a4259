/*
 * Compiles a table and optional further text into a report and starts it without a window, so that
 * tests can reach its instance and rows directly. If the text doesn't compile, the constructor
 * throws the compiler's message. The destructor destroys the instance, so references from rows()
 * must not outlive the object.
 */
#pragma once

#include "engine/api/storage/library.h"
#include "engine/compiler/compile.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <stdexcept>
#include <string>

// A report that is closed at the end of its scope.
class Report {
public:
    explicit Report(std::u16string_view table, std::u16string_view rest = u"") {
        const std::u16string text = u"release 10; table(" + std::u16string(table) + u")" + std::u16string(rest);
        CompiledReport compiled = compileText(text);
        if (!compiled.instance) throw std::runtime_error(toUtf8(compiled.error));
        instance_ = &activateReport(std::move(compiled.instance));
        startWithoutWindow(*instance_);
    }
    ~Report() { destroyInstance(*instance_); }
    Report(const Report&) = delete;
    Report& operator=(const Report&) = delete;

    VX_INSTANCE& operator*() const { return *instance_; }
    RowSet& rows() const { return *instance_->rows.set; }
    // The position counts from 0, the column from 1.
    Value value(int position, int column) const {
        return rows().value(rows().rows()[static_cast<std::size_t>(position)], column);
    }

private:
    VX_INSTANCE* instance_;
};

// Handles of ODBC drivers, and the errors that drivers report.
#pragma once

#include "platform/db/db.h"

#include <sql.h>
#include <sqlext.h>

#include <string>

static_assert(sizeof(SQLWCHAR) == sizeof(char16_t));
inline SQLWCHAR* wide(const char16_t* text) { return reinterpret_cast<SQLWCHAR*>(const_cast<char16_t*>(text)); }

// A text in the form in which drivers get it. A single surrogate is replaced with U+FFFD. Otherwise the driver would
// join it with the next character, which may be the closing quote.
class SentText {
public:
    explicit SentText(std::u16string_view text);

    const std::u16string& units() const { return units_; }
    SQLWCHAR* data() const { return units_.empty() ? nullptr : wide(units_.data()); }
    // Makes drivers read the text up to the zero at its end. If a driver gets the length of the text instead, it may
    // read beyond the end of the text. The reason is that it treats each character whose code ends with the byte D8 to
    // DB, such as U+01D8, as half of a surrogate pair.
    static constexpr SQLSMALLINT size() { return SQL_NTS; }

private:
    std::u16string units_;
};

struct Diagnosis {
    int code = foundHere;
    std::string state;  // SQLSTATE of the first record
    std::u16string text;
};
Diagnosis diagnose(SQLSMALLINT kind, SQLHANDLE handle);

struct OdbcError : DatabaseError {
    explicit OdbcError(const Diagnosis& diagnosis)
        : DatabaseError(diagnosis.code, diagnosis.text), state(diagnosis.state) {}
    std::string state;
};

[[noreturn]] void fail(SQLSMALLINT kind, SQLHANDLE handle);

// A connection or a statement of a driver. The destructor frees it.
class OwnedHandle {
public:
    OwnedHandle(SQLSMALLINT kind, SQLHANDLE parent);
    ~OwnedHandle() { SQLFreeHandle(kind_, handle_); }
    OwnedHandle(const OwnedHandle&) = delete;
    OwnedHandle& operator=(const OwnedHandle&) = delete;

    operator SQLHANDLE() const { return handle_; }
    void check(SQLRETURN result) const {
        if (!SQL_SUCCEEDED(result)) fail(kind_, handle_);
    }

private:
    SQLSMALLINT kind_;
    SQLHANDLE handle_ = nullptr;
};

// Handles of the ODBC drivers, and what a driver says when a call fails.
#pragma once

#include "platform/db/db.h"

#include <sql.h>
#include <sqlext.h>

#include <string>

static_assert(sizeof(SQLWCHAR) == sizeof(char16_t));
inline SQLWCHAR* wide(const char16_t* text) { return reinterpret_cast<SQLWCHAR*>(const_cast<char16_t*>(text)); }

// A text as drivers get it, whatever it is for. Half a surrogate pair would be joined with what stands behind it, and
// take a closing quote along, so U+FFFD stands in its place.
class SentText {
public:
    explicit SentText(std::u16string_view text);

    const std::u16string& units() const { return units_; }
    SQLWCHAR* data() const { return units_.empty() ? nullptr : wide(units_.data()); }
    // Up to the zero behind it. A driver that is told a length may read beyond it: letters whose code ends with D8 to
    // DB are half of a pair to it.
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

// A connection or a statement of the driver, freed with its owner.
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

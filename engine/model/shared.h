// Records that several owners share by count. The count belongs to the record's place in memory, not to its content:
// assigning a record to another leaves both counts as they are, so a value can be replaced under everyone who holds it.
#pragma once

#include <utility>

struct UseCount {
    int value = 0;

    UseCount() = default;
    UseCount(const UseCount&) noexcept {}
    UseCount& operator=(const UseCount&) noexcept { return *this; }
};

// T has a member `mutable UseCount uses`. An empty Shared stands for "not given".
template <class T>
class Shared {
public:
    Shared() noexcept = default;
    explicit Shared(T* record) noexcept : record_(record) {
        if (record_) ++record_->uses.value;
    }
    Shared(const Shared& other) noexcept : Shared(other.record_) {}
    Shared(Shared&& other) noexcept : record_(std::exchange(other.record_, nullptr)) {}
    Shared& operator=(Shared other) noexcept {
        std::swap(record_, other.record_);
        return *this;
    }
    ~Shared() {
        if (record_ && --record_->uses.value == 0) delete record_;
    }

    template <class... Arguments>
    static Shared make(Arguments&&... arguments) {
        return Shared(new T{std::forward<Arguments>(arguments)...});
    }

    T* get() const { return record_; }
    T* operator->() const { return record_; }
    T& operator*() const { return *record_; }
    explicit operator bool() const { return record_ != nullptr; }

    friend bool operator==(const Shared& a, const Shared& b) { return a.record_ == b.record_; }

private:
    T* record_ = nullptr;
};

// Records with several owners. A record counts its owners, and the count does not belong to the value: if one record is
// assigned to another, both counts stay as they are. So a value can be replaced for all its owners at once.
#pragma once

#include <utility>

struct UseCount {
    int value = 0;

    UseCount() = default;
    UseCount(const UseCount&) noexcept {}
    UseCount& operator=(const UseCount&) noexcept { return *this; }
};

// T needs a member `mutable UseCount uses`. An empty Shared means that no value was given.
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

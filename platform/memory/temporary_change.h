// Changes a variable until the end of a block. Then it gets its previous value back, even after an exception.
#pragma once

#include <utility>

template <class Type>
class TemporaryChange {
public:
    TemporaryChange(Type& place, Type value) : place_(place), before_(std::exchange(place, std::move(value))) {}
    ~TemporaryChange() { place_ = std::move(before_); }
    TemporaryChange(const TemporaryChange&) = delete;
    TemporaryChange& operator=(const TemporaryChange&) = delete;

private:
    Type& place_;
    Type before_;
};

// A place that holds another value for a time, and then what it held before, whatever happens meanwhile.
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

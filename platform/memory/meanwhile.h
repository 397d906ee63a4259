// A place that holds another value for a time, and then what it held before, whatever happens meanwhile.
#pragma once

#include <utility>

template <class Type>
class Meanwhile {
public:
    Meanwhile(Type& place, Type value) : place_(place), before_(std::exchange(place, std::move(value))) {}
    ~Meanwhile() { place_ = std::move(before_); }
    Meanwhile(const Meanwhile&) = delete;
    Meanwhile& operator=(const Meanwhile&) = delete;

private:
    Type& place_;
    Type before_;
};

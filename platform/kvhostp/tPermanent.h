#pragma once

// Holds a static object that is never destroyed, because other static objects and other threads may use it
// until the process is gone.
template <class T>
union tPermanent {
    T object{};
    constexpr ~tPermanent() {}

    constexpr T& operator*() { return object; }
    constexpr T* operator->() { return &object; }
    constexpr const T& operator*() const { return object; }
};

#pragma once

#include <utility>

namespace nSylRLP100 {

// Holds an object that stands as long as the module is loaded, where operations in every room find it.
template <class T>
class tModuleWide {
  public:
    template <class... Arguments>
    explicit tModuleWide(Arguments&&... arguments) : object_(std::forward<Arguments>(arguments)...) {}
    ~tModuleWide() { current_ = outer_; }
    tModuleWide(const tModuleWide&) = delete;
    tModuleWide& operator=(const tModuleWide&) = delete;

    static T* get() { return current_; }  // null: the module is not loaded

  private:
    static inline T* current_ = nullptr;

    T object_;
    T* const outer_ = std::exchange(current_, &object_);
};

}  // namespace nSylRLP100

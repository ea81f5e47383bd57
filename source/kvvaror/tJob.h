#pragma once

namespace nSylR100 {

// A lambda that is lent to a function for the time of its call. Unlike a std::function it takes no memory, so
// handing it over cannot fail while something is held. Only for parameters: it does not keep the lambda.
template <class... Arguments>
class tJob {
  public:
    template <class Lambda>
    tJob(const Lambda& lambda)
        : lambda_(&lambda), call_([](const void* lent, Arguments... arguments) {
              (*static_cast<const Lambda*>(lent))(arguments...);
          }) {}

    void operator()(Arguments... arguments) const { call_(lambda_, arguments...); }

  private:
    const void* lambda_;
    void (*call_)(const void*, Arguments...);
};

}  // namespace nSylR100

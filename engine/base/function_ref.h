// A callable lent for the length of a call: no allocation, no ownership.
#pragma once

#include <memory>
#include <type_traits>
#include <utility>

template <class Signature>
class FunctionRef;

template <class Returned, class... Args>
class FunctionRef<Returned(Args...)> {
public:
    template <class Callable>
        requires(!std::is_same_v<std::remove_cvref_t<Callable>, FunctionRef> &&
                 std::is_invocable_r_v<Returned, Callable&, Args...>)
    FunctionRef(Callable&& callable) // NOLINT: made from any callable on purpose
        : object_((void*)std::addressof(callable)), // a plain function's address, too, which only this cast turns
          call_([](void* object, Args... args) -> Returned {
              return (*(std::add_pointer_t<Callable>)object)(std::forward<Args>(args)...);
          }) {}

    Returned operator()(Args... args) const { return call_(object_, std::forward<Args>(args)...); }

private:
    void* object_;
    Returned (*call_)(void*, Args...);
};

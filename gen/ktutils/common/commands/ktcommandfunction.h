/*
 * Turns C++ callables into functions that the command language can call. Bind deduces the
 * parameter types of a member function or lambda and wraps it in a BoundFunction. On a call,
 * Invoke reads each parameter from the argument list, runs the body and makes a handle of what it
 * returns. The kind of that result follows from the return type alone, so it can be asked without
 * a call. PublishFunction does all this binding only for a name that the running query asks for.
 */
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <tuple>
#include <type_traits>

#include "common/commands/ktcommandargs.h"
#include "common/commands/ktcommandelt.h"
#include "common/errors/kterror.h"

/// A published function. KTObject::PublishFunction makes one of a member function or a lambda; one that is handed to
/// PublishObj must be a static instance.
class KTCommandFNClass : public PublishTable {
public:
    virtual ~KTCommandFNClass() = default;

    int getNdims() const override { return 0; }
    void Resolve(KTCommandElt& result, KTObject* fnOwner, const char* argText, void* publisherData) const override;
    virtual ktResultKind GetResultKind() const { return ktResultKind::kUnknown; }

    /// The body: fills `result`, or leaves it empty, and returns it.
    virtual KTCommandElt& Invoke(KTCommandElt& result, KTCommandArgList& call) const = 0;

private:
    int TypeCode() const override { return kTypeFunction; }
    // The function is its own container and its own value. A handle therefore points at this
    // object, which must live as long as the handle does.
    void* Cell(int, int) const override { return const_cast<KTCommandFNClass*>(this); }
};

// The machinery behind PublishFunction; its rules stand in ktcommand.h.
namespace command_binding {

template <class T>
inline constexpr bool kIsOptional = false;
template <class T>
inline constexpr bool kIsOptional<std::optional<T>> = true;

// Positions count from 1. Only an optional parameter looks at nargs(): at position 3 of a call
// with two arguments it gives nullopt and never touches call[3]. When the argument is there, its
// inner type is read in the same way.
template <class T>
T ReadArgument(const KTCommandArgList& call, int position) {
    if constexpr (kIsOptional<T>) {
        if (position > call.nargs()) return std::nullopt;
        return ReadArgument<typename T::value_type>(call, position);
    } else if constexpr (std::is_arithmetic_v<T>) {
        return call[position].operator T();
    } else {
        return T(call[position].to_charp());
    }
}

// The order of the branches decides about ownership. Pointers to objects and objects returned by
// reference give a handle that refers to them; an object returned by value is no lvalue, so it
// falls through to the last branch and is owned. A null pointer or an empty optional gives the
// empty handle.
template <class Result>
KTCommandElt ToElement(Result&& result) {
    using T = std::remove_cvref_t<Result>;
    if constexpr (std::is_same_v<T, KTCommandElt>) {
        return std::forward<Result>(result);
    } else if constexpr (kIsOptional<T>) {
        return result ? ToElement(*std::forward<Result>(result)) : KTCommandElt();
    } else if constexpr (std::is_convertible_v<T, KTObject*>) {
        return result ? KTCommandEltRef(*result) : KTCommandElt();
    } else if constexpr (std::is_base_of_v<KTObject, T> && std::is_lvalue_reference_v<Result>) {
        return KTCommandEltRef(result);
    } else if constexpr (AnyText<T>) {
        return MakeCommandElt(KTString(TextView(result)));
    } else {
        return MakeCommandElt(std::forward<Result>(result));
    }
}

/// What ToElement makes of a result, and CallWith of none.
template <class Result>
constexpr ktResultKind KindOfResult() {
    using T = std::remove_cvref_t<Result>;
    // These branches must stay in step with ToElement. An optional or a pointer reports the kind
    // of its content, although a call may still give the empty handle.
    if constexpr (std::is_void_v<T>)
        return ktResultKind::kNothing;
    else if constexpr (std::is_same_v<T, KTCommandElt>)
        return ktResultKind::kUnknown;
    else if constexpr (kIsOptional<T>)
        return KindOfResult<typename T::value_type>();
    else if constexpr (std::is_convertible_v<T, KTObject*> ||
                       (std::is_base_of_v<KTObject, T> && std::is_lvalue_reference_v<Result>))
        return ktResultKind::kReference;
    else
        return ktResultKind::kCopy;
}

// The arguments are passed on as lvalues, so a body may take them by non-const reference. The
// unnamed result goes straight into ToElement, which keeps the difference between a reference and
// a value.
template <class Body, class... Arguments>
KTCommandElt CallWith(const Body& body, Arguments&... arguments) {
    if constexpr (std::is_void_v<decltype(body(arguments...))>) {
        body(arguments...);
        return {};
    } else {
        return ToElement(body(arguments...));
    }
}

template <class Body, class... Parameters>
class BoundFunction final : public KTCommandFNClass {
public:
    explicit BoundFunction(Body body) : body_(std::move(body)) {}

    KTCommandElt& Invoke(KTCommandElt& result, KTCommandArgList& call) const override {
        // A body with a KTCommandArgList parameter gets the list itself as its single argument,
        // and nothing is converted beforehand.
        if constexpr ((std::is_same_v<Parameters, KTCommandArgList> || ...)) {
            result = CallWith(body_, call);
        } else {
            auto arguments = ReadArguments(call, std::index_sequence_for<Parameters...>());
            // Reading an argument may record an error. Then the body does not run, and `result`
            // stays as the caller passed it.
            if (!error) result = std::apply([this](auto&... values) { return CallWith(body_, values...); }, arguments);
        }
        return result;
    }
    ktResultKind GetResultKind() const override {
        return KindOfResult<std::invoke_result_t<const Body&, Parameters&...>>();
    }

private:
    template <std::size_t... kOffsets>
    static auto ReadArguments([[maybe_unused]] const KTCommandArgList& call, std::index_sequence<kOffsets...>) {
        // The offsets 0 and 1 of two parameters become the positions 1 and 2. The braces guarantee
        // that the arguments are read from left to right.
        return std::tuple<Parameters...>{ReadArgument<Parameters>(call, kOffsets + 1)...};
    }

    // Invoke uses it as const, so a mutable lambda does not compile here.
    Body body_;
};

/// The class and the parameters of a member function; a lambda is taken by its operator().
template <class Member>
struct Signature;
template <class Result, class C, class... Parameters, bool kNoexcept>
struct Signature<Result (C::*)(Parameters...) noexcept(kNoexcept)> {
    using Class = C;
    // Without references and const the arguments can be stored as values: a `const KTString&`
    // parameter is read into a KTString.
    template <class Body>
    using Bound = BoundFunction<Body, std::remove_cvref_t<Parameters>...>;
};
template <class Result, class C, class... Parameters, bool kNoexcept>
struct Signature<Result (C::*)(Parameters...) const noexcept(kNoexcept)> : Signature<Result (C::*)(Parameters...)> {};

template <class Function>
std::shared_ptr<const KTCommandFNClass> Bind(KTObject& object, Function function) {
    if constexpr (std::is_member_function_pointer_v<Function>) {
        // The cast throws std::bad_cast when the object is not of the member's class. The body
        // keeps a bare pointer, so the function must not be called after the object is gone.
        auto body = std::bind_front(function, &dynamic_cast<typename Signature<Function>::Class&>(object));
        return std::make_shared<typename Signature<Function>::template Bound<decltype(body)>>(std::move(body));
    } else {
        using Bound = typename Signature<decltype(&Function::operator())>::template Bound<Function>;
        return std::make_shared<Bound>(std::move(function));
    }
}

}  // namespace command_binding

template <class Function>
void KTObject::PublishFunction(const char* name, Function function, const char* description) {
    // This test also guards PublishSharedFunction, which uses the running query without checking
    // that there is one.
    if (IsAskedFor(name)) PublishSharedFunction(name, command_binding::Bind(*this, std::move(function)), description);
}

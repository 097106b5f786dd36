#pragma once

#include <climits>
#include <functional>
#include <memory>
#include <tuple>

/// The handler stays connected as long as somebody keeps this.
using SignalConnection = std::shared_ptr<void>;

/// The part of all signals that does not depend on what they carry.
class SignalBase
{
public:
    SignalBase(const SignalBase&) = delete;
    SignalBase& operator=(const SignalBase&) = delete;

protected:
    using Handler = std::function<void(const void* arguments)>;

    SignalBase();
    ~SignalBase();
    SignalConnection ConnectHandler(int group, Handler handler);
    void Call(const void* arguments) const;

private:
    struct Handlers;
    const std::unique_ptr<Handlers> handlers;
};

template <class Signature> class Signal;

/// Something that has happened, told to all who want to know. GUI thread only: raised on another one it is
/// logged and nobody hears of it.
///
/// Handlers run one after another inside the call: those of a group first, the groups in ascending order, and
/// in each the handlers as they were connected. A handler may connect and disconnect others and itself.
template <class... Arguments> class Signal<void(Arguments...)> : public SignalBase
{
public:
    static constexpr int Last = INT_MAX; ///< the group of handlers whose order does not matter

    [[nodiscard]] SignalConnection Connect(std::function<void(Arguments...)> handler, int group = Last)
    {
        return ConnectHandler(group, [handler = std::move(handler)](const void* arguments) {
            std::apply(handler, *static_cast<const Values*>(arguments));
        });
    }

    /// `Connect(this, &SessionController::HandleLoopMode)`. The connection must not outlive the object.
    template <class Object, class... Parameters> [[nodiscard]] SignalConnection
    Connect(Object* object, void (Object::*handler)(Parameters...), int group = Last)
    {
        return Connect([=](Arguments... arguments) { (object->*handler)(arguments...); }, group);
    }

    void operator()(const std::remove_reference_t<Arguments>&... arguments) const
    {
        const Values values(arguments...);
        Call(&values);
    }

private:
    using Values = std::tuple<const std::remove_reference_t<Arguments>&...>;
};

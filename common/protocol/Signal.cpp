/*
 * Keeps the boost signal behind SignalBase, so that Signal.h needs no boost header, and hands the
 * arguments to the handlers as an untyped pointer.
 */
#include "common/protocol/Signal.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"

#include <boost/signals2/signal.hpp>

struct SignalBase::Handlers {
    boost::signals2::signal<void(const void*)> signal;
};

SignalBase::SignalBase() : handlers(std::make_unique<Handlers>()) {}

SignalBase::~SignalBase() = default;

SignalConnection SignalBase::ConnectHandler(int group, Handler handler)
{
    // Disconnects the handler once the last copy of the pointer is gone.
    return std::make_shared<boost::signals2::scoped_connection>(
        handlers->signal.connect(group, std::move(handler)));
}

void SignalBase::Call(const void* arguments) const
{
    if (CHECK_THAT(IsGuiThread()))
        handlers->signal(arguments);
}

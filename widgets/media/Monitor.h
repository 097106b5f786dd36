#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>
#include <type_traits>
#include <utility>

/// A record that several threads use and wait for. It is reached with the lock only: `record->Do()` holds it
/// to the end of the full expression, so arguments that take work are made before; Lock() holds it as long as
/// what it gives. Who could change the record wakes those who wait.
template <class T> class Monitor
{
public:
    using Milliseconds = std::chrono::duration<double, std::milli>;

    template <class Record> class Handle
    {
    public:
        Handle(const Monitor& monitor, Record& record) : monitor(monitor), record(record), lock(monitor.mutex)
        {
        }
        ~Handle()
        {
            if constexpr (!std::is_const_v<Record>)
                monitor.changed.notify_all();
        }
        Handle(const Handle&) = delete;
        Handle& operator=(const Handle&) = delete;

        Record* operator->() const { return &record; }

        /// Leaves the record to others until it is so, somebody asks for the end, or the time is over.
        template <class Condition>
        void Wait(const std::stop_token& stop, double longest, const Condition& isSo)
        {
            monitor.changed.wait_for(lock, stop, Milliseconds(longest), isSo);
        }

    private:
        const Monitor& monitor;
        Record& record;
        std::unique_lock<std::mutex> lock;
    };

    template <class... Arguments> explicit Monitor(Arguments&&... arguments)
        : record(std::forward<Arguments>(arguments)...)
    {
    }

    Handle<T> Lock() { return {*this, record}; }
    Handle<const T> Lock() const { return {*this, record}; }
    Handle<T> operator->() { return Lock(); }
    Handle<const T> operator->() const { return Lock(); }

    /// For a change beside the record that those who wait look at, too.
    void Wake() { Lock(); }

private:
    mutable std::mutex mutex;
    mutable std::condition_variable_any changed;
    T record;
};

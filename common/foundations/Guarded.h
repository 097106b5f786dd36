#pragma once

#include <mutex>
#include <utility>

/// A record that any thread may use. `record->field` holds the lock to the end of the full expression, so
/// copy texts out and never bind a reference to them; use one record in an expression.
template <class T> class Guarded
{
public:
    class Handle
    {
    public:
        Handle(std::recursive_mutex& mutex, T& value) : lock(mutex), value(&value) {}
        T* operator->() { return value; }
        T& operator*() { return *value; }

    private:
        std::unique_lock<std::recursive_mutex> lock;
        T* value;
    };

    Guarded() = default;
    explicit Guarded(T initial) : value(std::move(initial)) {}

    Handle operator->() { return Handle(mutex, value); }
    Handle Lock() { return Handle(mutex, value); }
    T Copy() const
    {
        const std::lock_guard lock(mutex);
        return value;
    }
    void Set(T changed)
    {
        const std::lock_guard lock(mutex);
        value = std::move(changed);
    }

private:
    mutable std::recursive_mutex mutex;
    T value{};
};

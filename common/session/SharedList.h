#pragma once

#include <memory>
#include <vector>

/// A long list that copies share: copying it costs nothing. It is read like a vector and replaced as a whole.
template <class T> class SharedList
{
public:
    SharedList() = default;
    SharedList(std::vector<T> values) : values(std::make_shared<const std::vector<T>>(std::move(values))) {}

    const std::vector<T>& Get() const
    {
        static const std::vector<T> none;
        return values ? *values : none;
    }
    operator const std::vector<T>&() const { return Get(); }
    const T& operator[](size_t index) const { return Get()[index]; }
    size_t size() const { return Get().size(); }
    bool empty() const { return Get().empty(); }
    auto begin() const { return Get().begin(); }
    auto end() const { return Get().end(); }

private:
    std::shared_ptr<const std::vector<T>> values;
};

#pragma once

#include "common/foundations/Guarded.h"

/// A record of an item that is read while the item is drawn and so has a lock of its own. It is copied with
/// its item; copying never holds two locks. `item.zoomState->ZoomBy(…)`, `item.zoomState.Copy().scale`.
template <class T> class ItemRecord : public Guarded<T>
{
public:
    ItemRecord() = default;
    ItemRecord(const ItemRecord& other) : Guarded<T>(other.Copy()) {}
    ItemRecord& operator=(const ItemRecord& other)
    {
        this->Set(other.Copy());
        return *this;
    }
    ItemRecord& operator=(const T& value)
    {
        this->Set(value);
        return *this;
    }
};

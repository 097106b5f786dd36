#pragma once

class wxWindow;

/// The pen of a tablet over a window: how hard it is pressed, and whether its eraser end is. Without a pen no
/// packet ever comes and the pressure stays 1. GUI thread.
class TabletInterface
{
public:
    TabletInterface() = default;
    ~TabletInterface();
    TabletInterface(const TabletInterface&) = delete;
    TabletInterface& operator=(const TabletInterface&) = delete;

    void Open(wxWindow* window);            ///< the window must outlive this object
    void Feed(float axis, bool fromEraser); ///< the device's pressure, 0 to 1; as the pen's events do

    bool HasPacket() const { return packet; } ///< the pen has moved since ClearPacket
    void ClearPacket() { packet = false; }
    bool IsEraser() const { return eraser; }
    /// 0 to 1; three quarters of the device's range count as 1.
    float GetPressure() const { return pressure; }

private:
    void* widget = nullptr;
    bool packet = false;
    bool eraser = false;
    float pressure = 1;
};

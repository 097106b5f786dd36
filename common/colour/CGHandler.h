#pragma once

#include "common/session/ColourSettings.h"

#include <memory>
#include <mutex>
#include <string>

class QVCGFacade;
struct LutBuffer;

/// The factor of a grading slider: 0 at -1, 1 at 0, and growing exponentially above it.
float SliderValueToFactor(float value);

/// Turns the grading of an item into tables of colours. LutTextures brings the one that the display shaders
/// use to the graphics card; nothing here needs GL.
///
/// The 1-D table holds, for 1024 greys, what happens to each channel by itself: linear-to-log, gamma,
/// contrast, offsets, multipliers, brightness. The 3-D table, with 16 points on each side, holds tint,
/// inversion, saturation, the LUT file and the channel view. The shaders take the 1-D table only: they work
/// out tint, saturation, channel view and inversion themselves, which the 3-D table would apply a second
/// time.
///
/// Setting colours is free. The Update operations make a table anew when something that it depends on has
/// changed since the last time, and cost nothing otherwise, so whoever paints may call them for every frame.
/// Any thread.
class CGHandler
{
public:
    CGHandler();
    ~CGHandler();
    CGHandler(const CGHandler&) = delete;
    CGHandler& operator=(const CGHandler&) = delete;

    /// Makes the first tables. Until then, and for good when this fails, the Update operations do nothing.
    void Init();

    // -- The grading

    void SetColourSettings(const ColourSettings& colours); ///< all but the LUT file

    /// Puts a LUT file into the 3-D table, or takes it out (""). False when the table could not be made. A
    /// file that is missing or no LUT counts as none. Before Init the name is only kept.
    bool SetLut3DFile(const std::string& path);
    std::string GetLut3DFile() const;

    // -- The tables. A grading that is switched off leaves the user's display gamma alone.

    void Update1DLut();
    bool Update3DLut();

    /// Never changed once made; a new table is another object. Null before Init.
    std::shared_ptr<const LutBuffer> Get1DLut() const;
    std::shared_ptr<const LutBuffer> Get3DLut() const;

private:
    const ColourSettings& GetActive() const; ///< with the grading switched off a neutral one
    bool Build1DLut();
    bool Build3DLut();
    bool ConnectLin2Log(bool wanted);
    bool ConnectLutFile(const std::string& path);

    mutable std::mutex lock; ///< of everything below
    const std::unique_ptr<QVCGFacade> graph;
    bool initialised = false;
    bool hasLin2Log = false; ///< in the chain
    ColourSettings current;
    std::shared_ptr<const LutBuffer> lut1D;
    std::shared_ptr<const LutBuffer> lut3D;
};

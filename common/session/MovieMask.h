#pragma once

#include "common/annotations/Geometry.h"

#include <string>
#include <string_view>

/// Both parts are finite and above 0. Any other ratio means "No Mask": it would break the mask of everybody.
bool IsUsableMaskRatio(double width, double height);

/// A black mask over the frame with an opening of some aspect ratio.
class MovieMask
{
public:
    /// The opening's sides, and half the size of the handles in its corners.
    struct Opening {
        float left = 0, right = 0, bottom = 0, top = 0;
        float handleWidth = 0, handleHeight = 0;
    };

    bool IsEnabled() const { return enabled; }
    void SetEnabled(bool value);
    float GetAlpha() const { return alpha; }
    void SetAlpha(float value) { alpha = value; }
    bool GetApplyToAllMovies() const { return applyToAllMovies; }
    void SetApplyToAllMovies(bool value) { applyToAllMovies = value; }
    const std::string& GetName() const { return name; }
    void SetName(std::string value) { name = std::move(value); }
    bool IsMoving() const { return moving; } ///< the user moves it: the handles are drawn
    void SetMoving(bool value) { moving = value; }

    float GetWidth() const { return ratioWidth; }
    float GetHeight() const { return ratioHeight; }
    /// False for a ratio that is not usable: the mask is then disabled, named "No Mask" and 1 by 1. So set
    /// the enabled flag first.
    bool SetRatio(float width, float height);
    float GetScaleFactor() const { return scaleFactor; }
    void SetScaleFactor(float value); ///< 1 is the largest opening that fits, and the most that is taken
    void FitToFrame() { SetScaleFactor(1); }
    float GetCenterX() const { return centreX; }
    float GetCenterY() const { return centreY; }
    void SetCenter(float x, float y); ///< moves the opening back into the frame
    void AlignCentre();

    float GetMovieWidth() const { return movieWidth; }
    float GetMovieHeight() const { return movieHeight; }
    void SetMovieSize(float width, float height);
    /// Height by width of a pixel as it is shown; set before one asks for the opening.
    void SetPixelRatio(float ratio);

    Opening GetOpening() const;
    /// The opening as a flipped or flopped item shows it.
    Opening GetOpening(bool flipped, bool flopped) const;
    bool IsOnBottomLeftCorner(float x, float y) const;
    bool IsOnBottomRightCorner(float x, float y) const;
    bool IsOnTopLeftCorner(float x, float y) const;
    bool IsOnTopRightCorner(float x, float y) const;
    bool IsInside(float x, float y) const;

    /// Never touched: disabled, for one item, 1 by 1, scale 1, centre 0.
    bool IsDefault() const;
    bool operator==(const MovieMask&) const = default;

    /// A text archive, as the preference LastUsedMask keeps one. Reading what is none gives a mask of 2.4:1
    /// in the centre.
    std::string ToText() const;
    static MovieMask FromText(std::string_view text);

    /// The item has not yet taken over the last used mask. Switching its mask on, or choosing the last used
    /// one, does that and clears the flag.
    bool awaitingSavedMask = false;

private:
    Opening RectFor(float width, float height, float scale, float x, float y) const;
    template <class Archive> void Serialize(Archive& archive);

    bool applyToAllMovies = false;
    bool enabled = false;
    bool moving = false;
    float pixelRatio = 1;
    float movieWidth = 0, movieHeight = 0; ///< 0: not known
    float alpha = 1;
    float ratioWidth = 1, ratioHeight = 1;
    float scaleFactor = 1;
    float centreX = 0, centreY = 0;
    std::string name = "No Mask";
};

// The tools over a session without a window: the test says where the pointer is on the screen.
#pragma once

#include "common/foundations/Text.h"
#include "common/graphics/PictureGeometry.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/tools/IMovieWindowDrawHandler.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

/// How the session is looked at.
struct Look {
    const char* name = "";
    PixelSize window{1600, 900};
    bool flip = false, flop = false;
    ZoomState zoom;
    bool is360 = false;
    enum Compare { None, Left, Right, Stacked } compare = None; ///< and where one draws
    float pixelRatio = 1;
};

class ToolSession : public testing::Test
{
protected:
    static constexpr PixelSize media[] = {{1920, 1080}, {1000, 1000}};

    ToolSession()
    {
        *Preferences::GetInstance().operator->() = ApplicationPreferences();
        state.phase = SessionPhase::Live;
        state.ownUserId.Set("key@rooms/me");
        state.playList.AddRemoteMovies({{-1, "a.mov", "hashA", 0}, {-1, "b.mov", "hashB", 1}});
        for (const MovieIndex movie : MovieIndexes{0, 1})
            StoredItem(state.playList, movie).totalFrames = 100;
        state.playList.SetPlayList({0, 1});
        state.currentMovieIndex = 0;
        session.controller->CreateSessionWindow();
        session.view.frame = 5;
        SetLook({});
    }

    void SetLook(const Look& newLook)
    {
        look = newLook;
        const bool compare = look.compare != Look::None;
        session.view.secondaryMedia = compare;
        if (compare)
            LinkItems(state.playList, 0, 1);
        state.leftFrameActive = look.compare != Look::Stacked;
        for (const MovieIndex movie : MovieIndexes{0, 1}) {
            MovieListEntry& entry = StoredItem(state.playList, movie);
            entry.enableFlip = look.flip;
            entry.enableFlop = look.flop;
            entry.zoomState = look.zoom;
        }
        layout = {};
        layout.is360 = look.is360;
        layout.compare = compare;
        layout.stacked = look.compare == Look::Stacked;
        auto view = state.view.Lock();
        view->is360 = look.is360;
        view->compareMode = layout.stacked ? CompareMode_Stacked : CompareMode_SideBySide;
        view->aspectScale = GetAspectScale(look.pixelRatio, 1, 1, 1, layout);
        view->mainExtents = GetFitted(0);
        view->secondExtents = GetFitted(1);
        const PixelRect area = GetArea(0);
        view->viewSize = {float(area.width), float(area.height)};
        view->pictureSize = {area.width / (view->mainExtents.right - view->mainExtents.left),
                             area.height / (view->mainExtents.top - view->mainExtents.bottom)};
    }
    PixelRect GetArea(int pass) const
    {
        const PixelRect area = GetPassArea(pass, look.window, layout);
        return look.is360 ? FitIntoArea(media[0], look.window) : area;
    }
    Extents GetFitted(int pass) const
    {
        const PixelRect area = GetArea(pass);
        const PixelSize size = media[pass];
        return look.is360 ? Extents()
                          : GetViewExtents({area.width, area.height}, {size.width, size.height},
                                           GetAspectScale(look.pixelRatio, 1, 1, 1, layout), false);
    }

    /// The pixel of the window, from its upper left corner, in which the painter shows the stored place.
    QVPoint<float> FindPixel(QVPoint<float> place) const
    {
        const int pass = look.compare > Look::Left ? 1 : 0;
        const PixelRect area = GetArea(pass);
        const Extents view =
            look.zoom.GetShown(look.flip, look.flop, look.is360).GetVisibleRect(GetFitted(pass));
        const float x = look.flip ? 1 - place.x : place.x;
        const float y = look.flop ? 1 - place.y : place.y;
        return {area.x + (x - view.left) / (view.right - view.left) * area.width,
                look.window.height - area.y - (y - view.bottom) / (view.top - view.bottom) * area.height};
    }
    /// What the movie window tells the tools of a pixel.
    PointerEvent At(QVPoint<float> pixel, int modifiers = 0, float pressure = 1)
    {
        const ViewState view = state.view.Copy();
        const WindowMapping mapping{look.window, media[0], view.mainExtents, view.secondExtents};
        if (layout.IsBesideEachOther())
            state.view->pointer = GetPointerFraction(pixel.x, pixel.y, mapping, layout);
        return {MapWindowPoint(pixel.x, pixel.y, mapping, layout), pressure, modifiers};
    }
    PointerEvent On(QVPoint<float> place, int modifiers = 0, float pressure = 1)
    {
        return At(FindPixel(place), modifiers, pressure);
    }
    void Draw(IMovieWindowDrawHandler& tool, const std::vector<QVPoint<float>>& places, int modifiers = 0)
    {
        tool.OnMouseDown(controller, On(places.front(), modifiers));
        for (const QVPoint<float>& place : places)
            tool.OnMouseDrag(controller, On(place, modifiers));
        tool.OnMouseUp(controller, On(places.back(), modifiers));
    }

    /// The lines sent since the last call; object ids are numbered in the order of their appearance.
    std::vector<std::string> TakeLines()
    {
        std::vector<std::string> ids;
        std::vector<std::string> lines = std::exchange(session.communication.lines, {});
        for (std::string& line : lines) {
            for (size_t begin = line.find('"'); begin != std::string::npos;
                 begin = line.find('"', begin + 1)) {
                const size_t end = line.find('"', begin + 1);
                const std::string id = line.substr(begin + 1, end - begin - 1);
                if (id.find(':') == std::string::npos && id.find("%3A") == std::string::npos) {
                    begin = end;
                    continue;
                }
                size_t number = std::find(ids.begin(), ids.end(), id) - ids.begin();
                if (number == ids.size())
                    ids.push_back(id);
                line.replace(begin, id.size() + 2, "#" + std::to_string(number));
            }
        }
        return lines;
    }

    TestHome home;
    HeadlessSession<RecordingCommunication> session{"key@rooms"};
    SessionController& controller = *session.controller;
    SessionState& state = *controller.GetState();
    Look look;
    PictureLayout layout;
};

// Everything that the participants of a session share, as text. Whoever is in step has the same text.
#pragma once

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Text.h"
#include "common/session/SessionState.h"
#include "tests/support/StoredItem.h"

#include <sstream>
#include <string>

/// Numbers with as many decimals as they have when they travel.
class SessionDump : private IDisplayEntryVisitor
{
public:
    explicit SessionDump(SessionState& state)
    {
        const ViewState view = state.view.Copy();
        Line("session", state.subject, state.userData, state.guestsLocked, state.drawingLocked,
             state.exportingEncryptedMediaLocked);
        Line("view", state.currentMovieIndex.load(), view.is360, view.fieldOfView360, view.compareMode,
             view.compareOpacity, view.ghosting, view.stereo.imageConvergence,
             view.stereo.overlayConvergence);
        for (const auto& [userId, participant] : state.participants)
            Line("participant", userId, participant.displayName, participant.drawingColour);
        for (const MovieIndex movie : state.playList.GetPlayList())
            Describe(state.playList.GetEntry(movie));
        for (const PlaylistGroup& group : state.playList.GetGroups()) {
            text << "group " << group.name;
            for (const MovieIndex movie : group.movieIndexes)
                text << ' ' << movie;
            text << '\n';
        }
        const LockedStore store = state.GetDisplayStore();
        for (const MovieIndex movie : store->GetAnnotatedMovies())
            for (const int frame : store->GetDrawingFrames(movie))
                for (const IDisplayEntry* const entry : store->GetFrameEntries(movie, frame))
                    entry->Accept(*this);
    }

    std::string GetText() const { return text.str(); }

private:
    template <class... Values> void Line(const char* name, const Values&... values)
    {
        text << name;
        (Add(values), ...);
        text << '\n';
    }
    void Add(float value) { text << ' ' << FormatFixed(value, 6); }
    template <class Value> void Add(const Value& value) { text << ' ' << value; }

    void Describe(const MovieListEntry& item)
    {
        const ColourSettings& c = item.colourSettings;
        const MovieMask mask = item.movieMask.Copy();
        const AspectRatioModifiers aspect = item.aspectRatioModifiers.Copy();
        const ZoomState zoom = item.zoomState.Copy();
        Line("item", item.movieIndex, item.fileName, item.hash, item.fullHash, item.sequenceCrc,
             item.linkedHash, item.userData, item.uploaded, item.lastDisplayedFrame);
        for (const std::string& userId : item.usersWhoHaveLocatedThis)
            Line("  located", userId);
        Line("  colours", c.colourRange, c.linearToLog, c.applyColourGradingChangesToAllMovies, c.offsetAll,
             c.offsetRed, c.offsetGreen, c.offsetBlue, c.multiplierRed, c.multiplierGreen, c.multiplierBlue,
             c.saturation, c.tint, c.invert, c.brightness, c.gamma, c.contrast, c.enabled, c.activeChannels);
        Line("  mask", mask.GetApplyToAllMovies(), mask.IsEnabled(), mask.GetAlpha(), mask.GetWidth(),
             mask.GetHeight(), mask.GetScaleFactor(), mask.GetCenterX(), mask.GetCenterY());
        Line("  aspect", aspect.enabled, aspect.sourceWidth, aspect.sourceHeight, aspect.targetWidth,
             aspect.targetHeight);
        Line("  zoom", zoom.scale, zoom.centreX, zoom.centreY);
        Line("  play", item.inFrame, item.outFrame, item.playOnlyRange, item.inHandle, item.outHandle,
             item.playbackRate, item.enableFlip, item.enableFlop, item.cameraPitch, item.cameraYaw);
    }

    void Begin(const char* kind, const IDisplayEntry& entry)
    {
        text << kind << ' ' << entry.place.movieIndex << ' ' << entry.place.frame << ' ' << entry.objectId
             << ' ' << entry.userName << " [" << entry.linkId << "] ";
        const DrawingCamera& camera = entry.camera;
        if (camera.IsFlat())
            text << "flat";
        else
            text << FormatFixed(camera.pitch, 3) << ' ' << FormatFixed(camera.yaw, 3) << ' ' << camera.fov;
    }
    void Visit(const ArrowDisplayEntry& arrow) override
    {
        Begin("arrow", arrow);
        Line("", arrow.box.x1, arrow.box.y1, arrow.box.x2, arrow.box.y2, arrow.colour, arrow.flags);
    }
    void Visit(const CircleDisplayEntry& circle) override
    {
        Begin("circle", circle);
        Line("", circle.box.x1, circle.box.y1, circle.box.x2, circle.box.y2, circle.colour);
    }
    void Visit(const LineDisplayEntry& line) override
    {
        Begin("line", line);
        text << ' ' << line.colour;
        AddPoints(line);
    }
    void Visit(const EraseDisplayEntry& line) override
    {
        Begin("eraser", line);
        AddPoints(line);
    }
    /// A point on the one before it is left out: it changes nothing that anybody sees.
    void AddPoints(const LineDisplayEntry& line)
    {
        text << ' ' << FormatFixed(line.width, 3);
        std::string last;
        for (const StrokePoint& point : line.GetPoints()) {
            const std::string next = ' ' + FormatFixed(point.x, 3) + ',' + FormatFixed(point.y, 3) + ',' +
                                     FormatFixed(point.pressure, 2);
            if (next != last)
                text << next;
            last = next;
        }
        text << '\n';
    }
    void Visit(const TextDisplayEntry& note) override
    {
        Begin("note", note);
        Line("", note.box.x1, note.box.y1, note.box.x2, note.box.y2, note.boxColour, note.textColour,
             note.GetText());
    }

    std::ostringstream text;
};

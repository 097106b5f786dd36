#pragma once

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Text.h"
#include "common/session/SessionSnapshot.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <typeinfo>
#include <vector>

/// What a session file has to keep of a session, as lines that can be compared. It is made from the records
/// alone, so a field that the writer forgets shows as a difference. Items are named, since they get new
/// numbers.
class SavedRecords
{
public:
    static std::vector<std::string> Of(const SessionSnapshot& session)
    {
        SavedRecords records(session);
        std::sort(records.lines.begin(), records.lines.end());
        return records.lines;
    }

private:
    explicit SavedRecords(const SessionSnapshot& session) : session(session)
    {
        const auto& stereo = session.stereo;
        Add("session", session.userData, session.chatText, session.annotations.GetSessionMarker().text);
        Add("stereo", stereo.enabled, int(stereo.inputLayout), int(stereo.outputLayout),
            int(stereo.aspectRatio), stereo.settings.imageConvergence, stereo.settings.overlayConvergence,
            int(stereo.settings.eyes));
        for (const PlaylistGroup& group : session.groups) {
            Add("group", group.name);
            for (size_t place = 0; place < group.movieIndexes.size(); ++place)
                Add("member", group.name, place, GetName(group.movieIndexes[place]));
        }
        for (const MovieListEntry& item : session.movies) {
            AddItem(item);
            AddAnnotations(item);
        }
    }

    template <class... Values> void Add(const Values&... values)
    {
        std::ostringstream line;
        line.precision(4); // files keep six digits
        ((line << values << '|'), ...);
        lines.push_back(line.str());
    }

    std::string GetName(MovieIndex movie) const
    {
        const auto found = std::ranges::find(session.movies, movie, &MovieListEntry::movieIndex);
        return found == session.movies.end() ? "?" : found->fileName;
    }

    void AddItem(const MovieListEntry& item)
    {
        const std::string& name = item.fileName;
        const ZoomState zoom = item.zoomState.Copy();
        const AspectRatioModifiers ratio = item.aspectRatioModifiers.Copy();
        const MovieMask mask = item.movieMask.Copy();
        const ColourSettings& colours = item.colourSettings;
        Add(name, "source", item.hash, item.linkedHash, item.userData, item.trackerIds.ftrackAssetVersionId,
            item.transferAccount->url.ToString());
        Add(name, "playing", item.lastDisplayedFrame, item.playbackRate, item.inHandle, item.outHandle);
        if (item.outFrame > 0)
            Add(name, "range", item.inFrame, item.outFrame, item.playOnlyRange);
        Add(name, "view", item.enableFlip, item.enableFlop, zoom.scale, zoom.centreX, zoom.centreY,
            ratio.sourceWidth, ratio.sourceHeight, ratio.targetWidth, ratio.targetHeight,
            ratio.applyToAllMovies);
        if (mask.IsEnabled())
            Add(name, "mask", mask.GetWidth(), mask.GetHeight(), mask.GetAlpha(), mask.GetCenterX(),
                mask.GetCenterY(), mask.GetApplyToAllMovies());
        Add(name, "colours", colours.lutPath, int(colours.colourRange), colours.linearToLog,
            colours.applyColourGradingLUTToAllMovies, colours.applyColourGradingChangesToAllMovies,
            colours.offsetAll, colours.offsetRed, colours.offsetGreen, colours.offsetBlue,
            colours.multiplierRed, colours.multiplierGreen, colours.multiplierBlue, colours.saturation,
            colours.tint, colours.invert, colours.brightness, colours.gamma, colours.contrast,
            colours.enabled, int(colours.activeChannels), item.ocioLook);
    }

    void AddAnnotations(const MovieListEntry& item)
    {
        const DisplayStore& store = session.annotations;
        Add(item.fileName, "note", store.GetMovieMarkerText(item.movieIndex));
        for (const int frame : store.GetMarkedFrames(item.movieIndex)) {
            Add(item.fileName, frame, store.GetFrameMarkerText(item.movieIndex, frame));
            for (const IDisplayEntry* entry : store.GetFrameEntries(item.movieIndex, frame))
                AddDrawing(item.fileName + FormatText(" %d ", frame) + entry->objectId, *entry);
        }
    }

    void AddDrawing(const std::string& name, const IDisplayEntry& entry)
    {
        const auto box = [](const QVBox2<float>& b) {
            return FormatText("%g %g %g %g", b.x1, b.y1, b.x2, b.y2);
        };
        Add(name, typeid(entry).name(), entry.linkId, entry.camera.pitch, entry.camera.yaw, entry.camera.fov);
        if (const auto* arrow = EntryAs<ArrowDisplayEntry>(&entry))
            Add(name, box(arrow->box), arrow->colour, arrow->flags);
        if (const auto* circle = EntryAs<CircleDisplayEntry>(&entry))
            Add(name, box(circle->box), circle->colour);
        if (const auto* note = EntryAs<TextDisplayEntry>(&entry))
            Add(name, box(note->box), note->boxColour, note->textColour & 0xffffff, note->GetText());
        if (const auto* stroke = EntryAs<LineDisplayEntry>(&entry)) {
            Add(name, stroke->colour, stroke->width);
            for (const StrokePoint& point : stroke->GetPoints())
                Add(name, "point", point.x, point.y, point.pressure);
        }
    }

    const SessionSnapshot& session;
    std::vector<std::string> lines;
};

#pragma once

#include "common/session/MovieListEntry.h"
#include "common/shotgrid/ShotgunNetwork.h"
#include "common/shotgrid/ShotgunRecords.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <optional>
#include <set>
#include <vector>

class ResizebleStaticBitmap;
class SessionState;
class ShotgunSessionMedia;
class wxChoice;
class wxTextCtrl;

/// Makes a new Version of one of the session's items, and links the item to it.
class ShotgunCreateVersion : public QuorvaneDialog
{
public:
    ShotgunCreateVersion(wxWindow* parent, const SessionState& state, ShotgunSessionMedia& media);

    void ShowInstance(const MovieListEntry& item, std::vector<ShotgunProject> offered);
    void OnLoggedOut();

private:
    void EnableCreate();
    void OnCreate();
    /// Without an id ShotGrid has not answered, and may have created it.
    void OnVersionCreated(const MovieListEntry& item, int projectId, std::optional<int> versionId);
    bool IsInSession(const MovieListEntry& item) const;

    const SessionState& state;
    ShotgunSessionMedia& media;
    MovieListEntry shownItem;
    std::vector<ShotgunProject> projects;
    std::set<MovieIndex> awaitedMovies; ///< whose Version has been asked for
    ShotgunNetwork network{ShotgunPriority::Browser};

    ResizebleStaticBitmap* thumbnail;
    wxChoice* projectChoice;
    wxTextCtrl *nameText, *descriptionText;
    wxButton* createButton;
};

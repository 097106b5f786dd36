#pragma once

#include "common/operations/ISessionPrompts.h"

class SessionFrame;
class wxTopLevelWindow;
class wxWindow;

/// The session's questions to the user, as dialogs over the session window.
class WidgetsSessionState : public ISessionPrompts
{
public:
    explicit WidgetsSessionState(SessionFrame& frame) : frame(frame) {}

    void ShowMessage(const std::string& message, const std::string& header) override;
    LocateBehaviour AskLocateBehaviour() override;
    bool ChooseSearchFolder(std::string& folder) override;
    std::string AskForMovieFile(const MovieListEntry& entry, std::string& folder) override;
    DifferentContent ConfirmDifferentContent(const MovieListEntry& entry, bool downloaded,
                                             bool mayBeNew) override;
    void ShowAddMediaFeedback(const std::vector<std::string>& present,
                              const std::vector<std::string>& notAdded) override;
    void ReportMissingScript(const std::string& name) override;

private:
    SessionFrame& frame;
};

/// Of file dialogs: all media that the program reads, then all files.
std::string GetMediaFilter();

/// The parent for a box. A box brings its parent to the front: the session window would hide the media
/// manager that the user is working in.
wxWindow* GetWindowInUse(SessionFrame& frame);

/// The window is shown, but the user cannot see it: the session window covers each smaller one as soon as it
/// is clicked, unless that stays on top.
bool IsOutOfSight(const wxTopLevelWindow& window, const wxTopLevelWindow& frame);

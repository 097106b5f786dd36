#pragma once

#include "common/operations/IMoviePlayer.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"

/// The view while there is no window: it shows nothing, and the user says no to everything. Programs without
/// windows derive their own from it.
class NoView : public ISessionView, public IMoviePlayer, public ISessionPrompts
{
public:
    void OnSessionChange(SessionChange) override {}
    int GetCurrentFrame() const override { return 0; }
    bool IsLooping() const override { return false; }
    void SetLooping(bool) override {}
    bool HasSecondaryMedia() const override { return false; }
    void OnFrameChanged(MovieIndex, int, bool) override {}
    void OnMovieRemoved(MovieIndex) override {}
    void FinaliseSessionSetup(const std::string&) override {}
    void OnReviewClosed() override {}
    void OnSessionTerminated() override {}
    void RunLoginDialog(const std::string&) override {}
    void EndLoginDialog(LoginEnd) override {}
    void ShowSessionWindow() override {}
    void HideSessionWindow() override {}
    bool IsWindowShown() const override { return false; }
    ISessionPrompts& Prompts() override { return *this; }
    float GetPlaybackSpeed() const override { return 0; }
    bool IsMediaOpen() const override { return false; }
    std::string DescribeTrouble() const override { return ""; }
    int GetFrameCount() const override { return 0; }
    void AddMovies(const std::vector<std::string>&, const std::string&) override {}
    void FinishAddingMovies() override {}
    bool OpenSessionFile(const std::string&) override { return false; }
    IMoviePlayer& Player() override { return *this; }
    IBusyBox& BusyBox() override;
    void SetStatusMessage(const std::string&, int, int, int) override {}
    void StartLocateMoviesThread(const std::string&, bool) override {}
    void OnEncryptedMediaWithdrawn() override {}

    void OpenMovieInWindow(const std::string&, int) override {}
    void ReloadCurrentMovie() override {}
    void ApplyPlayState(float, int) override {}
    void Rest(float) override {}
    bool IsHeldUp() const override { return false; }
    void DeleteMovieTextures() override {}
    void RefreshAnnotationViews() override {}
    std::unique_ptr<IFrameWriter> OpenFrameWriter(MovieIndex) override { return nullptr; }

    void ShowMessage(const std::string&, const std::string&) override {}
    LocateBehaviour AskLocateBehaviour() override { return LocateBehaviour::Cancelled; }
    bool ChooseSearchFolder(std::string&) override { return false; }
    std::string AskForMovieFile(const MovieListEntry&, std::string&) override { return ""; }
    DifferentContent ConfirmDifferentContent(const MovieListEntry&, bool, bool) override
    {
        return DifferentContent::Refused;
    }
    void ShowAddMediaFeedback(const std::vector<std::string>&, const std::vector<std::string>&) override {}
    void ReportMissingScript(const std::string&) override {}
};

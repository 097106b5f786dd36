#pragma once

#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

class SessionController;

/// The text at the bottom of the session window. Any thread.
class StatusTextOperations
{
public:
    struct Rgb {
        int red, green, blue;
    };

    explicit StatusTextOperations(SessionController& controller);

    /// For five seconds, or until another persistent one; an empty persistent one ends it.
    void SetStatusText(const std::string& text, Rgb colour = {0, 128, 0}, bool persistent = false);
    /// Shows what is to be said now: the texts above, else what is wrong with the session.
    void RefreshStatusText();

    using FingerprintAndName = std::pair<std::string, std::string>;
    /// Many items come in portions: those that the shown text tells of are counted with the new ones.
    void AnnounceNewMedia(const std::set<FingerprintAndName>& media);
    void AnnounceLocatedMedia(const std::vector<std::string>& paths);

    /// Shows the text until the next refresh.
    void UpdateStatusMessageControl(const std::string& text, int red, int green, int blue);

private:
    struct StatusText {
        std::string text;
        Rgb colour{0, 0, 0};
    };
    StatusText GetCurrentText();
    StatusText DescribeSession() const;

    SessionController& controller;
    std::mutex mutex;
    StatusText timedText, persistentText;
    double timedUntil = 0;                 ///< Stopwatch::NowMs
    std::set<FingerprintAndName> newMedia; ///< that the timed text tells of
    bool emptyShown = false;
};

#pragma once

#include <wx/textctrl.h>
#include <wx/timer.h>

#include <functional>
#include <string>

/// Shows a chat log (ChatLog.h): headers in grey, messages in the colour of text. A long log comes in
/// portions, so that the program goes on answering.
class ChatView : public wxTextCtrl
{
public:
    ChatView(wxWindow* parent, int id, const wxSize& size, std::function<const std::string&()> getLog);
    ~ChatView() override;

    /// The log may have grown or been replaced. Quick, however often it is called.
    void FollowLog();

private:
    void ShowNextPortion();
    void KeepAtEnd();

    const std::function<const std::string&()> getLog;
    std::string shown; ///< the part of the log that is in the view
    bool followsEnd = true;
    double lastPlace = 0; ///< of the scroll bar
    wxTimer timer;
};

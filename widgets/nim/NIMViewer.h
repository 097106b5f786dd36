#pragma once

#include "common/nim/NIMRecord.h"
#include "widgets/nim/NimDialog.h"

#include <map>

class NIMReviewListGrid;
class SessionController;
struct NIMReply;

/// The browser of NIM: from the user's jobs down to the dailies of a task, which are added to the session
/// from here.
class NIMViewer : public NimDialog
{
public:
    NIMViewer(wxWindow* parent, NIMClient& client, SessionController& controller);

    void ShowBrowser(); ///< at the jobs
    void UpdateGrid();  ///< the playlist or the user's rights have changed

private:
    void OnUserIDReceived() override;
    void ShowLevel(NimLevel entered);
    void ShowRecords(std::vector<NIMRecord> records);
    void ShowProblem(bool show);
    void OnJobsReply(const NIMReply& reply);
    void OnListReply(const NIMReply& reply);
    void OpenRow(int row);
    void AddDaily(const NIMRecord& daily);

    SessionController& controller;
    NIMReviewListGrid* grid;
    wxStaticText* problem;
    wxButton* back;
    NimLevel level = NimLevel::Jobs;
    std::map<NimLevel, int> ownerIds; ///< for each level, the id of the record whose list it is
};

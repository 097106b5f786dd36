#include "common/operations/NoView.h"

#include "common/foundations/IBusyBox.h"

namespace
{

/// Nobody is kept waiting.
class NoBusyBox : public IBusyBox
{
public:
    void Show(int, const std::string&) override {}
    void Close() override {}
    void Abort(const std::string& message, const std::string& header, int) override
    {
        pending = {message, header};
    }
    void ShowConnectionFailure(int, const std::string&) override {}
    void ShowMessage(const std::string&, const std::string&) override {}
    bool IsShowing() const override { return false; }
    Failure GetPendingFailure() const override { return pending; }
    void ClearPendingFailure() override { pending = {}; }

private:
    Failure pending;
};

} // namespace

IBusyBox& NoView::BusyBox()
{
    static NoBusyBox box;
    return box;
}

#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

class wxCheckBox;
class wxTextCtrl;

/// The proxy by which the session server is reached. "OK" saves the settings.
class ProxyServerDetails : public QuorvaneDialog
{
public:
    explicit ProxyServerDetails(wxWindow* parent);

private:
    void UpdateControls();
    void Save();

    wxCheckBox* useProxy;
    wxTextCtrl *server, *port;
};

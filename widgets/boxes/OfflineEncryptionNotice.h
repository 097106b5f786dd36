#pragma once

class wxWindow;

/// Tells the user that files which they want encrypted are transferred as they are.
void ShowOfflineEncryptionNotice(wxWindow* parent);

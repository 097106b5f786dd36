#pragma once

class wxWindow;

/// Tells the user that files which they want encrypted are transferred as they are. On line the reason is
/// that the session has no keys.
void ShowOfflineEncryptionNotice(wxWindow* parent, bool isOffline);

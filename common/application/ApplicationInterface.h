#pragma once

#include "common/application/Reports.h"
#include "common/application/SessionLife.h"
#include "common/application/UriHandOff.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/preferences/Preferences.h"

class IApplication;

/// The process-wide object. It holds no behaviour: it owns parts with one job each.
///
/// Made on first use by any thread and never destroyed. Making it starts no thread, opens no window and reads
/// no file.
class ApplicationInterface final
{
public:
    IApplication* application = nullptr; ///< set first at start-up; a test sets a stub
    Preferences& preferences = Preferences::GetInstance();
    Credentials& credentials = preferences.credentials;
    SessionLife session;
    Reports reports;
    TemporaryDownloads temporaryDownloads; ///< GUI thread
    UriListener uriListener;
    UriQueue uris;
};

ApplicationInterface& App();

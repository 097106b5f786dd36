#pragma once

#include <cstdint>
#include <ctime>
#include <string>

/// What starts a user script.
enum TriggerEvent {
    UserTriggeredEvent = 0,      ///< its menu entry; no script is stored with it
    GoingOnlineEvent = 1,        ///< the session has caught up after joining
    ChangedActiveMediaEvent = 2, ///< another media item is shown
    SavedSessionEvent = 3,       ///< the session was saved to a file
    HandleURLEvent = 4,          ///< a URI names the script
    PeriodicEvent = 5
};

/// The media items whose drawings, or whose annotated frames, a script is given.
enum MediaScope { NoMediaFilesScope = 0, CurrentMediaFileScope = 1, AllMediaFilesScope = 2 };

/// An outside program that the user has registered, and when and with what it is started. A plain value;
/// every change goes through the setters, so these rules always hold: the script of a saved session is given
/// all drawings, since the saved file has them, and the periodic time stays within 1 to 59 minutes.
class UserScript
{
public:
    const std::string& GetName() const { return name; }               ///< shown in the menus, matched by URIs
    const std::string& GetCommand() const { return command; }         ///< the program and its first arguments
    const std::string& GetSubMenuName() const { return subMenuName; } ///< within the integrations menu
    bool IsTriggerEventEnabled() const { return triggerEventEnabled; } ///< off: only by menu or URI
    TriggerEvent GetTriggerEvent() const { return triggerEvent; }
    int GetPeriodicTime() const { return periodicTime; }   ///< minutes
    int64_t GetLastRunTime() const { return lastRunTime; } ///< seconds since 1970; -1: never stamped
    bool IsBlocking() const { return blocking; }           ///< the program waits until the script has ended
    bool IncludesPDF() const { return includePDF; }        ///< a PDF of the notes is made for it
    bool IsInIntegrationsMenu() const { return addToIntegrationsMenu; } ///< else in the scripts menu
    MediaScope GetDrawingsScope() const { return drawingsScope; }
    MediaScope GetSaveFramesScope() const { return saveFramesScope; }

    /// Whoever offers the scopes for editing asks first; a locked scope keeps its value.
    bool CanChangeDrawingsScope() const { return !drawingsScopeLocked; }

    void SetName(std::string text) { name = std::move(text); }
    void SetCommand(std::string text) { command = std::move(text); }
    void SetSubMenuName(std::string text) { subMenuName = std::move(text); }
    void SetBlocking(bool value) { blocking = value; }
    void SetIncludePDF(bool value) { includePDF = value; }
    void SetAddToIntegrationsMenu(bool value) { addToIntegrationsMenu = value; }
    void SetPeriodicTime(int minutes); ///< kept to 1 to 59
    void SetTriggerEventEnabled(bool value);
    /// Choosing PeriodicEvent counts as a run, so that the script does not start at once.
    void SetTriggerEvent(TriggerEvent event);
    void SetDrawingsScope(MediaScope scope);
    void SetSaveFramesScope(MediaScope scope) { saveFramesScope = scope; }
    void StampLastRunTime(int64_t time = std::time(nullptr)) { lastRunTime = time; } ///< after a periodic run

    /// The same definition; when it last ran does not count.
    bool operator==(const UserScript& other) const;

private:
    void LockDrawings();

    std::string name, command, subMenuName;
    int64_t lastRunTime = -1;
    int periodicTime = 1;
    TriggerEvent triggerEvent = GoingOnlineEvent;
    MediaScope drawingsScope = NoMediaFilesScope;
    MediaScope saveFramesScope = NoMediaFilesScope;
    bool triggerEventEnabled = false;
    bool blocking = false;
    bool includePDF = false;
    bool addToIntegrationsMenu = false;
    bool drawingsScopeLocked = false;
};

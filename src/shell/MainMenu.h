// The menus of the main window: tables of their entries, and what makes controls of them.
//
// An entry names the class of the window that it opens; the registry makes it. An entry's name is
// that of its control and stands in settings files, so it never changes.
#pragma once

#include "framework/controls/ZNMenus.h"
#include "framework/controls/look/ZNImageContainer.h"

// How an entry opens its window.
enum class TOpens {
    Nothing, // the main window has a handler for it
    Dialog,
    Import,   // a dialog whose window code names its settings and the protocol that follows
    Work,     // listed among the work windows
    Report,   // listed among the reports
    ReportOf, // a report of the kind that its report code says; always a new one
    Portal    // none: the entry is the check box of a web portal, the code its TPortal
};

// What must be so before an entry does anything.
enum class TGuard {
    None,
    AllClosed, // all work and report windows
    Eventor,   // the competition is linked to the service
    Oris,
    olEvents,
    OResults,
    EventorArchiv, // linked, and there is an archive to fill
    OrisArchiv,
};

// What follows when the window has closed again; with others than dialogs, when it has opened.
enum class TAfterAction {
    Nothing,
    OpenWK,    // after OK the chosen competition is opened
    RefreshWK, // the open competition may have gone
    MenuState
};

// To be enabled. WKVerz: an open competition, or one that is too damaged for that.
enum class TNeeds { None, WK, WKVerz, Archiv, WKAndArchiv };
enum class TOnlyFor { All, SportIdent, Daze }; // to be seen

struct TMenuAction {
    TOpens Opens = TOpens::Nothing;
    const char* Window = "";
    int Code = 0;
    bool Single = false; // an open one comes to the front instead of a second one
    TGuard Guard = TGuard::None;
    TAfterAction AfterAction = TAfterAction::Nothing;
};

struct TMenuEntry {
    const char* Name; // one that begins with "hd_" is a heading within its group
    const char* Caption;
    const char* Hint = "";
    int Image = 0; // of the menu's list
    TMenuAction Action = {};
    TNeeds Needs = TNeeds::None;
    TOnlyFor OnlyFor = TOnlyFor::All;
};

struct TMenuGroup {
    const char* Caption;
    std::vector<TMenuEntry> Entries;
    const char* Name = ""; // of its control
};
using TMenuColumn = std::vector<TMenuGroup>;

struct TMenu {
    const char* Name;
    const char* Caption;
    const char* Hint;
    int Image; // of imlMenuMain
    const TZNImageList TZNImageModul::*Images;
    TNeeds Needs;
    std::vector<TMenuColumn> Columns;
};

const std::vector<TMenu>& MainMenus(); // of the menu bar, from the left
const TMenu& CfgMenu();                // these two stand in the title bar
const TMenu& HilfeMenu();

// The menus of the main window as tables of their entries. Never change an entry's name: settings
// files contain it.
#pragma once

#include "framework/controls/ZNMenus.h"
#include "framework/controls/look/ZNImageContainer.h"

// What a menu entry opens.
enum class TOpens {
    Nothing, // the main window handles the entry
    Dialog,
    Import,   // an import dialog; the code gives its settings and the protocol that follows
    Work,     // a window in the list of work windows
    Report,   // a window in the list of reports
    ReportOf, // always a new report, of the type that the code gives
    Portal    // nothing: the entry is the check box of a web portal, and the code its TPortal
};

// Condition for running the command of a menu entry.
enum class TGuard {
    None,
    AllClosed, // all work and report windows must be closed
    Eventor,   // the competition must be linked to the service
    Oris,
    olEvents,
    OResults,
    EventorArchiv, // linked, and an archive must be open
    OrisArchiv,
};

// What happens after a dialog has closed, or after another window has opened.
enum class TAfterAction {
    Nothing,
    OpenWK,    // opens the chosen competition after OK
    RefreshWK, // closes the open competition if the dialog has deleted it
    MenuState
};

// Condition for enabling a menu or entry. WKVerz: a competition is open, or too damaged to be
// opened.
enum class TNeeds { None, WK, WKVerz, Archiv, WKAndArchiv };
enum class TOnlyFor { All, SportIdent, Daze }; // punching systems with which the entry is visible

struct TMenuAction {
    TOpens Opens = TOpens::Nothing;
    const char* Window = "";
    int Code = 0;
    bool Single = false; // shows an open window instead of a second one
    TGuard Guard = TGuard::None;
    TAfterAction AfterAction = TAfterAction::Nothing;
};

struct TMenuEntry {
    const char* Name; // a name that begins with "hd_" is a heading within the group
    const char* Caption;
    const char* Hint = "";
    int Image = 0; // index in the menu's image list
    TMenuAction Action = {};
    TNeeds Needs = TNeeds::None;
    TOnlyFor OnlyFor = TOnlyFor::All;
};

struct TMenuGroup {
    const char* Caption;
    std::vector<TMenuEntry> Entries;
    const char* Name = ""; // name of the group's control
};
using TMenuColumn = std::vector<TMenuGroup>;

struct TMenu {
    const char* Name;
    const char* Caption;
    const char* Hint;
    int Image; // index in imlMenuMain
    const TZNImageList TZNImageModul::*Images;
    TNeeds Needs;
    std::vector<TMenuColumn> Columns;
};

const std::vector<TMenu>& MainMenus(); // menus of the menu bar, from left to right
const TMenu& CfgMenu();                // this menu and the next one are in the title bar
const TMenu& HilfeMenu();

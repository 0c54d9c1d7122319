// Windows that follow another window, such as the protocol of an import.
#pragma once

#include "framework/work/WorkServices.h"

#include <span>

struct TFollowUp {
    enum TReopenMode {
        ShowOpenOne,    // shows an open window of this class instead of a new one
        ReplaceOpenOne, // closes the open window first
        OpenAnother     // opens another window of the same class
    };
    int Code; // the number that the requesting window sends
    const char* Window;
    const char* MenuItem; // the new window gets the picture of this menu item
    TReopenMode ReopenMode = ShowOpenOne;
    IFensterListe::TFensterArt Art = IFensterListe::faReport;
};

std::span<const TFollowUp> AllFollowUpWindows();
const TFollowUp* FindFollowUpWindow(int code); // nullptr for an unknown code
// Returns whether the report can be e-mailed, with a file for each club.
bool CanMailReportToClubs(int code);

// Which window follows on which: the protocol of an import, and the checks and overviews that work
// windows offer.
#pragma once

#include "framework/work/WorkServices.h"

#include <span>

struct TFollowUp {
    enum TReopenMode {
        ShowOpenOne,    // one that is open comes to the front
        ReplaceOpenOne, // one that is open closes first, for its contents are another now
        OpenAnother     // further ones open
    };
    int Code; // the number of the window that asks
    const char* Window;
    const char* MenuItem; // gives the picture
    TReopenMode ReopenMode = ShowOpenOne;
    IFensterListe::TFensterArt Art = IFensterListe::faReport;
};

std::span<const TFollowUp> AllFollowUps();
const TFollowUp* FindFollowUp(int code); // null for an unknown code
// Reports with one file for each club, which can be e-mailed.
bool IsMailReport(int code);

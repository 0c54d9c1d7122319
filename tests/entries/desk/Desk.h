// The entry window with two teams of two runners without names.
#pragma once

#include "support/entries/EntryWindow.h"
#include "support/framework/Has.h"

using testing::ElementsAre;

class Desk : public EntryTest {
protected:
    Desk() {
        wk.Daten().ChipSystem = TChipSystem::SportIdent;
        wk.Daten().WriteWKCfg(0);
        const int h21 = AddKat("H21", 2);
        for (const char* ort : {"Altdorf", "Bern"}) {
            const int club = AddClub(ort, "OLG");
            const int team = wk.Add(
                "Teiln",
                {{"StartNr", club}, {"KatNr", h21}, {"ClubNr", club}, {"IstStartgeld", 20.0}});
            for (const int lNr : {1, 2}) {
                wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", lNr}, {"Maennlich", true}});
            }
        }
    }
    int FocusedRunner() const { return window->tvTeilnSt->FocusedValue("IdNr").toInt(); }
};

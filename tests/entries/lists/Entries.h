// Entries with everything that affects fees.
#pragma once

#include "entries/lists/QVRptMldMeldungenBase.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"
#include "support/reports/ExportList.h"

// Altdorf 1 has paid, has an extra runner and two rented cards. Altdorf 2 is out of competition and
// has a rented card. The club Bern has paid 20,00, and Cham has no team.
inline void AddEntries(const Competition& wk) {
    wk.Daten().MietChipPreis = 2.10;
    wk.Daten().SondergeldName = {"Bus", "Essen", "", "", ""};
    wk.Daten().SondergeldPreis = {0.10, 15, 0, 0, 0};
    wk.Daten().WriteWKCfg(0);
    wk.Add("Kat", {{"KatKurz", "H21"},
                   {"KatLang", "Herren"},
                   {"AnzL", 2},
                   {"Xtra2", true},
                   {"StartZ1", 0},
                   {"StartgeldXtra", 5.35}});
    wk.Add("Kat",
           {{"KatKurz", "D21"}, {"KatLang", "Damen"}, {"AnzL", 2}, {"StartZ1", 10 * Zeit::Minute}});
    wk.Add("Kat", {{"KatKurz", "H70"}, {"AnzL", 2}});
    const int adresse = wk.Add("Adress", {{"Name", "Büro"}, {"Ort", "Altdorf"}});
    wk.Add("Club", {{"Ort", "Altdorf"},
                    {"Abk", "OLG"},
                    {"Nat", "SUI"},
                    {"SGAnz1", 3},
                    {"SGAnz2", 2},
                    {"AdressIdNr1", adresse}});
    wk.Add("Club", {{"Ort", "Bern"}, {"SG1", 20}});
    wk.Add("Club", {{"Ort", "Cham"}});

    const auto addTeam = [&](const char* kat, int club, const char* bez, int startNr, double fee,
                             const QStringList& runners) {
        const int team = wk.AddTeam(kat, bez, runners);
        wk.Set("Teiln", team,
               {{"ClubNr", club},
                {"StartNr", startNr},
                {"EntryIdNr", startNr + 100},
                {"IstStartgeld", fee}});
    };
    addTeam("H21", 1, "1", 12, 30.10, {"Meier", "Huber"});
    addTeam("D21", 1, "2", 21, 20.20, {"Moser", "Roth"});
    addTeam("H21", 2, "1", 11, 30.10, {"Graf", "Frei"});
    wk.Set("Teiln", 1, {{"Bezahlt", true}});
    wk.Set("Teiln", 2, {{"AKKen", true}});
    // Huber, the regular runner of leg 2, has a second record as an extra runner.
    wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 201}, {"Xtra", true}, {"Name", "Huber"}});
    wk.Add("TeilnSt", {{"StIdNr", 1},
                       {"LNr", 202},
                       {"Xtra", true},
                       {"Name", "Kunz"},
                       {"ChipNr", 503},
                       {"MietChip", true}});
    wk.Add("TeilnSt", {{"StIdNr", 3}, {"LNr", 201}, {"Xtra", true}});
    wk.Set("TeilnSt", 1, {{"Vorname", "Jan"}, {"Jgg", 2005}, {"ChipNr", 501}, {"MietChip", true}});
    wk.Set("TeilnSt", 4,
           {{"ChipNr", 502},
            {"MietChip", true},
            {"Maennlich", false},
            {"AdressIdNr", wk.Add("Adress", {{"Name", "Roth"}, {"Ort", "Zug"}})}});
}

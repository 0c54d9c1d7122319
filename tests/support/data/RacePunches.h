// Adds radio controls, punches and cards to the teams of AddRace().
//
//     AddRadioControls(wk, "H21", 2, {31, 45});
//     AddPunch(wk, "Altdorf", 2, 31, "41:30");
//     AddPunch(wk, "Altdorf", 2, 999, "58");     // the finish
//     AddCard(wk, "Altdorf2");
#pragma once

#include "support/data/Race.h"

inline int RaceTeam(const Competition& wk, const QString& name) {
    return wk.Find("Teiln", "StBez", name);
}

inline int RaceRunner(const Competition& wk, const QString& name) {
    return wk.Find("TeilnSt", "Name", name);
}

inline void AddRadioControls(const Competition& wk, const QString& katKurz, int lNr,
                             const QList<int>& codes) {
    const int katNr = wk.Find("Kat", "KatKurz", katKurz);
    for (int i = 0; i < codes.size(); ++i) {
        wk.Add("SpKat", {{"KatNr", katNr}, {"LNr", lNr}, {"PNr", i + 1}, {"CodeNr", codes[i]}});
    }
}

// Returns the number of the new record.
inline int AddPunch(const Competition& wk, const QString& team, int lNr, int codeNr,
                    const QString& time, const QVariant& chipNr = {}) {
    return wk.Add("SpPunch", {{"StIdNr", RaceTeam(wk, team)},
                              {"LNr", lNr},
                              {"opTyp", codeNr == 999 ? 9 : 0},
                              {"CodeNr", codeNr},
                              {"WKZeit", RaceTime(time)},
                              {"ChipNr", chipNr}});
}

inline void AddCard(const Competition& wk, const QString& runner) {
    wk.Add("Chip",
           {{"IdNr", RaceRunner(wk, runner)}, {"TbNr", 1}, {"ChipNr", 4711}, {"ChipCnt", 1}});
}

// Adds an extra runner. The first one of leg 2 gets the LNr 201.
inline int AddXtraRunner(const Competition& wk, const QString& team, int lNr, const QString& name,
                         int chipNr, const QString& finish = "-") {
    return wk.Add("TeilnSt", {{"StIdNr", RaceTeam(wk, team)},
                              {"LNr", lNr},
                              {"Xtra", true},
                              {"Name", name},
                              {"ChipNr", chipNr},
                              {"Ziel", RaceTime(finish)}});
}

// Changes fields of a team, written as for AddRace(): "Ziel2=58 Start3=58".
inline void SetRaceTeam(const Competition& wk, const QString& team, const QString& fields) {
    Competition::TValues values;
    for (const QString& field : fields.split(' ')) values.push_back(RaceField(field));
    wk.Set("Teiln", RaceTeam(wk, team), values);
}

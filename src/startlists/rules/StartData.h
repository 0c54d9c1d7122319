// Reads the data of classes and teams for start times and bib numbers, each table in one pass.
#pragma once

#include "data/schema/OLTables.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/Dataset.h"

#include <optional>
#include <set>
#include <vector>

struct TStartTeam {
    int IdNr = 0;
    int KatNr = 0;
    int ClubNr = -1; // -1 if there is none
    std::optional<int> StartNr = {};
    std::optional<int> StBlock = {};
    int FirstZielLNr = 0; // the first leg with a finish time, or 0

    bool IsVakant() const { return ClubNr == VakantClubNr; }
};

struct TStartKat {
    int KatNr = 0;
    QString KatKurz = {};
    QString KatLang = {};
    int AnzL = 0;
    int StartZ1 = Zeit::Keine;
    std::optional<int> StartNr1 = {};
    std::optional<int> Vakant = {}; // planned vacant places
    QVariant BahnNr1 = {};
    std::vector<TStartTeam> Teams = {};

    bool IsReserve() const;
    bool HasStart() const { return StartZ1 < Zeit::Keine; }
    bool HasTeamWithAnyZiel() const;                                  // in any leg
    int FirstNr() const { return std::max(StartNr1.value_or(0), 0); } // 0 if the class has no range
    int CountTeams() const { return static_cast<int>(Teams.size()); }
    int CountVakant() const;
    int CountEntered() const { return CountTeams() - CountVakant(); }
    int CountPlanned() const { return CountEntered() + Vakant.value_or(CountVakant()); }
};

struct TStartData {
    std::vector<TStartKat> Kats;   // in the order of the table
    std::vector<TStartTeam> Teams; // all teams, also those of unknown classes

    const TStartKat* Find(int katNr) const; // nullptr if there is none
    bool HasTeamWithAnyZiel() const;        // of any team, in any leg
    bool HasStartForEveryKat() const;       // of all classes but the reserve
    std::set<int> KatsWithDoubleNumbers() const;
    std::set<int> StartNrsOfOtherKats(int katNr) const;
};

// Doesn't change the current records.
TStartData ReadStartKatsAndTeams(TDataSet& katDB, TDataSet& teilnDB);
std::vector<TStartKat> ReadStartKatsButNoTeams(TDataSet& katDB);
std::vector<TStartTeam> ReadStartTeams(TDataSet& teilnDB);

// Sorts stably. Teams without a number come first.
void SortByStartNr(std::vector<TStartTeam>& teams);

QVariant ToValue(std::optional<int> number); // null for std::nullopt

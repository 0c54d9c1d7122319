// The classes with their teams, as far as start times and start numbers are concerned. A copy of
// the tables, read in one pass each.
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
    int ClubNr = -1; // none
    std::optional<int> StartNr = {};
    std::optional<int> StBlock = {};
    int FirstZielLNr = 0; // the first leg with a finish time; 0 without any

    bool IsVakant() const { return ClubNr == VakantClubNr; }
};

struct TStartKat {
    int KatNr = 0;
    QString KatKurz = {};
    QString KatLang = {};
    int AnzL = 0;
    int StartZ1 = Zeit::Keine;
    std::optional<int> StartNr1 = {};
    std::optional<int> Vakant = {}; // planned places
    QVariant BahnNr1 = {};
    std::vector<TStartTeam> Teams = {};

    bool IsReserve() const;
    bool HasStart() const { return StartZ1 < Zeit::Keine; }
    bool HasZielzeit() const;                                         // in one of its legs
    int FirstNr() const { return std::max(StartNr1.value_or(0), 0); } // 0 without a range
    int CountTeams() const { return static_cast<int>(Teams.size()); }
    int CountVakant() const;
    int CountEntered() const { return CountTeams() - CountVakant(); }
    int CountPlanned() const { return CountEntered() + Vakant.value_or(CountVakant()); }
};

struct TStartData {
    std::vector<TStartKat> Kats;   // in the order of their table
    std::vector<TStartTeam> Teams; // the same; also those whose class is unknown

    const TStartKat* Find(int katNr) const; // or null
    bool HasZielzeit() const;               // any team, in any leg
    bool HasAllStarts() const;              // every class but the reserve
    std::set<int> KatsWithDoubleNumbers() const;
    std::set<int> StartNrsOfOtherKats(int katNr) const; // of teams in other classes
};

// Neither table is moved.
TStartData ReadStartData(TDataSet& katDB, TDataSet& teilnDB);
std::vector<TStartKat> ReadStartKats(TDataSet& katDB); // without teams
std::vector<TStartTeam> ReadStartTeams(TDataSet& teilnDB);

// Upwards, those without a number first; equal ones stay in their order.
void SortByStartNr(std::vector<TStartTeam>& teams);

QVariant ToValue(std::optional<int> number); // Null for none

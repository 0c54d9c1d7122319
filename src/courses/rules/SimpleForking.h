// The forking of courses in simple mode, as imports bring them. Their variants have no letters that
// say what they share, so the controls of all teams of a class are compared.
//
//     TSimpleForking forking(kat, bahnen, posten);
//     for (…) forking.Add(idNr, laeufer);      // every team that PruefeTeam calls kuSimple
//     forking.Urteil(idNr);
#pragma once

#include "courses/rules/Kombis.h"

#include <set>

class TSimpleForking {
public:
    // All three outlive it.
    TSimpleForking(const TKatBahnen& kat, const TBahnDefs& bahnen, TSollPosten& posten)
        : kat_(kat), bahnen_(bahnen), posten_(posten) {}

    // Without legs that several run, each with another variant.
    void Add(int stIdNr, const TLaeuferKombis& laeufer);

    // kuFalsch when the team's controls aren't those of most others, or when two runners have the
    // same variant without need. Where two forks are combined, other teams have the same controls
    // by other variants: then nobody needs each variant once. kuSimple when that can't be told:
    // variants have no controls, or no sum is more frequent than any other.
    TKombiUrteil Urteil(int stIdNr) const;

private:
    using TPosten = QList<int>;
    using TVarianten = std::map<int, QList<TPosten>>; // of a team's runners, by course and sorted
    struct TTeam {
        TVarianten Varianten;
        TPosten Summe; // the controls of all, sorted
    };
    struct TSumme {
        int Teams = 0;
        std::set<TVarianten> Varianten; // by which they come to it
    };
    qsizetype CountVarianten(int bahnNr) const;
    bool HasOtherOrder(int bahnNr, const TPosten& posten) const;
    bool HasDouble(const TTeam& team) const;

    const TKatBahnen& kat_;
    const TBahnDefs& bahnen_;
    TSollPosten& posten_;
    std::map<int, TTeam> teams_;
    std::map<int, std::set<TPosten>> used_; // by course
    std::map<TPosten, TSumme> summen_;
};

// Of all teams of the table, by their IdNr.
QHash<int, TKombiUrteil> PruefeTeams(TDataSet& teilnDB, const QHash<int, TLaeuferKombis>& laeufer,
                                     const TKatBahnenListe& kats, const TBahnDefs& bahnen,
                                     TDataSet& bahnTeilDB);

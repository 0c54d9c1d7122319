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

    void Add(int stIdNr, const TLaeuferKombis& laeufer);

    // kuFalsch when two runners have the same variant without need, or when the team's controls
    // aren't those of most others. kuSimple when that can't be told: variants have no controls, or
    // no sum is more frequent than any other.
    TKombiUrteil Urteil(int stIdNr) const;

private:
    using TPosten = QList<int>;
    struct TTeam {
        std::map<int, QList<TPosten>> Varianten; // of its runners, by course
        TPosten Summe;                           // the controls of all, sorted
    };
    qsizetype CountVarianten(int bahnNr) const;
    bool HasDouble(const TTeam& team) const;

    const TKatBahnen& kat_;
    const TBahnDefs& bahnen_;
    TSollPosten& posten_;
    std::map<int, TTeam> teams_;
    std::map<int, std::set<TPosten>> used_; // by course
    std::map<TPosten, int> summen_;         // and how many teams have them
};

// Maps are printed and forkings imported by bib number. So in each class, forkings belong to bib
// numbers. If a team gets another bib number, it gets the forkings of this number:
//
//     TStartNrKombis kombis(staffeln);   // within the transaction, before anything changes
//     … teams get other bib numbers
//     kombis.RestoreKombisOfStartNrs();
//
// A number still used in the class keeps its forkings. Forkings of numbers no longer used go to new
// numbers, in order. If there aren't enough, the other teams keep their own forkings if possible.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/rules/courses/StaffelKombis.h"

class TStartNrKombis {
public:
    explicit TStartNrKombis(TStaffelTables& staffeln);

    void RestoreKombisOfStartNrs();
    // Returns how many bib numbers have other forkings than when this object was created. Ignores
    // classes that had no bib numbers then.
    int CountStartNrsWithChangedKombis();

private:
    struct TStaffel {
        int IdNr = 0;
        int KatNr = 0;
        int StartNr = 0; // 0 if there is none
        TLaeuferKombis Laeufer = {};

        bool HasKombis() const;
        bool HasSameKombis(const TStaffel& other) const;
    };
    using TStaffeln = std::vector<const TStaffel*>;

    std::vector<TStaffel> Read();
    static std::map<int, TStaffeln> ByKat(const std::vector<TStaffel>& staffeln);
    static std::map<int, const TStaffel*> KombiSourcesOf(TStaffeln staffeln,
                                                         TStaffeln formerStaffeln);

    TStaffelTables& staffeln_;
    std::vector<TStaffel> formerStaffeln_;
};

// Maps are printed and forkings imported by bib number. So in each class, forkings belong to
// bib numbers. If teams get other bib numbers, their runners get the forkings of these numbers:
//
//     TStartNrKombis kombis(staffeln);   // within the transaction, before anything changes
//     … teams get other bib numbers
//     kombis.RestoreKombisOfStartNrs();
//
// A number that the class still uses keeps its forkings. Forkings of unused numbers go to the new
// numbers, in order. If there are too few, a team keeps its former forkings, unless another team
// has got them.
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

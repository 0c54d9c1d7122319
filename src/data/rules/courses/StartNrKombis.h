// Maps are printed for start numbers, and distributions are imported by them: so the combinations
// of runners belong to the numbers of a class, and not to its teams. Whatever gives several teams
// other numbers keeps to it:
//
//     TStartNrKombis kombis(staffeln);   // within the transaction, before anything changes
//     … teams get other start numbers
//     kombis.ReassignKombis();
//
// A number that its class keeps has the combinations that it had; those of numbers given up go to
// the class's new ones, in order: so a single team takes them along to a free number. They stay
// with the teams of a class that had no numbers yet.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/rules/courses/StaffelKombis.h"

class TStartNrKombis {
public:
    explicit TStartNrKombis(TStaffelTables& staffeln);

    void ReassignKombis();
    int CountStartNrsWithOtherKombis(); // numbers of classes that were numbered, which have another
                                        // map than before

private:
    struct TStaffel {
        int IdNr = 0;
        int KatNr = 0;
        int StartNr = 0; // 0 is none
        TLaeuferKombis Laeufer = {};

        bool HasKombis() const;
        bool HasSameKombis(const TStaffel& other) const;
    };
    using TStaffeln = std::vector<const TStaffel*>;

    std::vector<TStaffel> Read();
    static std::map<int, TStaffeln> ByKat(const std::vector<TStaffel>& staffeln);
    static std::map<int, const TStaffel*> KombiSourcesOf(TStaffeln now, TStaffeln before);

    TStaffelTables& staffeln_;
    std::vector<TStaffel> formerStaffeln_;
};

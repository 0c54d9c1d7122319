// Caches the teams with their classes and combinations. Lock the tables, and change combinations
// only through this class.
#pragma once

#include "courses/import/BahnTables.h"
#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

class TImportStaffeln {
public:
    explicit TImportStaffeln(const TVerteilungTables& dbs);

    struct TStaffel {
        int IdNr;
        int StartNr;
        int KatNr;
        TLaeuferKombis Laeufer;
    };
    // Returns the teams sorted by start number. Leaves out teams that have none, and teams that
    // only hold a runner's second card.
    const QList<TStaffel>& All() const { return staffeln_; }

    // These functions reject the line if the team, class or runner doesn't exist.
    TStaffel& Staffel(int startNr);
    TKatBahnen& KatOf(const TStaffel& staffel);
    static TLaeuferKombi& Laeufer(TStaffel& staffel, int lNr);
    // Adds a place for an unknown runner with the leg's next map, and returns its LNr.
    int AddEmptyLaeufer(TStaffel& staffel, int leg);

    // Stores the combination in all records of the runner. If the place lNr is empty and gets no
    // map, the leg's first runner gets the combination.
    //
    // Also gives it to extra runners who have none of their own. But if the first runner has his
    // own, an extra runner's combination isn't passed on.
    void StoreKombi(TStaffel& staffel, int lNr, const TKombi& kombi);

    // Returns whether the runner is in two records of his leg, as after a readout (Strecken.h).
    bool HasDuplicateRecord(const TLaeuferKombi& runner) const {
        return duplicateRecords_.contains(runner.IdNr);
    }

    TKatBahnenListe Kats; // if you change a leg's course, update it here too

private:
    void LinkDuplicateRecords();

    TKarteiTable& teilnStDB_;
    QList<TStaffel> staffeln_;
    QHash<int, qsizetype> byStartNr_;
    QSet<int> withOwnKombi_; // IdNrs of runners who don't get the combination of a teammate
    QHash<int, int> duplicateRecords_; // IdNr to IdNr, in both directions
};

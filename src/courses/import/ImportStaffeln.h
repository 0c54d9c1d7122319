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
    TStaffel& StaffelOrReject(int startNr);
    TKatBahnen& KatOrReject(const TStaffel& staffel);
    static TLaeuferKombi& LaeuferOrReject(TStaffel& staffel, int lNr);
    // Adds a place for a runner who isn't entered yet, with the leg's next map. Returns its LNr.
    int AppendXtraPlace(TStaffel& staffel, int leg);

    // Stores the combination for the runner at lNr, in all his records. If nobody is entered there
    // and no map is printed for the place, stores it for the leg's first runner.
    //
    // On a leg with extra runners, also stores it for those without a combination of their own.
    // Exception: if the first runner has one of his own, an extra runner's combination isn't
    // copied.
    void StoreAndShareKombi(TStaffel& staffel, int lNr, const TKombi& kombi);

    // Returns whether the runner is in two records of his leg, as after a readout (Strecken.h).
    bool HasDuplicateRecord(const TLaeuferKombi& runner) const {
        return duplicateRecords_.contains(runner.IdNr);
    }

    TKatBahnenListe Kats; // if you change a leg's course, update it here too

private:
    void CollectDuplicateRecords();

    TKarteiTable& teilnStDB_;
    QList<TStaffel> staffeln_;
    QHash<int, qsizetype> byStartNr_;
    QSet<int> withOwnKombi_; // IdNrs of runners who don't get the combination of a teammate
    QHash<int, int> duplicateRecords_; // IdNr to IdNr, in both directions
};

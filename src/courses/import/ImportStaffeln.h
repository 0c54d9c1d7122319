// Caches the teams with their classes and forkings. Lock the tables, and change forkings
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
    // Returns the teams by bib number. Leaves out those without one, and those of ReserveKatNr.
    const QList<TStaffel>& All() const { return staffeln_; }

    TStaffel& StaffelOrReject(int startNr);
    TKatBahnen& KatOrReject(const TStaffel& staffel);
    static TLaeuferKombi& LaeuferOrReject(TStaffel& staffel, int lNr);
    // Adds an empty place for an extra runner. Returns its LNr.
    int AppendXtraPlace(TStaffel& staffel, int leg);

    // Stores the forking for the runner at lNr, in all his records. If no map is printed for
    // this place, stores it for the leg's first runner.
    //
    // If the leg may have extra runners, also stores it for all who have no forking of their
    // own. Exception: if the first runner has his own, an extra runner's isn't copied.
    void StoreAndShareKombi(TStaffel& staffel, int lNr, const TKombi& kombi);

    // Returns whether the runner has two records on his leg, as after a readout (Strecken.h).
    bool HasDuplicateRecord(const TLaeuferKombi& runner) const {
        return duplicateRecords_.contains(runner.IdNr);
    }

    TKatBahnenListe Kats; // if you change a leg's course, update it here too

private:
    void CollectDuplicateRecords();

    TKarteiTable& teilnStDB_;
    QList<TStaffel> staffeln_;
    QHash<int, qsizetype> byStartNr_;
    QSet<int> withOwnKombi_;           // IdNrs of runners who don't get the forking of a teammate
    QHash<int, int> duplicateRecords_; // IdNr to IdNr, in both directions
};

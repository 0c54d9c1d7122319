// Caches the teams with their classes and forkings. Keep the tables locked while the object exists,
// and change forkings only through it.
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

    // Stores the forking `kombi` for the runner at lNr, in all his records. If no map is printed
    // for him, stores it for the leg's first runner instead.
    //
    // Also stores `kombi` for the leg's extra runners who have no forking of their own, in two
    // cases:
    // - The runner at lNr is the leg's first runner, or no map is printed for him.
    // - This import hasn't stored a forking for the leg's first runner yet.
    void StoreAndShareKombi(TStaffel& staffel, int lNr, const TKombi& kombi);

    // Returns whether the runner has two records: the leg's own and an extra runner's.
    bool HasDuplicateRecord(const TLaeuferKombi& runner) const {
        return duplicateRecords_.contains(runner.IdNr);
    }

    TKatBahnenListe Kats; // update this if you change a leg's course

private:
    void CollectRunnersWithTwoRecords();

    TKarteiTable& teilnStDB_;
    QList<TStaffel> staffeln_;
    QHash<int, qsizetype> byStartNr_;
    QSet<int> withOwnKombi_;           // IdNrs of runners who keep their own forking
    QHash<int, int> duplicateRecords_; // IdNr to IdNr, in both directions
};

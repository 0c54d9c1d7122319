// The teams by their start numbers, with their classes and the combinations of their runners. They
// are read once, and stay true as long as the tables are locked and changed only through here.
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
    // In the order of their start numbers; without those that have none, or only hold a second
    // chip.
    const QList<TStaffel>& All() const { return staffeln_; }

    // They reject what isn't there.
    TStaffel& Staffel(int startNr);
    TKatBahnen& KatOf(const TStaffel& staffel);
    static TLaeuferKombi& Laeufer(TStaffel& staffel, int lNr);
    int AddEmptyLaeufer(TStaffel& staffel, int leg); // nobody yet, for the leg's next map; his LNr

    // In both records of who has two. Also for the others of that leg, where the class allows
    // them, but for those who were named here or have one of their own. What the first of the leg
    // gets counts before what one of them gets; a free place in front of him means him.
    void StoreKombi(TStaffel& staffel, int lNr, const TKombi& kombi);

    // He is also in another record of his leg: a card has been read there (Strecken.h).
    bool HasDuplicateRecord(const TLaeuferKombi& runner) const {
        return duplicateRecords_.contains(runner.IdNr);
    }

    TKatBahnenListe Kats; // who changes the course of a leg changes it here too

private:
    void LinkDuplicateRecords();

    TKarteiTable& teilnStDB_;
    QList<TStaffel> staffeln_;
    QHash<int, qsizetype> byStartNr_;
    QSet<int> withOwnKombi_;           // runners who don't get what another one of the leg gets
    QHash<int, int> duplicateRecords_; // the two records of one runner, from either to the other
};

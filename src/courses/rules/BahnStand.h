// Who has to visit which controls, as it is stored. Maps are printed before the course setter's
// corrected file comes, or before a class gets another course; what that means for them is the
// difference of two of these (Karten.h).
#pragma once

#include "courses/rules/BahnDefs.h"
#include "courses/rules/StaffelKombis.h"

#include <set>

using TBahnTeile = std::set<std::tuple<int, int, QString>>; // course, part and variant
using TNamenByTeil = std::map<TBahnTeile::key_type, QString>;

struct TBahnStand {
    struct TDBs {
        TDataSet &KatDB, &TeilnDB, &TeilnStDB, &BahnenDB, &BahnTeilDB;
    };
    explicit TBahnStand(const TDBs& dbs);

    struct TTeil {
        QString Name; // under which it was imported
        QList<int> Posten;
    };
    // Of a runner who gets one; without a start number there is none.
    struct TKarte {
        int StartNr;
        int KatNr;
        TLaeuferKombi Laeufer;
    };
    std::map<TBahnTeile::key_type, TTeil> Teile;
    TBahnDefs Bahnen;
    TKatBahnenListe Kats;
    QHash<int, TKombi> Kombis;  // of all runners, by their number
    std::vector<TKarte> Karten; // in the order of start numbers

    int BahnNr(int katNr, int leg) const { return Kats[katNr].BahnNr(leg); }
    // Of legs that have lost theirs, the one that is called like it. People give it back to them by
    // hand, when nobody can compare any more.
    void GiveBackBahnen(const TBahnStand& before);
    // What a runner with that combination runs there. None when the course hasn't that very one.
    TBahnTeile TeileOf(int bahnNr, const TKombi& kombi) const;
    QList<int> PostenOf(int bahnNr, const TKombi& kombi) const;
    QString NameOf(int bahnNr, const TKombi& kombi) const; // only in simple mode
};

// In simple mode a variant's number is its place in the file, and the next file may have others
// before it. So runners follow the name of theirs, in the course that their leg has now. Who has
// none that only one variant is called by keeps his number. formerNames are those that the file's
// variants may still have had before.
void KeepVarianten(const TBahnStand::TDBs& dbs, const TBahnStand& before,
                   const TNamenByTeil& formerNames);

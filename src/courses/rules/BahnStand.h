// Who has to visit which controls, as it is stored. Maps are printed before the course setter's
// corrected file comes, or before a class gets another course; what that means for them is the
// difference of two of these (Karten.h).
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

#include <set>

using TBahnTeile = std::set<std::tuple<int, int, QString>>; // course, part and variant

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
        int IdNr;
        int LNr;

        int Leg() const { return SplitLNr(LNr).Leg; }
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

// Who has to visit which controls, as it is stored. Maps are printed before the course setter's
// corrected file comes, or before a class gets another course; what that means for them is the
// difference of two of these (PrintedMaps.h).
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

#include <set>

using TBahnTeile = std::set<std::tuple<int, int, QString>>; // course, part and variant

struct TBahnSnapshot {
    struct TDBs {
        TDataSet &KatDB, &TeilnDB, &TeilnStDB, &BahnenDB, &BahnTeilDB;
    };
    explicit TBahnSnapshot(const TDBs& dbs);

    struct TTeil {
        QString Name; // under which it was imported
        QList<int> Posten;
    };
    // Of a runner who gets one; without a start number there is none.
    struct TPrintedMap {
        int StartNr;
        int KatNr;
        int IdNr;
        int LNr;

        int Leg() const { return SplitLNr(LNr).Leg; }
    };
    std::map<TBahnTeile::key_type, TTeil> Teile;
    TBahnDefs Bahnen;
    TKatBahnenListe Kats;
    QHash<int, TKombi> Kombis;            // of all runners, by their number
    std::vector<TPrintedMap> PrintedMaps; // in the order of start numbers

    int BahnNr(int katNr, int leg) const { return Kats[katNr].BahnNr(leg); }
    // Of legs that have lost theirs, the one that is called like it. People give it back to them by
    // hand, when nobody can compare any more.
    void RestoreLostBahnen(const TBahnSnapshot& before);
    // What a runner with that combination runs there. None when the course hasn't that very one.
    TBahnTeile TeileOf(int bahnNr, const TKombi& kombi) const;
    QList<int> PostenOf(int bahnNr, const TKombi& kombi) const;
    QString VarianteNameOf(int bahnNr, const TKombi& kombi) const; // only in simple mode
};

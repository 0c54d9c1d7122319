// The stored courses, classes and forkings at one moment. PrintedMaps.h compares two snapshots
// to find the printed maps that a change has made wrong.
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
        QString Name; // the variant's name in the imported file
        QList<int> Posten;
    };
    // A runner with a printed map. Teams without a bib number get none.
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
    QHash<int, TKombi> Kombis;            // of all runners, by IdNr
    std::vector<TPrintedMap> PrintedMaps; // in the order of bib numbers

    int BahnNr(int katNr, int leg) const { return Kats[katNr].BahnNr(leg); }
    // If a leg has lost its course since `former`, gives it the course that now has the same name.
    void ReassignLostBahnenByName(const TBahnSnapshot& former);
    // Returns the parts of the forking. Empty if the course doesn't have it.
    TBahnTeile TeileOf(int bahnNr, const TKombi& kombi) const;
    QList<int> PostenOf(int bahnNr, const TKombi& kombi) const;
    QString VarianteNameOf(int bahnNr, const TKombi& kombi) const; // only in simple mode
};

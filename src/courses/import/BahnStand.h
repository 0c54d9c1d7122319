// Who runs what, as it is stored. Maps may be printed before the course setter's corrected file
// comes, and what its import means for them is the difference of two of these.
#pragma once

#include "courses/import/BahnTables.h"
#include "courses/rules/BahnDefs.h"
#include "courses/rules/StaffelKombis.h"

#include <set>

using TBahnTeile = std::set<std::tuple<int, int, QString>>; // course, part and variant

struct TBahnStand {
    explicit TBahnStand(const TVerteilungTables& dbs);

    struct TTeil {
        QString Name; // under which it was imported
        QList<int> Posten;
    };
    std::map<TBahnTeile::key_type, TTeil> Teile;
    TBahnDefs Bahnen;
    TKatBahnenListe Kats;
    QHash<int, TKombi> Kombis; // by the runner's number

    int BahnNr(int katNr, int leg) const { return Kats[katNr].BahnNr(leg); }
    // As many parts as the combination names, whether the course has them or not.
    TBahnTeile TeileOf(int bahnNr, const TKombi& kombi) const;
    QList<TTeil> LaufOf(int bahnNr, const TKombi& kombi) const; // those that aren't there are empty
};

// In simple mode a variant's number is its place in the file, and the next file may have others
// before it. So runners follow the name of theirs, in the course that their leg has now. Who has
// none that only one variant is called by keeps his number.
void KeepVarianten(const TVerteilungTables& dbs, const TBahnStand& before);

// How many teams and runners there are on courses and at controls: for printing maps and for
// choosing the stations.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

struct TKatAnz {
    QString KatLang;
    int Anz = 0;  // teams
    int AnzT = 0; // runners, the extra ones too
};

struct TPostenAnz {
    int Visits = 0;
    int AsFirstPosten = 0; // runners whose course begins with it
};

struct TKombiAnz {
    struct TLeg {
        int Anz = 0;  // teams
        int Xtra = 0; // extra runners beside them
    };
    TKombi Kombi;
    QList<TLeg> Legs = {}; // as many as the longest class on the course has
};

// It reads when it is made.
class TBahnCounts {
public:
    TBahnCounts(TDataSet& katDB, TDataSet& teilnDB, TDataSet& teilnStDB);

    QList<TKatAnz> CountTeamsByKat(int bahnNr); // that run it, in the order of their numbers
    QHash<int, TPostenAnz> CountPostenVisits(TDataSet& bahnTeilDB); // by code
    // Those of the course that anybody runs: letters by text, simple variants by number. Behind
    // them, with an empty one, those who have none that the course has.
    QList<TKombiAnz> CountRunnersByKombi(const TBahnDef& bahn);

private:
    const TKatBahnenListe kats_;
    const QHash<int, QList<int>> staffeln_;    // by class
    const QHash<int, TLaeuferKombis> laeufer_; // by team; those who need a map
};

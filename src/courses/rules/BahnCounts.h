// Counts teams and runners by course, control and forking.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

struct TKatAnz {
    QString KatLang;
    int Anz = 0;  // teams
    int AnzT = 0; // runners, including extra runners
};

struct TPostenAnz {
    int Visits = 0;
    int AsFirstPosten = 0; // runners whose course begins with this control
};

struct TKombiAnz {
    struct TLeg {
        int Anz = 0;  // teams
        int Xtra = 0; // extra runners on the leg
    };
    TKombi Kombi;
    QList<TLeg> Legs = {}; // as many as the longest class on this course has
};

// The constructor reads the tables.
class TBahnCounts {
public:
    TBahnCounts(TDataSet& katDB, TDataSet& teilnDB, TDataSet& teilnStDB);

    QList<TKatAnz>
    CountTeilnehmerByKat(int bahnNr); // of the classes on this course, by class number
    QHash<int, TPostenAnz> CountRunnersByPosten(TDataSet& bahnTeilDB); // by code
    // Counts the runners for each forking, sorted by forking. The last entry may have an empty
    // forking: it counts the runners without a valid forking.
    QList<TKombiAnz> CountRunnersByKombi(const TBahnDef& bahn);

private:
    const TKatBahnenListe kats_;
    const QHash<int, QList<int>> staffeln_;    // by class
    const QHash<int, TLaeuferKombis> laeufer_; // runners who need a map, by team
};

// Forking: a course has parts, each in several variants "A", "B" …; a runner's combination "ABA"
// names one for each part. In simple mode the parts are courses of their own, all in variant "A".
#pragma once

#include "tables/engine/KarteiTable.h"

constexpr int MaxKombi = 9999;

int RechneKombi(int anzTb, int anzVar);      // how many combinations there are, at most MaxKombi
int RechneKombiDB(const TDataSet& bahnenDB); // of the course that the table stands on

struct TKombiLaenge {
    double Km = 0;
    int Hm = 0;
    int AnzPosten = 0;
    QString Kombi; // as people read it: "ABA", "#3 long"
};
// simpleTbNr is the runner's part in simple mode, else below 1. Without a combination it is that of
// a course which has only one; otherwise Kombi is empty.
TKombiLaenge CalcKombiLaenge(int bahnNr, TDataSet& bahnTeilDB, const QString& kombi,
                             int simpleTbNr);

QString GetTeilBahnLaengeStr(const TDataSet& bahnTeilDB); // "4.250 km 120 Hm"
QString GetBahnLaengeStr(double km, int hm);

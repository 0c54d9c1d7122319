// A course has parts, and each part has variants "A", "B" … A runner's forking, such as "ABA",
// names a variant for each part. In simple mode, each runner runs only one part of the course, and
// each part has only the variant "A".
#pragma once

#include "tables/engine/KarteiTable.h"

constexpr int MaxKombi = 9999;

int RechneKombi(int anzTb, int anzVar);      // the number of forkings, at most MaxKombi
int RechneKombiDB(const TDataSet& bahnenDB); // of the current course

struct TKombiLaenge {
    double Km = 0;
    int Hm = 0;
    int AnzPosten = 0;
    QString Kombi; // as people read it: "ABA", "#3 long"
};
// Returns the length of the forking `kombi`. In simple mode, returns the length of the part
// `simpleTbNr`; otherwise pass -1. If `kombi` is empty and the course is forked, the length is 0.
TKombiLaenge CalcKombiLaenge(int bahnNr, TDataSet& bahnTeilDB, const QString& kombi,
                             int simpleTbNr);

QString GetTeilBahnLaengeStr(const TDataSet& bahnTeilDB); // "4.250 km 120 Hm"
QString GetBahnLaengeStr(double km, int hm);

// A course has parts, and each part has variants "A", "B" … A runner's forking, such
// as "ABA", names a variant for each part. In simple mode the parts are separate courses, each with
// the variant "A", and a runner runs one of them.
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
// In simple mode, `simpleTbNr` is the part that the runner runs, otherwise it is less than 1. If
// `kombi` is empty, returns the course's only forking, or an empty Kombi if there are several.
TKombiLaenge CalcKombiLaenge(int bahnNr, TDataSet& bahnTeilDB, const QString& kombi,
                             int simpleTbNr);

QString GetTeilBahnLaengeStr(const TDataSet& bahnTeilDB); // "4.250 km 120 Hm"
QString GetBahnLaengeStr(double km, int hm);

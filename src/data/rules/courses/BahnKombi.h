// Forking. A course has parts, and each part has variants "A", "B" … A runner's combination, such
// as "ABA", names a variant for each part. In simple mode the parts are separate courses, each with
// the variant "A".
#pragma once

#include "tables/engine/KarteiTable.h"

constexpr int MaxKombi = 9999;

int RechneKombi(int anzTb, int anzVar);      // the number of combinations, at most MaxKombi
int RechneKombiDB(const TDataSet& bahnenDB); // combinations of the current course

struct TKombiLaenge {
    double Km = 0;
    int Hm = 0;
    int AnzPosten = 0;
    QString Kombi; // as people read it: "ABA", "#3 long"
};
// Returns length, climb and number of controls for a runner's combination. `simpleTbNr` is the
// runner's part in simple mode, otherwise less than 1. A runner without a combination gets the only
// one, or an empty Kombi if there are several.
TKombiLaenge CalcKombiLaenge(int bahnNr, TDataSet& bahnTeilDB, const QString& kombi,
                             int simpleTbNr);

QString GetTeilBahnLaengeStr(const TDataSet& bahnTeilDB); // "4.250 km 120 Hm"
QString GetBahnLaengeStr(double km, int hm);

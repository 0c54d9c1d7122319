// Who is entered with a chip, for lists of punches and logged cards. Runners, teams, classes and
// clubs are each read once, when it is made; failures are raised.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QHash>
#include <QVariant>

class TQVWKDaten;

struct TChipHolder {
    int IdNr = 0; // of the runner
    int LNr = 0;
    QString Name, Vorname;
    int Start = Zeit::Keine, Ziel = Zeit::Keine; // of his leg

    int StIdNr = 0;
    QVariant StartNr, KatNr, ClubNr;
    QString StBez, KatKurz, OrtAbk;
};

class TChipHolders {
public:
    explicit TChipHolders(const TQVWKDaten& wk);

    // Null when there is none, or he has no team.
    const TChipHolder* ByIdNr(int idNr) const;
    const TChipHolder* ByChipNr(int chipNr) const; // of several the first that was entered

private:
    QHash<int, TChipHolder> runners_;
    QHash<int, int> idNrs_; // by chip number
};

// All runners with their read cards, for the windows' lists.
#pragma once

#include "finish/cards/CardTables.h"

#include <map>

struct TCardRow {
    int IdNr = 0; // of the runner
    int LNr = 0;
    QString Name, Vorname;
    int EnteredChipNr = 0;
    int StartNr = 0;
    QString Staffel, KatKurz;
    bool IsReserve = false; // of the reserve class
    int Ziel = Zeit::Keine;
    int NCKen = 0;

    int ChipNr = 0; // of the read card; if it is 0, the fields below have no meaning
    QDateTime LeseZeit, ManuellZeit;
    int PunchCount = 0;
    int MissingCount = 0;   // controls
    bool HasCourse = false; // there is a course to check the card against
};

// Returns the runners by start number and leg, without empty places for extra runners and without
// the second record of an extra runner who counts for his team.
std::vector<TCardRow> ReadRunnersAndCards(TCardTables& db);

// Returns the cards by the runner's IdNr. Check() hasn't been called for them.
std::map<int, TChipSatz> ReadCardsByRunner(TCardTables& db);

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
    bool IsReserve = false;
    int Ziel = Zeit::Keine;
    int NCKen = 0;

    int ChipNr = 0; // of the read card; if it is 0, the fields below have no meaning
    QDateTime LeseZeit, ManuellZeit;
    int PunchCount = 0;
    int MissingCount = 0;   // controls
    bool HasCourse = false; // there is a course to check the card against
};

// Returns each runner once, by bib number and leg. Leaves out unoccupied places for extra runners.
std::vector<TCardRow> ReadRunnersAndCards(TCardTables& db);

// Returns the stored cards by the runner's IdNr. Call Check() for a card before you use its result.
std::map<int, TChipSatz> ReadCardsByRunner(TCardTables& db);

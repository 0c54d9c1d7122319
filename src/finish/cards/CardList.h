// All runners with their read cards, as the lists of the windows show them. Each table is read in
// one pass.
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

    int ChipNr = 0; // of his read card; 0 when he has none, and the rest means nothing
    QDateTime LeseZeit, ManuellZeit;
    int PunchCount = 0;
    int MissingCount = 0;   // controls
    bool HasCourse = false; // to check it against
};

// In the order of start numbers and legs. Left out are empty places for extra runners, and the
// second record of one who counts for his team.
std::vector<TCardRow> ReadCardList(TCardTables& db);

std::map<int, TChipSatz> ReadCards(TCardTables& db); // by runner, and not checked

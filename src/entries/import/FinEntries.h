// Parses the Finnish text format of relay entries. The list of teams stands between two lines that
// begin with "=". Each team has one line, then one for the runner of each leg.
//
//     H21,12,Kalevan Rasti,1,,,45.00
//     Anna Maria Virtanen,501234
#pragma once

#include "imports/ImportLine.h"

#include <vector>

namespace FinFeld {
constexpr int KatKurz = 1;
constexpr int StartNr = 2; // "0" if none
constexpr int Club = 3;
constexpr int StBez = 4;
constexpr int Startgeld = 7;
} // namespace FinFeld

struct TFinRunner {
    QString Vorname, Name;
    int ChipNr; // below 1 if none
    bool MietChip;
};

struct TFinBlock {
    QStringList Lines;

    TImportLine Team() const;
    int RunnerCount() const { return static_cast<int>(Lines.size()) - 1; }
    TFinRunner Runner(int leg) const;
    QString Text() const { return Lines.join(';'); } // for the protocol
};

bool IsFinFile(const QStringList& lines); // checks the first lines
std::vector<TFinBlock> ParseFinBlocks(const QStringList& lines);

// Split times, from the runners' read cards.
//
// Courses are forked, so the same control is another runner's third or seventh. What can be
// compared is the way between two controls: it is ranked among all of the class, or course, who
// went that way on any leg and have a place on their leg.
#pragma once

#include "chips/card/ChipSatz.h"
#include "results/rules/Ergebnisse.h"

#include <set>

struct TZwischenzeit {
    int CodeNr = 0;             // ZielCodeNr: the finish
    int CodeZeit = Zeit::Keine; // as the card has it; Zeit::Keine: the control is missing
    int Laufzeit = Zeit::Keine; // from the runner's start
    TErgWert Teilzeit = {};     // from the control before
};

class TZwischenzeiten {
public:
    // The tables are open, and all of them outlive it.
    TZwischenzeiten(const TQVWKDaten& wk, const TErgebnisse& ergebnisse, TDataSet& chipDB,
                    TDataSet& bahnTeilDB, TDataSet& posReservDB);

    // One for each control of his course, or without a course for each punch, and one for the
    // finish. None without a read card. The first call for a class reads all of its cards.
    const std::vector<TZwischenzeit>& Of(const TErgTeamRunner& start);

    QString LoadExportXMLV3(const TErgTeamRunner& start, TWKZeitFormat format);

private:
    bool ReadCard(const TErgTeamRunner& start);
    std::vector<TZwischenzeit> Read(const TErgTeamRunner& start);
    void ReadRankingGroup(int gruppe);

    const TErgebnisse& ergebnisse_;
    TDataSet& chipDB_;
    TDataSet& bahnTeilDB_;
    TChipSatz chip_;
    std::map<std::pair<int, QString>, QList<int>> sollposten_; // by course and combination
    std::set<int> gruppen_;                                    // that were read
    std::map<int, std::vector<TZwischenzeit>> zeiten_;         // by runner
};

// Computes split times from the runners' cards.
//
// A time between two controls is ranked among all runners of the class or course who ran between
// them, on any leg and forking. Runners without a place in the results don't count.
#pragma once

#include "chips/card/ChipSatz.h"
#include "results/rules/Ergebnisse.h"

#include <set>

struct TZwischenzeit {
    int CodeNr = 0;             // ZielCodeNr: the finish
    int CodeZeit = Zeit::Keine; // punch time; Zeit::Keine if the control is missing
    int Laufzeit = Zeit::Keine; // from the runner's start
    TErgWert Teilzeit = {};     // from the previous control
};

class TZwischenzeiten {
public:
    // The tables must be open. All arguments must outlive this object.
    TZwischenzeiten(const TQVWKDaten& wk, const TErgebnisse& ergebnisse, TDataSet& chipDB,
                    TDataSet& bahnTeilDB, TDataSet& posReservDB);

    // Returns a time for each control of the runner's course and for the finish. If he has no
    // course, each punch counts as a control. Returns nothing if his card wasn't read. The first
    // call for a class reads all of its cards.
    const std::vector<TZwischenzeit>& SplitTimesOf(const TErgTeamRunner& teamRunner);

    QString LoadExportXMLV3(const TErgTeamRunner& teamRunner, TWKZeitFormat format);

private:
    bool LoadCardForSplitTimes(const TErgTeamRunner& teamRunner);
    std::vector<TZwischenzeit> Read(const TErgTeamRunner& teamRunner);
    void ReadAndRankGroup(int gruppe);

    const TErgebnisse& ergebnisse_;
    TDataSet& chipDB_;
    TDataSet& bahnTeilDB_;
    TChipSatz chip_;
    std::map<std::pair<int, QString>, QList<int>> sollposten_; // by course and forking
    std::set<int> gruppen_;                            // classes or courses whose cards were read
    std::map<int, std::vector<TZwischenzeit>> zeiten_; // by runner
};

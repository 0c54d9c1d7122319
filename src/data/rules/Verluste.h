// What a change would cost people: what they have entered, read or decided. A command counts it
// before it begins, and asks only when there is something to lose.
//
//     const TVerluste lost = StaffelVerluste(wk, [&](int team) { return team == idNr; });
//     if (!ConfirmVerluste(this, FormCaption, "Staffel loeschen?", lost.Text())) return;
#pragma once

#include "data/competition/WKDatenAllg.h"

#include <array>
#include <functional>

class TVerluste {
public:
    // In the order in which people are told.
    enum TArt {
        Staffeln,
        Teilnehmer,   // of the archive
        Laeufer,      // with a name or a chip
        MietChips,    // that they have rented
        CardReadouts, // that were read
        Ergebnisse,   // finishes and statuses
        Payments,
        SpecialFees,
        StartNrs,
        Startgelder,
        Kombis, // forks of runners
        Vereine,
        Adressen, // of clubs and runners who come back without them
        Kategorien,
        Bahnen,
        Postenlisten, // of the parts and variants of courses
        Posten,
        Funkposten,
        RunnerNames, // of runners who stay
        ChipNrs,
        AKMarks,          // that a team runs out of competition, or not
        ArchivRunnerData, // of the archive, who stay
        ArtCount
    };
    int& operator[](TArt art) { return counts_[art]; }
    int operator[](TArt art) const { return counts_[art]; }
    TVerluste& operator+=(const TVerluste& other);

    // While all are of one team: the names of these runners, the numbers of rented chips, and what
    // was paid.
    QStringList RunnerNameTexts, MietChipNrTexts;
    QString PaidAmountText; // "36,00 €"

    bool IsEmpty() const;
    QString Text() const; // translated, without what isn't lost: "45 Staffeln, 149 gelesene Chips",
                          // and of one team "1 Laeufer (Kai Baerlocher), 1 Leihchip (8123456)"

private:
    std::array<int, ArtCount> counts_{};
};

// What goes with whole teams. Those of the reserve class only hold cards.
TVerluste StaffelVerluste(const TUrWKDaten& wk, const std::function<bool(int team)>& goes);

// All that the folder of a competition or archive holds. Nothing when that is too damaged to be
// counted.
TVerluste VerzVerluste(const QString& verz, bool isArchiv);

// What goes with the active club: its own payment and special fees.
TVerluste ClubVerluste(const TDataSet& clubDB);

// What goes with single runners, while their teams stay. An extra runner of leg 2 has the LNr 201.
// The one whom edited stands on, if any, counts as he is typed there.
TVerluste LaeuferVerluste(const TUrWKDaten& wk, const std::function<bool(int team, int lNr)>& goes,
                          const TDataSet* edited = nullptr);

// The control lists of these variants of parts of courses.
TVerluste
PostenlistenVerluste(const TUrWKDaten& wk,
                     const std::function<bool(int bahnNr, int tbNr, const QString& var)>& goes);

// How many teams of these classes have a finish on that leg or a later one: their results change
// with its start.
int CountStaffelnWithZiel(const TUrWKDaten& wk, const std::function<bool(int katNr)>& kats,
                          int fromLeg);

// Counts the data that people have entered, read or decided, and that a command would delete. If
// there is any, the command asks for confirmation:
//
//     const TVerluste lost = StaffelVerluste(wk, [&](int team) { return team == idNr; });
//     if (!ConfirmVerluste(this, FormCaption, "Staffel loeschen?", lost.Text())) return;
#pragma once

#include "data/competition/WKDatenAllg.h"

#include <array>
#include <functional>

class TVerluste {
public:
    // In the order in which Text() lists them.
    enum TArt {
        Staffeln,
        Teilnehmer, // people in the archive
        Laeufer,    // with a name or a chip
        MietChips,
        CardReadouts,
        Ergebnisse,
        Payments,
        SpecialFees,
        StartNrs,
        Startgelder,
        Kombis,
        Vereine,
        Adressen, // of clubs and runners; an import may not bring them back
        Kategorien,
        Bahnen,
        Postenlisten, // of the parts and variants of courses
        Posten,
        Funkposten,
        RunnerNames, // names that change while the runner's record stays
        ChipNrs,
        YearsOfBirth,     // cleared ones
        IdsAndExtras,     // cleared ids, start blocks and extra fields
        AKMarks,          // a team runs out of competition, or doesn't any more
        ArchivRunnerData, // data of archive runners whose records stay
        ArtCount
    };
    int& operator[](TArt art) { return counts_[art]; }
    int operator[](TArt art) const { return counts_[art]; }
    TVerluste& operator+=(const TVerluste& other);

    // Details for Text() if all losses are of one team.
    QStringList RunnerNameTexts, MietChipNrTexts;
    QString PaidAmountText; // "36,00 €"

    bool IsEmpty() const;
    // Returns the translated losses, such as "45 Staffeln, 149 gelesene Chips", or for a single
    // team "1 Laeufer (Kai Baerlocher), 1 Leihchip (8123456)".
    QString Text() const;

private:
    std::array<int, ArtCount> counts_{};
};

// Counts what is lost if the teams that `isDeleted` selects are deleted. In the reserve class, only
// read cards count.
TVerluste StaffelVerluste(const TUrWKDaten& wk, const std::function<bool(int team)>& isDeleted);

// Counts everything in the folder of a competition or archive. Returns no losses if the data is too
// damaged.
TVerluste VerzVerluste(const QString& verz, bool isArchiv);

// Counts what is lost with the active club: its own payment and special fees.
TVerluste ClubVerluste(const TDataSet& clubDB);

// Counts what is lost if the runners that `isDeleted` selects are deleted and their teams stay. For
// the current runner of `edited`, the typed values count, not the stored ones.
TVerluste LaeuferVerluste(const TUrWKDaten& wk,
                          const std::function<bool(int team, int lNr)>& isDeleted,
                          const TDataSet* edited = nullptr);

// Counts the control lists of the course variants that `isDeleted` selects.
TVerluste PostenlistenVerluste(
    const TUrWKDaten& wk,
    const std::function<bool(int bahnNr, int tbNr, const QString& var)>& isDeleted);

// Counts the teams of these classes with a finish on leg `fromLeg` or later. Their results change
// if the start of that leg changes.
int CountStaffelnWithZiel(const TUrWKDaten& wk, const std::function<bool(int katNr)>& kats,
                          int fromLeg);

// Runners of the archive from the lines of imports. What is refused raises ERejected
// (ImportLine.h).
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <QHash>

#include <optional>

// The fields of a runner's line in the layout "AM0009a".
namespace ArTeilnFeld {
constexpr int ChipNr = 2;
constexpr int ChipNrDaze = 3;
constexpr int DBIdNr = 4;
constexpr int Name = 5;
constexpr int Vorname = 6;
constexpr int Jgg = 7;
constexpr int Sex = 8;
constexpr int ClubNr = 9; // and Abk, Ort, Nat, ClubOrt, Region
constexpr int KatNr = 15;
constexpr int KatKurz = 16;
constexpr int KatLang = 17;
constexpr int Rang = 18;
constexpr int RangPunkte = 19;
constexpr int Num1 = 20;    // and two more
constexpr int Text1 = 23;   // and two more
constexpr int Adresse = 26; // ten fields
constexpr int MietChip = 36;
constexpr int IOFIdNr = 37;
} // namespace ArTeilnFeld

// Finds the runner of a line by one of his cards, his name or his database id, through the index.
// Letter case only counts where it tells several runners apart. One object serves one run, during
// which only runners that it was asked for are written.
//
// Cards change hands, and every source has its own ids: with needsName another person isn't found.
// Nor is one by his name who was born in another year.
class TArchivTeilnFinder {
public:
    // The table is a cursor of its own. identField is ArTeiln::ChipNr, ChipNrDaze or Name; any
    // other means the database id.
    TArchivTeilnFinder(TKarteiTable& teilnDB, const QString& identField, bool needsName = false);

    // His IdNr. Refuses a line without the value, one that several runners fit, and with mustExist
    // one that none does.
    std::optional<int> Find(const TImportLine& line, bool mustExist);
    // The line was that runner's. By his name another line of the run means him only with the same
    // club or card: lists have namesakes.
    void RememberMatch(int idNr, const TImportLine& line);

private:
    struct TIdent;
    static const TIdent& FindIdent(const QString& identField);
    QStringList KeyOf(const TImportLine& line) const;
    std::vector<QStringList> KnownSpellings(const QStringList& key);
    struct TPerson {
        QString Name, Vorname;
        int Jgg;
    };
    bool IsSamePerson(const TImportLine& line, const TPerson& runner) const;
    bool IsNamesake(const TImportLine& line, int idNr) const;

    TKarteiTable& teilnDB_;
    const TIdent& ident_;
    const bool needsName_;
    // The index of the database ids tells letter cases apart: how each is written, by its capitals.
    QHash<QString, QStringList> dbIdNrs_;
    struct TMatch {
        QStringList Club;
        int ChipNr;
    };
    QHash<int, TMatch> matches_; // by IdNr
};

// Into the record being edited: what the line states, but for his club, his class and his address.
void SetArTeilnFields(TDataSet& teilnDB, const TImportLine& line);
// Whether the line takes something away that the runner has, also his club or class.
bool EmptiesArTeilnFields(const TDataSet& teilnDB, const TImportLine& line);

// What several runners of the archive have, in rising order and whatever the letter case. A card or
// an id that n of them have is there n - 1 times, a name once.
struct TArchivDoubletten {
    TArchivDoubletten() = default;
    explicit TArchivDoubletten(TDataSet& teilnDB);

    QStringList DBIdNr, Name, ChipNr, ChipNrDaze;
};

// Finds and writes runners of the archive for imports. Throws ERejected (ImportLine.h) if a line
// can't be imported.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <QHash>

#include <optional>

// The field numbers in a runner's line of the layout "AM0009a".
namespace ArTeilnFeld {
constexpr int ChipNr = 2;
constexpr int ChipNrDaze = 3;
constexpr int DBIdNr = 4;
constexpr int Name = 5;
constexpr int Vorname = 6;
constexpr int Jgg = 7;
constexpr int Sex = 8;
constexpr int ClubNr = 9; // followed by Abk, Ort, Nat, ClubOrt and Region
constexpr int KatNr = 15;
constexpr int KatKurz = 16;
constexpr int KatLang = 17;
constexpr int Rang = 18;
constexpr int RangPunkte = 19;
constexpr int Num1 = 20;    // followed by Num2 and Num3
constexpr int Text1 = 23;   // followed by Text2 and Text3
constexpr int Adresse = 26; // ten fields
constexpr int MietChip = 36;
constexpr int IOFIdNr = 37;
} // namespace ArTeilnFeld

// Finds the runner of a line by card number, name or database id. Letter case counts only if
// several runners fit. Use a new object for each import. Call Find() for a line before you write
// its runner.
//
// With needsName the name must fit too, since cards change hands and every source has its own ids.
// A search by name ignores runners with another year of birth.
class TArchivTeilnFinder {
public:
    // Pass a separate cursor as teilnDB, since Find() changes its range. identField is
    // ArTeiln::ChipNr, ChipNrDaze or Name. Any other value means the database id.
    TArchivTeilnFinder(TKarteiTable& teilnDB, const QString& identField, bool needsName = false);

    // Returns the runner's IdNr. If no runner fits, returns std::nullopt or, with mustExist,
    // rejects the line. Also rejects a line that fits several runners or has no value to search
    // for.
    std::optional<int> Find(const TImportLine& line, bool mustExist);
    // Remembers that the line belongs to this runner. Another line with his name then only finds
    // him if club or card agree too.
    void RememberMatch(int idNr, const TImportLine& line);

private:
    struct TIdent;
    static const TIdent& IdentOrDefault(const QString& identField);
    QStringList KeyOrReject(const TImportLine& line) const;
    void RememberDBIdSpelling(const QString& id);
    std::vector<QStringList> KeysToSearch(const QStringList& key) const;
    struct TPerson {
        QString Name, Vorname;
        int Jgg;
    };
    bool MayBeSamePerson(const TImportLine& line, const TPerson& runner) const;
    bool IsTakenByNamesake(const TImportLine& line, int idNr) const;

    TKarteiTable& teilnDB_;
    const TIdent& ident_;
    const bool needsName_;
    // All spellings of each database id in the table, by the id in capitals.
    QHash<QString, QStringList> dbIdSpellings_;
    struct TMatch {
        QStringList Club;
        int ChipNr;
    };
    QHash<int, TMatch> matches_; // by IdNr
};

// Writes the line's values into the record being edited, except club, class and address.
void SetArTeilnFields(TDataSet& teilnDB, const TImportLine& line);
// Returns whether the line clears a value that the runner has, including his club and class.
bool EmptiesArTeilnFields(const TDataSet& teilnDB, const TImportLine& line);

// Values that several runners of the archive have, in ascending order and regardless of letter
// case. A card or id that n runners have is listed n - 1 times, a name once.
struct TArchivDoubletten {
    TArchivDoubletten() = default;
    explicit TArchivDoubletten(TDataSet& teilnDB);

    QStringList DBIdNr, Name, ChipNr, ChipNrDaze;
};

// The clubs that imported entries name: found in the competition, taken from the archive, or made.
//
// A club line has an empty field, the number, Abk, Ort, Nat, ClubOrt, Region, and three addresses
// of ten fields each. One object serves one run.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <QHash>
#include <QSet>

#include <array>

// Stores the ten fields of an address in the record with that number, or in a new one when there is
// none. The table stands on it afterwards; true for a new one.
bool StoreAdressFields(TKarteiTable& adressDB, const QVariant& idNr, const QStringList& fields);

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// The same for the address that begins at that field of the line, unless it is all empty. link is
// the field with its number in the record of its owner, who stays stored when the address fails.
void ImportAdresse(const TImportLine& line, int first, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);
// The numbers of the addresses that all clubs or all runners have.
QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);

class TClubLineImport {
public:
    TClubLineImport(TKarteiTable& clubDB, TKarteiTable& adressDB, IImportProtokoll& protokoll)
        : clubDB_(clubDB), adressDB_(adressDB), protokoll_(protokoll) {}

    static constexpr int NrField = 2; // of a line

    // With these tables clubs may come from the archive.
    TDataSet* ArchivClubDB = nullptr;
    TDataSet* ArchivAdressDB = nullptr;
    bool UsearchivClubNr = false;

    // A club that comes without a number never gets one of these: the file gives it to another.
    void ReserveClubNr(int clubNr) { reserved_.insert(clubNr); }
    // Before the clubs are deleted while their teams stay: a number that a team holds goes to no
    // club without a number but the one that had it.
    void RememberClubsOf(TDataSet& teilnDB);
    // After the lines: a club that teams still have, though the file lacks it, comes back with its
    // addresses. When its name now has another number, they get that one.
    void BringBackClubs(TDataSet& teilnDB);

    // False when the club is refused; the protocol says why. A line that names none is accepted.
    // With onlyGiven a club that is there keeps what the line leaves out: XML knows neither Abk nor
    // ClubOrt.
    bool ImportClubLine(const TImportLine& line, bool onlyGiven = true);
    // Abk, Ort, Nat, ClubOrt, Region. Without a number they only name the club.
    bool ImportClubFromFields(int clubNr, const QStringList& texts);
    QString ClubProtokollText() const; // "12 Altdorf, OLG"

    int aktClubNr = -1; // of the last line; -1: it names no club
    QVariant TeamClubNr() const { return aktClubNr < 0 ? QVariant() : aktClubNr; }

    TImportCounts Clubs; // Updates: found, changed or not
    TImportCounts Adressen;
    int ClubArchivInserts = 0;
    int ClubNrFehler = 0; // new clubs with another number than in their line

private:
    enum TMatch { mtExisting, mtNew, mtFromArchiv };

    TMatch MatchByNumber();
    TMatch MatchByName();
    int NextClubNr(int least);
    void Check(TMatch match);
    void KeepTexts(bool isByName);
    [[noreturn]] void Refuse(const QString& reason);
    void Write(TMatch match, int lineClubNr);
    void WriteFromArchiv();
    void SetTexts();

    QString& Abk() { return texts_[0]; }
    QString& Ort() { return texts_[1]; }
    bool HasName() { return !Ort().isEmpty() || !Abk().isEmpty(); }
    void Tell(const QString& what) { protokoll_.WriteErrorLine(ClubProtokollText(), what); }

    TKarteiTable& clubDB_;
    TKarteiTable& adressDB_;
    IImportProtokoll& protokoll_;
    QStringList texts_ = QStringList(5); // of the club, as its table would hold them
    QSet<int> reserved_;
    QSet<int> held_;
    QHash<QString, int> formerNrs_; // of the clubs in held_, by their names
    struct TFormerClub {
        QStringList Texts;
        QVariantList Values; // of its whole record
        std::array<QStringList, AdressenPerClub> Adressen;
    };
    QHash<int, TFormerClub> formerClubs_; // the same by their numbers
};

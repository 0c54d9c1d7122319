// Imports the clubs of an entry list. A club is found in the competition (NamedRecords.h), copied
// from the archive, or created.
//
// A club line has an empty field, the number, Abk, Ort, Nat, ClubOrt, Region, and three addresses
// of ten fields each. Use a new object for each import.
#pragma once

#include "entries/import/clubs/ClubAdressen.h"

#include <QHash>
#include <QSet>

#include <optional>

class TClubLineImport {
public:
    TClubLineImport(TKarteiTable& clubDB, TKarteiTable& adressDB, IImportProtokoll& protokoll)
        : clubDB_(clubDB), adressDB_(adressDB), protokoll_(protokoll) {}

    static constexpr int NrField = 2; // field of the club number in a club line

    // If these tables are set, missing clubs are copied from the archive.
    TDataSet* ArchivClubDB = nullptr;
    TDataSet* ArchivAdressDB = nullptr;
    bool UsearchivClubNr = false;

    // A club from the last import. ClubNr is its current number, even if users have renamed the
    // club.
    struct TFormerClub {
        int ClubNr = -1;
        TImportLine Line{QString()};
    };
    QHash<QString, TFormerClub> FormerClubs;                           // by ClubKeyOf
    static QString ClubKeyOf(const TImportLine& line, int firstField); // key from number and names

    // Reserves a number that the file assigns, so that no club without a number gets it.
    void ReserveClubNr(int clubNr) { reserved_.insert(clubNr); }

    // Returns false if the club was rejected. Accepts a line without a club.
    bool ImportClubLine(const TImportLine& line);
    // Like ImportClubLine(), but without addresses. The club's number and texts begin at
    // `firstField`.
    bool ImportClubFields(const TImportLine& line, int firstField);
    QString ClubProtokollText() const; // "12 Altdorf, OLG"

    int aktClubNr = -1; // of the last line; -1 if it names no club
    QVariant TeamClubNr() const { return aktClubNr < 0 ? QVariant() : aktClubNr; }

    TImportCounts ClubCounts; // Updates also counts existing clubs that stay as they are
    TImportCounts AdressCounts;
    int ClubArchivInserts = 0;
    int ClubNrFehler = 0; // new clubs with another number than in their line

private:
    enum TMatch { mtExisting, mtNew, mtFromArchiv };

    TMatch MatchClubAndSetNr(int lineClubNr, const TFormerClub* former);
    void LogKeptClubName();
    int ComputeClubNr(int lineClubNr, bool isInArchiv);
    void MergeStoredTexts(const TImportLine& line, int firstField);
    void CompleteAndCheckClubName(TMatch match);
    [[noreturn]] void LogAndReject(const QString& reason);
    void StoreClub(TMatch match, int lineClubNr);
    void InsertFromArchiv();
    void WriteClubTexts();

    QString& Abk() { return clubTexts_[0]; }
    QString& Ort() { return clubTexts_[1]; }
    bool HasName() { return !Ort().isEmpty() || !Abk().isEmpty(); }
    void LogClub(const QString& what) { protokoll_.WriteErrorLine(ClubProtokollText(), what); }

    TKarteiTable& clubDB_;
    TKarteiTable& adressDB_;
    IImportProtokoll& protokoll_;
    // Abk, Ort, Nat, ClubOrt and Region, as clubDB_ stores them.
    QStringList clubTexts_ = QStringList(5);
    TMatch match_ = mtNew; // of the last line
    QSet<int> reserved_;
    QSet<int> loggedClubNrs_; // renamed clubs that the protocol has reported
};

// The clubs that imported entries name: found in the competition (NamedRecords.h), taken from the
// archive, or made.
//
// A club line has an empty field, the number, Abk, Ort, Nat, ClubOrt, Region, and three addresses
// of ten fields each. One object serves one run.
#pragma once

#include "entries/import/clubs/ClubAdressen.h"

#include <QHash>
#include <QSet>

#include <optional>

class TClubLineImport {
public:
    TClubLineImport(TKarteiTable& clubDB, TKarteiTable& adressDB, IImportProtokoll& protokoll)
        : clubDB_(clubDB), adressDB_(adressDB), protokoll_(protokoll) {}

    static constexpr int NrField = 2; // of a line

    // With these tables clubs may come from the archive.
    TDataSet* ArchivClubDB = nullptr;
    TDataSet* ArchivAdressDB = nullptr;
    bool UsearchivClubNr = false;

    // What a list from elsewhere has said of a club before, and which it is here by now: the desk
    // may have called it otherwise.
    struct TFormerClub {
        int ClubNr = -1;
        TImportLine Line{QString()};
    };
    QHash<QString, TFormerClub> FormerClubs;                  // by KeyOf
    static QString KeyOf(const TImportLine& line, int first); // its number and names, as compared

    // A club that comes without a number never gets one of these: the file gives it to another.
    void ReserveClubNr(int clubNr) { reserved_.insert(clubNr); }

    // False when the club is refused; the protocol says why. A line that names none is accepted.
    bool ImportClubLine(const TImportLine& line);
    // The same for a line that has the club's number and texts from another field on.
    bool ImportClubFields(const TImportLine& line, int first);
    QString ClubProtokollText() const; // "12 Altdorf, OLG"

    int aktClubNr = -1; // of the last line; -1: it names no club
    QVariant TeamClubNr() const { return aktClubNr < 0 ? QVariant() : aktClubNr; }

    TImportCounts ClubCounts; // Updates: found, changed or not
    TImportCounts AdressCounts;
    int ClubArchivInserts = 0;
    int ClubNrFehler = 0; // new clubs with another number than in their line

private:
    enum TMatch { mtExisting, mtNew, mtFromArchiv };

    TMatch MatchClub(int lineClubNr, const TFormerClub* former);
    void LogKeptClubName();
    int ComputeClubNr(int lineClubNr, bool isInArchiv);
    void UseStoredTexts(const TImportLine& line, int first);
    void CheckClubName(TMatch match);
    [[noreturn]] void LogAndReject(const QString& reason);
    void StoreClub(TMatch match, int lineClubNr);
    void InsertFromArchiv();
    void SetClubTexts();

    QString& Abk() { return clubTexts_[0]; }
    QString& Ort() { return clubTexts_[1]; }
    bool HasName() { return !Ort().isEmpty() || !Abk().isEmpty(); }
    void LogClub(const QString& what) { protokoll_.WriteErrorLine(ClubProtokollText(), what); }

    TKarteiTable& clubDB_;
    TKarteiTable& adressDB_;
    IImportProtokoll& protokoll_;
    QStringList clubTexts_ = QStringList(5); // of the club, as its table would hold them
    TMatch match_ = mtNew;               // of the last line
    QSet<int> reserved_;
    QSet<int> loggedClubNrs_; // clubs that the desk calls otherwise, as the protocol has told
};

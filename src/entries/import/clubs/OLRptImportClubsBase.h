// The base of the windows that import clubs into a competition or an archive. If a club gets
// another number, its teams or runners get it too. "Loeschen und neu erzeugen" deletes only clubs
// without teams or runners.
#pragma once

#include "imports/NumberedRecords.h"
#include "imports/OLRptImportBase.h"

#include <QSet>

#include <optional>

// The fields of a club's line in the layouts "QV0004" and "AM0010".
namespace ClubFeld {
enum { ClubNr = 2, Abk, Ort, Nat, ClubOrt, Region, Num1, Num2, Text1, Text2, Adressen };
}

class TOLRptImportClubsBaseForm : public TOLRptImportBaseForm {
protected:
    struct TClubTables {
        const char* Clubs;
        const char* Adressen;
        const char* Members; // table of teams or runners, indexed by club
        TInitRecord InitClub;
    };
    TOLRptImportClubsBaseForm(QWidget* owner, const char* name, const TImportInfo& info,
                              const TClubTables& tables);

    void InitImport() override;
    TVerluste CountRecordsToDelete() override;
    QString GetExportCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;
    QString AdviceFor(const QString& reason) const override {
        return reason == "Verein unbekannt" ? AddMissingText : QString();
    }

    QVariantList ClubsWithoutTeilnehmer(); // except the program's special clubs
    void DeleteClubsWithoutTeilnehmer();   // with their addresses
    // Returns false to skip the club, which isn't an error.
    virtual bool AcceptClub(const TImportLine& line) { return true; }
    virtual void WriteSkippedClubCount() {} // first of the warnings
    void WriteLostClubs();

    TKarteiTable& ClubDB;
    TKarteiTable& AdressDB;
    TKarteiTable& TeilnDB; // sorted by club

private:
    struct TClubKey {
        int ClubNr; // -1 if the line has none
        QString Ort, Abk;
    };
    TClubKey ParseClubKey(const TImportLine& line) const; // rejects a line without number and name
    // Finds the line's club and makes it ClubDB's current record. Returns the club's number in
    // ClubDB, or std::nullopt if the club is new. Sets `club` to the number and name to write.
    std::optional<int> LocateClubAndCompleteKeyOrReject(const TImportLine& line, TClubKey& club);
    int ComputeClubNrOrReject(const TImportLine& line, int clubNr, std::optional<int> found);
    void MergeStoredName(const TImportLine& line, TClubKey& club);
    void WriteClub(const TImportLine& line, const TClubKey& club, bool isNew);
    // Both describe ClubDB's current record:
    QString ClubText(); // "12 Altdorf, OLG"
    QStringList AdressHashesOfCurrentClub();

    const TInitRecord initClub_;

    // State of the import:
    QSet<int> reserved_; // numbers that the file assigns to clubs
    TImportCounts ClubAdrCounts;
    QStringList ClubOrtFehlerList; // clubs whose stored name differs from the file
    QStringList ClubNrLost;        // club numbers of teams or runners for which no club exists
};

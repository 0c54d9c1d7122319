// What the runs that import clubs into a competition and into an archive share: nearly everything.
// A club that is found by its name and gets another number takes its teams or runners along.
// "Loeschen und neu erzeugen" deletes those that have none; the others stay, and are changed by
// their line.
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
        const char* Members; // teams or runners, with an index of their club
        TInitRecord InitClub;
    };
    TOLRptImportClubsBaseForm(QWidget* owner, const char* name, const TImportInfo& info,
                              const TClubTables& tables);

    void InitImport() override;
    TVerluste CountRecordsToDelete() override;
    QString GetCSVColumns() const override;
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

    QVariantList UnusedClubs(); // without those of the program's own
    void DeleteUnusedClubs();   // with their addresses
    // Of a line that can be read. One that isn't accepted is passed over, and no error.
    virtual bool AcceptClub(const TImportLine& line) { return true; }
    virtual void WriteSkippedClubs() {} // the first of the warnings
    void WriteLostClubs();            // the last: what AfterImport has found

    TKarteiTable& ClubDB;
    TKarteiTable& AdressDB;
    TKarteiTable& TeilnDB; // in the order of the clubs

private:
    struct TClubKey {
        int ClubNr; // -1: none
        QString Ort, Abk;
    };
    TClubKey ParseClubKey(const TImportLine& line) const; // refuses one without number and name
    // The number that the club has so far, and ClubDB stands on it; none for a new one. The key
    // gets the number and the name that it is to have.
    std::optional<int> FindClub(const TImportLine& line, TClubKey& club);
    int ComputeClubNr(const TImportLine& line, int clubNr, std::optional<int> found);
    void UseStoredName(const TImportLine& line, TClubKey& club);
    void WriteClub(const TImportLine& line, const TClubKey& club, bool isNew);
    // Of the club that ClubDB stands on.
    QString ClubText(); // "12 Altdorf, OLG"
    QStringList AdressRecordHashes();

    const TInitRecord initClub_;

    // Of the present run.
    QSet<int> reserved_; // numbers that the file gives
    TImportCounts ClubAdrCounts;
    QStringList ClubOrtFehlerList; // clubs that don't keep the name of their line
    QStringList ClubNrLost;        // numbers that members have, and no club
};

// What the runs that import clubs into a competition and into an archive share: nearly everything.
// A club that is found by its name and gets another number takes its teams or runners along.
#pragma once

#include "imports/NumberedRecords.h"
#include "imports/OLRptImportBase.h"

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
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

    virtual void EmptyClubs(); // their addresses go afterwards
    // Of a line with a club number. One that isn't accepted is passed over, and no error.
    virtual bool AcceptClub(const TImportLine& line) { return true; }
    virtual void WritePassedOver() {} // the first of the warnings
    void WriteLostClubs();            // the last: what AfterImport has found

    TKarteiTable& ClubDB;
    TKarteiTable& AdressDB;
    TKarteiTable& TeilnDB; // in the order of the clubs

private:
    struct TClubKey {
        int ClubNr;
        QString Ort, Abk;
    };
    TClubKey KeyOf(const TImportLine& line) const; // refuses one without a number
    // The number that the club has so far; none for a new one. May change its name.
    std::optional<int> FindClub(TClubKey& club);
    void WriteClub(const TImportLine& line, const TClubKey& club, std::optional<int> formerNr);

    const TInitRecord initClub_;

    // Of the present run.
    TImportCounts ClubAdrCounts;
    QStringList ClubOrtFehlerList; // clubs that don't keep the name of their line
    QStringList ClubNrLost;        // numbers that members have, and no club
};

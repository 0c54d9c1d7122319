// The run that imports clubs with their addresses, from a file of the layout "QV0004" or an IOF XML
// list. A club that is found by its name and gets another number takes its teams along.
#pragma once

#include "data/schema/FieldNames.h"
#include "imports/OLRptImportBase.h"

class TQVRptImportClubsForm : public TOLRptImportBaseForm {
public:
    explicit TQVRptImportClubsForm(QWidget* owner);

protected:
    void InitImport() override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

private:
    struct TClubKey {
        int ClubNr;
        QString Ort, Abk;
    };
    // The number that the club has so far; none for a new one. May change its name.
    std::optional<int> FindClub(TClubKey& club);
    void WriteClub(const TImportLine& line, const TClubKey& club, std::optional<int> formerNr);
    void MoveTeams(int from, int to);

    TKarteiTable& ClubDB = Tables.Add(Club::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(Adress::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked, Teiln::ByClubNr);

    // Of the present run.
    TImportCounts ClubAdrCounts;
    QStringList ClubOrtFehlerList; // clubs that are stored under another name
    QStringList ClubNrLost;        // numbers that teams have, and no club
};

// The run of the entry import: teams with their clubs, runners and fees, from a file of the layout
// "QV0001_V12" or an IOF XML entry list. Other imports of entries derive from it.
#pragma once

#include "data/schema/FieldNames.h"
#include "entries/import/ClubLineImport.h"
#include "imports/OLRptImportBase.h"

#include <optional>

class TQVRptMldImportForm : public TOLRptImportBaseForm {
public:
    explicit TQVRptMldImportForm(QWidget* owner);

    void OpenTables() override;
    void CloseTables() override;

protected:
    TQVRptMldImportForm(QWidget* owner, const char* name, const TImportInfo& info);

    void ReadSettings() override;
    void LinkTables() override;
    void InitImportOptions() override;

    void InitImport() override;
    QString GetFehlerTitel() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportTempLines() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

    // Old data is given up only for a file with a team that can be taken.
    virtual bool DeletesOldData() const;
    virtual std::vector<TImportLine> TeamLines() const;
    virtual void CheckTeam(const TImportLine& line); // refuses as its import would; counts nothing

    // Teams and clubs as the settings say, together with these tables.
    void DeleteOldData(QStringList tables = {});
    // The class's fee, with the surcharge unless the XML time lies before the late entries.
    double CalcStartgeld(int katNr, const QString& entryTime);
    // The same for a team of the club that was imported last: a vacant place has none.
    QVariant TeamStartgeld(int katNr, const QString& entryTime);

    TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(Adress::Table, tuLocked);
    TKarteiTable& ClubDB = Tables.Add(Club::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked);
    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuLocked, TeilnSt::ByStLNr);

    bool ImportClubNeu = true; // all clubs are deleted first
    bool MldMitArchiv = true;  // clubs may come from the archive
    bool UsearchivClubNr = true;

    // Of the present run.
    std::optional<TClubLineImport> ClubImport;
    TImportCounts TeilnStCounts, TeilnStAdrCounts, KatCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList, KatKurzFehlerList;

private:
    void WriteTeam(const TImportLine& line, bool isNew);
    void ImportRunners(const TImportLine& line, bool isNew);

    TImportTables archivTables_;
    TKarteiTable& ArchivClubDB = archivTables_.Add("ArClub", tuRead);
    TKarteiTable& ArchivAdressDB = archivTables_.Add("ArAdress", tuRead);
};

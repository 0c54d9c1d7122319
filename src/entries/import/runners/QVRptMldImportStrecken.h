// Imports runners with their cards and addresses into existing teams, from a file of the layout
// "QV0018_V12" or an IOF XML entry list. Creates missing extra runners, but no teams.
//
// Each line contains one runner. The import finds a team by all its runners in the file. All values
// of the file are written, but first a question shows how many stored values they would replace.
#pragma once

#include "data/schema/FieldNames.h"
#include "entries/import/Replaced.h"
#include "entries/import/TeamFinder.h"
#include "entries/import/runners/RunnerWriter.h"
#include "imports/OLRptImportBase.h"

class TQVRptMldImportStreckenForm : public TOLRptImportBaseForm {
public:
    static constexpr int Command = 2150001;
    explicit TQVRptMldImportStreckenForm(QWidget* owner);

    void CloseTables() override;

protected:
    TQVRptMldImportStreckenForm(QWidget* owner, const char* name, const TImportInfo& info);

    void InitImportOptions() override;
    TEnteredValues EnteredValues() override { return EnteredValuesOfTeams(TeilnDB, TeilnStDB); }
    void InitImport() override;
    QString GetFehlerTitel() const override { return "Fehler und weitere Informationen"; }
    QString AdviceFor(const QString& reason) const override;
    QString GetExportCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

private:
    // The teams of the file, their runners, and for each line the index of its team.
    struct TTeams {
        TFileTeams Teams;
        std::vector<std::vector<TRunnerFields>> Runners;
        std::vector<int> OfLine;
    };
    TTeams TeamsOfFile();
    void AddLineToIdentity(const TImportLine& line, TTeamIdentity& identity);
    void LocateTeamOrReject(int fileTeamIndex);
    void ImportRunner(const TImportLine& line);

    TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(Adress::Table, tuLocked);
    TKarteiTable& ClubDB = Tables.Add(Club::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked);
    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuLocked, TeilnSt::ByStLNr);

    // Included in each transaction, since deleting a runner changes these tables too.
    TKarteiTable& SpPunchDB = Tables.Add(SpPunch::Table, tuShared);
    TKarteiTable& FinishLogDB = Tables.Add(FinishLog::Table, tuShared);

    // State of the import:
    std::optional<TStaffelTables> staffeln_;
    TTeamFinder finder_{TeilnDB, TeilnStDB, ImportHandler};
    TTeams fileTeams_;
    TImportCounts TeilnStAdrCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList;
};

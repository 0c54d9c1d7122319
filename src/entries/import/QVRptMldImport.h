// The run of the entry import: teams with their clubs, runners and fees, from a file of the layout
// "QV0001_V12" or an IOF XML entry list. Other imports of entries derive from it.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "entries/import/ClubLineImport.h"
#include "entries/import/ImportBezahlt.h"
#include "entries/import/TeamFinder.h"
#include "entries/import/TeamFolgen.h"
#include "entries/import/TeamImport.h"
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

    TVerluste CountDeletion() override;
    void ForgetDeletion() override;
    int CountDoubles() override;
    QString WayOut(const QString& reason) const override;

    void InitImport() override;
    QString GetFehlerTitel() const override;
    QString GetCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportTempLines() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

    // Old data is given up only for a file with a team that can be taken.
    virtual std::vector<TImportLine> TeamLines() const;
    virtual void CheckTeam(const TImportLine& line); // refuses as its import would; counts nothing

    // What the file tells of each team that could be taken, with its number.
    virtual std::vector<std::pair<int, TTeamSigns>> KnownSigns();

    virtual void DeleteOldData(); // all teams, and the clubs if that was chosen

    // --- For the team of a line, in this order ---

    // What the action does with it; TeilnDB stands on one that is there. ClubImport knows its club.
    TTeamFinder::TTarget FindTeam(const TImportLine& line,
                                  const std::vector<TRunnerFields>& runners);
    // The record being edited, new or not, gets its number, club and class, which KatDB stands on.
    void SetTeamKeys(const TImportLine& line);
    // The fee of the file, else that of the class. A team that is there keeps its own, which may
    // have been corrected by hand, unless the file has put it into another class, or is one of ours
    // in which somebody has corrected it: it has another fee than the class asks for.
    void SetStartgeld(const QString& amount, const QString& entryTime, bool isOwnFile);
    void WriteRunners(std::vector<TRunnerFields> runners, const QString& line, bool isNew);
    virtual void WriteRunner(TRunnerWriter& writer, const TRunnerFields& runner, bool isNew);

    TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(Adress::Table, tuLocked);
    TKarteiTable& ClubDB = Tables.Add(Club::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked);
    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuLocked, TeilnSt::ByStLNr);

    bool ImportClubNeu = false; // together with all teams
    bool MldMitArchiv = true;   // clubs may come from the archive
    bool UsearchivClubNr = true;
    bool UseStgAdd = false; // entries that come late cost more

    // Of the present run.
    std::optional<TStaffelTables> Staffeln;
    std::optional<TClubLineImport> ClubImport;
    std::optional<TTeamFolgen> Folgen;
    TImportBezahlt Bezahlt;
    TImportCounts TeilnStCounts, TeilnStAdrCounts, KatCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList, KatKurzFehlerList;
    QStringList StartgeldBleibtList; // teams whose fee is another one than the file's
    QStringList StartgeldNeuList;    // teams that had another fee
    QStringList KatWechselList;      // teams with results that got another class

    TTeamSigns SignsOf(const TImportLine& line, const QVariant& clubNr,
                       const std::vector<TRunnerFields>& runners); // KatDB stands on their class

private:
    void DeleteClubs();
    QString TeamText(); // of the team that TeilnDB stands on: "12 OLG Altdorf 1"
    bool IsStartgeldOfKat(const QVariant& katNr, double amount);
    double CalcStartgeld(const QVariant& katNr, const QString& entryTime);

    TTeamFinder finder_{TeilnDB, TeilnStDB, ImportHandler};
    // Held for what hangs on runners who go.
    TKarteiTable& SpPunchDB = Tables.Add(SpPunch::Table, tuShared);
    TKarteiTable& FinishLogDB = Tables.Add(FinishLog::Table, tuShared);
    TImportTables archivTables_;
    TKarteiTable& ArchivClubDB = archivTables_.Add("ArClub", tuRead);
    TKarteiTable& ArchivAdressDB = archivTables_.Add("ArAdress", tuRead);
};

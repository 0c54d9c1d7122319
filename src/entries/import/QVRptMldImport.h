// The run of the entry import: teams with their clubs, runners and fees, from a file of the layout
// "QV0001_V12" or an IOF XML entry list. Other imports of entries derive from it.
//
// The program's own lists are taken as they stand: people edit them in a spreadsheet, or bring a
// former state back. Of a list from elsewhere the last one is kept, and what a line had said there
// changes nothing any more, so that the desk's changes stay; iaUpdate writes all that it says.
#pragma once

#include "data/rules/Inconsistencies.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/courses/StartNrKombis.h"
#include "data/schema/FieldNames.h"
#include "entries/import/LastEntries.h"
#include "entries/import/Replaced.h"
#include "entries/import/TeamFinder.h"
#include "entries/import/clubs/ClubLineImport.h"
#include "entries/import/runners/RunnerWriter.h"
#include "entries/rules/Startgeld.h"
#include "entries/rules/TeamFollowUp.h"
#include "imports/OLRptImportBase.h"

#include <optional>

class TQVRptMldImportForm : public TOLRptImportBaseForm {
public:
    static constexpr int Command = 2010015;
    explicit TQVRptMldImportForm(QWidget* owner);

    void OpenTables() override;
    void CloseTables() override;

protected:
    TQVRptMldImportForm(QWidget* owner, const char* name, const TImportInfo& info);

    void ReadSettings() override;
    void LinkTables() override;
    void InitImportOptions() override;

    TVerluste CountRecordsToDelete() override;
    void DisableDeletion() override;
    int CountDuplicateTeams() override;
    TEnteredValues EnteredValues() override { return EnteredTeamValues(TeilnDB, TeilnStDB); }
    QString AdviceFor(const QString& reason) const override;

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
    void WriteTeamWarnings(); // what the file has changed for teams that were here

    // The lines of teams, in the order in which ImportAnz counts them.
    virtual std::vector<TImportLine> TeamLines();
    // Old data is given up only for a file with a team that can be taken. Refuses as its import
    // would; counts nothing.
    virtual void CheckTeam(const TImportLine& line);

    virtual void DeleteOldData(); // all teams, and the clubs if that was chosen

    // --- For the team of a line, in this order ---

    // What the action does with it; TeilnDB stands on one that is there.
    TTeamFinder::TTarget FindTeam(const TImportLine& line);
    // What the last list had said of that team; none where all of the line counts.
    std::optional<TImportLine> LineInLastImport() const;
    // The record being edited, new or not, gets its number, club and class, which KatDB stands on.
    void SetTeamKeys(const TImportLine& line, const std::optional<TImportLine>& former);
    // ImportStartgeld.cpp: the fee of the file, else that of the class. A team that is there keeps
    // its own unless the file says another one that is new, or puts it into another class.
    void SetStartgeld(const TImportLine& line, bool isNews);
    // Marks the team when the list has its whole fee as paid. No list takes a mark away: the desk
    // may have taken the money.
    void SetBezahlt(const TImportLine& line, bool isNews);
    // Tells which of the line's runners were refused, counted from 0.
    std::vector<int> WriteRunners(const TImportLine& line, const std::optional<TImportLine>& former,
                                  bool isNew);
    virtual void WriteRunner(TRunnerWriter& writer, const TRunnerFields& runner);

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
    TImportCounts TeilnStCounts, TeilnStAdrCounts, KatCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList, KatKurzFehlerList;
    QStringList NewStartgeldList;   // teams that had another fee
    QStringList PartialPaymentList; // teams of which the list has only a part as paid
    QStringList KatChangeList;      // teams with results that got another class
    QStringList OtherBahnList;      // teams that run another course in theirs

private:
    void DeleteClubs();
    int FirstRunnerField() const {
        return IsXMLImport() ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV;
    }
    TTeamIdentity TeamIdentityOf(const TImportLine& line);
    TFileTeams TeamsOfFile();
    void ReadLastEntries(TFileTeams lines);
    // The last list had that team, and the desk has deleted it since, or given up its place: then
    // it stays away, and the protocol says so.
    bool WasDeletedAtDesk(const TImportLine& line);
    // For the next list, in which refused runners are still news; nothing with one of our own.
    void RememberLine(const TImportLine& line, const std::vector<int>& refused = {});
    bool LocateKat(const TImportLine& line, const std::optional<TImportLine>& former);
    void LogTeamChange(const char* what, const QString& item);
    void LogChangedTeamFields();
    void CollectKatChanges();
    void LogMissingTeams(); // teams that have gone from the list: only the desk withdraws one
    QString TeamText(); // of the team that TeilnDB stands on: "12 OLG Altdorf 1 (H21)"
    TKatStartgelder StartgelderOf(const QVariant& katNr);
    bool NeedsZuschlag(const TImportLine& line) const; // pays the surcharge

    TTeamFinder finder_{TeilnDB, TeilnStDB, ImportHandler};
    TWKSnapshot raceBefore_; // as the import has found it
    std::optional<TTeamFollowUp> followUp_;
    std::optional<TStartNrKombis> kombis_;
    std::optional<TLastEntries> lastEntries_; // while it takes a list from elsewhere
    QString clubLine_;                 // from XML, of the present record
    QString teamText_;                 // of the present line; empty for a new one
    // Held for what hangs on runners who go.
    TKarteiTable& SpPunchDB = Tables.Add(SpPunch::Table, tuShared);
    TKarteiTable& FinishLogDB = Tables.Add(FinishLog::Table, tuShared);
    TImportTables archivTables_;
    TKarteiTable& ArchivClubDB = archivTables_.Add("ArClub", tuRead);
    TKarteiTable& ArchivAdressDB = archivTables_.Add("ArAdress", tuRead);
};

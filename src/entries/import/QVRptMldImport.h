// Imports entries: teams with their clubs, runners and fees, from a file of the layout "QV0001_V12"
// or an IOF XML entry list. Other imports of entries derive from it.
//
// A list that this program has exported replaces all stored values: users edit such a list in a
// spreadsheet, or restore a former state with it. From the list of another program only values are
// written that have changed since its last import, so that changes made here stay. With iaUpdate
// all values are written.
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
    void WriteTeamWarnings(); // changes of teams that existed before

    // Returns the lines of teams, in the order in which ImportAnz counts them.
    virtual std::vector<TImportLine> TeamLines();
    // Rejects a line whose team can't be imported. Old data is deleted only if at least one team
    // passes this check. It must not change any counts.
    virtual void CheckTeam(const TImportLine& line);

    virtual void DeleteOldData(); // all teams, and all clubs if the user has chosen that

    // --- For the team of a line, in this order ---

    // Returns whether the team is new, found or skipped. A team that exists becomes TeilnDB's
    // current record.
    TTeamFinder::TTarget FindTeam(const TImportLine& line);
    // Returns the team's line from the last import. Returns std::nullopt if the whole new line is
    // to be written.
    std::optional<TImportLine> LineInLastImport() const;
    // Writes number, club and class into the record being edited. The class is KatDB's current
    // record.
    void SetTeamKeys(const TImportLine& line, const std::optional<TImportLine>& former);
    // Writes the fee of the file, otherwise that of the class. An existing team keeps its fee
    // unless the file has another fee that is new (isNews), or moves the team to another class. See
    // ImportStartgeld.cpp.
    void SetStartgeld(const TImportLine& line, bool isNews);
    // Marks the team as paid if its whole fee is paid according to the list. Never removes the
    // mark, since the team may have paid on site.
    void SetBezahlt(const TImportLine& line, bool isNews);
    // Returns the indexes of the line's runners that were rejected, counted from 0.
    std::vector<int> WriteRunners(const TImportLine& line, const std::optional<TImportLine>& former,
                                  bool isNew);
    virtual void WriteRunner(TRunnerWriter& writer, const TRunnerFields& runner);

    TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(Adress::Table, tuLocked);
    TKarteiTable& ClubDB = Tables.Add(Club::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked);
    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuLocked, TeilnSt::ByStLNr);

    bool ImportClubNeu = false; // also delete all clubs
    bool MldMitArchiv = true;   // clubs may be copied from the archive
    bool UsearchivClubNr = true;
    bool UseStgAdd = false; // late entries pay a surcharge

    // State of the current run:
    std::optional<TStaffelTables> Staffeln;
    std::optional<TClubLineImport> ClubImport;
    TImportCounts TeilnStCounts, TeilnStAdrCounts, KatCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList, KatKurzFehlerList;
    QStringList NewStartgeldList;   // teams whose fee was changed
    QStringList PartialPaymentList; // teams that have paid only a part, according to the list
    QStringList KatChangeList;      // teams with results that were moved to another class
    QStringList OtherBahnList;      // teams whose new class has another course

private:
    void DeleteClubs();
    int FirstRunnerField() const {
        return IsXMLImport() ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV;
    }
    TTeamIdentity TeamIdentityOf(const TImportLine& line);
    TFileTeams TeamsOfFile();
    void ReadLastEntries(TFileTeams lines);
    // Returns true if the last list contained the team, but it was deleted here since, or its place
    // was made vacant. The team isn't imported again then, and the protocol reports it.
    bool WasDeletedAtDesk(const TImportLine& line);
    // Stores the line for the next import of such a list. Rejected runners will count as new then.
    // Does nothing for the program's own lists.
    void RememberLine(const TImportLine& line, const std::vector<int>& refused = {});
    bool LocateKat(const TImportLine& line, const std::optional<TImportLine>& former);
    void LogTeamChange(const char* what, const QString& item);
    void LogChangedTeamFields();
    void CollectKatChanges();
    void LogMissingTeams(); // teams that the list no longer contains; they aren't deleted
    QString TeamText();     // "12 OLG Altdorf 1 (H21)", of TeilnDB's current record
    TKatStartgelder StartgelderOf(const QVariant& katNr);
    bool NeedsZuschlag(const TImportLine& line) const; // the team pays the surcharge

    TTeamFinder finder_{TeilnDB, TeilnStDB, ImportHandler};
    TWKSnapshot raceBefore_; // before the import
    std::optional<TTeamFollowUp> followUp_;
    std::optional<TStartNrKombis> kombis_;
    std::optional<TLastEntries> lastEntries_; // only set for lists of other programs
    QString clubLine_;                        // of the current XML record
    QString teamText_;                        // of the current line; empty for a new team
    // Included in each transaction, since deleting a runner changes these tables too.
    TKarteiTable& SpPunchDB = Tables.Add(SpPunch::Table, tuShared);
    TKarteiTable& FinishLogDB = Tables.Add(FinishLog::Table, tuShared);
    TImportTables archivTables_;
    TKarteiTable& ArchivClubDB = archivTables_.Add("ArClub", tuRead);
    TKarteiTable& ArchivAdressDB = archivTables_.Add("ArAdress", tuRead);
};

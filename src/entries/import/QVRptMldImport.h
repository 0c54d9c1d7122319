// Imports teams with their clubs, runners and fees. The file has the layout "QV0001_V12", or is an
// IOF XML entry list. OLRptImportBase.h describes which stored values the import replaces. With
// iaUpdate, the import replaces all values that the file contains.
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
    int CountAlreadyEnteredTeams() override;
    TEnteredValues EnteredValues() override { return EnteredValuesOfTeams(TeilnDB, TeilnStDB); }
    QString AdviceFor(const QString& reason) const override;

    void InitImport() override;
    QString GetFehlerTitel() const override;
    QString GetExportCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportTempLines() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;
    void WriteTeamWarnings(); // changes of existing teams

    // Returns the lines of teams. ImportAnz - 1 is the index of the current line.
    virtual std::vector<TImportLine> TeamLines();
    // Rejects the line if its team can't be imported. If all lines are rejected, no old data is
    // deleted.
    virtual void CheckTeam(const TImportLine& line);

    virtual void DeleteOldData(); // teams, and clubs if the user has chosen that

    // --- For the team of a line, in this order ---

    // If the current line's team is already stored, makes it TeilnDB's current record. Rejects the
    // same lines as TTeamFinder::Find().
    TTeamFinder::TTarget LocateTeamOrReject();
    // Returns the team's line from the last import, or std::nullopt if all values must be written,
    // not only changed ones.
    std::optional<TImportLine> FormerLineToCompare() const;
    // Writes number, club and class (KatDB's current record) into the record being edited.
    void SetTeamIdentClubAndKat(const TImportLine& line,
                                const std::optional<TImportLine>& lineOfLastImport);
    void LogChangedTeamFields(); // of a stored team
    // Sets the fee of a new team to that in the file, or else to that of the class. An existing
    // team gets the fee in the file only if usesFileFeeForExisting is set. Otherwise it keeps its
    // fee unless its class has changed.
    void SetStartgeld(const TImportLine& line, bool usesFileFeeForExisting);
    // Never removes the mark "Bezahlt".
    void MarkIfFullyPaid(const TImportLine& line, bool isPaymentNewInList);
    std::vector<int> ImportRunnersAndGetRejected(const TImportLine& line,
                                                 const std::optional<TImportLine>& lineOfLastImport,
                                                 bool isNew);
    virtual void ImportRunner(TRunnerWriter& writer, const TRunnerFields& runner);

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

    // State of the import:
    std::optional<TStaffelTables> Staffeln;
    std::optional<TClubLineImport> ClubImport;
    TImportCounts TeilnStCounts, TeilnStAdrCounts, KatCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList, KatKurzFehlerList;
    QStringList NewStartgeldList; // teams whose fee was changed
    QStringList PartialPaymentList;
    QStringList KatChangeList; // teams with results that got another class
    QStringList OtherBahnList; // teams whose new class has another course

private:
    void DeleteAllClubs();
    int FirstRunnerField() const {
        return IsXMLImport() ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV;
    }
    TTeamIdentity TeamIdentityOf(const TImportLine& line);
    TFileTeams TeamsOfFile();
    void MatchTeamsAndClubs(TFileTeams lines);
    // If users have deleted the team since the last import, or made it vacant, logs this and
    // returns true. The import skips the team.
    bool LogIfDeletedAtDesk(const TImportLine& line);
    // Stores the line, so that the next import can find changes. Leaves out the runners with the
    // indexes `rejectedRunners`.
    void RememberLineForComparison(const TImportLine& line,
                                   const std::vector<int>& rejectedRunners = {});
    bool LocateKat(const TImportLine& line, const std::optional<TImportLine>& lineOfLastImport);
    void LogTeamChange(const char* what, const QString& item);
    void CollectKatChangeWarnings();
    void LogMissingTeams(); // teams that the list no longer contains; they stay
    QString TeamText();     // "12 OLG Altdorf 1 (H21)", of TeilnDB's current record
    TKatStartgelder StartgelderOf(const QVariant& katNr);
    bool NeedsZuschlag(const TImportLine& line) const;

    TTeamFinder finder_{TeilnDB, TeilnStDB, ImportHandler};
    TWKSnapshot raceBefore_;
    std::optional<TTeamFollowUp> followUp_;
    std::optional<TStartNrKombis> kombis_;
    std::optional<TLastEntries> lastEntries_; // only set for lists of other programs
    QString clubLine_;                        // of the current XML record
    QString teamText_;                        // of the current line; empty for a new team
    // These tables are part of each transaction, since deleting a runner changes them too.
    TKarteiTable& SpPunchDB = Tables.Add(SpPunch::Table, tuShared);
    TKarteiTable& FinishLogDB = Tables.Add(FinishLog::Table, tuShared);
    TImportTables archivTables_;
    TKarteiTable& ArchivClubDB = archivTables_.Add("ArClub", tuRead);
    TKarteiTable& ArchivAdressDB = archivTables_.Add("ArAdress", tuRead);
};

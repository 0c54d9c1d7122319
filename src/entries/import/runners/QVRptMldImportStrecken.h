// The run that puts runners, with their chips and addresses, into the teams that are entered: from
// a file of the layout "QV0018_V12" or an IOF XML entry list. It makes extra runners, but no team.
//
// A line has one runner, and his team is told by all of its lines together. The program's own list
// goes to the clubs and comes back days later, maybe after a draw.
#pragma once

#include "data/schema/FieldNames.h"
#include "entries/import/LastEntries.h"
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
    TFacts Facts() override { return TeamFacts(TeilnDB, TeilnStDB); }
    void InitImport() override;
    QString GetFehlerTitel() const override { return "Fehler und weitere Informationen"; }
    QString WayOut(const QString& reason) const override;
    QString GetCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

private:
    // The teams of the file, and to which of them each line belongs.
    struct TFileTeams {
        std::vector<std::optional<TTeamSigns>> Signs;
        std::vector<std::vector<TRunnerFields>> Runners;
        std::vector<std::vector<TPlacedRunner>> Placed; // once the first of them is written
        std::vector<int> OfLine;
    };
    TFileTeams ReadTeams();
    void AddSigns(const TImportLine& line, TTeamSigns& signs);
    std::map<TLastTeam, TTeamSigns> FormerSigns();
    std::vector<TImportLine> FormerLines(TLastTeam team) const; // whichever command has read them
    std::vector<TImportLine> OwnLines(TLastTeam team) const;    // with addresses
    TImportLine NewsOfAddress(const TImportLine& line, TLastTeam team) const;
    void KeepLines();
    void WriteRunner(const TImportLine& line, TLastTeam last);

    TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(Adress::Table, tuLocked);
    TKarteiTable& ClubDB = Tables.Add(Club::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked);
    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuLocked, TeilnSt::ByStLNr);

    // Held for what hangs on runners who go.
    TKarteiTable& SpPunchDB = Tables.Add(SpPunch::Table, tuShared);
    TKarteiTable& FinishLogDB = Tables.Add(FinishLog::Table, tuShared);

    // Of the present run.
    std::optional<TStaffelTables> staffeln_;
    TAdressWechsel adressen_;
    TTeamFinder finder_{TeilnDB, TeilnStDB, ImportHandler};
    TFileTeams fileTeams_;                // without their signs
    std::optional<TLastLines> lastLines_; // of a list from elsewhere
    std::optional<TLastEntries> entries_;
    // Of this list: by what it has told before, and the team's IdNr.
    std::map<std::pair<TLastTeam, int>, std::vector<TImportLine>> lines_;
    TImportCounts TeilnStAdrCounts;
    QStringList StartNrFehlerList, ChipNrFehlerList;
};

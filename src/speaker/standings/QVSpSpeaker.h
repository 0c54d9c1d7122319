// The speaker's window: the live standings of one class and leg.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "speaker/standings/SpeakerStandings.h"
#include "speaker/window/LegForm.h"
#include "speaker/window/RowGrid.h"

// Shows the standings of one class and leg, with the runners of the focused team below. The base
// class calls the overridden hooks: Rebuild for a new choice, Update for changes. Both work on
// standings_, and grid_ holds what is displayed, so lasting changes to a row, such as its marker,
// belong in standings_. controls_, the list and the radio columns must change together.
class TQVSpSpeakerForm : public TLegForm {
public:
    explicit TQVSpSpeakerForm(QWidget* owner);

    TZNGridView* const tvKat = tvWorkGridDB;
    TZNGridView* tvTeam;
    TZNCheckbox* fld_ShowSel;
    TZNCheckbox* fld_ShowTeam;
    TZNWKZeitEdit* fld_ZielIntervall;
    TZNWKZeitEdit* fld_ZwiIntervall;
    TZNAdvancedListbox* fld_FunkPosten;
    TZNButton* btn_OKView;
    TZNButton* btn_OKFunkPosten;
    TZNMenuItem* miDeletePunch;

    bool FormKeyDown(QKeyEvent* e) override;

protected:
    void InitForm() override;
    void ReadSettings() override;
    void AfterVisible() override;
    void RefreshData() override;
    void OptimizeWorkGrid() override;
    void RestoreOrgGridLayout() override;

    void Rebuild() override;
    void Update() override;
    void UpdateKatzeitClocks() override;
    bool FindStartNr(int startNr) override;

private:
    // Holds copies instead of pointers into Race, so the rows stay valid when Race is read again.
    struct TTeamRow {
        TTeamInfo Team;
        TRaceRunner Runner;
        int LNrSort = 0;

        // The runner's IdNr, since all rows show the same team.
        int Key() const { return Runner.IdNr; }
    };

    // --- Columns, texts and colours: QVSpSpeakerGrid.cpp ---
    void BuildGrid();
    void BuildTeamRunnerGrid();
    void SetRadioColumns();
    // The index fits TSpeakerRow::Zw and the ControlsList of the standings.
    int ControlIndexOf(const QString& column) const; // from 0; -1 for any other column
    QString HandoverText(const TSpeakerRow& row) const;
    QString ControlTimeOrGapText(const TErgWert& zeit) const;
    void StyleCell(const TSpeakerRow& row, const QString& column, TGridCell& cell) const;

    void BuildSettings();
    void StopAndSetIntervals(const TSpeakerIntervals& intervals);
    void btn_OKViewClick();
    void SaveRadioControlSelection();
    TRaceScope ScopeToRead(int katNr) const;
    int CurrentWKZeitWithinDay() const;
    void ShowRows();
    void FillTeamPanel();

    void SetDeleteMode(bool isOn);
    void ConfirmAndDeletePunch(const TGridHit& hit);

    TSpeakerStandings standings_;
    std::vector<TRaceControl> controls_; // as fld_FunkPosten lists them
    TRowGrid<TSpeakerRow> grid_;
    TRowGrid<TTeamRow> teamGrid_;
    TSpeakerIntervals intervals_;
    int ZwiWaitTime = 0; // time since the radio controls were last updated
    // Set together with IsPaused by SetDeleteMode; decides whether a click on a cell deletes.
    bool IsDeletingPunch = false;
    TGridHit deleteCell_; // highlighted while the user is asked
};

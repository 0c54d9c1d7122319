// The base of the windows that follow the race: a grid of computed rows, and the timer that brings
// them up to date.
//
// Rebuild and Update run unattended and let no events through. When one fails the rows stay as they
// are, the status line says why, and the next tick tries the same again.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/work/BaseWork.h"
#include "speaker/race/Marker.h"
#include "speaker/race/RaceTables.h"
#include "speaker/race/RaceTexts.h"

class IniFile;

class TRaceForm : public TBaseWorkForm {
public:
    TZNSpinEdit* fld_FontSize = nullptr; // these four where the window has added them
    TZNIntegerEdit* fld_maxHighlight = nullptr;
    TZNWKZeitEdit* fld_ClearHighlight = nullptr;
    TZNCSLed* StatusLED = nullptr;

    void miRefreshClick() override { RefreshData(); }

protected:
    // The window's view is tvWorkGridDB, under that name and without a dataset.
    TRaceForm(QWidget* owner, const char* name, const char* viewName);

    virtual void Rebuild() = 0;
    virtual void Update() = 0;
    virtual void HandleKatsChange() {} // Race has them: other ones, or with other names
    virtual void AfterTick() {}   // also after one that has failed

    void RefreshData() override; // rebuilds; while the window is busy, as soon as it is done
    void Tick();
    void SetTickInterval(int hundredths); // 0: no ticks; counts from the end of the last one
    void ResumeUpdate();
    // For what a person asks of the tables. A failure is told, and false.
    bool RunWithTables(const std::function<void()>& work);

    TRaceTexts Texts() const;
    int CurrentWKZeit() const; // from the competition's zero time, days included
    void SetTitle(const QString& detail);

    // --- Controls that these windows share ---
    static TControlImage WorkImage(int index);
    void AddViewItems(std::function<void()> clearMarkers); // to the work menu: markers and zoom
    void AddLayoutItems();                                 // and these two instead of the title's
    static TZNWKZeitEdit* AddDurationEdit(TControlPlace to, const char* name,
                                          const QString& caption,
                                          const QString& hint = "Format: SS:MM:SS");
    void AddHighlightFields(TControlPlace to);
    void ReadHighlightFields(const IniFile& ini, const QString& section);
    void WriteHighlightFields(IniFile& ini, const QString& section) const;
    TMarkerRules MarkerRules(int now) const;
    TZNGridView* AddBottomView(const char* name, const QString& caption); // it zooms too
    void ShowBottomPanel(bool show);
    void SetBoardLed(bool isActive);
    int Zoom() const { return fld_FontSize ? fld_FontSize->IntValue() : 100; }

    void LinkTables() override {}
    void OpenTables() override;
    void CloseTables() override;
    void ReadGridLayout() override;
    void AfterVisible() override;
    void BeforeClose() override;
    void FreeObjects() override;
    void UpdateZeitColumn() override;
    void RestoreOrgGridLayout() override;

    TRaceTables Tables;
    TRace Race; // as it was last read
    QTimer UpdateTimer;
    int aktmaxHighlight = TMarkerRules().MaxHighlight;
    bool Refreshing = false;
    bool IsPaused = false;  // no ticks for now
    bool ShowsTicks = true; // in the status line

private:
    void ApplyZoom();
    void WidenColumns();

    TZNGridView* bottomView_ = nullptr;
    bool waitforRefresh_ = false;
    bool needsRebuild_ = true;
    std::pair<int, bool> shownMark_{-1,
                                    false}; // of the settings: see TQVWKDaten::ReadTimeBasisVersion
    bool hasStoredLayout_ = false;
    bool isClosed_ = false; // the window has closed
};

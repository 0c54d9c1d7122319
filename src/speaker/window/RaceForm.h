// Base of the windows that follow the race: a grid of computed rows, and the timer that updates
// them.
//
// Rebuild() and Update() run unattended and process no events. If one of them fails, the rows stay,
// the status line shows the error, and the next tick tries again.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/work/BaseWork.h"
#include "platform/system/AwakeScope.h"
#include "speaker/race/Marker.h"
#include "speaker/race/RaceTables.h"
#include "speaker/race/RaceTexts.h"

class IniFile;

class TRaceForm : public TBaseWorkForm {
public:
    // These four are nullptr unless the derived window adds them.
    TZNSpinEdit* fld_FontSize = nullptr;
    TZNIntegerEdit* fld_maxHighlight = nullptr;
    TZNWKZeitEdit* fld_ClearHighlight = nullptr;
    TZNCSLed* StatusLED = nullptr;

    void miRefreshClick() override { RefreshData(); }

protected:
    // `viewName` becomes the object name of tvWorkGridDB, the main grid view.
    TRaceForm(QWidget* owner, const char* name, const char* viewName);

    virtual void Rebuild() = 0;
    virtual void Update() = 0;
    virtual void HandleChangedRaceKats() {} // classes of Race were added, removed or renamed
    virtual void AfterUpdate() {}           // also called after a failed tick

    void RefreshData() override; // rebuilds the rows now, or after the running tick
    void UpdateOrRebuild();
    void StopAndSetUpdateInterval(int hundredths); // pause between two ticks; 0: no ticks
    void ResumeUpdate();
    bool RunOrShowTableError(const std::function<void()>& work);

    TRaceTexts TimeFormatter() const;
    int CurrentWKZeit() const; // time since the zero time; may exceed a day
    void SetTitle(const QString& detail);

    // --- Controls that these windows share ---
    static TControlImage WorkButtonImage(int index);
    void AddMarkerAndZoomItems(std::function<void()> clearMarkers);
    void MoveLayoutItemsToWorkMenu();
    static TZNWKZeitEdit* AddDurationEdit(TControlPlace place, const char* name,
                                          const QString& caption,
                                          const QString& hint = "Format: SS:MM:SS");
    void AddHighlightFields(TControlPlace place);
    void ReadHighlightSettings(const IniFile& ini, const QString& section);
    void WriteHighlightSettings(IniFile& ini, const QString& section) const;
    TMarkerRules MarkerRules(int now) const;
    // The new view zooms with the main one.
    TZNGridView* AddBottomView(const char* name, const QString& caption);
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
    bool IsPaused = false;    // no ticks until it is reset
    bool ShowsUpdates = true; // shows each tick in the status line

private:
    void ApplyZoom();
    void WidenColumnsToContent();

    const TAwakeScope awake_;
    TZNGridView* bottomView_ = nullptr;
    bool waitforRefresh_ = false;
    bool needsRebuild_ = true;
    // RefreshAndGetTimeBasisVersion() and NotstartAmEnde when the rows were last built.
    std::pair<int, bool> shownMark_{-1, false};
    bool hasStoredLayout_ = false;
    bool isClosed_ = false;
};

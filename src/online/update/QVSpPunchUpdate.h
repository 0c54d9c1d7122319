// "Online-Stempel Abgleich": if a radio punch never arrived, adds it from the read card. Runs on
// request or by a timer, and shows no message box.
//
// "Chips ab" is the readout time of the first card to check. It only advances after a complete run,
// so that the next run repeats an incomplete one.
#pragma once

#include "online/network/IntervalEdit.h"
#include "online/update/PunchUpdate.h"
#include "platform/system/AwakeScope.h"
#include "reports/window/LogForm.h"

class TQVSpPunchUpdateForm : public TLogForm {
public:
    explicit TQVSpPunchUpdateForm(QWidget* owner);

    TZNWKZeitEdit* fld_UpdateChipsZeitVon;
    TIntervalEdit* fld_UpdateChipsIntervall;
    TZNButton *btn_StartUpdate, *btn_StartAuto, *btn_StopAuto;

protected:
    void ReadSettings() override;
    void WriteSettings() override;
    void ApplyZeitFormat() override;
    void AfterVisible() override;
    void FreeObjects() override;

private:
    void btn_StartUpdateClick();
    void btn_StartAutoClick();
    void btn_StopAutoClick();
    void UpdateButtonStates();
    QString AutoOrManualText() const; // translated

    void RunUpdate();
    void RunNextStep();
    void EndRun(const TOutcome& outcome);
    void WriteSummaryLine();

    const TAwakeScope awake_;
    std::optional<TPunchUpdate> update_;
    TPunchUpdateCounts counts_;
    std::optional<TSeenCards> seen_; // from the last complete run
    QElapsedTimer duration_;
    int remembered_ = Zeit::Keine; // "Chips ab" when the window was last closed
    bool IsUpdateRunning = false;
    bool isAutomatic_ = false;
    QTimer UpdateTimer, ClockTimer, stepTimer_;
};

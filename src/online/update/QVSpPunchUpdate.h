// "Online-Stempel Abgleich": takes the radio punches that never arrived from the read cards, on
// request or by a timer. A run goes on in small steps between the events, and shows no box.
//
// "Chips ab" moves on only after a run that has come to its end: the next one makes up for another.
#pragma once

#include "online/network/IntervalEdit.h"
#include "online/update/PunchUpdate.h"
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
    QString RunCaption() const; // translated

    void RunUpdate();
    void RunNextStep();
    void EndRun(const TOutcome& outcome);
    void WriteSummaryLine();

    std::optional<TPunchUpdate> update_;
    TPunchUpdateCounts counts_;
    std::optional<TSeenCards> seen_; // by the last complete run
    QElapsedTimer duration_;
    int remembered_ = Zeit::Keine; // "Chips ab" of the last time
    bool IsUpdateRunning = false;
    bool isAutomatic_ = false;
    QTimer UpdateTimer, ClockTimer, stepTimer_;
};

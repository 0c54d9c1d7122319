// "Nicht gestartete Teilnehmer ermitteln": who has neither a card nor a time, and whom no start,
// check or clear station remembers, is listed and, after a question, marked. The second button
// undoes that. The report is the protocol of all runs.
#pragma once

#include "finish/checks/SeenPunches.h"
#include "finish/lists/ZielListForm.h"

class TQVRptZielSIStationenNotStartedForm : public TZielListForm {
public:
    explicit TQVRptZielSIStationenNotStartedForm(QWidget* owner);

    TZNCheckbox* fld_CheckStempel;
    TZNCheckbox* fld_StartStempel;
    TZNCheckbox* fld_ClearStempel;
    TZNTextEdit* miSuchen;
    TZNButton* btn_Start;
    TZNButton* btn_Undo;

    void EnableControls(bool enable) override;

protected:
    void RestoreSelections() override { SelectEverybody(); }
    void CreateObjects() override { spReportLeft->SetIsOpen(true); }
    void RefreshReport() override;
    void BeforeWrite() override;
    void WriteLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;

private:
    struct TStempelArt {
        TZNCheckbox* Box;
        int opTyp;
        const char* CountText;
    };

    void BuildSearch();
    void Run(bool setNotStarted);
    void CheckNotStartedEingabe();
    bool HasStempel(const TZielLaeufer& laeufer) const; // of a chosen kind
    void StoreListed();
    void WriteResult(const QString& text); // bold, and a line of room

    std::vector<TStempelArt> arten_;
    std::optional<TSeenPunches> punches_;
    bool isRunning_ = false;           // a button has asked for this build
    bool DoSetNotStartedReport = true; // else it undoes
    std::vector<int> TeilnListe;       // the runners in the protocol of this run
    std::vector<int> startedAfterAll_; // they are marked, though a station has seen them
};

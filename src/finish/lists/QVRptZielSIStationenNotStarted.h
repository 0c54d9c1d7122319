// "Nicht gestartete Teilnehmer ermitteln": who has neither a card nor a time, and whom no start,
// check or clear station and no radio control has seen, is listed and, after a question, marked.
// The second button undoes that. The report is the protocol of all runs.
//
// Whoever is marked is no longer missing. So nobody is marked before a station of a chosen kind was
// read out, when a punch of his may have the wrong day, or while his team mate is still out.
#pragma once

#include "finish/checks/FinishCheck.h"
#include "finish/lists/SightingText.h"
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
    struct TPunchKind {
        TZNCheckbox* Box;
        int opTyp;
        const char* CountText;
    };

    void BuildSearch();
    void Run(bool setNotStarted);
    void CheckNotStartedEingabe();
    const TPunchKind* FindChosenPunchKind(int opTyp) const; // null when it isn't chosen
    void WriteStations();
    // By which he has started: surely, or maybe.
    std::optional<TSighting> FindStartEvidence(const TFinishCheck& check,
                                               const TZielLaeufer& laeufer, bool isSure) const;
    bool DeferIfUncertain(const TZielLaeufer& laeufer);
    void WriteDeferredRunners();
    void StoreListedRunners();
    void WriteBoldLine(const QString& text); // bold, and a line of room

    std::vector<TPunchKind> punchKinds_;
    // During a run.
    std::optional<TFinishCheck> check_;
    int stationPunchCount_ = 0;                 // of the chosen kinds
    std::vector<const TZielLaeufer*> doubtful_; // a punch of another day
    std::vector<const TZielLaeufer*> startAhead_;
    bool isRunning_ = false;           // a button has asked for this build
    bool DoSetNotStartedReport = true; // else it undoes
    std::vector<int> TeilnListe;       // the runners in the protocol of this run
    std::vector<int> startedAfterAll_; // they are marked, though a station has seen them
};

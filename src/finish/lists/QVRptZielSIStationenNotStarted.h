// "Nicht gestartete Teilnehmer ermitteln": lists the runners who have neither a card nor a time,
// and whom no station and no radio control has seen. After a question, marks them as not started.
// The second button undoes this.
//
// A wrong mark is dangerous, since nobody searches for a runner who hasn't started. If no station
// of the chosen kinds was read out, nobody is marked. A runner isn't marked either if one of his
// punches may be of this race, or if his start is still ahead.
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
    void ProcessLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;

private:
    struct TPunchKind {
        TZNCheckbox* Box;
        int opTyp;
        const char* CountText;
    };

    void AddSearchField();
    void MarkOrUnmarkNotStarted(bool setNotStarted);
    void CheckNotStartedEingabe();
    const TPunchKind* FindChosenPunchKind(int opTyp) const;
    void WriteStations();
    // Returns a punch that proves the runner's start or, if `isSure` is false, suggests it.
    std::optional<TSighting> FindStartEvidence(const TFinishCheck& check,
                                               const TZielLaeufer& laeufer, bool isSure) const;
    bool CollectIfUncertain(const TZielLaeufer& laeufer);
    void WriteUncertainRunners();
    void ChangeResultCodesOfListedRunners();
    void WriteBoldLine(const QString& text); // and a blank line below it

    std::vector<TPunchKind> punchKinds_;
    // These members have values only while the report is being built.
    std::optional<TFinishCheck> check_;
    int stationPunchCount_ = 0;                 // of the chosen kinds
    std::vector<const TZielLaeufer*> doubtful_; // runners with a punch that may be of another day
    std::vector<const TZielLaeufer*> yetToStart_;
    bool isRunning_ = false;           // a button has started this build
    bool DoSetNotStartedReport = true; // false: resets runners to OK
    std::vector<int> TeilnListe;       // the runners whom this report lists
    std::vector<int> startedAfterAll_; // marked runners whom a station has seen
};

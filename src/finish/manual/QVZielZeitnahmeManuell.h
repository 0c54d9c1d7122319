// "Zielzeiten eingeben": an official types bib number, leg, finish time and result code. Each
// entry is stored in the team at once, and listed in the log.
#pragma once

#include "finish/manual/ManualResult.h"
#include "finish/manual/RunnerEntryForm.h"
#include "finish/protocol/RunnerColumns.h"
#include "finish/tickets/TicketQueue.h"

class TQVZielZeitnahmeManuellForm : public TRunnerEntryForm {
public:
    explicit TQVZielZeitnahmeManuellForm(QWidget* owner);

    TZNCombobox* fld_NcKen; // the index is the result code
    TTicketQueue Tickets{*this, FormSettings};

    void WriteLabelFields(int idNr) override;

protected:
    void DefineLabelFields() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void DoLabels() override;
    bool FormKeyDown(QKeyEvent* e) override;

    void CheckInput() override; // makes the runner the current record
    void SaveEntry() override { SaveZielzeit(); }
    void ClearTypedValues() override;
    QStringList TypedValues() const override;

private:
    void SaveZielzeit();
    TManualResult TypedResult() const;
    void ConfirmTimeOfDay(const TManualResult& typed); // aborts if it was a running time
    void WriteZielzeitLog(const TManualResult& typed);
    void WriteOldResult();
    void LogAffectedRunners(const TRaceLegs& legs, int leg);
    QString NameOnLeg(int leg); // of the runner who counts on this leg
    void PrintDueTicketSheets();

    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    // The stored times before the user's entry is saved.
    TRunnerTimes formerTimes_;
    TRaceLegs formerLegs_;
    QString formerCountingRunner_; // on a leg with extra runners

    bool isOKChosen_ = false; // "OK" was chosen or confirmed, and isn't only the default
};

// "Zielzeiten eingeben": an official types start number, leg, finish time and result code. Each
// entry is in the team at once, and in the log; the runner can get a ticket.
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

    void CheckInput() override; // the tables stand on the runner afterwards
    void SaveEntry() override { SaveZielzeit(); }
    void ClearEntry() override;
    QStringList TypedValues() const override;

private:
    void SaveZielzeit();
    TManualResult TypedResult() const;
    void ConfirmLongRun(const TManualResult& typed); // aborts if it was no time of day
    void WriteZielzeitLog(const TManualResult& typed);
    void WriteOldResult();
    void WriteAffectedRunners(const TRaceLegs& legs, int leg);
    QString NameOnLeg(int leg); // of the leg's own runner, who counts
    void PrintFullTicketSheets();

    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    // Before the entry
    TRunnerTimes formerTimes_;
    TRaceLegs formerLegs_;
    QString formerCountingRunner_; // on a leg with extra runners

    bool isOKChosen_ = false; // it was chosen or confirmed; else it merely stands there
};

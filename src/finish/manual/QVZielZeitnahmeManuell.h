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

private:
    void SaveZielzeit();
    TManualResult Typed() const; // for the runner with the result alt
    void WriteZielzeitLog();
    void WriteOldResult();
    void PrintDueTickets();

    TKarteiTable& BahnTeilDB = Table(BahnTeil::Table, BahnTeil::ByTbNrVar);
    TRunnerTimes alt;          // of the runner before the entry
    bool isZielTyped_ = false; // since the entry before
    bool isNCKenChosen_ = false;
    bool isByNCKen_ = false; // it is saved from there, past the time
};

// "Zeitnahme - Netzwerk-Update": imports times that a time-taking window has kept in its emergency
// log while the network was down.
#pragma once

#include "finish/update/FinishLogImport.h"
#include "finish/update/LogDateiForm.h"

class TChipSatz;

class TQVZielZeitnahmeNetzwerkUpdateForm : public TLogDateiForm {
public:
    explicit TQVZielZeitnahmeNetzwerkUpdateForm(QWidget* owner);

protected:
    void LinkInitialLog(TKarteiTable& table) override;
    void LinkReferenceLog(TKarteiTable& table) override;
    void FillMemAuswahl() override;
    void ApplyZeitFormat() override;
    void AfterVisible() override;

    void WriteSelectedRecords() override;
    void WriteAndResetCounts() override;

private:
    bool LocateTeam(const TLogRow& row);
    bool LocateRunnerOfCurrentTeam(const TLogRow& row); // in the current team
    void WriteLogZeitZeile(const TFinishLogImport::TImported& imported,
                           const TChipSatz& timeConverter);

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
    std::map<TFinishLogImport::TState, int> Anz; // counts of the present run
};

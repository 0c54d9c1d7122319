// "Lesegeraet-Backup einlesen": cards come back into the competition from the memory of a reader.
// A dialog reads them into a chip log that lasts as long as this window, and what it does stands in
// the protocol too.
#pragma once

#include "finish/recovery/ChipLogForm.h"
#include "finish/stations/StationDialog.h"

#include <set>

struct TStationResultMsg;

class TQVZielBackupCSForm : public TChipLogForm {
public:
    explicit TQVZielBackupCSForm(QWidget* owner);

    TZNButton* btn_ReadBackup;
    IStationDialog* LeseForm = nullptr; // for the competition's chip system and this PC's reader

    void EnableControls(bool enable) override;

protected:
    void LinkDefaultLog(TKarteiTable& table) override;
    void LinkReferenceLog(TKarteiTable&) override {} // no other file can be chosen
    void FillAuswahl() override;
    void CloseQuery(bool& canClose) override;
    void FreeObjects() override;
    void HandleMessage(TZNMessage& message) override;

    bool ConfirmClear() override;
    void WriteRunBegin() override;
    void WriteRunEnd(bool isComplete) override;

private:
    void btn_ReadBackupClick();
    IStationDialog* CreateLeseForm();
    void WriteStationResult(const TStationResultMsg& result);
    void WriteReadSummary(int stored, int rejected);
    void WriteDriverError();
    bool ConfirmDiscardCards();

    int dazeLeseGeraet_ = -1; // that LeseForm was made for
    int AnzChipsGelesen = 0, AnzChipsGelesenInv = 0;
    std::set<int> insertedCards_; // the cards of complete runs; the others were never selected
    bool hasNewCards_ = false; // that are in no complete run
    bool isOnlyCopy_ = false;  // of such cards: a memory has been erased since
};

// "Lesegeraet-Backup einlesen": inserts cards from a reader's memory into the competition. A dialog
// first reads them into a chip log, which exists as long as this window.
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
    void LinkInitialLog(TKarteiTable& table) override;
    void LinkReferenceLog(TKarteiTable&) override {} // no other file can be chosen
    void FillAuswahl() override;
    void CloseQuery(bool& canClose) override;
    void FreeObjects() override;
    void HandleMessage(TZNMessage& message) override;

    bool ConfirmClear() override;
    void WriteImportBegin() override;
    void HandleImportEnd(bool isComplete) override;

private:
    void btn_ReadBackupClick();
    IStationDialog* CreateLeseForm();
    void HandleStationCommandResult(const TStationResultMsg& result);
    void WriteReadSummaryAndReload(int stored, int rejected);
    void WriteActionAborted();
    bool ConfirmDiscardCards();

    int dazeLeseGeraet_ = -1; // the type of reader for which LeseForm was created
    int AnzChipsGelesen = 0, AnzChipsGelesenInv = 0;
    std::set<int> insertedCards_; // cards that were selected in a completed import
    bool hasNewCards_ = false;    // some cards weren't selected in any completed import
    bool isOnlyCopy_ = false;     // a memory was erased, so this log is its only copy
};

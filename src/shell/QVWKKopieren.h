// Copies a competition, or parts of it, into the open competition or a new one, and opens the
// target. The dialog stays open for further copies. When the dialog closes, it returns OK if
// anything was copied.
#pragma once

#include "data/backup/WKCopyOptions.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNDateEdit.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/ZNAuswahlGrid.h"
#include "tables/memory/MemTable.h"

class TQVWKKopierenForm : public TBaseDlgForm {
public:
    explicit TQVWKKopierenForm(QWidget* owner);

    TZNMenuItem* miRestoreGrid;
    TZNAuswahlGrid* fld_QuellWKs;
    TZNAuswahlView* tvQuellWKs;
    TZNCheckbox* fld_CreateNewEvent;
    TZNTextEdit* fld_WKBez;
    TZNDateEdit* fld_nzDatum;
    TZNLabel* fld_aktDatenVerz;
    TZNTextEdit* fld_aktWKVerz;
    TZNLabel* lbl_RestoreWarnung;

    TZNCheckbox *cb_Alles, *cb_WKCfg, *cb_Club, *cb_Bahnen;
    TZNCheckbox *cb_Kat, *cb_KatAlles, *cb_KatClearStl;
    TZNCheckbox *cb_Teiln, *cb_TeilnAlles, *cb_TeilnClearZiel, *cb_TeilnClearStartnr;
    TZNProgressbar* Progressbar;

    int ShowModal() override;

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void ValidateData() override;
    void SaveData() override;
    void CloseOK() override {}
    void FreeObjects() override;

private:
    void AddSourceAndTargetControls();
    void AddOptions();
    void ReadQuellListe();

    bool IsNew() const { return fld_CreateNewEvent->isChecked(); }
    void ShowCopyMode();
    void ProposeZiel();
    void ProposeClearZielzeiten();
    void ProposeOrdner();
    void UpdateWarning();
    void UpdateOptions();
    void AdjustDependentOptions();

    void CheckCanReplaceParts(const TWKCopyOptions& kopie);
    void CheckEingabenAndConfirmOverwrite();
    void ConfirmOverwrite();
    QString VerlusteText() const;
    TWKCopyOptions ChosenOptions() const;
    void OpenZielAsAktWK();

    TMemTable WKListDB;
    QString QuellVerz, ZielVerz; // set while OK is processed
    QString proposed_;           // the proposed folder name, until the user changes it
    bool isReadingList_ = true;
    bool hasCopied_ = false;
};

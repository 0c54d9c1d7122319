// The window "Bahnen" for courses, their parts, and controls.
#pragma once

#include "courses/windows/BahnWorkForm.h"
#include "courses/windows/OLBahnPostenDlg.h"

class TQVBahnBahnenForm : public TBahnWorkForm {
public:
    explicit TQVBahnBahnenForm(QWidget* owner);

    TZNGridView* tvPosten;
    TZNGridView* tvBahnteil;
    TZNMenuItem* miBahnDuplizieren;
    TZNMenuItem* btn_BahnteilCopy;
    TZNMenuItem* btn_BahnTeilPaste;

protected:
    void AfterCreate() override;
    void AfterVisible() override;
    void RefreshData() override;
    void RestoreOrgGridLayout() override;
    void OptimizeWorkGrid() override;
    void WorkGridFocusedViewChanged() override;
    void EnableOwnControls() override;
    void ShowDefaultHint() override {
        WriteHint(IsBahnenView() ? "<F8>: Bahnen<->Teilbahnen" : "");
    }
    void HandleMessage(TZNMessage& message) override;

    void BeforeInsert() override;
    void InitNewRecord() override;
    void ValidateRecord() override;
    void WorkDBAfterPost(TDataSet& table) override;
    void BeforeDelete() override;
    QString VerlusteIfDeleted() const override;
    void DeleteFocusedRecord() override;

private:
    void BuildBahnenView();
    void BuildPostenView();
    void BuildTeilePanel();
    void BuildTeileView(TZNGrid& grid);

    bool IsBahnenView() const { return WorkGrid->ActiveView() == tvWorkGridDB; }
    // Returns the stored mode, not the edited one, since the parts match the stored mode.
    bool IsBahnStoredInSimpleModus() const;
    int BahnNr() const;
    void HandleViewChange();
    void ShowBahnTeile();
    void miBahnDuplizierenClick();

    void UpdateDefaultPostenBez(const TField& codeNr);
    QWidget* MessageBoxOwner(); // the dialog of controls while it is open, otherwise this window
    void CheckBahnTeil();
    void EditPosten();
    void StorePostenOrAbort(TPostenListeMsg& message);
    void btn_BahnteilCopyClick();
    void btn_BahnTeilPasteClick();

    TKarteiTable& PosbesDB = AddTable(PosBes::Table);
    TDataSource PosbesSrc{&PosbesDB};
    TKarteiTable& BahnTeilDB =
        AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);      // of the focused course
    TKarteiTable& RefBahnteilDB = AddTable(BahnTeil::Table); // all parts
    TKarteiTable& RefBahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& KatDB = AddTable(Kat::Table);

    TOLBahnPostenForm* BahnPostenForm = nullptr;
    QList<int> aktPostenListe;   // edited by BahnPostenForm
    QList<int> shownPosten_;     // the list when BahnPostenForm was opened
    std::optional<int> CopyIdNr; // the part to be pasted
    bool isWarned_ = false;      // the user was warned of read cards during this edit
    // Initial values of the next new record.
    int neuNr = 0;
    QVariant neuAnzTb, neuAnzVar;
};

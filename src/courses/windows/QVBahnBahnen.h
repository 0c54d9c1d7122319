// The window "Bahnen": the courses, below them the parts of the focused one, and behind a second
// tab the controls. The rules are in BahnChecks.h and BahnChanges.h.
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
    void ShowHint() override { WriteHint(IsBahnenView() ? "<F8>: Bahnen<->Teilbahnen" : ""); }
    void HandleMessage(TZNMessage& message) override;

    void BeforeInsert() override;
    void InitNewRecord() override;
    void ValidateRecord() override;
    void WorkDBAfterPost(TDataSet& table) override;
    void BeforeDelete() override;
    QString DeletedVerluste() const override;
    void DeleteFocusedRecord() override;

private:
    void BuildBahnenView();
    void BuildPostenView();
    void BuildTeilePanel();
    void BuildTeileView(TZNGrid& grid);

    bool IsBahnenView() const { return WorkGrid->ActiveView() == tvWorkGridDB; }
    bool IsSimpleModus() const; // of the course as it is stored, which is what its parts follow
    int BahnNr() const;
    void HandleViewChange();
    void ShowBahnTeile();
    void miBahnDuplizierenClick();

    void UpdateDefaultPostenBez(const TField& codeNr);
    QWidget* MessageBoxOwner(); // the dialog of controls while it is open
    void CheckBahnTeil();
    void EditPosten();
    void StorePosten(TPostenListeMsg& message);
    void btn_BahnteilCopyClick();
    void btn_BahnTeilPasteClick();

    TKarteiTable& PosbesDB = AddTable(PosBes::Table);
    TDataSource PosbesSrc{&PosbesDB};
    TKarteiTable& BahnTeilDB =
        AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);      // of the focused course
    TKarteiTable& RefBahnteilDB = AddTable(BahnTeil::Table); // all
    TKarteiTable& RefBahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& KatDB = AddTable(Kat::Table);

    TOLBahnPostenForm* BahnPostenForm = nullptr;
    QList<int> aktPostenListe;   // goes to that dialog and comes back
    QList<int> shownPosten_;     // what the dialog began with
    std::optional<int> CopyIdNr; // the part to be pasted
    bool isWarned_ = false;      // of read cards, since the course began to be edited
    // What the next new record starts with.
    int neuNr = 0;
    QVariant neuAnzTb, neuAnzVar;
};

// The dialog "Bahn definieren": the controls of one course part in running order, beside all
// controls of the competition. Its owner makes it once, and fills the list before each showing.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/GridDrag.h"
#include "tables/engine/KarteiTable.h"

// To the owner, before the dialog closes with OK: the list has been written. The dialog stays open
// when the owner couldn't take it, as when another PC edits the course. Another list that he has
// put in its place is shown then.
struct TPostenListeMsg : TZNMessageOf<0x413> {
    bool IsAccepted = false;
};

class TOLBahnPostenForm : public TBaseDlgForm {
public:
    // The list belongs to the owner.
    TOLBahnPostenForm(QWidget* owner, QList<int>& postenListe);

    QString Bahntext; // the heading

    TZNTextPanel* fld_BahnBez;
    TZNGridView* tvBahn;
    TZNGridView* tvAlle;
    TZNIntegerEdit* fld_CodeNr;

protected:
    void InitForm() override;
    void AfterShow() override;
    void ValidateData() override;
    void SaveData() override;
    void DoClose() override;

private:
    TZNGridView* AddView(QBoxLayout* to, const char* group, const QString& caption,
                         const char* grid, const char* name);
    void ConnectKeys();
    void ConnectMouse();
    void ShowHints(bool show);

    void UpdatePostenList(int place);
    void SetInsertIndex(int place);
    void Insert(int place, int codeNr); // only beeps when the list is full
    void InsertFocusedPosten();
    void RemoveFocusedPosten();
    bool ForwardDigitKey(QKeyEvent* e);
    void InsertTypedPosten();
    int DropIndex(const TGridDragPlace& at) const;
    void HandleDrop(const TGridDragPlace& at);

    QList<int>& PostenListe;
    TKarteiTable PosbesDB{{}, PosBes::Table};
    QList<int> posten_; // as it is being edited
    // The next control goes before the one with this index, or behind the last. A line shows it.
    int insertIndex_ = 0;
    bool isCodeTyped_ = false; // and not added yet
    TGridDrag drag_;
    int HIntCnt = 0; // how often the mouse has left a grid
};

// The dialog "Bahn definieren": a course part's controls in running order, beside all controls of
// the competition.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/GridDrag.h"
#include "tables/engine/KarteiTable.h"

// Sent to the owner when the user presses OK. If the owner doesn't set IsAccepted, the dialog stays
// open and shows the owner's present postenListe.
struct TPostenListeMsg : TZNMessageOf<0x413> {
    bool IsAccepted = false;
};

class TOLBahnPostenForm : public TBaseDlgForm {
public:
    // postenListe, the part's controls, belongs to the owner, who fills it before each showing.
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
    TZNGridView* AddView(QBoxLayout* lists, const char* group, const QString& caption,
                         const char* grid, const char* name);
    void ConnectKeys();
    void ConnectMouse();
    void EnableToolTips(bool show);

    void UpdatePostenList(int insertIndex);
    void MoveInsertMarkerTo(int insertIndex);
    void Insert(int place, int codeNr); // only beeps if the list is full
    void InsertFocusedPosten();
    void RemoveFocusedPosten();
    bool ForwardDigitKey(QKeyEvent* e);
    void InsertTypedPosten();
    int DropIndex(const TGridDragPlace& at) const;
    void HandleDrop(const TGridDragPlace& at);

    QList<int>& PostenListe;
    TKarteiTable PosbesDB{{}, PosBes::Table};
    QList<int> posten_; // the list being edited
    // The next control is inserted before this index. A marker line shows the position.
    int insertIndex_ = 0;
    bool isCodeTyped_ = false; // a typed code isn't in the list yet
    TGridDrag drag_;
    int HIntCnt = 0; // how often the mouse has left a grid
};

// The list of the Daze units whose punches are requested. Its context menu adds and deletes units.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TDazeUnitList : public TZNListbox {
public:
    explicit TDazeUnitList(QWidget* window); // the window that will contain the list

    TZNSubMenu* smDazeUnitIds;
    TZNMenuItem *miDeleteDazeUnitId, *miNewDazeUnitId;
    TZNTextEdit* fld_NewDazeUnitId;

protected:
    void MouseReleaseEvent(QMouseEvent* e) override;

private:
    void miNewDazeUnitIdClick();
    void miDeleteDazeUnitIdClick();
};

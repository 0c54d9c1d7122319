// The ids of the Daze units that are asked. The right mouse button adds and deletes them.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TDazeUnitList : public TZNListbox {
public:
    explicit TDazeUnitList(QWidget* window); // in which it is going to lie

    TZNSubMenu* smDazeUnitIds;
    TZNMenuItem *miDeleteDazeUnitId, *miNewDazeUnitId;
    TZNTextEdit* fld_NewDazeUnitId;

protected:
    void MouseReleaseEvent(QMouseEvent* e) override;

private:
    void miNewDazeUnitIdClick();
    void miDeleteDazeUnitIdClick();
};

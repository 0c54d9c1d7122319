#include "online/web/DazeUnitList.h"

#include "finish/ZielImages.h"
#include "framework/controls/EnterKey.h"
#include "platform/system/System.h"

static constexpr int Height = 90;
static constexpr int InsertImage = 1;
static constexpr QPoint MenuOffset{0, 10};

TDazeUnitList::TDazeUnitList(QWidget* window) {
    setObjectName("fld_DazeUnits");
    setToolTip("Geraete-Ids loeschen oder einfuegen: rechte Maustaste");
    setFixedHeight(Height);

    smDazeUnitIds = Named("smDazeUnitIds", new TZNSubMenu(window));
    QBoxLayout* const items = AddGroup(smDazeUnitIds->AddColumn(), "", "Daze Geraete-Ids")->Items;
    miDeleteDazeUnitId =
        AddMenuItem(items, "miDeleteDazeUnitId", "LoeschenDel", "Markierte Geraete-Id loeschen",
                    ZielImage(TZielImage::Delete), [this] { miDeleteDazeUnitIdClick(); });
    miNewDazeUnitId =
        AddMenuItem(items, "miNewDazeUnitId", "Neu einfuegen", "Daze Geraete-Id einfuegen",
                    {ImageModul().imlWorkButtons, InsertImage}, [this] { miNewDazeUnitIdClick(); });
    fld_NewDazeUnitId = AddControl<TZNTextEdit>(items, "fld_NewDazeUnitId");
    fld_NewDazeUnitId->setPlaceholderText("Geraete-Id");
    OnEnterKey(fld_NewDazeUnitId, [this] { miNewDazeUnitIdClick(); });
}

void TDazeUnitList::MouseReleaseEvent(QMouseEvent* e) {
    TZNListbox::MouseReleaseEvent(e);
    if (e->button() != Qt::RightButton) return;
    fld_NewDazeUnitId->clear();
    smDazeUnitIds->PopupFromPos(viewport()->mapTo(window(), e->pos()) + MenuOffset);
    fld_NewDazeUnitId->setFocus();
}

void TDazeUnitList::miNewDazeUnitIdClick() {
    const QString id = fld_NewDazeUnitId->text().trimmed();
    if (id.isEmpty()) return SystemBeep(Beep::Warning);
    addItem(id);
    setCurrentRow(count() - 1);
    smDazeUnitIds->hide();
}

void TDazeUnitList::miDeleteDazeUnitIdClick() {
    if (selectedItems().isEmpty()) SystemBeep(Beep::Warning);
    qDeleteAll(selectedItems());
    smDazeUnitIds->hide();
}

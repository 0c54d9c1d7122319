#include "framework/work/WorkColumnChooser.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/ZNPanels.h"
#include "framework/dialogs/TitleForm.h"

namespace {
constexpr int ColumnRole = Qt::UserRole; // the column's index
constexpr int RoomBesideCaption = 60;    // check box, margins and scroll bar
constexpr int RoomAroundList = 30;       // above and below the list, without the header
constexpr int DistanceToWindow = 10;     // to its lower edge, if there are many columns
constexpr QPoint HintBesideMouse{20, -5};
} // namespace

TWorkColumnChooser::TWorkColumnChooser(QWidget* window)
    : TZNSubMenu(window),
      group_(new TZNGroupbox("Spalten")),
      ColDragHint(Named("ColDragHint", new QLabel(this, Qt::ToolTip))) {
    AddColumn()->Items->addWidget(group_);
    fld_WorkGridColumns = Named("fld_WorkGridColumns", new TZNAdvancedListbox);
    fld_WorkGridColumns->setFixedSize(RoomBesideCaption, RoomBesideCaption);
    fld_WorkGridColumns->OnItemCheckClick = [this](int entry) { ItemCheckClick(entry); };
    fld_WorkGridColumns->viewport()->installEventFilter(this);
    group_->Items->addWidget(fld_WorkGridColumns);
    ColDragHint->setTextFormat(Qt::PlainText); // captions may come from a competition
    ColDragHint->setPalette(QToolTip::palette());
    ColDragHint->setFrameShape(QFrame::Box);
    ColDragHint->setMargin(2);
}

// --- The list ---

void TWorkColumnChooser::FillWorkGridColumns(TZNGridView& view, int band) {
    ColView = &view;
    fld_WorkGridColumns->clear();
    for (const TZNGridColumn* column : view.ColumnsByPosition()) {
        const bool isInBand = band < 0 || column->BandIndex() == band;
        if (!isInBand || !(column->Customizing || column->Visible())) continue;
        // Columns that are always visible get a "*", which the list shows in yellow.
        auto* entry =
            fld_WorkGridColumns->AddCheckItem(MLText(column->CaptionOrFieldName()),
                                              column->Visible(), column->Customizing ? "" : "*");
        entry->setData(ColumnRole, column->Index());
    }
    FitSize();
    if (isVisible()) PopupFromPos(pos()); // places the menu again for its new size
    fld_WorkGridColumns->setCurrentRow(0);
    fld_WorkGridColumns->setFocus();
}

// Makes the list as high as its entries need and the window allows.
void TWorkColumnChooser::FitSize() {
    const QFontMetrics metrics = fld_WorkGridColumns->fontMetrics();
    int widest = 0;
    for (int i = 0; i < fld_WorkGridColumns->count(); ++i) {
        const QString caption = fld_WorkGridColumns->item(i)->text();
        widest = std::max(widest, metrics.horizontalAdvance(caption));
    }
    const int rows = fld_WorkGridColumns->count() * fld_WorkGridColumns->sizeHintForRow(0) +
                     2 * fld_WorkGridColumns->frameWidth();
    const auto* form = dynamic_cast<const TZNTitleForm*>(window());
    const int title = form ? form->FormTitle->height() : 0;
    const int room =
        window()->height() - title - DistanceToWindow - group_->HeaderHeight() - RoomAroundList;
    fld_WorkGridColumns->setFixedSize(widest + RoomBesideCaption,
                                      std::max(std::min(rows, room), RoomBesideCaption));
}

TZNGridColumn& TWorkColumnChooser::ColumnOf(int entry) const {
    return ColView->Columns(fld_WorkGridColumns->item(entry)->data(ColumnRole).toInt());
}

void TWorkColumnChooser::ItemCheckClick(int entry) {
    if (!ColView) return;
    TZNGridColumn& column = ColumnOf(entry);
    if (!column.Customizing) fld_WorkGridColumns->SetChecked(entry, true);
    column.SetVisible(fld_WorkGridColumns->IsChecked(entry));
}

// --- Moving columns ---

int TWorkColumnChooser::EntryAt(const QMouseEvent& e) const {
    return fld_WorkGridColumns->indexAt(e.position().toPoint()).row();
}

bool TWorkColumnChooser::CanDrag(int entry) const {
    return entry >= 0 && ColView && ColView->BandCount() == 0 && ColView->Options.ColumnMoving &&
           ColumnOf(entry).Moving;
}

bool TWorkColumnChooser::EventFilter(QObject* watched, QEvent* e) {
    if (watched != fld_WorkGridColumns->viewport()) return TZNSubMenu::EventFilter(watched, e);
    if (e->type() == QEvent::MouseButtonPress) {
        const auto& press = static_cast<const QMouseEvent&>(*e);
        const int entry = press.button() == Qt::LeftButton ? EntryAt(press) : -1;
        ColDragStartIndex = CanDrag(entry) ? entry : -1;
    } else if (e->type() == QEvent::MouseMove && ColDragStartIndex >= 0) {
        DragTo(static_cast<const QMouseEvent&>(*e));
        return true;
    } else if (e->type() == QEvent::MouseButtonRelease && IsColDragging) {
        const int to = EntryAt(static_cast<const QMouseEvent&>(*e));
        const int from = EndDragAndGetStart();
        // Treats a drop on the same entry as a click.
        if (to >= 0 && to != from) MoveColumn(from, to);
        return to != from;
    } else if (e->type() == QEvent::MouseButtonRelease) {
        EndDragAndGetStart();
    }
    return TZNSubMenu::EventFilter(watched, e);
}

void TWorkColumnChooser::HideEvent(QHideEvent* e) {
    EndDragAndGetStart();
    TZNSubMenu::HideEvent(e);
}

void TWorkColumnChooser::DragTo(const QMouseEvent& e) {
    IsColDragging = true;
    ColDragHint->setText(fld_WorkGridColumns->item(ColDragStartIndex)->text());
    ColDragHint->adjustSize();
    ColDragHint->move(e.globalPosition().toPoint() + HintBesideMouse);
    ColDragHint->show();
    if (const int target = EntryAt(e); target >= 0) fld_WorkGridColumns->setCurrentRow(target);
}

int TWorkColumnChooser::EndDragAndGetStart() {
    IsColDragging = false;
    ColDragHint->hide();
    return std::exchange(ColDragStartIndex, -1);
}

// Columns that aren't in the list keep their places between the others.
void TWorkColumnChooser::MoveColumn(int from, int to) {
    ColumnOf(from).SetPosition(ColumnOf(to).Position());
    fld_WorkGridColumns->insertItem(to, fld_WorkGridColumns->takeItem(from));
    fld_WorkGridColumns->setCurrentRow(to);
    ColView->OnColumnsChanged();
}

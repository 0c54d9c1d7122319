#include "framework/work/FehlerMarks.h"

#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/FormSteps.h"
#include "platform/system/System.h"

namespace {

QRect GetFehlerRect(const TZNGridColumn& column) {
    const TZNGridView& view = column.View();
    const QRect cell = view.CellRect(view.FocusedRecord(), column);
    return cell.isEmpty() ? QRect() : cell.adjusted(2, 0, 0, 2);
}

// `panel` is the text beside a marked cell. Moves it up or down, away from the cell, until it hides
// no other mark. If there is no room, it stays.
void MoveAwayFrom(const std::vector<QWidget*>& others, QWidget& panel, const QRect& cell) {
    const int step = panel.y() < cell.top() ? -panel.height() : panel.height();
    QRect place = panel.geometry();
    const auto isHidden = [&](const QWidget* other) {
        return other->parentWidget() == panel.parentWidget() && other->geometry().intersects(place);
    };
    while (std::ranges::any_of(others, isHidden)) place.translate(0, step);
    if (place.top() >= 0 && place.bottom() < panel.parentWidget()->height())
        panel.setGeometry(place);
}

void FocusCellEditor(TZNGridColumn& column) {
    TZNGridView& view = column.View();
    if (column.Customizing) column.SetVisible(true);
    view.ScrollToRow(view.FocusedRow());
    view.FocusColumn(&column);
    view.setFocus();
    view.ShowEditor();
    if (IGridEditor* editor = view.Editor()) editor->SelectAll();
}

} // namespace

void TFehlerMarks::SetFehler(QWidget* control, const QString& text) {
    if (!ShowEditFehler(control, text)) return;
    ++controls_;
    if (!firstControl_) firstControl_ = control;
}

void TFehlerMarks::SetSpalteFehler(TZNGridColumn& column, const QString& text) {
    RemoveMarksWithoutColumn();
    auto mark = std::find_if(cells_.begin(), cells_.end(),
                             [&](const TCellMark& cell) { return cell.Column == &column; });
    if (text.isEmpty()) {
        if (mark == cells_.end()) return;
        mark->Panel->hide();
        mark->Panel->deleteLater();
        cells_.erase(mark);
        return;
    }
    if (mark == cells_.end()) {
        cells_.push_back({new TZNFehlerHintPanel(column.View().Site()), &column});
        mark = cells_.end() - 1;
    }
    mark->Panel->ActivateHintFromRect(GetFehlerRect(column), MLText(text), false, true);
    MoveFehlerPanels();
}

void TFehlerMarks::AttachView(TZNGridView& view) {
    view.OnScroll = [this] { MoveFehlerPanels(); };
    view.OnEditValueChanged = [this, changed = view.OnEditValueChanged](TZNGridColumn& column) {
        SetSpalteFehler(column, {});
        changed(column);
    };
}

void TFehlerMarks::RemoveMarksWithoutColumn() {
    std::erase_if(cells_, [](const TCellMark& cell) {
        if (!cell.Panel) return true;
        const auto* view = static_cast<const TZNGridView*>(cell.Panel->parentWidget());
        for (int i = 0; i < view->ColumnCount(); ++i) {
            if (&view->Columns(i) == cell.Column) return false;
        }
        cell.Panel->deleteLater();
        return true;
    });
}

void TFehlerMarks::MoveFehlerPanels() {
    RemoveMarksWithoutColumn();
    std::vector<QWidget*> placedPanels;
    for (const TCellMark& cell : cells_) {
        if (!cell.Panel->IsFehler) continue; // the user may have closed it with a click
        const QRect rect = GetFehlerRect(*cell.Column);
        cell.Panel->MovePanel(rect);
        if (rect.isEmpty()) continue;
        MoveAwayFrom(placedPanels, *cell.Panel, rect);
        placedPanels.push_back(cell.Panel);
    }
}

void TFehlerMarks::ClearFehler() {
    for (const TCellMark& cell : std::exchange(cells_, {})) {
        if (!cell.Panel) continue;
        cell.Panel->hide();
        cell.Panel->deleteLater();
    }
    controls_ = 0;
    firstControl_ = nullptr;
    for (QWidget* control : form_.findChildren<QWidget*>()) {
        if (control->window() == &form_) HideEditFehler(control);
    }
}

void TFehlerMarks::CheckFehler() {
    RemoveMarksWithoutColumn();
    if (cells_.empty() && controls_ == 0) return;
    SystemBeep(Beep::Error);
    if (!cells_.empty()) {
        FocusCellEditor(*cells_.front().Column);
    } else if (firstControl_) {
        RevealAndFocus(firstControl_);
    }
    Abort();
}

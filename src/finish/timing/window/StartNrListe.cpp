#include "finish/timing/window/StartNrListe.h"

#include "data/rules/XtraLNr.h"
#include "finish/timing/window/ZeitnahmeColors.h"

#include <QApplication>
#include <QLabel>
#include <QMouseEvent>
#include <QToolTip>

static constexpr int StartNrRole = Qt::UserRole + 1000; // after the roles that the delegate uses
static constexpr int LNrRole = StartNrRole + 1;
static constexpr QPoint HintBesideMouse{20, -5};

TStartNrListe::TStartNrListe() : dragHint_(new QLabel(this, Qt::ToolTip)) {
    setFocusPolicy(Qt::NoFocus); // the next bib number can be typed at any time
    dragHint_->setPalette(QToolTip::palette());
    dragHint_->setFrameShape(QFrame::Box);
}

// --- Entries ---

TStartNrListe::TEntry TStartNrListe::EntryOf(int row) const {
    return {item(row)->data(StartNrRole).toInt(), item(row)->data(LNrRole).toInt()};
}

int TStartNrListe::Find(TEntry entry) const {
    int row = count() - 1;
    while (row >= 0 && EntryOf(row) != entry) --row;
    return row;
}

void TStartNrListe::Add(TEntry entry, const QString& warning, bool atFront) {
    auto* const added = new QListWidgetItem(
        warning + QString("%1 - %2").arg(entry.StartNr).arg(LegText(entry.LNr)));
    insertItem(atFront ? 0 : count(), added);
    added->setData(StartNrRole, entry.StartNr);
    added->setData(LNrRole, entry.LNr);
    if (!warning.isEmpty()) added->setBackground(ZeitnahmeColor::Bad);
    OnCountChanged();
}

void TStartNrListe::Remove(int row) {
    if (item(row) == pressed_) EndDrag();
    delete takeItem(row);
    OnCountChanged();
}

TStartNrListe::TEntry TStartNrListe::RemoveFirst() {
    if (count() == 0) return {};
    const TEntry first = EntryOf(0);
    Remove(0);
    return first;
}

void TStartNrListe::RemoveAll(TEntry entry) {
    while (Has(entry)) Remove(Find(entry));
}

void TStartNrListe::Clear() {
    while (count() > 0) Remove(0);
}

// --- The mouse ---

void TStartNrListe::MousePressEvent(QMouseEvent* e) {
    QListWidgetItem* const hit = itemAt(e->pos());
    if (!hit || pressed_) return;
    if (e->button() == Qt::RightButton) return Remove(row(hit));
    // A finger is too unsteady: a tap could swap two numbers.
    if (e->button() != Qt::LeftButton || e->source() != Qt::MouseEventNotSynthesized) return;
    pressed_ = hit;
    pressedAt_ = e->pos();
}

void TStartNrListe::MouseMoveEvent(QMouseEvent* e) {
    if (!pressed_) return;
    isDragging_ |= (e->pos() - pressedAt_).manhattanLength() >= QApplication::startDragDistance();
    if (!isDragging_) return;
    dragHint_->setText(pressed_->text());
    dragHint_->adjustSize();
    dragHint_->move(e->globalPosition().toPoint() + HintBesideMouse);
    dragHint_->show();
    setCurrentItem(itemAt(e->pos()));
}

void TStartNrListe::MouseReleaseEvent(QMouseEvent* e) {
    if (e->button() != Qt::LeftButton) return;
    if (isDragging_ && viewport()->rect().contains(e->pos())) {
        const QListWidgetItem* const target = itemAt(e->pos());
        const int targetRow = target ? row(target) : count() - 1;
        insertItem(targetRow, takeItem(row(pressed_)));
    }
    EndDrag();
}

void TStartNrListe::HideEvent(QHideEvent* e) {
    EndDrag();
    TZNListbox::HideEvent(e);
}

void TStartNrListe::EndDrag() {
    pressed_ = nullptr;
    dragHint_->hide();
    setCurrentItem(nullptr);
    if (std::exchange(isDragging_, false)) OnDragEnd();
}

#include "framework/grid/GridDrag.h"

namespace {

constexpr QPoint HintBesideMouse{20, -5};
constexpr int ScrollEdge = 6;     // pixels at the edges of the rows where the mouse scrolls
constexpr int ScrollDelay = 400;  // ms that the mouse rests at an edge before scrolling begins
constexpr int ScrollRepeat = 100; // ms between two steps

QAbstractScrollArea& RowAreaOf(const TZNGridView& view) {
    return *static_cast<QAbstractScrollArea*>(view.focusProxy());
}

void ScrollAtEdge(QScrollBar& bar, int place, int length) {
    if (place < ScrollEdge) bar.triggerAction(QAbstractSlider::SliderSingleStepSub);
    if (place >= length - ScrollEdge) bar.triggerAction(QAbstractSlider::SliderSingleStepAdd);
}

} // namespace

TGridDrag::TGridDrag(const std::vector<TZNGridView*>& views) {
    for (TZNGridView* view : views) AddView(*view);
    Connect(&scrolling_, &QTimer::timeout, this, [this] { ScrollAtMouse(); });
}

TGridDrag::~TGridDrag() {
    EndDragDisplay();
}

void TGridDrag::AddView(TZNGridView& view) {
    views_.emplace_back(&view);
    // The direct children include the rows, and the narrow column that marks the focused row.
    for (QWidget* part : RowAreaOf(view).findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        part->installEventFilter(this);
    }
}

QString TGridDrag::Text() const {
    return hint_ ? hint_->text() : QString();
}

// --- Events ---

bool TGridDrag::eventFilter(QObject* watched, QEvent* e) {
    if (!watched->isWidgetType() || state_ == Starting || state_ == Ending) return false;
    const QPointer<TGridDrag> alive = this;
    bool handled = true;
    const bool succeeded = Guarded([&] {
        try {
            handled = IsDragging() ? HandleEventWhileDragging(watched, e)
                                   : HandleEventBeforeDrag(watched, e);
        } catch (...) {
            if (alive) End(); // before the error is shown
            throw;
        }
    });
    return handled || !succeeded;
}

bool TGridDrag::HandleEventBeforeDrag(QObject* watched, QEvent* e) {
    // Qt reports a second press that follows quickly as a double click.
    if (e->type() == QEvent::MouseButtonPress || e->type() == QEvent::MouseButtonDblClick) {
        const auto& press = static_cast<const QMouseEvent&>(*e);
        pressed_ = mouse_ = press.globalPosition().toPoint();
        const TGridHit::TPart part = PlaceUnderMouse().Hit.Part;
        const bool isOnRow = part == TGridHit::Cell || part == TGridHit::Indicator;
        // A finger that moves over the rows wants to scroll them.
        const bool isFinger = press.source() != Qt::MouseEventNotSynthesized;
        state_ = isOnRow && press.buttons() == Qt::LeftButton && !isFinger ? Pressed : Idle;
    } else if (e->type() == QEvent::MouseButtonRelease) {
        state_ = Idle;
    } else if (e->type() == QEvent::MouseMove && state_ == Pressed) {
        const auto& move = static_cast<const QMouseEvent&>(*e);
        const QPoint distance = move.globalPosition().toPoint() - pressed_;
        const TZNGridView* const view = PlaceUnderMouse().View; // where the button was pressed
        if (move.buttons() != Qt::LeftButton) {
            state_ = Idle;
        } else if (view &&
                   std::max(std::abs(distance.x()), std::abs(distance.y())) >= view->RowHeight()) {
            Start();
            return IsDragging() && HandleEventWhileDragging(watched, e);
        }
    }
    return false;
}

// Handles the events of the whole program during a drag.
bool TGridDrag::HandleEventWhileDragging(QObject* watched, QEvent* e) {
    switch (e->type()) {
    case QEvent::MouseMove: {
        const auto& move = static_cast<const QMouseEvent&>(*e);
        mouse_ = move.globalPosition().toPoint();
        if (!(move.buttons() & Qt::LeftButton)) {
            End(); // the drag has missed the release of the button
            return false;
        }
        scrolling_.start(ScrollDelay);
        ShowWhetherDropIsAccepted();
        return true;
    }
    case QEvent::MouseButtonRelease:
        mouse_ = static_cast<const QMouseEvent&>(*e).globalPosition().toPoint();
        Drop();
        return true;
    case QEvent::MouseButtonPress:
        End();
        return true;
    case QEvent::ShortcutOverride:
        e->accept(); // so that the key isn't used as a shortcut
        return true;
    case QEvent::KeyPress:
        if (static_cast<const QKeyEvent&>(*e).key() == Qt::Key_Escape) End();
        return true;
    case QEvent::KeyRelease:
        return true;
    case QEvent::Hide:
    case QEvent::WindowBlocked:
    case QEvent::WindowDeactivate:
        if (!source_ || watched == source_ || watched == source_->window()) End();
        return false;
    default:
        return false;
    }
}

// --- The drag ---

void TGridDrag::Start() {
    state_ = Idle;
    const TGridDragPlace from = PlaceUnderMouse();
    if (!from.View || from.Hit.Row < 0 || from.Hit.Row != from.View->FocusedRow()) return;
    const TZNGridColumn* const column = from.View->Options.CellSelect ? from.Hit.Column : nullptr;
    if (column && column->Focusing && column != from.View->FocusedColumn()) return;
    source_ = from.View;
    state_ = Starting;
    QString text;
    const QPointer<TGridDrag> alive = this;
    OnStart(text);
    if (!alive || state_ != Starting) return;

    state_ = Dragging;
    hint_ = Named("DragHint", new QLabel(source_, Qt::ToolTip | Qt::WindowTransparentForInput));
    hint_->setTextFormat(Qt::PlainText);
    hint_->setText(text);
    hint_->setPalette(QToolTip::palette());
    hint_->setFrameShape(QFrame::Box);
    hint_->setMargin(2);
    hint_->adjustSize();
    QGuiApplication::setOverrideCursor(Qt::ForbiddenCursor);
    qApp->installEventFilter(this);
}

TGridDragPlace TGridDrag::PlaceUnderMouse() const {
    for (TZNGridView* view : views_) {
        if (!view || !view->isVisible() || !view->isEnabled()) continue;
        const QPoint inView = view->mapFromGlobal(mouse_);
        if (view->rect().contains(inView)) return {view, view->HitTest(inView)};
    }
    return {};
}

bool TGridDrag::ShowWhetherDropIsAccepted() {
    const TGridDragPlace place = PlaceUnderMouse();
    bool accept = false;
    OnOver(place, accept);
    if (!IsDragging() || !hint_) return false;
    accept = accept && place.View;
    QGuiApplication::changeOverrideCursor(accept ? Qt::DragMoveCursor : Qt::ForbiddenCursor);
    hint_->move(mouse_ + HintBesideMouse);
    hint_->setVisible(!hint_->text().isEmpty());
    return accept;
}

void TGridDrag::ScrollAtMouse() {
    const TGridDragPlace place = PlaceUnderMouse();
    if (!place.View) return;
    QAbstractScrollArea& rows = RowAreaOf(*place.View);
    const QPoint inRows = rows.viewport()->mapFromGlobal(mouse_);
    ScrollAtEdge(*rows.horizontalScrollBar(), inRows.x(), rows.viewport()->width());
    ScrollAtEdge(*rows.verticalScrollBar(), inRows.y(), rows.viewport()->height());
    scrolling_.start(ScrollRepeat);
    auto failed = qScopeGuard([this] { End(); });
    ShowWhetherDropIsAccepted();
    failed.dismiss();
}

void TGridDrag::Drop() {
    const QPointer<TGridDrag> alive = this;
    const TGridDragPlace place = PlaceUnderMouse(); // found first, since OnOver may scroll the rows
    if (ShowWhetherDropIsAccepted()) {
        EndDragDisplay();
        OnDrop(place);
    }
    if (alive) End();
}

void TGridDrag::Cancel() {
    if (state_ != Ending) End();
}

void TGridDrag::EndDragDisplay() {
    if (!IsDragging()) return;
    state_ = Ending;
    qApp->removeEventFilter(this);
    scrolling_.stop();
    QGuiApplication::restoreOverrideCursor();
    delete hint_;
}

void TGridDrag::End() {
    const bool hasStarted = state_ != Idle && state_ != Pressed;
    EndDragDisplay();
    const QPointer<TGridDrag> alive = this;
    state_ = Ending;
    if (hasStarted) Guarded([this] { OnEnd(); });
    if (!alive) return;
    state_ = Idle;
    source_ = nullptr;
}

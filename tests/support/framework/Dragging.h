// Dragging with the mouse. Places are on the screen.
//
//     DragAndDrop(*tvAlle, CellPlace(*tvAlle, 2), CellPlace(*tvBahn, 0));
#pragma once

#include "framework/grid/GridView.h"
#include "support/framework/Windows.h"

// The middle of a cell; the column counts among those that are shown.
inline QPoint CellPlace(const TZNGridView& view, int row, int column = 0) {
    const QRect cell = view.CellRect(view.RecordAt(row), *view.VisibleColumns().at(column));
    EXPECT_FALSE(cell.isEmpty()) << "row " << row << " can't be seen";
    return view.mapToGlobal(cell.center());
}

// The left button, from its press on.
class THeldMouse {
public:
    THeldMouse(const QWidget& control, QPoint place) : window_(control.window()), place_(place) {
        static int start = 1000000000;
        time_ = start += 10000; // never a double click with the press before
        window_->activateWindow();
        Settle();
        Send({}, Qt::NoButton, QEvent::MouseMove);
        Send(Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress);
    }
    // In two steps, as a hand never goes straight.
    void MoveTo(QPoint place) {
        for (const QPoint step : {place_ + QPoint(QApplication::startDragDistance(), 0), place}) {
            place_ = step;
            Send(Qt::LeftButton, Qt::NoButton, QEvent::MouseMove);
        }
    }
    void Release() { Send({}, Qt::LeftButton, QEvent::MouseButtonRelease); }

private:
    void Send(Qt::MouseButtons down, Qt::MouseButton which, QEvent::Type type) {
        if (!window_ || !window_->windowHandle()) return;
        qt_handleMouseEvent(window_->windowHandle(), window_->mapFromGlobal(place_), place_, down,
                            which, type, {}, ++time_);
        Settle();
    }

    QPointer<QWidget> window_;
    QPoint place_;
    int time_;
};

inline void DragAndDrop(const QWidget& control, QPoint from, QPoint to) {
    THeldMouse mouse(control, from);
    mouse.MoveTo(to);
    mouse.Release();
}

// Drags with the mouse. Positions are screen coordinates.
//
//     DragAndDrop(*tvAlle, CellPlace(*tvAlle, 2), CellPlace(*tvBahn, 0));
#pragma once

#include "framework/grid/GridView.h"
#include "support/framework/Windows.h"

// Returns the middle of a cell. `column` counts only visible columns.
inline QPoint CellPlace(const TZNGridView& view, int row, int column = 0) {
    const QRect cell = view.CellRect(view.RecordAt(row), *view.VisibleColumns().at(column));
    EXPECT_FALSE(cell.isEmpty()) << "row " << row << " can't be seen";
    return view.mapToGlobal(cell.center());
}

// Presses the left mouse button and holds it.
class THeldMouse {
public:
    THeldMouse(const QWidget& control, QPoint place) : window_(control.window()), place_(place) {
        static int start = 1000000000;
        time_ = start += 10000; // ms; prevents a double click
        window_->activateWindow();
        Settle();
        Send({}, Qt::NoButton, QEvent::MouseMove);
        Send(Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress);
    }
    // Moves in two steps, since a drag begins only after a certain distance.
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

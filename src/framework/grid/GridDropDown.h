// The window in which a small table drops down from a cell. It belongs to the window that has the
// table, and opens at one cell after the other.
#pragma once

#include "framework/grid/ZNGrid.h"

class TGridDropDown : public TGuarded<QWidget> {
public:
    // Takes the view's grid in. Views that have one already keep it.
    static TGridDropDown* EnsureFor(TZNGridView& list);

    TZNGridView& List() const { return list_; }

    // Below the cell, or above it at the end of the screen.
    void Open(QWidget* cell, TGridRecord focused);
    // By a click, Enter or Tab; the window has closed. Set it each time it opens.
    TEvent<TGridRecord> OnChoose;

protected:
    void MousePressEvent(QMouseEvent* e) override;

private:
    explicit TGridDropDown(TZNGridView& list);
    QSize BestSize(const QWidget* cell) const;
    void KeyDown(QKeyEvent* e, bool& handled);
    void Choose(TGridRecord record);

    TZNGridView& list_;
    QPointer<QWidget> cell_;
};

// A popup that shows a grid view as a drop-down list below a cell. It is a child of the window that
// contains the view. All cells that choose from this list share it.
#pragma once

#include "framework/grid/ZNGrid.h"

class TGridDropDown : public TGuarded<QWidget> {
public:
    // Returns the popup that contains the view's grid. If there is none yet, creates one and moves
    // the grid into it.
    static TGridDropDown* EnsureFor(TZNGridView& list);

    TZNGridView& List() const { return list_; }

    // Opens the popup below the cell, or above it if there isn't enough room on the screen.
    void Open(QWidget* cell, TGridRecord focused);
    // Called after the user has chosen a record by a click, Enter or Tab, and the popup has closed.
    // Set the handler each time before Open().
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

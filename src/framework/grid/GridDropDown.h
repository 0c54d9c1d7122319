// A popup that shows a grid view as a drop-down list below a cell. All cells with the same list
// share the popup.
#pragma once

#include "framework/grid/ZNGrid.h"

class TGridDropDown : public TGuarded<QWidget> {
public:
    // Returns the popup that contains the view's grid, and creates it if necessary.
    static TGridDropDown* EnsureFor(TZNGridView& list);

    TZNGridView& List() const { return list_; }

    // Opens the popup below the cell, or above it if there is no room.
    void Open(QWidget* cell, TGridRecord focused);
    // Called after the user has chosen a record and the popup has closed. Set the handler before
    // each Open().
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

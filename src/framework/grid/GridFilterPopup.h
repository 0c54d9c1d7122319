// The values of a column, dropped down from its head: rows with a ticked one are shown.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/grid/GridView.h"

QString FilterEntryText(const QString& text); // as people read it, also for empty cells

class TGridFilterPopup : public TGuarded<QWidget> {
public:
    TGridFilterPopup(TZNGridView& view, TZNGridColumn& column, const QStringList& texts);

    TZNGridColumn& Column() const { return column_; }
    bool ChooseOnly(const QString& text); // false when it isn't among them

private:
    void HandleCheck(int index);
    void UpdateChecks();
    void ApplyFilter(const QStringList& texts);

    TZNGridView& view_;
    TZNGridColumn& column_;
    QStringList texts_;
    TZNAdvancedListbox* list_;
};

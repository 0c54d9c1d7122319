// The drop-down list of a column header. The grid shows only rows with a ticked value.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/grid/GridView.h"

QString FilterEntryText(const QString& text); // "(leer)" for empty cells

class TGridFilterPopup : public TGuarded<QWidget> {
public:
    TGridFilterPopup(TZNGridView& view, TZNGridColumn& column, const QStringList& texts);

    TZNGridColumn& Column() const { return column_; }
    bool ChooseOnly(const QString& text); // returns false if there is no such entry

private:
    void HandleCheck(int index);
    void UpdateChecks();
    void ApplyFilter(const QStringList& texts);

    TZNGridView& view_;
    TZNGridColumn& column_;
    QStringList texts_;
    TZNAdvancedListbox* list_;
};

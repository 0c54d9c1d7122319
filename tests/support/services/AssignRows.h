// Returns the rows in the list of events or clubs, their cells joined by "|".
#pragma once

#include "services/link/AssignForm.h"

inline QStringList Rows(const TAssignForm* list) {
    const TZNGridView& view = *list->tvListe;
    QStringList rows;
    for (int row = 0; row < view.RowCount(); ++row) {
        QStringList cells;
        for (const auto* column : view.VisibleColumns()) {
            cells += view.DisplayText(view.RecordAt(row), *column);
        }
        rows += cells.join('|');
    }
    return rows;
}

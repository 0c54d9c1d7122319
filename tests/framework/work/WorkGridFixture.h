// A sample window with three teams, and functions that read its grid.
#pragma once

#include "SampleWork.h"

class WorkGridTest : public WorkTest {
protected:
    WorkGridTest() { AddTeams(); }

    TZNGridView& View() const { return *window->tvWorkGridDB; }
    QString Column(const QString& column) const {
        QStringList texts;
        for (int row = 0; row < View().RowCount(); ++row) {
            texts += View().DisplayText(View().RecordAt(row), View().Column(column));
        }
        return texts.join(", ");
    }
    QString VisibleColumns() const {
        QStringList fields;
        for (const TZNGridColumn* column : View().VisibleColumns()) fields += column->FieldName();
        return fields.join(' ');
    }
    void ClickHead(const QString& column, int fromRight = -1) {
        const QRect cell = View().CellRect(View().RecordAt(View().TopRow()), View().Column(column));
        const QPoint place(fromRight < 0 ? cell.left() + 10 : cell.right() - fromRight,
                           cell.top() - 10);
        QWidget* head = View().childAt(place);
        ClickAt(head, head->mapFrom(&View(), place));
    }
    void ReOpen() {
        window->close();
        Settle();
        Open();
    }
};

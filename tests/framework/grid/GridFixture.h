// A window with a grid of teams. Like a work window, it may refuse to leave a changed record.
#pragma once

#include "framework/grid/ZNGrid.h"

#include "base/Abort.h"
#include "framework/controls/look/ZNStyle.h"
#include "support/framework/Windows.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/memory/MemTable.h"

class Grid : public testing::Test {
protected:
    TMemTable Teams{"Teiln", {{"IdNr", ftInteger}, {"Kat", ftString, 10}, {"Name", ftString, 30}}};
    TDataSource WorkSrc{&Teams};
    QWidget Window;
    TZNGrid* WorkGrid = new TZNGrid(&Window);
    TZNGridView* View = WorkGrid->AddView("tvWorkGridDB");
    bool Refuses = false;

    void SetUp() override {
        InstallZNStyle();
        Teams.Open();
        // Adds Team 1 to Team 50, alternately men and women.
        for (int i = 1; i <= 50; ++i) Add(i, i % 2 ? "H21" : "D21");
        Teams.First();
        WorkSrc.OnUpdateData = [this] {
            if (Refuses) Abort();
        };
        View->AddColumns({{"IdNr", "Nr", 60}, {"Kat", "Kategorie", 80}, {"Name", "", 150}});
        WorkGrid->AddLevel("WorkGridLevel1", "Staffeln", View);
        View->SetDataSet(&Teams);
        WorkGrid->resize(400, 300);
        Window.resize(400, 300);
        Window.show();
        Window.activateWindow();
        WorkGrid->setFocus();
        Settle();
    }

    void Add(int id, const QString& kat) {
        Teams.Append();
        Teams.FieldByName("IdNr").SetValue(id);
        Teams.FieldByName("Kat").SetValue(kat);
        Teams.FieldByName("Name").SetValue(QString("Team %1").arg(id));
        Teams.Post();
    }

    // Returns the column's visible texts, including group rows.
    QStringList Column(const QString& column, int count = 1000) const {
        QStringList texts;
        for (int row = 0; row < std::min(count, View->RowCount()); ++row) {
            texts += View->IsGroupRow(row)
                         ? View->GroupText(row)
                         : View->DisplayText(View->RecordAt(row), View->Column(column));
        }
        return texts;
    }
    // Returns the focused team's number, and checks that grid and dataset agree.
    int Focused() {
        const int active = Teams.IsEmpty() ? -1 : Teams.FieldByName("IdNr").AsInteger();
        const TGridRecord record = View->FocusedRecord();
        EXPECT_EQ(record == TGridRecord::None ? -1 : View->Value(record, "IdNr").toInt(), active);
        return active;
    }

    void ClickCell(int row, const QString& column) {
        const QRect cell = View->CellRect(View->RecordAt(row), View->Column(column));
        ASSERT_FALSE(cell.isEmpty()) << "row " << row << " can't be seen";
        ClickOn(cell.center());
    }
    void ClickHead(const QString& column) {
        const QRect cell = View->CellRect(View->RecordAt(View->TopRow()), View->Column(column));
        ClickOn(QPoint(cell.left() + 10, cell.top() - 10));
    }
    void ClickOn(QPoint place) {
        QWidget* at = View->childAt(place);
        ClickAt(at, at->mapFrom(View, place));
    }
    void Wheel(int steps) {
        const QPoint place = View->rect().center();
        QWidget* at = View->childAt(place);
        QWheelEvent wheel(at->mapFrom(View, place), View->mapToGlobal(place), {}, {0, -120 * steps},
                          {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(at, &wheel);
        Settle();
    }
};

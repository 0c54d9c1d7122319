#include "GridFixture.h"
#include "support/framework/Dragging.h"

namespace {

QColor ColorAt(QWidget* window, QPoint place) {
    return window->grab().toImage().pixelColor(place);
}

TEST_F(Grid, HandlersChangeTheLookOfCellsGroupsAndFilterBar) {
    Teams.Locate("IdNr", 3);
    View->Options.Footer = true;
    View->Column("IdNr").SetFooter(gfSum);
    View->Column("Name").SetFooter(gfCount);
    View->Column("Name").HeaderBold = true;
    View->OnDrawCell = [this](QPainter&, TGridCell& cell) {
        if (View->Value(cell.Record, "IdNr").toInt() % 10 == 5)
            cell.Background = QColor(255, 221, 255);
        if (cell.Column->FieldName() == "Kat") cell.Font.setItalic(true);
    };
    View->OnDrawGroupRow = [](QPainter&, TGridCell& cell) {
        cell.Text = cell.Text.section(':', 1).trimmed();
    };
    View->OnDrawFilterBar = [](QPainter&, TGridCell& cell) {
        cell.Text = "Die Tabellenansicht ist gefiltert:   " + cell.Text;
        cell.Background = QColor(0xDD, 0xFF, 0xDD);
    };
    View->ApplyOptions();
    View->Column("Kat").SetGroupIndex(0);
    View->SetExpanded(0, false);
    View->CommitAndSetColumnFilter(View->Column("IdNr"), {"1", "3", "4", "5"});
    Picture(&Window, "groups");

    const QRect team5 = View->CellRect(View->FindRecord("IdNr", 5), View->Column("Name"));
    EXPECT_EQ(ColorAt(View, team5.topRight() - QPoint(4, -4)), QColor(255, 221, 255));
    const QRect team1 = View->CellRect(View->FindRecord("IdNr", 1), View->Column("Name"));
    EXPECT_EQ(ColorAt(View, team1.topRight() - QPoint(4, -4)), QColor(Qt::white));
    View->ShowInsertMarker(3);
    EXPECT_EQ(ColorAt(View, View->RowRect(3).topLeft() + QPoint(50, 0)), QColor(Qt::darkGreen));
}

TEST_F(Grid, BandsArrangeColumnsBelowEachOther) {
    View->AddBand("", 55);
    View->AddBand("Quelle", 200);
    View->Column("Kat").SetBandPosition(1, 0);
    View->Column("Name").SetBandPosition(1, 1);
    View->AddColumn({"Datum", "Datum", 60, cvShown, ftString}).SetBandPosition(1, 0);
    Picture(&Window, "bands");

    const TGridRecord first = View->RecordAt(0);
    const QRect number = View->CellRect(first, View->Column("IdNr"));
    const QRect kat = View->CellRect(first, View->Column("Kat"));
    const QRect name = View->CellRect(first, View->Column("Name"));
    EXPECT_EQ(number.height(), View->RowHeight());
    EXPECT_EQ(kat.topLeft(), number.topRight() + QPoint(1, 0));
    EXPECT_EQ(name.topLeft(), kat.bottomLeft() + QPoint(0, 1));
    EXPECT_EQ(name.width(), 200);
    ClickCell(1, "Name");
    EXPECT_EQ(Focused(), 2);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Name"));

    // A growing column takes width from its neighbour in the band, as far as possible.
    const auto width = [&](const char* column) {
        return View->CellRect(first, View->Column(column)).width();
    };
    const QPoint edge = View->mapToGlobal(QPoint(kat.right() + 1, kat.top() - 33));
    DragAndDrop(*View, edge, edge + QPoint(500, 0));
    EXPECT_EQ(std::tuple(width("Kat"), width("Datum"), width("Name")), std::tuple(180, 20, 200));
    EXPECT_TRUE(View->SortingColumns().empty());
}

TEST_F(Grid, ColumnsCanFitTheirTextsAndFillTheGrid) {
    View->Column("Kat").SetWidth(20);
    View->Column("IdNr").SetCaption("Eingabereihenfolge");
    View->ApplyBestFit();
    const int wide = View->Column("IdNr").Width();
    EXPECT_GT(wide, 90);
    EXPECT_GT(View->Column("Kat").Width(), 50);
    Picture(&Window, "bestfit");

    View->Options.ColumnAutoWidth = true;
    View->ApplyOptions();
    Settle();
    const QRect last = View->CellRect(View->RecordAt(0), View->Column("Name"));
    EXPECT_GE(last.right(), View->width() - 22);
    EXPECT_EQ(View->Column("IdNr").Width(), wide) << "the widths themselves stay";
}

// Imported names may contain HTML, and a hint would load the linked file.
TEST_F(Grid, HintsShowNamesAsPlainText) {
    const QString name = "<img src=//example.org/a>";
    Teams.Edit();
    Teams.FieldByName("Name").SetValue(name);
    Teams.Post();
    View->Column("Name").SetWidth(40);
    Settle();
    const QPoint place = View->CellRect(View->RecordAt(0), View->Column("Name")).center();
    QWidget* const cells = View->childAt(place);
    QHelpEvent ask(QEvent::ToolTip, cells->mapFrom(View, place), View->mapToGlobal(place));
    QCoreApplication::sendEvent(cells, &ask);
    EXPECT_EQ(QTextDocumentFragment::fromHtml(QToolTip::text()).toPlainText(), name);
    QToolTip::hideText();
}

TEST_F(Grid, EmptyGridShowsATextAndIgnoresKeys) {
    View->NoDataText = "Keine Staffeln gefunden";
    Teams.EmptyTable();
    Teams.Refresh();
    EXPECT_EQ(View->FocusedRow(), -1);
    Press(&Window, "Down", "PgDown", "Space", "F2");
    Picture(&Window, "empty");
}

} // namespace

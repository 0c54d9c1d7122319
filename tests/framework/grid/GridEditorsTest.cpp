#include "CellsFixture.h"

#include "base/Abort.h"

namespace {

TEST_F(Cells, ShowTheirValues) {
    const auto texts = [this](int row) {
        QStringList texts;
        for (int i = 0; i < View->ColumnCount(); ++i) {
            texts += View->DisplayText(View->RecordAt(row), View->Columns(i));
        }
        return texts.join('|');
    };
    EXPECT_EQ(texts(0), "1|Meier|1984|1:02:03|1.234,50|09.05.2024 08:30|Ja|Weiblich|Altdorf, OLA|"
                        "Zeile 1 Zeile 2|31, 45, 102, 33, 100|");
    EXPECT_EQ(texts(1), "2|Gründelhofer|||||Nein|Männlich|||31, 45, 102, 33, 100|");
    EXPECT_EQ(texts(2), "3|Söhne|2001|10:00|12,00||Nein||||31, 45, 102, 33, 100|");
}

// Keys typed over the selected text of a cell, and the resulting value.
struct TTyping {
    const char* Column;
    QStringList Keys;
    QVariant Value;
};

TEST_F(Cells, StoreTypedValues) {
    Of<TZNIntegerEditProperties>("Jgg").MaxLength = 4;
    const std::vector<TTyping> typings{
        {"Name", {"Ü b", "er"}, "Ü ber"},
        {"Name", {"Maximilianstr."}, "Maximilianst"}, // the field has room for 12 characters
        {"Name", {"Esc", "x", "Esc", "Ab"}, "Ab"},    // also after cancelling a change
        {"Name", {"Backspace"}, {}},
        {"Jgg", {"2a0+1.5"}, 2015},
        {"Jgg", {"19840"}, 1984}, // accepts four digits
        {"Jgg", {"Del"}, {}},
        {"Start", {"1:2x:3"}, 372300},
        {"Start", {"59,5"}, 354500}, // a comma is quicker on the number pad
        {"Start", {"Del"}, Zeit::Keine},
        {"Startgeld", {"1234,5"}, 1234.5},
        {"Startgeld", {"Del"}, {}},
        {"Datum", {"3.12.23"}, QDateTime(QDate(2023, 12, 3), QTime(8, 30))},
        {"Datum", {"Del"}, {}},
        {"Maennlich", {"m"}, true},
        {"Maennlich", {"w"}, false},
        {"Maennlich", {"Del"}, {}},
        {"ClubNr", {"z"}, 7},
        {"ClubNr", {"ALTx", "Backspace"}, 3}, // no club begins with "ALTx"
        {"ClubNr", {"alte"}, 5},
        {"ClubNr", {"alte", "Backspace", "Backspace"}, 3},
        {"ClubNr", {"Del"}, {}},
    };
    for (const TTyping& typing : typings) {
        SCOPED_TRACE(typing.Column + (" " + typing.Keys.join(' ')).toStdString());
        ClickCell(0, typing.Column);
        for (const QString& key : typing.Keys) Press(&Window, key);
        Press(&Window, "Enter");
        EXPECT_FALSE(View->Editor());
        EXPECT_EQ(Value(0, typing.Column), typing.Value) << Text(0, typing.Column).toStdString();
        Runners.PostPendingEdit();
    }
}

TEST_F(Cells, TypingReplacesAPlaceholderAfterOneOrTwoClicks) {
    Of<TGridTextProperties>("Name").Placeholders = {"N.N."};
    Type(0, "Name", "N.N.");
    for (int clicks = 1; clicks <= 2; ++clicks) { // the second click finds an open editor
        ClickCell(0, "Name");
    }
    Press(&Window, "Neumann", "Enter");
    EXPECT_EQ(Value(0, "Name"), "Neumann");
}

TEST_F(Cells, TypingReplacesANumberEvenAfterAClickInTheEditor) {
    for (const int clicks : {1, 2}) {
        ClickCell(2, "Startgeld");
        ClickAt(Edit(), Edit()->rect().center(), Qt::LeftButton, clicks);
        Press(&Window, "50", "Enter");
        EXPECT_EQ(Value(2, "Startgeld"), 50) << clicks;
        Type(2, "Startgeld", "0");
    }
    ClickCell(0, "Name");
    DoubleClick(Edit()); // behind the text
    Press(&Window, "s", "Enter");
    EXPECT_EQ(Value(0, "Name"), "Meiers");
}

TEST_F(Cells, ALookupReportsTextsMissingInItsList) {
    auto& clubs = Of<TGridLookupProperties>("ClubNr");
    clubs.FindOther = [](const QString& text) { return text == "OLA Altdorf" ? 3 : QVariant(); };
    QStringList offered;
    clubs.OnUnknown = [&](const QString& text) { offered += text; };
    const auto type = [this](const char* text) {
        ClickCell(0, "ClubNr");
        Press(&Window, "Ctrl+A", text, "Enter");
    };
    type("alte");
    EXPECT_EQ(Value(0, "ClubNr"), 5);
    type("OLA Altdorf");
    EXPECT_EQ(Value(0, "ClubNr"), 3);
    EXPECT_EQ(offered, QStringList());
    type("Neustadt");
    EXPECT_TRUE(View->Editor()); // the editor stays open
    EXPECT_EQ(offered, QStringList("Neustadt"));
    EXPECT_EQ(Value(0, "ClubNr"), 3);
}

TEST_F(Cells, ALookupCannotBeLeftWithAnUnknownText) {
    Of<TGridLookupProperties>("ClubNr").UnknownText = "Verein unbekannt";
    ClickCell(0, "ClubNr");
    Press(&Window, "Altx", "Enter");
    ASSERT_TRUE(Edit());
    EXPECT_EQ(Edit()->text(), "Altx");
    EXPECT_TRUE(IsEditFormatFehler(Edit()));
    EXPECT_EQ(Value(0, "ClubNr"), 3);
    Press(&Window, "Backspace", "e", "Enter");
    EXPECT_EQ(Value(0, "ClubNr"), 5);
}

// --- Wrong input ---

TEST_F(Cells, InvalidTextKeepsTheFocus) {
    const auto expectRefused = [this](const char* column, const QString& text) {
        ClickCell(0, column);
        const QVariant before = Value(0, column);
        QGuiApplication::clipboard()->setText(text);
        Press(&Window, "Ctrl+V");
        for (const char* way : {"Enter", "Down", "Tab"}) {
            Press(&Window, way);
            ASSERT_TRUE(Edit()) << way;
            EXPECT_EQ(Edit()->text(), text) << way;
            EXPECT_TRUE(Edit()->hasFocus()) << way;
        }
        ClickCell(2, "Name");
        ASSERT_TRUE(Edit());
        EXPECT_EQ(Edit()->text(), text);
        EXPECT_TRUE(IsEditFormatFehler(Edit()));
        Press(&Window, "Esc", "Esc");
        EXPECT_EQ(Value(0, column), before);
        EXPECT_EQ(Runners.State(), dsBrowse);
    };
    expectRefused("Jgg", "12a");
    expectRefused("Start", "1:75:00");
    expectRefused("Startgeld", "12,5 EUR");
    expectRefused("Datum", "31.2.2024");
    expectRefused("ClubNr", "Nirgends");
}

TEST_F(Cells, PastedTextIsTrimmed) {
    QGuiApplication::clipboard()->setText(" 1999 \n");
    EXPECT_EQ(Type(0, "Jgg", "Ctrl+V"), 1999);
    QGuiApplication::clipboard()->setText("altenau");
    EXPECT_EQ(Type(0, "ClubNr", "Ctrl+V"), 5);
}

TEST_F(Cells, CanBeClearedAndPastedIntoByKeys) {
    QGuiApplication::clipboard()->setText("1999");
    ClickCell(0, "IdNr");
    Press(&Window, "Right");
    ASSERT_FALSE(View->Editor());
    Press(&Window, "Del", "Enter", "Right", "Ctrl+V", "Enter");
    EXPECT_EQ(Text(0, "Name"), "");
    EXPECT_EQ(Value(0, "Jgg"), 1999);
}

// --- Whole numbers ---

TEST_F(Cells, NumbersHaveLimits) {
    auto& jgg = Of<TZNIntegerEditProperties>("Jgg");
    jgg.NegativErlaubt = false;
    jgg.MaxValue = 99;
    EXPECT_EQ(Type(0, "Jgg", "150"), 99);
    EXPECT_EQ(Type(0, "Jgg", "-5"), 5);
    jgg.MinValue = 10;
    EXPECT_EQ(Type(0, "Jgg", "7"), 10);
    jgg.MinValue = 100; // disables the limits
    EXPECT_EQ(Type(0, "Jgg", "2024"), 2024);
    // Showing a value outside the limits doesn't change it.
    jgg.MinValue = {};
    ClickCell(0, "Jgg");
    EXPECT_EQ(Edit()->text(), "2024");
    Press(&Window, "Enter");
    EXPECT_EQ(Value(0, "Jgg"), 2024);
}

TEST_F(Cells, NullIsShownAsTheConfiguredText) {
    auto& jgg = Of<TZNIntegerEditProperties>("Jgg");
    jgg.NegativErlaubt = false;
    jgg.SetNullString("-");
    EXPECT_EQ(Text(1, "Jgg"), "-");
    ClickCell(1, "Jgg");
    EXPECT_EQ(Edit()->text(), "");
    EXPECT_EQ(Type(0, "Jgg", "-"), QVariant());
    jgg.SetNullable(false);
    EXPECT_EQ(Text(1, "Jgg"), "0");
    EXPECT_EQ(Type(0, "Jgg", "5"), 5);
    EXPECT_EQ(Type(0, "Jgg", "Del"), 0);
}

// --- Times ---

TEST_F(Cells, TimesFollowTheirFormat) {
    auto& start = Of<TZNDXWKZeitEditProperties>("Start");
    ClickCell(0, "Start");
    Press(&Window, "1:00:05");
    start.SetWKZeitFormat(MMMSS); // during the input
    EXPECT_EQ(Edit()->text(), "60:05");
    Press(&Window, "Enter");
    EXPECT_EQ(Value(0, "Start"), 360500);
    EXPECT_EQ(Text(0, "Start"), "60:05");

    start.SetWKZeitFormat(SSMMSS);
    start.SetWKNullzeit(10 * Zeit::Stunde);
    start.SetWKZeitAbs(true);
    EXPECT_EQ(Text(0, "Start"), "11:00:05");
    EXPECT_EQ(Type(0, "Start", "10:30"), 30 * Zeit::Minute);

    // Without input, hidden hundredths are kept.
    Runners.Edit();
    Runners.FieldByName("Start").SetValue(360545);
    Runners.Post();
    EXPECT_EQ(Type(0, "Start", "Right"), 360545);
}

TEST_F(Cells, NegativeTimesOnlyWhereAllowed) {
    EXPECT_EQ(Type(0, "Start", "-5:00"), 5 * Zeit::Minute);
    Of<TZNDXWKZeitEditProperties>("Start").NegativErlaubt = true;
    EXPECT_EQ(Type(0, "Start", "-5:00"), -5 * Zeit::Minute);
}

// --- The agreement of the dataset ---

TEST_F(Cells, CannotChangeWithoutTheDatasetsPermission) {
    Runners.BeforeEdit = [](TDataSet&) { Abort(); };
    QGuiApplication::clipboard()->setText("5");
    for (const char* column :
         {"Name", "Jgg", "Start", "ClubNr", "Maennlich", "Notiz", "MietChip"}) {
        SCOPED_TRACE(column);
        const QString before = Text(0, column);
        ClickCell(0, column);
        Press(&Window, "m", "5", "Del", "Ctrl+V", "Ctrl+X", "Space");
        if (Edit()) {
            Edit()->paste(); // like the context menu
            Settle();
            EXPECT_EQ(Edit()->text(), before);
        }
        Press(&Window, "Enter");
        EXPECT_EQ(Text(0, column), before);
        EXPECT_EQ(Runners.State(), dsBrowse);
    }
}

TEST_F(Cells, MenuAndCalendarChangeTheValue) {
    ClickCell(0, "Name");
    QGuiApplication::clipboard()->setText("Huber");
    Edit()->paste();
    Settle();
    EXPECT_EQ(Runners.State(), dsEdit);
    Press(&Window, "Enter");
    EXPECT_EQ(Value(0, "Name"), "Huber");

    ClickCell(0, "Datum");
    Press(&Window, "Alt+Down");
    QWidget* calendar = QApplication::activePopupWidget();
    ASSERT_TRUE(calendar);
    Press(calendar, "Right", "Enter");
    Press(&Window, "Enter");
    EXPECT_EQ(Text(0, "Datum"), "10.05.2024 08:30");
}

// --- Lists ---

TEST_F(Cells, LookupListDropsDown) {
    ClickCell(2, "ClubNr");
    EXPECT_EQ(Edit()->text(), ""); // the club was deleted
    Press(&Window, "Alt+Down");
    QWidget* list = QApplication::activePopupWidget();
    ASSERT_TRUE(list);
    Press(list, "z");
    EXPECT_EQ(Edit()->text(), "Zweibergen, ZB");
    EXPECT_EQ(tvClubListe->FocusedValue("ClubNr"), 7);
    Press(list, "Up", "Enter");
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ(Edit()->text(), "Altenau, AN");
    Press(&Window, "Enter");
    EXPECT_EQ(Value(2, "ClubNr"), 5);

    // If two clubs have the same name, the clicked one is used.
    tvClubListe->Column("Ort").OnGetDisplayText = {};
    ClickCell(0, "ClubNr");
    Click(Edit()->findChild<QPushButton*>());
    const TGridRecord other = tvClubListe->FindRecord("ClubNr", 4);
    ClickIn(tvClubListe, tvClubListe->CellRect(other, tvClubListe->Column("Ort")).center());
    EXPECT_FALSE(QApplication::activePopupWidget());
    Press(&Window, "Enter");
    EXPECT_EQ(Value(0, "ClubNr"), 4);
}

TEST_F(Cells, TabKeepsTheChoiceAndMovesToTheNextCell) {
    View->Column("ClubNr").Properties().ImmediatePost = true;
    ClickCell(0, "ClubNr");
    Press(&Window, "F4");
    Press(QApplication::activePopupWidget(), "End", "Tab");
    EXPECT_EQ(Value(0, "ClubNr"), 7);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Notiz"));
}

TEST_F(Cells, LookupFollowsItsList) {
    EXPECT_EQ(Text(2, "ClubNr"), "");
    Clubs.Append();
    Clubs.FieldByName("ClubNr").SetValue(99);
    Clubs.FieldByName("Ort").SetValue("Neudorf");
    Clubs.Post();
    EXPECT_EQ(Text(2, "ClubNr"), "Neudorf, ");
    Clubs.Close();
    EXPECT_EQ(Text(2, "ClubNr"), "");
    EXPECT_EQ(Value(2, "ClubNr"), 99);
}

// --- Others ---

TEST_F(Cells, CheckBoxesIgnoreClicksBesideThem) {
    ClickCell(0, "MietChip");
    EXPECT_EQ(Value(0, "MietChip"), false);
    Press(&Window, "Space");
    EXPECT_EQ(Value(0, "MietChip"), true);
    const QRect cell = View->CellRect(View->RecordAt(1), View->Column("MietChip"));
    ClickIn(View, cell.center() + QPoint(20, 0)); // beside the check box
    EXPECT_EQ(Value(1, "MietChip"), QVariant());
}

TEST_F(Cells, ButtonsIgnoreClicksBesideThem) {
    int clicks = 0;
    Of<TGridButtonProperties>("Posten").OnClick = [&] { ++clicks; };
    ClickCell(1, "Posten"); // the text, not the button
    EXPECT_EQ(clicks, 0);
    const QRect cell = View->CellRect(View->RecordAt(1), View->Column("Posten"));
    ClickIn(View, QPoint(cell.right() - 5, cell.center().y()));
    EXPECT_EQ(clicks, 1);
    Press(&Window, "Space");
    EXPECT_EQ(clicks, 2);
}

TEST_F(Cells, MemosHaveSeveralLines) {
    EXPECT_EQ(Type(2, "Notiz", "Eins", "Ctrl+Enter", "Zwei", "Up", "Home", "x"), "xEins\nZwei");
}

// QV_PICTURES=folder saves pictures of the cells.
TEST_F(Cells, Pictures) {
    Picture(&Window, "cells");
    int number = 0;
    for (const char* column :
         {"Name", "Jgg", "Start", "Startgeld", "Datum", "ClubNr", "Notiz", "Maennlich"}) {
        ClickCell(0, column);
        Picture(&Window, QString("cells_%1_%2").arg(++number).arg(column));
        Press(&Window, "Alt+Down");
        if (QWidget* list = QApplication::activePopupWidget()) {
            Picture(list, QString("cells_%1_list").arg(number));
            Press(list, "Esc");
        }
        Press(&Window, "Esc", "Esc");
    }
}

} // namespace

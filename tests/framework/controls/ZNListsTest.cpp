#include "framework/controls/edits/ZNEditControls.h"
#include "support/framework/Windows.h"

namespace {

class Lists : public testing::Test {
protected:
    void SetUp() override {
        window.resize(300, 200);
        window.show();
    }
    template <class Control>
    Control* Add() {
        auto* control = new Control(&window);
        control->move(20, 20);
        control->show();
        control->setFocus();
        return control;
    }
    // Clicks an entry in the open list of a combo box.
    void ClickEntry(QComboBox* combo, int index) {
        auto* view = combo->view();
        const QRect place = view->visualRect(combo->model()->index(index, 0));
        ClickAt(view->viewport(), place.center());
    }
    QWidget window;
};

} // namespace

TEST_F(Lists, ComboReportsOnlyTheUsersChoices) {
    auto* combo = Add<TZNCombobox>();
    QStringList steps;
    combo->OnDropDown = [&] {
        steps += "open";
        if (combo->count() == 0) combo->addItems({"Altdorf", "Bern", "Chur"});
    };
    combo->OnChange = [&] { steps += combo->currentText(); };
    combo->OnCloseUp = [&] { steps += "closed with " + combo->currentText(); };
    EXPECT_TRUE(combo->IsNull());
    Click(combo);
    ClickEntry(combo, 2);
    EXPECT_EQ(steps.join(", "), "open, Chur, closed with Chur");
    combo->setCurrentIndex(0); // changed by code
    EXPECT_EQ(steps.size(), 3);
    Press(combo, "b");
    EXPECT_EQ(steps.last(), "Bern");

    combo->setCurrentIndex(-1);
    combo->setEditable(true);
    combo->setFocus();
    Press(combo, "Zug");
    EXPECT_EQ(steps.last(), "Zug");
    EXPECT_FALSE(combo->IsNull());
    combo->lineEdit()->clear();
    EXPECT_TRUE(combo->IsNull());
}

TEST_F(Lists, WheelNeverChangesTheValue) {
    auto* combo = Add<TZNCombobox>();
    combo->addItems({"Altdorf", "Bern", "Chur"});
    Click(combo);
    ClickEntry(combo, 1);
    ASSERT_TRUE(combo->hasFocus());
    for (const int step : {-120, 120}) {
        QWheelEvent e({5, 5}, combo->mapToGlobal(QPointF(5, 5)), {}, {0, step}, {}, {},
                      Qt::NoScrollPhase, false);
        QApplication::sendEvent(combo, &e);
        EXPECT_EQ(combo->currentText(), "Bern");
        EXPECT_FALSE(e.isAccepted()); // so that the parent scrolls
    }
}

TEST_F(Lists, ClockTimesNeedHours) {
    TZNWKZeitFormatCombo combo;
    EXPECT_EQ(combo.WKZeitFormat(), SSMMSS);
    EXPECT_TRUE(combo.CheckAbsolutFormat());
    combo.SetWKZeitFormat(MMM);
    EXPECT_FALSE(combo.CheckAbsolutFormat());
    EXPECT_EQ(combo.currentText(), "SS:MM");
    TZNTextEdit edit;
    combo.AdjustHeight(&edit);
    EXPECT_EQ(combo.height(), edit.height());
}

TEST_F(Lists, CheckingAllExcludesSingleEntries) {
    auto* combo = Add<TZNCheckCombobox>();
    combo->ClearCheckItems();
    for (const char* leg : {"1", "2", "3"}) combo->AddCheckItem(leg, false);
    std::vector<int> clicked;
    combo->OnItemCheckClick = [&](int index) { clicked.push_back(index); };
    bool closed = false;
    combo->OnCloseUp = [&] { closed = true; };
    EXPECT_EQ(combo->GetDisplayText(), "Alle");

    Press(combo, "Down");
    ClickEntry(combo, 1);
    ClickEntry(combo, 3);
    EXPECT_EQ(combo->GetDisplayText(), "1; 3");
    EXPECT_FALSE(closed);
    Press(combo->view(), "Home", "Space");
    EXPECT_EQ(combo->GetDisplayText(), "Alle");
    Press(combo->view(), "Esc");
    EXPECT_TRUE(closed);
    EXPECT_EQ(clicked, (std::vector{1, 3, 0}));
}

TEST_F(Lists, CheckListReportsTheUsersChecks) {
    auto* list = Add<TZNAdvancedListbox>();
    list->resize(150, 100);
    for (int i = 0; i < 3; ++i) list->AddCheckItem(QString::number(31 + i), false);
    std::vector<int> clicked;
    list->OnItemCheckClick = [&](int index) { clicked.push_back(index); };
    const QRect second = list->visualItemRect(list->item(1));
    ClickAt(list->viewport(), second.center()); // selects, but doesn't check
    EXPECT_FALSE(list->IsChecked(1));
    ClickAt(list->viewport(), second.topLeft() + QPoint(10, 8));
    EXPECT_TRUE(list->IsChecked(1));
    Press(list, "Down", "Space");
    list->SetChecked(0, true);
    EXPECT_EQ(clicked, (std::vector{1, 2}));
    EXPECT_EQ(list->ZNItemAtPos(10, 25), 1);
    EXPECT_EQ(list->ZNItemAtPos(10, 95), -1);
}

TEST_F(Lists, FontsMissingOnThisPCStaySelected) {
    TZNFontCombobox fonts;
    fonts.SetFontName("Nirgends Sans");
    EXPECT_EQ(fonts.FontName(), "Nirgends Sans");
    TZNFontSizeCombobox sizes;
    sizes.SetValue(13);
    sizes.SetFontName("DejaVu Sans");
    EXPECT_EQ(sizes.Value(), 13);
    sizes.SetFontName("Nirgends Sans");
    EXPECT_GE(sizes.findText("12"), 0);
}

// Handlers may process events, which can close the window.
TEST_F(Lists, MayBeDeletedDuringAChoice) {
    for (const bool byMouse : {true, false}) {
        auto* combo = Add<TZNCombobox>();
        combo->addItems({"Altdorf", "Bern"});
        combo->OnChange = [combo] {
            PostCall(combo, [combo] { combo->deleteLater(); });
            QCoreApplication::processEvents();
            QCoreApplication::processEvents();
        };
        const QPointer<QWidget> left = combo;
        if (byMouse) {
            Click(combo);
            ClickEntry(combo, 1);
        } else {
            Press(combo, "Down");
        }
        EXPECT_TRUE(left.isNull());
    }
}

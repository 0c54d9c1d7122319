// Checks that the states of edits and lists look different. QV_PICTURES=folder saves pictures.
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/controls/look/ZNStyle.h"
#include "support/framework/Windows.h"

namespace {

template <class Control>
std::function<QWidget*()> Make(std::function<void(Control&)> fill) {
    return [fill] {
        auto* control = new Control;
        fill(*control);
        return control;
    };
}

const std::vector<std::function<QWidget*()>> Controls{
    Make<TZNTextEdit>([](auto& edit) {
        edit.setText("Gründelhof & Söhne, Oberallgäu");
        edit.LeftButton()->SetImage(&ImageModul().imlEditButtons, 0);
        edit.RightButton()->SetImage(&ImageModul().imlEditButtons, 1);
    }),
    Make<TZNTextEdit>([](auto& edit) {
        edit.setText("gjpqyÄÖÜ|");
        edit.setReadOnly(true);
    }),
    Make<TZNTextEdit>([](auto& edit) {
        edit.setText("zugeordnet");
        edit.setReadOnly(true);
        edit.SetReadOnlyColor(QColor(0xDD, 0xFF, 0xDD), 255);
    }),
    Make<TZNTextEdit>([](auto& edit) { edit.setPlaceholderText("Suchen"); }),
    Make<TZNCurrencyEdit>([](auto& edit) {
        edit.ShowCurrency = true;
        edit.setAlignment(Qt::AlignRight);
        edit.SetValue(-1234567.5);
    }),
    Make<TZNWKZeitEdit>([](auto& edit) { edit.SetWert(372300); }),
    Make<TZNDateEdit>([](auto& edit) { edit.SetDate(QDate(2024, 5, 9)); }),
    Make<TZNPasswordEdit>([](auto& edit) { edit.setText("geheim"); }),
    Make<TZNSpinEdit>([](auto& edit) {
        edit.SetWordBesideNumber("Strecke");
        edit.SetValue(3);
    }),
    Make<TZNSpinEdit>([](auto& edit) {
        edit.SetButtonsStacked(true);
        edit.SetWordBesideNumber("%", true);
        edit.SetValue(100);
    }),
    Make<TZNWKZeitFormatCombo>([](auto&) {}),
    Make<TZNSortModeCombo>([](auto&) {}),
    Make<TZNFontSizeCombobox>([](auto& combo) { combo.SetValue(12); }),
    Make<TZNCheckCombobox>([](auto& combo) { combo.ClearCheckItems(); }),
    Make<TZNMemoEdit>([](auto& memo) { memo.setPlainText("Zeile 1\nZeile 2\n3\n4\n5\n6"); }),
    Make<TZNAdvancedListbox>([](auto& list) {
        list.resize(150, 60);
        for (int i = 31; i < 37; ++i) {
            list.AddCheckItem("Posten " + QString::number(i), i % 2, i == 33 ? "*" : "");
        }
        list.setCurrentRow(1);
    }),
};

} // namespace

TEST(EditPictures, ControlsLookDifferentWhenFocusedOrDisabled) {
    InstallZNStyle();
    QWidget sheet;
    std::vector<std::map<TZNState, QWidget*>> rows;
    int top = 10;
    for (const auto& make : Controls) {
        std::map<TZNState, QWidget*>& row = rows.emplace_back();
        int left = 10, height = 0;
        for (const TZNState state : {csNormal, csHot, csFocused, csDisabled}) {
            QWidget* control = make();
            control->setParent(&sheet);
            control->move(left, top);
            control->setAttribute(Qt::WA_UnderMouse, state == csHot);
            control->setEnabled(state != csDisabled);
            row[state] = control;
            left += 160;
            height = control->height();
        }
        top += height + 6;
    }
    sheet.resize(650, top);
    sheet.show();
    QImage picture = sheet.grab().toImage();
    for (auto& row : rows) {
        QWidget* const control = row[csFocused];
        const QImage normal = row[csNormal]->grab().toImage();
        control->setFocus();
        Settle();
        const QPixmap focused = control->grab();
        QPainter(&picture).drawPixmap(control->pos(), focused);
        const auto* const edit = qobject_cast<QLineEdit*>(control);
        if (edit && edit->isReadOnly()) continue; // looks the same in all states
        const char* const name = typeid(*control).name();
        EXPECT_NE(focused.toImage(), normal) << name << " with the focus";
        EXPECT_NE(row[csDisabled]->grab().toImage(), normal) << name << " that is disabled";
    }
    Picture(picture, "edits");
}

TEST(EditPictures, ListsAndCalendarsOpenAndHintsAreShown) {
    InstallZNStyle();
    QWidget window;
    window.resize(400, 300);
    auto* time = new TZNWKZeitEdit(&window);
    time->move(20, 20);
    auto* label = new QLabel("Zeit", &window);
    label->adjustSize();
    time->SetEditLabel(label);
    time->move(60, 20);
    auto* date = new TZNDateEdit(&window);
    date->move(20, 80);
    auto* sort = new TZNSortModeCombo(&window);
    sort->move(20, 110);
    auto* legs = new TZNCheckCombobox(&window);
    legs->ClearCheckItems();
    for (int i = 1; i <= 20; ++i) legs->AddCheckItemDetail(QString::number(i), "Strecke", i == 3);
    legs->move(200, 110);
    window.show();
    Settle(); // a later activation would close the list
    ShowEditFehler(time, "Eingabe fehlt");
    Picture(&window, "hint");

    const auto popup = [&](const char* name) {
        Settle();
        QWidget* open = QApplication::activePopupWidget();
        ASSERT_NE(open, nullptr) << name;
        Picture(open, name);
        open->close();
        Settle();
    };
    date->OpenCalendar();
    popup("calendar");
    sort->showPopup();
    popup("combo");
    legs->showPopup();
    popup("checks");
}

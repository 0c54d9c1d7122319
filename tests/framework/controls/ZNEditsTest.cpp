#include "framework/controls/edits/ZNEditControls.h"
#include "platform/system/System.h"
#include "support/framework/Windows.h"

namespace {

constexpr int Minute = Zeit::Minute;

// A window with the edit under test, another edit and a button.
class Edits : public testing::Test {
protected:
    void SetUp() override {
        UserLocale german{.DecimalSeparator = ",",
                          .ThousandSeparator = ".",
                          .ShortDateFormat = "dd.MM.yyyy",
                          .ShortTimeFormat = "HH:mm",
                          .CurrencyString = "EUR",
                          .CurrencyFormat = 3,
                          .CurrencyDecimals = 2,
                          .Language = 1031};
        SetUserLocaleForTests(german);
        window.resize(400, 200);
        other->move(200, 20);
        button->setGeometry(200, 100, 80, 25);
        button->OnClick = [this] { clicks++; };
        window.show();
        window.activateWindow();
        Settle();
    }

    // Adds the edit and focuses it.
    template <class Edit>
    Edit* Add() {
        auto* edit = new Edit(&window);
        edit->move(20, 20);
        edit->show();
        edit->setFocus();
        return edit;
    }

    QString HintOf(const QWidget* edit) {
        for (auto* child : edit->parentWidget()->children()) {
            auto* hint = dynamic_cast<TZNFehlerHintPanel*>(child);
            if (hint && hint->isVisible()) return hint->LastFehlertext;
        }
        return {};
    }

    QWidget window;
    TZNTextEdit* other = new TZNTextEdit(&window);
    TZNGraphicButton* button = new TZNGraphicButton(&window);
    int clicks = 0;
};

// Keys to type and the expected results. Each refused key beeps once.
struct Typing {
    QString Keys;
    QString Text; // while the edit has the focus
    int Refused;
    QString Left; // after leaving the edit
};

void Check(TZNCustomEdit* edit, const std::vector<Typing>& cases) {
    for (const Typing& typing : cases) {
        SCOPED_TRACE(typing.Keys.toStdString());
        edit->ClearValue();
        edit->setFocus();
        const int beeps = BeepCount();
        for (const QChar key : typing.Keys) Press(edit, key == '<' ? "Backspace" : QString(key));
        EXPECT_EQ(edit->text(), typing.Text);
        EXPECT_EQ(BeepCount() - beeps, typing.Refused);
        Press(edit, "Tab");
        EXPECT_FALSE(edit->hasFocus());
        EXPECT_EQ(edit->text(), typing.Left);
    }
}

} // namespace

// --- Keys ---

TEST_F(Edits, IntegerKeys) {
    auto* edit = Add<TZNIntegerEdit>();
    Check(edit, {{"12a.5", "125", 2, "125"},
                 {"-5", "5", 1, "5"},
                 {"+7", "+7", 0, "7"},
                 {"007", "007", 0, "7"},
                 {"99999999999", "999999999", 2, "999999999"},
                 {"12<", "1", 0, "1"}});
    edit->NegativErlaubt = true;
    Check(edit, {{"--5-", "-5", 2, "-5"}, {"3-", "3", 1, "3"}});
    edit->MaxLength = 3;
    edit->MinValue = 1;
    edit->MaxValue = 99;
    Check(edit, {{"2501", "250", 1, "99"}, {"0", "0", 0, "1"}});
}

TEST_F(Edits, CurrencyKeys) {
    auto* edit = Add<TZNCurrencyEdit>();
    edit->MaxLength = 9;
    Check(edit, {{"12,5", "12,5", 0, "12,50"},
                 {"1,2,3", "1,23", 1, "1,23"},
                 {"1.5", "1,5", 0, "1,50"},
                 {"1,5.", "1,5", 1, "1,50"},
                 {",5", ",5", 0, "0,50"}});
    edit->ShowPlus = true;
    edit->SetValue(12.5);
    EXPECT_EQ(edit->text(), "+12,50");
    edit->SetValue(0.0);
    EXPECT_EQ(edit->text(), "0,00");
}

// Rounding would change the amount.
TEST_F(Edits, MoreDecimalsThanTheFieldHasAreRefused) {
    auto* edit = Add<TZNCurrencyEdit>();
    for (const char* text : {"1.234,50", "2,999"}) {
        Press(edit, "Ctrl+A", text, "Tab");
        EXPECT_TRUE(edit->hasFocus()) << text;
        EXPECT_EQ(HintOf(edit), "Ungueltige Eingabe");
    }
    Press(edit, "Backspace", "Tab");
    EXPECT_EQ(edit->Value(), 2.99);
    edit->Decimal = 3;
    edit->setFocus();
    Press(edit, "Ctrl+A", "2.999", "Tab");
    EXPECT_EQ(edit->Value(), 2.999);
}

TEST_F(Edits, PastedTabsAndLineBreaksBecomeBlanks) {
    auto* edit = Add<TZNTextEdit>();
    QGuiApplication::clipboard()->setText("von\tder\r\nAu");
    Press(edit, "Urs  Berg", "Left", "Left", "Left", "Left", "Left", "Ctrl+V");
    EXPECT_EQ(edit->text(), "Urs von der Au Berg");
    EXPECT_EQ(edit->cursorPosition(), 14);
}

TEST_F(Edits, TimeKeys) {
    auto* edit = Add<TZNWKZeitEdit>();
    Check(edit, {{"1:02:03", "1:02:03", 0, "1:02:03"},
                 {"+5:x07", "5:07", 2, "5:07"},
                 {"-5:00", "5:00", 1, "5:00"}});
}

TEST_F(Edits, FullEditRefusesMoreText) {
    auto* edit = Add<TZNTextEdit>();
    edit->MaxLength = 4;
    edit->setText("Uster"); // set texts aren't shortened
    const int beeps = BeepCount();
    Press(edit, "End", "Shift+Left", "x"); // still too long
    EXPECT_EQ(edit->text(), "Uster");
    EXPECT_EQ(BeepCount(), beeps + 1);
    Press(edit, "End", "Backspace", "Backspace", "i");
    EXPECT_EQ(edit->text(), "Usti");
    Press(edit, "Esc");
    EXPECT_EQ(edit->text(), "Ust");
    Press(edit, "er", "Ctrl+A", "Bern");
    EXPECT_EQ(edit->text(), "Bern");
}

// --- Leaving ---

TEST_F(Edits, InvalidTextKeepsTheFocusAndPreventsTheClick) {
    auto* edit = Add<TZNWKZeitEdit>();
    edit->SetWert(5 * Minute);
    Press(edit, "End", "Backspace", "Backspace", "99");
    const int beeps = BeepCount();
    Click(button);
    EXPECT_EQ(clicks, 0);
    Click(other);
    DoubleClick(button);
    Press(edit, "Tab");
    Press(edit, "F5");
    other->setFocus(); // code can't move the focus either
    EXPECT_TRUE(edit->hasFocus());
    EXPECT_EQ(clicks, 0);
    EXPECT_EQ(BeepCount(), beeps + 7);
    EXPECT_EQ(HintOf(edit), "Ungueltige Eingabe");
    EXPECT_TRUE(IsEditFormatFehler(edit));
    EXPECT_EQ(edit->Wert(), 5 * Minute);

    Press(edit, "Backspace", "Backspace", "30");
    Click(button);
    EXPECT_EQ(clicks, 1);
    EXPECT_FALSE(edit->hasFocus());
    EXPECT_EQ(HintOf(edit), "");
    EXPECT_EQ(edit->Wert(), 5 * Minute + 3000);
}

TEST_F(Edits, TypedValueIsCheckedEvenIfTheButtonTakesNoFocus) {
    auto* edit = Add<TZNWKZeitEdit>();
    button->setFocusPolicy(Qt::NoFocus);
    int wert = 0;
    button->OnClick = [&] { wert = IsEditFormatFehler(edit) ? -1 : edit->Wert(); };
    Press(edit, "7:15");
    Click(button);
    EXPECT_EQ(wert, 7 * Minute + 1500);
    Press(edit, "9");
    Click(button);
    EXPECT_EQ(wert, -1);
    EXPECT_TRUE(edit->hasFocus());
}

TEST_F(Edits, EnterAndShortcutsGetTheValue) {
    auto* edit = Add<TZNWKZeitEdit>();
    std::vector<int> found;
    edit->OnKeyDown = [&](QKeyEvent* e, bool& handled) {
        handled = e->key() == Qt::Key_Return;
        if (handled) found.push_back(edit->Wert());
    };
    QShortcut save(QKeySequence("Ctrl+S"), &window);
    Connect(&save, &QShortcut::activated, &window, [&] { found.push_back(edit->Wert()); });
    Press(edit, "7:15", "Enter");
    Press(edit, "Backspace", "6", "Ctrl+S");
    EXPECT_EQ(found, (std::vector{7 * Minute + 1500, 7 * Minute + 1600}));
    Press(edit, "9", "Enter", "Ctrl+S");
    EXPECT_EQ(found.size(), 2u);
}

TEST_F(Edits, UntouchedValuesStayAsTheyAre) {
    auto* time = Add<TZNWKZeitEdit>();
    for (const int wert : {372345, Zeit::Notstart, Zeit::GeraeteFehler + 3}) {
        time->SetWert(wert);
        Press(time, "Tab");
        time->setFocus();
        EXPECT_EQ(time->Wert(), wert);
    }
    auto* fee = Add<TZNCurrencyEdit>();
    fee->SetValue(12.3456);
    Press(fee, "Tab");
    EXPECT_EQ(fee->Value(), 12.3456);
    fee->setFocus();
    Press(fee, "End", "Backspace", "6", "Tab");
    EXPECT_EQ(fee->Value(), 12.36);
}

TEST_F(Edits, OnEnterAndOnExitFollowTheFocusWithinTheWindow) {
    auto* edit = Add<TZNWKZeitEdit>();
    QStringList steps;
    edit->OnEnter = [&] { steps += "enter"; };
    edit->OnExit = [&] { steps += "exit"; };
    Press(edit, "1:00", "Tab");
    Click(edit);
    QWidget another;
    another.show();
    another.activateWindow(); // the edit stays current in its window
    Settle();
    Press(edit, "Ctrl+A", "Del", "Tab");
    EXPECT_EQ(edit->Wert(), Zeit::Keine);
    EXPECT_EQ(steps.join(' '), "exit enter"); // no OnExit if left empty

    edit->SetWert(Minute);
    edit->OnExit = [&] { edit->deleteLater(); };
    edit->setFocus();
    Click(button);
    EXPECT_EQ(clicks, 1);
}

TEST_F(Edits, TypingAfterAClickOrEscReplacesANumber) {
    auto* edit = Add<TZNIntegerEdit>();
    edit->SetValue(12);
    Click(other);
    Click(edit);
    Press(edit, "34");
    EXPECT_EQ(edit->text(), "34");
    Click(edit); // places the cursor between digits
    Press(edit, "5");
    EXPECT_EQ(edit->text(), "345");
    Press(edit, "Esc", "6");
    EXPECT_EQ(edit->text(), "6");
    Press(edit, "Enter"); // the next value may be typed at the same place
    Click(edit);
    Press(edit, "7");
    EXPECT_EQ(edit->text(), "7");
}

TEST_F(Edits, HoursAloneAreNotAcceptedAsTimeOfDay) {
    auto* edit = Add<TZNWKZeitEdit>();
    edit->SetWKZeitAbs(true);
    edit->SetWKNullzeit(9 * Zeit::Stunde);
    for (const auto& [text, hint] : {std::pair("10", "Bitte als 10:00 eingeben"),
                                     std::pair("31:12", "Keine Uhrzeit, Beispiel: 10:51:07"),
                                     std::pair("10.5", "Keine Uhrzeit, Beispiel: 10:51:07"),
                                     std::pair("93105", "Bitte als 9:31:05 eingeben")}) {
        edit->setFocus();
        Press(edit, "Ctrl+A", text, "Tab");
        EXPECT_EQ(HintOf(edit), hint);
    }
}

TEST_F(Edits, NegativeTimesAreAcceptedOnlyIfAllowed) {
    auto* edit = Add<TZNWKZeitEdit>();
    other->setFocus();
    edit->setText("-5:00");
    EXPECT_TRUE(IsEditFormatFehler(edit)); // even without the focus
    EXPECT_EQ(HintOf(edit), "Ungueltige Eingabe");
    EXPECT_TRUE(edit->hasFocus());
    edit->NegativErlaubt = true;
    EXPECT_TRUE(edit->AcceptInput());
    EXPECT_EQ(edit->Wert(), -5 * Minute);
}

TEST_F(Edits, TextLengthIsCheckedWhenTheEditIsLeft) {
    auto* edit = Add<TZNTextEdit>();
    edit->MaxLength = 5;
    edit->setText("  Altdorf ");
    Click(button);
    EXPECT_EQ(HintOf(edit), "Maximale Laenge der Eingabe: 5");
    EXPECT_EQ(edit->text(), "Altdorf");
    Press(edit, "Ctrl+A", "Del");
    Click(button);
    EXPECT_EQ(HintOf(edit), "");
    EXPECT_EQ(clicks, 1);
}

TEST_F(Edits, ReadOnlyEditsGetNoFocus) {
    auto* edit = Add<TZNTextEdit>();
    other->setReadOnly(true);
    other->setText("fest");
    Click(other);
    EXPECT_TRUE(edit->hasFocus());
    other->setFocus();
    EXPECT_TRUE(edit->hasFocus());
    Press(edit, "Tab");
    EXPECT_TRUE(button->hasFocus());
}

// --- Special edits ---

TEST_F(Edits, SpinEditSteps) {
    auto* edit = Add<TZNSpinEdit>();
    edit->SetRange(50, 200, 10);
    EXPECT_EQ(edit->Value(), 50);
    Click(edit->RightButton());
    Press(edit, "Up", "Up", "Down");
    EXPECT_EQ(edit->IntValue(), 70);
    Click(edit->LeftButton());
    Click(edit->LeftButton());
    Click(edit->LeftButton());
    EXPECT_EQ(edit->IntValue(), 50);
    Press(edit, "Ctrl+A", "999x", "Tab");
    EXPECT_EQ(edit->text(), "200");
    edit->setFocus();
    Press(edit, "Ctrl+A", "Del", "Tab");
    EXPECT_TRUE(IsEditLeer(edit));

    edit->SetValue(100);
    edit->SetStepOnly(true);
    edit->setFocus();
    Press(edit, "5", "Backspace", "Del", "Up");
    EXPECT_EQ(edit->IntValue(), 110);
}

TEST_F(Edits, DatesCanBeTypedOrChosenInTheCalendar) {
    auto* edit = Add<TZNDateEdit>();
    Check(edit, {{"9.5.2024", "9.5.2024", 0, "09.05.2024"},
                 {"9x-5-24", "9-5-24", 1, "09.05.2024"},
                 {"31.12.98", "31.12.98", 0, "31.12.1998"}});
    for (const char* wrong : {"31.2.2024", "9.5.202"}) {
        edit->setFocus();
        Press(edit, "Ctrl+A", wrong, "Tab");
        EXPECT_TRUE(edit->hasFocus());
        EXPECT_FALSE(edit->IsValid());
        EXPECT_EQ(HintOf(edit),
                  "Ungueltiges Datum, Beispiel: " + QDate::currentDate().toString("31.12.yyyy"));
    }

    edit->SetDate(QDate(2024, 1, 31));
    Click(edit->RightButton());
    QWidget* calendar = QApplication::activePopupWidget();
    ASSERT_NE(calendar, nullptr);
    Click(FindPart(calendar, "YearForward"));
    Click(FindPart(calendar, "MonthBack"));
    EXPECT_EQ(FindPart<QLabel>(calendar, "Month")->text(), "Dezember 2024");
    FindPart<QCalendarWidget>(calendar, "Calendar")->setSelectedDate(QDate(2024, 12, 24));
    Press(calendar, "Enter");
    EXPECT_EQ(edit->Date(), QDate(2024, 12, 24));
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    EXPECT_TRUE(edit->hasFocus());
}

TEST_F(Edits, DatesWithPointsAreGermanOnAnAmericanPC) {
    const auto restore = qScopeGuard([german = GetUserLocale()] { SetUserLocaleForTests(german); });
    UserLocale american = GetUserLocale();
    american.ShortDateFormat = "M/d/yyyy";
    SetUserLocaleForTests(american);
    Check(Add<TZNDateEdit>(),
          {{"09.05.2027", "09.05.2027", 0, "5/9/2027"},
           {"5/9/2027", "5/9/2027", 0, "5/9/2027"},
           {"9.5.", "9.5.", 0, "5/9/" + QString::number(QDate::currentDate().year())}});
}

TEST_F(Edits, PasswordsKeepBlanksAndShowOnlyWhileTheButtonIsDown) {
    auto* edit = Add<TZNPasswordEdit>();
    Press(edit, " ge heim ", "Tab");
    EXPECT_EQ(edit->text(), " ge heim ");
    edit->RightButton()->setDown(true);
    emit edit->RightButton()->pressed();
    EXPECT_EQ(edit->displayText(), " ge heim ");
    emit edit->RightButton()->released();
    EXPECT_NE(edit->displayText(), " ge heim ");
}

TEST_F(Edits, MemoObeysMaxLengthAndReadOnly) {
    auto* memo = Add<TZNMemoEdit>();
    memo->MaxLength = 5;
    const int beeps = BeepCount();
    Press(memo, "ab", "Enter", "cdef");
    EXPECT_EQ(memo->toPlainText(), "ab\ncd");
    EXPECT_EQ(BeepCount(), beeps + 2);
    memo->setReadOnly(true);
    Press(memo, "Backspace");
    EXPECT_EQ(memo->toPlainText(), "ab\ncd");
}

TEST_F(Edits, EnterAndF5ReachTheFormOnlyIfTheInputIsValid) {
    struct Form : TZNForm {
        explicit Form(QWidget* owner) : TZNForm(owner) {}
        bool FormKeyDown(QKeyEvent* e) override {
            Keys += QKeySequence(e->key()).toString();
            return e->key() == Qt::Key_Return;
        }
        QStringList Keys;
    };
    TFormPtr form(CreateForm<Form>(nullptr));
    auto* edit = new TZNWKZeitEdit(form.get());
    form->show();
    edit->setFocus();
    Press(edit, "1:99", "Enter", "F5", "F1", "Esc");
    EXPECT_EQ(form->Keys.join(' '), "1 : 9 9 F1 Esc");
}

// Handlers may process events, which can close the window.
TEST_F(Edits, MayBeDeletedDuringAChange) {
    const auto endAtChange = [](TZNCustomEdit* edit) {
        edit->OnChange = [edit] {
            PostCall(edit, [edit] { edit->deleteLater(); });
            QCoreApplication::processEvents();
            QCoreApplication::processEvents();
        };
        return QPointer<QWidget>(edit);
    };
    auto* typed = Add<TZNIntegerEdit>();
    QPointer<QWidget> left = endAtChange(typed);
    Press(typed, "5");
    EXPECT_TRUE(left.isNull());

    auto* stepped = Add<TZNSpinEdit>();
    left = endAtChange(stepped);
    Click(stepped->RightButton());
    EXPECT_TRUE(left.isNull());

    auto* time = Add<TZNWKZeitEdit>();
    Press(time, "1:2:3");
    left = endAtChange(time);
    Press(time, "Tab"); // writes 1:02:03
    EXPECT_TRUE(left.isNull());

    auto* set = Add<TZNCurrencyEdit>();
    left = endAtChange(set);
    set->SetValue(5);
    EXPECT_TRUE(left.isNull());
}

/*
 * Drives the message box of ZNMsgDlg and the notice, question and error functions that go with it.
 * A box blocks its caller until it is closed, so a test first registers what shall happen in the
 * box, with InNextDialog or AnswerNextBox, and opens it afterwards; in the reverse order nothing
 * would answer it. The result then comes back as an mr value, a bool or an EAbort. Beeps are
 * compared with a count taken beforehand, because the counter runs on.
 */
#include "framework/controls/forms/ZNMessageDlg.h"
#include "base/Abort.h"
#include "framework/controls/look/ZNStyle.h"
#include "platform/system/System.h"
#include "support/framework/Windows.h"

namespace {

class MessageBox : public testing::Test {
protected:
    void SetUp() override {
        owner.setGeometry(100, 100, 600, 400);
        owner.show();
    }

    // Opens the box, runs `look` in it and closes it.
    void LookAt(TZNMsgDlgTyp typ, const QString& text, const std::function<void(TZNForm*)>& look) {
        InNextDialog([&](TZNForm* box) {
            look(box);
            box->Close();
        });
        ZNMsgDlg(&owner, typ, "Hinweis", text);
    }

    QWidget owner;
    const TMLTranslator translator{&owner}; // keeps the German texts, but breaks lines
};

// The map sorts the captions by the x position of their buttons, so values() returns them from
// left to right, whatever order findChildren has. Hidden buttons are left out, and two buttons
// with the same x would leave just one entry.
QStringList VisibleButtons(const QWidget* box) {
    QMap<int, QString> captions; // by position
    for (const auto* button : box->findChildren<QPushButton*>()) {
        if (button->isVisible()) captions[button->x()] = button->text();
    }
    return captions.values();
}

} // namespace

TEST_F(MessageBox, EachTypeHasItsButtonsAndAnswers) {
    // Answers[i] is the result of Buttons[i], so both lists need the same length. Enter is mrNone
    // if the type has no default answer.
    struct Kind {
        TZNMsgDlgTyp Typ;
        QStringList Buttons;
        QList<int> Answers;
        int Enter;
    };
    const Kind kinds[] = {
        {mdtFehler, {"OK"}, {mrOk}, mrOk},
        {mdtMeldung, {"OK"}, {mrOk}, mrOk},
        {mdtFrage, {"Ja", "Nein"}, {mrYes, mrNo}, mrYes},
        {mdtFrageNein, {"Ja", "Nein"}, {mrYes, mrNo}, mrNo},
        {mdtFrageIstOK, {"OK", "Abbrechen"}, {mrOk, mrCancel}, mrOk},
        {mdtFrageAbbruch, {"Ja", "Nein", "Abbrechen"}, {mrYes, mrNo, mrCancel}, mrYes},
        {mdtFrageAbbruchAlle,
         {"Ja", "Nein", "Alle", "Abbrechen"},
         {mrYes, mrNo, mrAll, mrCancel},
         mrNone},
    };
    for (const Kind& kind : kinds) {
        SCOPED_TRACE(kind.Typ);
        // Opens a new box for each answer, since an answer closes the box.
        const auto answer = [&](const QString& with) {
            AnswerNextBox(with);
            return ZNMsgDlg(&owner, kind.Typ, "Hinweis", "Text");
        };
        LookAt(kind.Typ, "Text",
               [&](TZNForm* box) { EXPECT_EQ(VisibleButtons(box), kind.Buttons); });
        for (int i = 0; i < kind.Buttons.size(); ++i) {
            EXPECT_EQ(answer(kind.Buttons[i]), kind.Answers[i]) << kind.Buttons[i].toStdString();
        }
        // Esc and the close button give mrCancel even for types without "Abbrechen", such as
        // mdtFrage.
        EXPECT_EQ(answer("Esc"), mrCancel);
        EXPECT_EQ(answer("Close"), mrCancel);
        // Enter would leave such a box open and ZNMsgDlg would not return, so this case is checked
        // inside the box below.
        if (kind.Enter == mrNone) continue;
        EXPECT_EQ(answer("Enter"), kind.Enter);
    }

    // If the box has no default answer, Enter presses the button selected with Tab.
    InNextDialog([](TZNForm* box) {
        Press(box, "Enter");
        EXPECT_EQ(box->ModalResult(), mrNone);
        // The third Tab must reach "Alle", the third button, so no button is selected at first.
        Press(box, "Tab", "Tab", "Tab", "Enter");
    });
    EXPECT_EQ(ZNMsgDlg(&owner, mdtFrageAbbruchAlle, "Hinweis", "Text"), mrAll);

    // Tab stops only at buttons, and only the button that Enter presses is highlighted.
    InNextDialog([](TZNForm* box) {
        // A pixel this close to the corner shows the ground of the button, not its caption.
        const auto ground = [&](const char* button) {
            return FindPart<QPushButton>(box, button)->grab().toImage().pixelColor(3, 3);
        };
        // The default here is "Nein". One Tab moves to "Ja", and Enter must then give mrYes
        // instead of the default mrNo.
        Press(box, "Tab");
        EXPECT_NE(ground("btn_Yes"), ground("btn_No"));
        Press(box, "Enter");
    });
    EXPECT_EQ(ZNMsgDlg(&owner, mdtFrageNein, "Hinweis", "Text"), mrYes);
}

// If another PC has locked the record, the box opens while the user types.
TEST_F(MessageBox, EnterAfterTypingDoesNotAnswerTheBox) {
    const TFormPtr form(CreateForm<TZNForm>(&owner));
    form->show();
    // The first letter goes to the form before the box exists, so "eier" and the first Enter
    // arrive as the rest of a word. That Enter is swallowed; the second one answers.
    Press(form.get(), "M");
    InNextDialog([](TZNForm* box) {
        Press(box, "eier", "Enter");
        EXPECT_EQ(box->ModalResult(), mrNone);
        Press(box, "Enter");
    });
    EXPECT_EQ(ZNMsgDlg(&owner, mdtFehler, "Fehler", "Text"), mrOk);
}

TEST_F(MessageBox, ContinuedTypingDoesNotAnswerTheBox) {
    WindowsDetail::Modals::Instance().IsBlind = true;
    const std::vector<QStringList> entries{
        {"Enter"}, // other keys came before the box
        {"Space"},
        {"M", "Tab", "Enter"}, // the field behind was empty
        {"n", "Space"},        // two words
    };
    for (const QStringList& keys : entries) {
        InNextDialog([&](TZNForm* box) {
            const int beeps = BeepCount();
            // The keys must not move the focus from this button, not even the Tab in the third
            // entry.
            const QWidget* const proposed = box->focusWidget();
            for (const QString& key : keys) Press(box, key);
            EXPECT_EQ(box->ModalResult(), mrNone) << keys.join(' ').toStdString();
            EXPECT_EQ(box->focusWidget(), proposed) << keys.join(' ').toStdString();
            // The count was taken after the box had opened, so this is one beep for the whole
            // entry, even for the three keys of "M", "Tab", "Enter".
            EXPECT_EQ(BeepCount(), beeps + 1);
            Click(FindPart(box, "btn_Yes"));
        });
        EXPECT_EQ(ZNMsgDlg(&owner, mdtFrage, "Frage", "Loeschen?"), mrYes);
    }
}

TEST_F(MessageBox, WidthFollowsTheText) {
    // Gives 371: three buttons of 117 with four gaps of 5. A box with two buttons needs 2 * 117 +
    // 3 * 5 = 249.
    const int three = 3 * 117 + 4 * 5;
    int line = 0;
    LookAt(mdtMeldung, "Kurz", [&](TZNForm* box) {
        EXPECT_EQ(box->width(), three);
        // The height of a single line, the measure for the long texts below.
        line = FindPart<QLabel>(box, "lblText")->height();
    });

    const QString word = "Teilnehmer ";
    int between = 0;
    // Where the box starts to grow depends on the font, so it is enough that one of the 11 texts
    // gives a width between 249 and 371.
    for (int count = 1; count < 12; ++count) {
        LookAt(mdtFrage, word.repeated(count), [&](TZNForm* box) {
            between += box->width() > 2 * 117 + 3 * 5 && box->width() < three;
        });
    }
    EXPECT_GT(between, 0);

    // The second text has 203 characters and no space, so it must be broken within the word to
    // stay inside the box.
    for (const QString& text : {word.repeated(40), QString("C:/" + QString(200, 'x'))}) {
        LookAt(mdtMeldung, text, [&](TZNForm* box) {
            EXPECT_EQ(box->width(), three);
            EXPECT_GT(FindPart<QLabel>(box, "lblText")->height(), 3 * line);
            for (const auto* part : box->findChildren<QWidget*>()) {
                if (!part->isVisible()) continue;
                // geometry() is relative to the parent, so it is compared with the parent's own
                // rect().
                EXPECT_TRUE(part->parentWidget()->rect().contains(part->geometry()))
                    << part->objectName().toStdString();
            }
        });
    }
}

TEST_F(MessageBox, QuestionsReturnTheAnswerAndErrorsAbort) {
    const int beeps = BeepCount();
    AnswerNextBox("Ja");
    EXPECT_TRUE(FrageJaNein(&owner, "Frage", "Loeschen?"));
    // Closing the box counts as a no, and the question also works without an owner.
    AnswerNextBox("Close");
    EXPECT_FALSE(FrageJaNein(nullptr, "Frage", "Loeschen?"));
    EXPECT_EQ(BeepCount(), beeps + 2);
    AnswerNextBox("Enter");
    EXPECT_FALSE(FrageNein(&owner, "Frage", "Loeschen?"));
    AnswerNextBox("OK");
    EXPECT_TRUE(FrageIstOK(&owner, "Frage", "Loeschen?"));
    // Both FrageJaNein calls beeped once; FrageNein and FrageIstOK add nothing.
    EXPECT_EQ(BeepCount(), beeps + 2);

    AnswerNextBox("OK");
    EXPECT_THROW(ShowFehlerAbort(&owner, "Falsch"), EAbort);
    EXPECT_EQ(BeepCount(), beeps + 3);
}

TEST_F(MessageBox, TextsStayReadable) {
    AnswerNextBox("OK");
    ShowDBFehler(&owner, "eine Datenmenge, die nur zum Lesen ist, kann nicht geändert werden",
                 "Teiln.dat");
    AnswerNextBox("OK");
    // The literal holds two backslashes and an n, which become a line break, while the single
    // backslash in C:\neu stays. In the ShowFehler text below, the same three characters start a
    // network path and must be kept.
    ShowMeldung(&owner, "Hinweis", "Ordner nicht gefunden:\\\\nC:\\neu");
    AnswerNextBox("OK");
    ShowFehler(&owner, "Ordner nicht gefunden: \\\\netz\\daten & <b>mehr</b>");
    EXPECT_EQ(ShownBoxes(),
              QStringList({"Unzureichende Zugriffsrechte auf Programmdaten\nDatei: Teiln.dat",
                           "Ordner nicht gefunden:\nC:\\neu",
                           "Ordner nicht gefunden: \\\\netz\\daten & <b>mehr</b>"}));
}

TEST_F(MessageBox, DisablesItsOwnerUntilItCloses) {
    auto* edit = new QLineEdit(&owner);
    edit->show();
    edit->setFocus();
    InNextDialog([&](TZNForm* box) {
        auto* layer = FindPart(&owner, "Layer");
        ASSERT_NE(layer, nullptr);
        EXPECT_TRUE(layer->isVisible());
        Press(&owner, "x"); // must not reach the owner
        box->Close();
    });
    ShowMeldung(&owner, "Hinweis", "Text");
    // Lets pending events run before the layer is expected to be gone.
    Settle();
    EXPECT_EQ(FindPart(&owner, "Layer"), nullptr);
    EXPECT_TRUE(edit->text().isEmpty());
    EXPECT_EQ(QApplication::focusWidget(), edit);
}

TEST_F(MessageBox, Pictures) {
    InstallZNStyle();
    const std::tuple<TZNMsgDlgTyp, const char*, const char*> boxes[] = {
        {mdtFehler, "Fehler", "Eingabe fehlt"},
        {mdtMeldung, "Warnung",
         "Der zuletzt benutzte Netzwerk-Ordner wurde nicht gefunden.\\\\nEs wird auf den lokalen "
         "Betrieb zurueckgesetzt. Die Daten im Netzwerk bleiben unveraendert."},
        {mdtFrageNein, "Teilnehmer", "Datensatz wirklich loeschen? Altdorf 1"},
        {mdtFrageAbbruchAlle, "Import", "Das Team besteht bereits. Soll es ersetzt werden?"},
    };
    for (const auto& [typ, caption, text] : boxes) {
        InNextDialog([&](TZNForm* box) {
            Picture(box, QString("box-%1").arg(typ));
            box->Close();
        });
        ZNMsgDlg(&owner, typ, caption, text);
    }
}

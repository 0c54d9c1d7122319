/*
 * Runs the small dialogs of the framework: the wait box, the message about a lost folder, the
 * input of a number, the choice of a language and the renaming of fields. The fixture provides a
 * visible main window and a translator whose ini file is removed first. As these dialogs are
 * modal, the actions are registered with InNextDialog or AnswerNextBox before the call that opens
 * the dialog. The wait box is the exception: Show returns at once, and the test steps the box
 * itself.
 */
#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/dialogs/ZNMLOverrideDlg.h"
#include "framework/dialogs/ZNMLSelectDlg.h"
#include "framework/dialogs/ZNNetzwerkFehlerDlg.h"
#include "framework/dialogs/ZNNummernDlg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "platform/files/IniFile.h"
#include "support/framework/Windows.h"

#include "SampleDlg.h"

namespace {

class SmallDialogs : public testing::Test {
protected:
    SmallDialogs() : translator(&owner, GetMLTranslatorIniName()) {
        QFile::remove(GetMLTranslatorIniName());
        owner.setGeometry(100, 50, 600, 400);
        owner.show();
        // Some dialogs here are opened without an owner of their own, for example by
        // AskSprache(nullptr).
        SetMainForm(&owner);
    }

    static void SetText(TZNForm* form, const char* edit, const QString& text) {
        FindPart<QLineEdit>(form, edit)->setText(text);
    }

    QWidget owner;
    TMLTranslator translator;
};

} // namespace

// --- The wait box ---

TEST_F(SmallDialogs, WaitBoxCountsItsSteps) {
    const TFormPtr box(CreateForm<TWartebox>(&owner, "Fehler", "Bitte warten"));
    // Steps of 2 up to 10, so the three steps below arrive at "6/10".
    box->InitBar(2, 10);
    box->Show();
    for (int i = 0; i < 3; ++i) box->StepStatus(true);
    EXPECT_EQ(box->pb_Status->StatusText(), "6/10");
    EXPECT_EQ(box->pb_Status->value(), 6);
    box->ResetStatus();
    EXPECT_EQ(box->pb_Status->value(), 0);
}

TEST_F(SmallDialogs, WaitBoxBlocksOnlyItsOwner) {
    // Counts clicks and takes text, which shows whether input gets through to a window.
    struct Window : TZNForm {
        explicit Window(QWidget* owner)
            : TZNForm(owner), edit(new QLineEdit(this)), button(new QPushButton(this)) {
            resize(300, 200);
            button->move(0, 100);
            QObject::connect(button, &QPushButton::clicked, this, [this] { ++clicks; });
            show();
        }
        QLineEdit* edit;
        QPushButton* button;
        int clicks = 0;
    };
    const TFormPtr busy(CreateForm<Window>(nullptr));
    const TFormPtr other(CreateForm<Window>(nullptr));
    // Belongs to `busy`, so that window is blocked and `other` is not. It isn't const because the
    // test destroys it further down.
    TFormPtr box(CreateForm<TWartebox>(busy.get(), "Fehler", "Bitte warten"));
    box->Show();
    // The owner must not close either while its box is up.
    EXPECT_FALSE(busy->Close());
    for (const auto& form : {busy.get(), other.get()}) {
        Press(form, "a");
        Click(form->button);
    }
    EXPECT_EQ(busy->edit->text(), "");
    EXPECT_EQ(busy->clicks, 0);
    EXPECT_EQ(other->edit->text(), "a");
    EXPECT_EQ(other->clicks, 1);

    // Destroying the box releases its owner, which then reacts to clicks and can be closed.
    box.reset();
    Click(busy->button);
    EXPECT_EQ(busy->clicks, 1);
    EXPECT_TRUE(busy->Close());
}

// --- The folder of the event is gone ---

TEST_F(SmallDialogs, MissingFolderPreventsWindowsFromOpening) {
    AppCfg().LastWKVerz.clear();
    EXPECT_TRUE(CheckWKVerzLost()); // no competition is open
    // An existing folder gives false, which means that windows may open.
    AppCfg().LastWKVerz = QDir::tempPath() + '/';
    EXPECT_FALSE(CheckWKVerzLost());
    AppCfg().LastWKVerz = QDir::tempPath() + "/gone/";
    // Staying in the program, Esc and Enter all come to the same: the folder is still reported as
    // lost and the program goes on.
    for (const char* answer : {"Im Programm bleiben", "Esc", "Enter"}) {
        AnswerNextBox(answer);
        EXPECT_TRUE(CheckWKVerzLost());
    }
}

TEST_F(SmallDialogs, LostFolderMayEndTheProgram) {
    // The dialog ends the whole process, so the test starts its own program a second time. The
    // variable tells the second run to open the dialog instead of starting a third one.
    const char isSecond[] = "QV_LOSE_THE_FOLDER";
    if (qEnvironmentVariableIsSet(isSecond)) {
        AnswerNextBox("Programm abbrechen");
        ShowNetzwerkFehlerDlg();
        // If the dialog doesn't end the program, the second run finishes normally and the parent
        // notices the wrong exit code.
        return;
    }
    QProcess program;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(isSecond, "1");
    program.setProcessEnvironment(environment);
    // The filter must name exactly this test, or the second run would do other things. Adapt it
    // when the test is renamed.
    program.start(QCoreApplication::applicationFilePath(),
                  {"--gtest_filter=SmallDialogs.LostFolderMayEndTheProgram"});
    ASSERT_TRUE(program.waitForFinished());
    // The output of the second run is added, as its failures would otherwise stay unseen.
    EXPECT_EQ(program.exitCode(), 4) << program.readAllStandardOutput().toStdString();
}

// --- Numbers ---

TEST_F(SmallDialogs, NumberMustBeInItsRange) {
    // The start value decides the range: 0 is allowed only if the dialog starts with 0, otherwise
    // the range begins at 1. A negative start leaves the edit empty.
    const struct {
        int Start;
        const char* Refused; // "" for an empty edit
        const char* Hint;
        const char* Entered;
    } cases[] = {
        {0, "100000", "Erlaubte Werte: 0 - 99999", "0"},
        {5, "0", "Erlaubte Werte: 1 - 99999", "99999"},
        {-1, "", "Eingabe fehlt", "7"},
    };
    for (const auto& [start, refused, hint, entered] : cases) {
        InNextDialog([&](TZNForm* form) {
            EXPECT_EQ(FindPart<QLineEdit>(form, "fld_Nummer")->text(),
                      start < 0 ? "" : QString::number(start));
            SetText(form, "fld_Nummer", refused);
            // The refused value must keep the dialog open, so the same dialog then takes the
            // permitted one.
            Press(form, "Enter");
            auto* panel = FindPart<TZNFehlerHintPanel>(form, "FehlerHintPanel");
            ASSERT_TRUE(panel && panel->isVisible());
            EXPECT_EQ(panel->LastFehlertext, hint);
            SetText(form, "fld_Nummer", entered);
            Press(form, "Enter");
        });
        EXPECT_EQ(ShowNummernDlg(&owner, nullptr, start), QString(entered).toInt());
    }
    InNextDialog([](TZNForm* form) { Press(form, "Esc"); });
    // A cancel returns -1, which can't be mistaken for a number because the ranges begin at 0 or
    // 1.
    EXPECT_EQ(ShowNummernDlg(&owner, nullptr, 5), -1);
}

// --- Translation ---

TEST_F(SmallDialogs, LanguageIsChosen) {
    translator.SetLanguage(3);
    // Opens the dialog, checks that the current language 3 is preselected as "English" and returns
    // the number of the chosen language.
    const auto choose = [&](const std::function<void(TZNForm*, QListWidget*)>& action) {
        InNextDialog([&](TZNForm* form) {
            auto* list = FindPart<QListWidget>(form, "fld_Sprache");
            EXPECT_EQ(list->count(), 2);
            EXPECT_EQ(list->currentItem()->text(), "English");
            action(form, list);
        });
        return AskSprache(nullptr);
    };
    EXPECT_EQ(choose([](auto* form, auto*) { Press(form, "Enter"); }), 3);
    EXPECT_EQ(choose([](auto* form, auto*) { Press(form, "Up", "Enter"); }), 2);
    // Esc drops the new selection and returns 0, not the language that was set before.
    EXPECT_EQ(choose([](auto* form, auto*) { Press(form, "Up", "Esc"); }), 0);
    EXPECT_EQ(choose([](auto*, auto* list) {
                  ClickAt(list->viewport(), list->visualItemRect(list->item(0)).center(),
                          Qt::LeftButton, 2);
              }),
              2);
}

TEST_F(SmallDialogs, ExtraFieldsCanBeRenamed) {
    AppCfg().Sprache = 3;
    const auto edit = [&](const std::function<void(TZNForm*)>& action) {
        const TFormPtr dialog(CreateForm<TMLOverrideForm>(&owner));
        InNextDialog(action);
        dialog->ShowModal();
        // Sets the language again after the dialog, before the tests look up the new names with
        // MLText.
        translator.SetLanguage(AppCfg().Sprache);
    };
    edit([](TZNForm* form) {
        SetText(form, "fld_Text1", "Trikot");
        SetText(form, "fld_Club_Text2", "Region");
        Press(form, "Enter");
    });
    EXPECT_EQ(MLText("Text1"), "Trikot");
    EXPECT_EQ(MLText("Club_Text2"), "Region");

    edit([](TZNForm* form) {
        auto* field = FindPart<QLineEdit>(form, "fld_Text1");
        EXPECT_EQ(field->text(), "Trikot");
        EXPECT_EQ(field->placeholderText(), "Text 1"); // the default name
        // An emptied field means the default name. The entry disappears from the ini file instead
        // of being stored empty, and the other renamed field keeps its name.
        field->clear();
        Press(form, "Enter");
    });
    EXPECT_EQ(MLText("Text1"), "Text 1");
    EXPECT_FALSE(IniFile(GetMLTranslatorIniName()).ValueExists("Overrides", "Text1"));
    EXPECT_EQ(MLText("Club_Text2"), "Region");
}

TEST_F(SmallDialogs, Pictures) {
    InstallZNStyle();
    for (const int language : {2, 3}) {
        translator.SetLanguage(language);
        AppCfg().Sprache = language;
        const auto name = [&](const QString& dialog) {
            return QString("%1-%2").arg(dialog, language == 2 ? "de" : "en");
        };
        const auto look = [&](const QString& dialog) {
            // Copies its captures, because the action runs only after `look` has returned and its
            // parameter is gone.
            InNextDialog([=](TZNForm* form) {
                Settle();
                Picture(form, name(dialog));
                form->Close();
            });
        };
        // Serves as the button from which the dialogs are called, with a picture from the main
        // menu.
        TZNButton button(&owner);
        button.SetImage(&ImageModul().imlMenuMain, 3);

        look("number");
        ShowNummernDlg(&owner, &button, 5);
        InNextDialog([&](TZNForm* form) {
            SetText(form, "fld_Nummer", "0");
            Press(form, "Enter");
            Picture(form, name("number-wrong"));
            form->Close();
        });
        ShowNummernDlg(&owner, &button, 5);
        look("language");
        AskSprache(&button);
        look("lost");
        ShowNetzwerkFehlerDlg();
        InNextDialog([&](TZNForm* form) {
            auto* pages = FindPart<TZNPageControl>(form, "Pages");
            for (int page = 0; page < pages->count(); ++page) {
                pages->setCurrentIndex(page);
                Settle();
                Picture(form, name(QString("names-%1").arg(page)));
            }
            form->Close();
        });
        TFormPtr(CreateForm<TMLOverrideForm>(&owner))->ShowModal();
        InNextDialog([&](TZNForm* form) {
            // Enter on the unfilled form makes the check fail, so the picture shows the error
            // marks and the form still has to be closed.
            Press(form, "Enter");
            Picture(form, name("sample"));
            form->Close();
        });
        TFormPtr(CreateForm<TSampleForm>(&owner))->ShowModal();

        const TFormPtr box(CreateForm<TWartebox>(&owner, "Zahl eingeben", "Bitte warten"));
        box->InitBar(1, 10);
        box->Show();
        // Four steps of 1 bring the bar to 4 of 10 for the picture.
        for (int i = 0; i < 4; ++i) box->StepStatus(true);
        Picture(box.get(), name("wait"));
    }
}

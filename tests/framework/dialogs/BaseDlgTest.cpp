/*
 * Follows the base dialog from its construction through showing, validation, saving and closing to
 * its destruction, with TSampleForm as the dialog. The sample form logs its hooks, and Calls()
 * returns the log and empties it, so a check covers what ran since the last reading. The fixture
 * creates the dialog; InDialog then registers an action and opens the dialog modally, which runs
 * the action while ShowModal waits. Static members of TSampleForm and one ini file outlive a form,
 * so the fixture resets them before it creates the first one.
 */
#include "framework/dialogs/BaseDlg.h"

#include "SampleDlg.h"
#include "base/Abort.h"
#include "base/Errors.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/ZNPageControl.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/ZNGrid.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "support/framework/Windows.h"

namespace {

class BaseDlg : public testing::Test {
protected:
    BaseDlg() {
        QFile::remove(GetFormIniDateiName(4711));
        TSampleForm::StoredName.clear();
        TSampleForm::Resizable = false;
        // Called to empty the log. The form is created afterwards, so that a test finds just the
        // hooks of its own dialog.
        TSampleForm::Calls();
        owner.setGeometry(100, 50, 600, 400);
        owner.show();
        dialog = TFormPtr(CreateForm<TSampleForm>(&owner));
    }

    // Opens the dialog, runs the action and cancels the dialog if it is still open.
    int InDialog(const std::function<void()>& action) {
        InNextDialog([&](TZNForm*) {
            // Drops the hooks of construction and showing, so the action sees only those it
            // causes.
            TSampleForm::Calls();
            action();
            // The action may have deleted or closed the dialog itself. If it is still open, it
            // must be closed here, or ShowModal would not return.
            if (dialog && dialog->ModalResult() == mrNone) dialog->Close();
        });
        return dialog->ShowModal();
    }
    void Fill() {
        dialog->fld_Name->setText("Altdorf");
        dialog->fld_Anz->SetValue(3);
    }
    // Returns whether a mark is in the field or just below.
    static bool IsMarked(QWidget* control) {
        // Two pixels more at the bottom include a mark under the field. A field at y 50 with a
        // height of 21 ends at 70, so a mark that starts at 71 or 72 counts too.
        const QRect row = control->geometry().adjusted(0, 0, 0, 2);
        for (auto* hint : control->parentWidget()->findChildren<QWidget*>("FehlerHintPanel")) {
            auto* panel = dynamic_cast<TZNFehlerHintPanel*>(hint);
            if (panel->IsFehler && panel->isVisible() && panel->geometry().intersects(row))
                return true;
        }
        return false;
    }

    QWidget owner;
    // Declared after the owner and therefore destroyed before it.
    TFormPtr<TSampleForm> dialog;
};

} // namespace

TEST_F(BaseDlg, HooksRunInOrder) {
    const TMLTranslator translator(&owner);
    EXPECT_EQ(TSampleForm::Calls(), "InitForm TranslateForm InitData");
    InNextDialog([&](TZNForm* form) {
        EXPECT_EQ(TSampleForm::Calls(), "AfterShow AdjustLayout RealignControls");
        // The refusal leaves the focus in the empty name field, so the text typed next goes there.
        Press(form, "Enter"); // refused: the fields are empty
        EXPECT_EQ(TSampleForm::Calls(), "ValidateData");
        Press(form, "Altdorf", "Tab", "3", "Enter");
    });
    EXPECT_EQ(dialog->ShowModal(), mrOk);
    // The successful way. A cancelled dialog runs DoClose alone, without validating or saving.
    EXPECT_EQ(TSampleForm::Calls(), "ValidateData SaveData CloseOK DoClose");
    EXPECT_EQ(TSampleForm::StoredName, "Altdorf");

    EXPECT_EQ(InDialog([&] { Click(dialog->btn_Cancel); }), mrCancel);
    EXPECT_EQ(TSampleForm::Calls(), "DoClose");
    dialog.reset();
    EXPECT_EQ(TSampleForm::Calls(), "FreeObjects");
}

TEST_F(BaseDlg, InitDataFindsTheStoredSizeAndTheTranslatedTexts) {
    class Watching : public TSampleForm {
    public:
        // The list is kept by reference because FreeObjects still adds to it while the form goes
        // away. It must outlive the form.
        Watching(QWidget* owner, QStringList& seen) : TSampleForm(owner), seen_(seen) {}

    protected:
        void InitForm() override {
            TSampleForm::InitForm();
            See();
        }
        void InitData() override { See(); }
        // Reads the file before the form has stored its own size, and so finds the width left by
        // the form before it: 0 for the first, 500 for the second.
        void FreeObjects() override {
            const IniFile ini(GetFormIniName());
            seen_ += QString::number(ini.ReadInteger("SampleForm", "Width", 0));
        }

    private:
        void See() { seen_ += windowTitle() + ' ' + QString::number(width()); }
        QStringList& seen_;
    };
    QStringList seen;
    TMLTranslator translator(&owner);
    translator.SetLanguage(3);
    TSampleForm::Resizable = true;
    // A form adds three entries: title and width after InitForm, the same in InitData, and the
    // stored width in FreeObjects. The second form is built with 500, the width the first one
    // left, and the third with 450.
    for (const int width : {500, 450}) {
        const TFormPtr form(CreateForm<Watching>(&owner, seen));
        form->resize(width, 300);
    }
    const TFormPtr form(CreateForm<Watching>(&owner, seen));
    const QString designed = seen[0];
    EXPECT_TRUE(designed.startsWith("Zahl eingeben"));
    // Skips the first two entries. The third form is still alive, so its FreeObjects has added
    // nothing yet.
    EXPECT_EQ(seen.mid(2), QStringList({"0", designed, "Enter a number 500", "500", designed,
                                        "Enter a number 450"}));
}

TEST_F(BaseDlg, WrongFieldsAreMarkedAndNothingIsSaved) {
    InDialog([&] {
        const int beeps = BeepCount();
        // Starts away from the wrong fields, so that the focus on fld_Name proves it was moved to
        // the first of them.
        dialog->fld_Text->setFocus();
        Click(dialog->btn_OK);
        EXPECT_TRUE(IsMarked(dialog->fld_Name));
        EXPECT_TRUE(IsMarked(dialog->fld_Anz));
        EXPECT_EQ(QApplication::focusWidget(), dialog->fld_Name);
        // Two marked fields, but a single beep.
        EXPECT_EQ(BeepCount(), beeps + 1);
        EXPECT_EQ(TSampleForm::Calls(), "ValidateData");

        // This passes the first check, but not the second.
        Press(dialog.get(), "Altdorf", "Tab", "12", "Enter");
        // A new attempt removes the mark of a field that is now right.
        EXPECT_FALSE(IsMarked(dialog->fld_Name));
        EXPECT_TRUE(IsMarked(dialog->fld_Anz));
        EXPECT_EQ(QApplication::focusWidget(), dialog->fld_Anz);
        EXPECT_EQ(TSampleForm::Calls(), "ValidateData");
    });
}

TEST_F(BaseDlg, UnreadableInputStopsBeforeTheValidation) {
    InDialog([&] {
        Fill();
        dialog->fld_Anz->setFocus();
        // Cannot be read as a number, which is a different case from an empty or a wrong value.
        dialog->fld_Anz->setText("3-");
        const int beeps = BeepCount();
        Click(dialog->btn_OK);
        Press(dialog.get(), "Enter");
        // Called directly, the handler lets EAbort through to its caller. With the click and the
        // Enter key above, this makes three attempts and three beeps.
        EXPECT_THROW(dialog->btn_OKClick(), EAbort);
        EXPECT_EQ(BeepCount(), beeps + 3);
        EXPECT_EQ(QApplication::focusWidget(), dialog->fld_Anz);
        // Not even ValidateData has run, so it never has to deal with unreadable fields.
        EXPECT_EQ(TSampleForm::Calls(), "");
        Click(dialog->btn_Cancel); // still works
        EXPECT_EQ(dialog->ModalResult(), mrCancel);
    });
}

TEST_F(BaseDlg, WrongFieldThatCantBeSeenIsBroughtIntoView) {
    // Both fields are hidden twice: on the second page and in a folded group.
    class Paged : public TSampleForm {
    public:
        explicit Paged(QWidget* owner) : TSampleForm(owner), Pages(new TZNPageControl) {
            Items->addWidget(Pages);
            Pages->addTab(new QWidget, "Vereine");
            auto* group = new TZNGroupbox("Adressen");
            Pages->addTab(group, "Adressen");
            group->SetUserCanFold(true);
            group->SetIsOpen(false);
            fld_Ort = new TZNTextEdit;
            group->Items->addWidget(fld_Ort);
            fld_Jahr = new TZNIntegerEdit;
            group->Items->addWidget(fld_Jahr);
        }
        TZNPageControl* Pages;
        TZNTextEdit* fld_Ort;
        TZNIntegerEdit* fld_Jahr;

    protected:
        // Replaces the checks of the sample form, whose own empty fields would otherwise be
        // refused first.
        void ValidateData() override { CheckEingabe(fld_Ort); }
    };
    const TFormPtr form(CreateForm<Paged>(&owner));
    InNextDialog([&](TZNForm*) {
        // Enter is refused because fld_Ort is empty. The "x" lands there only if the page was
        // changed, the group opened and the focus set.
        Press(form.get(), "Enter", "x");
        EXPECT_EQ(form->Pages->currentIndex(), 1);
        EXPECT_EQ(form->fld_Ort->text(), "x");

        // fld_Ort is filled by now, so only this unreadable text can stop the dialog. Going back
        // to the first page makes it bring the field into view again.
        form->fld_Jahr->setText("3-");
        form->Pages->setCurrentIndex(0);
        Press(form.get(), "Enter");
        EXPECT_EQ(form->Pages->currentIndex(), 1);
        EXPECT_TRUE(form->fld_Jahr->hasFocus());
        form->Close();
    });
    form->ShowModal();
}

TEST_F(BaseDlg, AfterARefusalTypingContinuesInTheField) {
    class Refusing : public TSampleForm {
    public:
        using TSampleForm::TSampleForm;

    protected:
        void ValidateData() override { ShowFehlerAbort(this, "Falsches Format"); }
    };
    const TFormPtr form(CreateForm<Refusing>(&owner));
    InNextDialog([&](TZNForm*) {
        // Registered from within the running dialog, since the message box opens on top of it
        // during the validation.
        AnswerNextBox("OK");
        Press(form.get(), "Altdorf", "Enter");
        EXPECT_EQ(form->focusWidget(), form->fld_Name);
        form->Close();
    });
    form->ShowModal();
}

TEST_F(BaseDlg, EnterAndEsc) {
    // Without a Focus no widget has the focus when the key is pressed. mrNone means that the
    // dialog stays open, and InDialog closes it.
    const struct {
        const char* Focus;
        const char* Key;
        int Result;
    } cases[] = {
        {"fld_Name", "Enter", mrOk},       {"fld_Name", "Esc", mrCancel},
        {"btn_Cancel", "Enter", mrCancel}, {"btn_Cancel", "Esc", mrCancel},
        {"btn_OK", "Enter", mrOk},         {nullptr, "Enter", mrOk},
        {nullptr, "Esc", mrCancel},        {"fld_Text", "Enter", mrNone}, // adds a line
    };
    for (const auto& [focus, key, result] : cases) {
        SCOPED_TRACE(QString("%1 on %2").arg(key, focus).toStdString());
        InDialog([&] {
            // With empty fields the validation would refuse each Enter that stands for OK.
            Fill();
            if (focus) {
                FindPart(dialog.get(), focus)->setFocus();
            } else if (QWidget* focused = QApplication::focusWidget()) {
                focused->clearFocus();
            }
            Press(dialog.get(), key);
            EXPECT_EQ(dialog->ModalResult(), result);
        });
    }
    InDialog([&] {
        // Esc needs a visible cancel button; without one the dialog stays open.
        dialog->btn_Cancel->hide();
        Press(dialog.get(), "Esc");
        EXPECT_TRUE(dialog->isVisible());
    });
}

TEST_F(BaseDlg, FirstFieldHasTheFocusAndTabEndsAtTheButtons) {
    InDialog([&] {
        Settle();
        QStringList way;
        // Five stops and a sixth step, which shows that the way starts again at the first field.
        // Tab also leaves fld_Text, although Enter adds a line there.
        for (int i = 0; i < 6; ++i) {
            way += QApplication::focusWidget()->objectName();
            Press(dialog.get(), "Tab");
        }
        EXPECT_EQ(way.join(' '), "fld_Name fld_Anz fld_Text btn_OK btn_Cancel fld_Name");
    });
}

// --- Construction that fails ---

namespace {
// Runs the given function in InitData, so the form fails while CreateForm is still at work. A
// virtual call from the base constructor would not reach this class, so InitData has to run after
// the constructors, when error_ is set.
class Failing : public TSampleForm {
public:
    explicit Failing(QWidget* owner, std::function<void()> error)
        : TSampleForm(owner), error_(std::move(error)) {}

protected:
    void InitData() override { error_(); }

private:
    std::function<void()> error_;
};
} // namespace

TEST_F(BaseDlg, FailedConstructionShowsOneMessage) {
    const QString message = "Diese Funktion kann nicht aufgerufen werden, weil die dafuer "
                            "benoetigten Daten nicht vorhanden oder fehlerhaft sind.";
    // An error and a silent abort both lead to the general message. ShowFehlerAbort has already
    // shown its own text, and no second box may follow.
    const std::pair<std::function<void()>, QString> cases[] = {
        {[] { throw EError("no table"); }, message},
        {[] { Abort(); }, message},
        {[] { ShowFehlerAbort(nullptr, "Kein Wettkampf"); }, "Kein Wettkampf"},
    };
    for (const auto& [error, shown] : cases) {
        AnswerNextBox("OK");
        EXPECT_THROW(CreateForm<Failing>(&owner, error), EAbort);
        EXPECT_EQ(ShownBoxes(), QStringList(shown));
    }
    // No wait cursor may be left over when the construction ends with an exception.
    EXPECT_FALSE(QGuiApplication::overrideCursor());
}

// --- Place and size ---

TEST_F(BaseDlg, IsPlacedOverItsDarkenedOwner) {
    InDialog([&] {
        const QPoint off = dialog->geometry().center() - owner.geometry().center();
        // Halving odd sizes may shift the centre by a pixel in each direction.
        EXPECT_LE(off.manhattanLength(), 2);
        EXPECT_TRUE(FindPart(&owner, "Layer")->isVisible());
    });
    Settle();
    EXPECT_EQ(FindPart(&owner, "Layer"), nullptr);

    const TFormPtr beside(CreateForm<TSampleForm>(&owner));
    beside->AlignWindow();
    // The owner is at (100, 50), so the window goes to (400, 80).
    EXPECT_EQ(beside->pos(), owner.pos() + QPoint(300, 30));
    owner.move(0, 0);
    beside->AlignWindow(); // has an effect only once
    // A second alignment would follow the moved owner to 0 + 300 = 300.
    EXPECT_NE(beside->x(), 300);
}

TEST_F(BaseDlg, StaysOnTheScreen) {
    const QRect screen = owner.screen()->availableGeometry();
    // Only a corner of the owner remains on the screen, so a dialog centred over it would stick
    // out.
    owner.move(screen.right() - 50, screen.bottom() - 50);
    InDialog([&] { EXPECT_TRUE(screen.contains(dialog->geometry())); });

    TSampleForm::Resizable = true;
    IniFile ini(GetFormIniDateiName(4711)); // stored on a larger screen
    ini.WriteInteger("SampleForm", "Left", 9000);
    ini.WriteInteger("SampleForm", "Width", 5000);
    ini.WriteInteger("SampleForm", "Height", 4000);
    ini.Save();
    for (const bool resizable : {true, false}) {
        TSampleForm::Resizable = resizable;
        // The new form is built before the assignment frees the old one, so it reads the stored
        // values before the old form could write its own.
        dialog = TFormPtr(CreateForm<TSampleForm>(&owner));
        InDialog([&] { EXPECT_TRUE(screen.contains(dialog->geometry())); });
    }

    // If the contents don't fit the screen, they scroll, and the buttons stay visible.
    for (const bool resizable : {true, false}) {
        TSampleForm::Resizable = resizable;
        dialog = TFormPtr(CreateForm<TSampleForm>(&owner));
        // The field alone is as high as the screen, so together with the buttons the contents
        // cannot fit.
        dialog->fld_Text->setMinimumHeight(screen.height());
        InDialog([&] {
            EXPECT_TRUE(screen.contains(dialog->geometry()));
            EXPECT_GE(dialog->height(), screen.height() - 20);
            // The room must come from scrolling: neither the buttons nor the field may be
            // squeezed.
            EXPECT_EQ(dialog->btn_OK->height(), 25);
            EXPECT_GE(dialog->fld_Text->height(), screen.height());
            Picture(dialog.get(), QString("base-high-%1").arg(resizable));
        });
    }
}

TEST_F(BaseDlg, GridsKeepTheirLayoutUntilTheirDesignChanges) {
    // Uses the grid hooks in the order they depend on: InitData stores the designed layout,
    // AfterShow reads the user's layout over it, and FreeObjects writes the current one. The date
    // from InitForm tells whether a stored layout still belongs to the design.
    class WithGrid : public TSampleForm {
    public:
        WithGrid(QWidget* owner, const QString& date) : TSampleForm(owner), date_(date) {
            Items->addWidget(Grid);
            Grid->AddView("tvGrid")->AddColumns({{"Name", "", 70}});
        }
        TZNGrid* Grid = new TZNGrid;
        TZNGridColumn& Column() { return Grid->Views(0).Column("Name"); }

    protected:
        void InitForm() override {
            TSampleForm::InitForm();
            NewGridRelDate = date_;
        }
        void InitData() override { StoreOrgGridLayout(*Grid); }
        void AfterShow() override { ReadGridLayout(*Grid); }
        void FreeObjects() override { WriteGridLayout(*Grid); }

    private:
        const QString date_;
    };
    // Every round leaves the width at 123. The first finds nothing stored and keeps the designed
    // 70, the second reads 123, the third has a newer date and returns to 70, and the fourth reads
    // 123 again.
    const std::pair<const char*, int> openings[] = {
        {"20160101", 70}, {"20160101", 123}, {"20250101", 70}, {"20250101", 123}};
    for (const auto& [date, width] : openings) {
        const TFormPtr form(CreateForm<WithGrid>(&owner, date));
        form->show();
        EXPECT_EQ(form->Column().Width(), width) << date;
        form->Column().SetWidth(123);
    }
    const IniFile ini(GetFormIniDateiName(4711));
    EXPECT_EQ(ini.ReadString("SampleForm", "RelDate"), "20250101");
    EXPECT_TRUE(ini.SectionHasKeys("tvGrid_Org"));
}

// --- Between windows ---

TEST_F(BaseDlg, AnotherScreenRunsTheRescaleHooks) {
    InDialog([&] {
        // Sends the signal by hand, so the test needs no second screen.
        emit dialog->windowHandle()->screenChanged(dialog->screen());
        EXPECT_EQ(TSampleForm::Calls(), "SaveOrgSizes BeforeRescale RescaleControls AdjustLayout "
                                        "RealignControls");
        // The original sizes are saved once, before the first rescaling, so SaveOrgSizes is
        // missing the second time.
        emit dialog->windowHandle()->screenChanged(dialog->screen());
        EXPECT_EQ(TSampleForm::Calls(),
                  "BeforeRescale RescaleControls AdjustLayout RealignControls");
    });
}

TEST_F(BaseDlg, HasTheIconOfItsButtonOrItsOwner) {
    const auto icon = [&](const TFormPtr<TSampleForm>& form) {
        // Stays -2 if the dialog never ran, is -1 if it shows no icon, and otherwise is the index
        // of the image.
        int index = -2;
        InNextDialog([&](TZNForm*) {
            index = form->FormIcon->isVisible() ? form->FormIcon->ImageIndex() : -1;
            form->Close();
        });
        form->ShowModal();
        return index;
    };
    EXPECT_EQ(icon(dialog), -1); // plain windows have no icon

    TZNButton button;
    button.SetImage(&ImageModul().imlMenuMain, 3);
    CopyFormIcon(&button, dialog.get());
    EXPECT_EQ(icon(dialog), 3);

    dialog->show();
    const TFormPtr second(CreateForm<TSampleForm>(dialog.get()));
    // The second form was given no icon of its own and takes the 3 of its owner.
    EXPECT_EQ(icon(second), 3);
    button.SetImage(&ImageModul().imlMenuMain, 4);
    CopyFormIcon(&button, second.get());
    // An icon of its own goes before that of the owner, which still has 3.
    EXPECT_EQ(icon(second), 4);
}

TEST_F(BaseDlg, MayBeDeletedDuringItsValidation) {
    class Ending : public TSampleForm {
    public:
        using TSampleForm::TSampleForm;

    protected:
        void ValidateData() override { delete this; } // as when its owner is deleted
    };
    // Held by a plain pointer, because the form deletes itself and nothing else may delete it
    // again.
    auto* form = CreateForm<Ending>(&owner);
    InNextDialog([&](TZNForm*) { Press(form, "Enter"); });
    // ShowModal is still running when its form goes away. It must then return mrCancel without
    // touching a member of the form.
    EXPECT_EQ(form->ShowModal(), mrCancel);
}

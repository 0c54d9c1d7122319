#include "base/Abort.h"
#include "base/Errors.h"
#include "framework/controls/GraphicButton.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "support/framework/Windows.h"

namespace {

// Records the order in which its hooks run.
class Diary : public TZNForm {
public:
    explicit Diary(QWidget* owner) : TZNForm(owner) { Steps += "ctor"; }
    ~Diary() override { Steps += "dtor"; }

    static inline QStringList Steps;
    bool MayClose = true;
    int ResultAtShow = mrNone;
    TCloseAction Action = caHide;

protected:
    void AfterConstruction() override { Steps += "AfterConstruction"; }
    void BeforeDestruction() override { Steps += "BeforeDestruction"; }
    void ShowEvent(QShowEvent*) override {
        if (ResultAtShow != mrNone) SetModalResult(ResultAtShow);
    }
    void FormCloseQuery(bool& canClose) override { canClose = MayClose; }
    void FormClose(TCloseAction& action) override {
        Steps += "Close";
        action = Action;
    }
};

QString StepsDone() {
    return std::exchange(Diary::Steps, {}).join(' ');
}

class Failing : public Diary {
public:
    using Diary::Diary;

protected:
    void AfterConstruction() override { throw EError("no data"); }
};

} // namespace

class Forms : public testing::Test {
    void SetUp() override {
        Settle();
        StepsDone();
    }
};

TEST_F(Forms, HooksRunInOrder) {
    FreeForm(CreateForm<Diary>(nullptr));
    // Its handlers may still run, so the form isn't deleted yet.
    EXPECT_EQ(StepsDone(), "ctor AfterConstruction BeforeDestruction");
    Settle();
    EXPECT_EQ(StepsDone(), "dtor");

    QWidget owner;
    owner.show();
    auto* form = CreateForm<Diary>(&owner);
    form->Action = caFree;
    form->show();
    StepsDone();
    EXPECT_TRUE(form->Close());
    EXPECT_EQ(StepsDone(), "Close BeforeDestruction");
    Settle();
    EXPECT_EQ(StepsDone(), "dtor");
}

TEST_F(Forms, FailedConstructionReachesTheCaller) {
    EXPECT_THROW(CreateForm<Failing>(nullptr), EError);
    Settle();
    EXPECT_EQ(StepsDone(), "ctor BeforeDestruction dtor");
}

TEST_F(Forms, AreDeletedWithTheirOwner) {
    auto owner = std::make_unique<QWidget>();
    CreateForm<Diary>(owner.get());
    owner.reset();
    EXPECT_EQ(StepsDone(), "ctor AfterConstruction BeforeDestruction dtor");

    StepsDone();
    auto* outer = CreateForm<Diary>(nullptr);
    CreateForm<Diary>(outer);
    StepsDone();
    FreeForm(outer);
    Settle();
    EXPECT_EQ(StepsDone(), "BeforeDestruction BeforeDestruction dtor dtor");
}

TEST_F(Forms, AModalResultClosesTheFormIfItMayClose) {
    QWidget owner;
    owner.show();
    const TFormPtr form(CreateForm<Diary>(&owner));

    InNextDialog([](TZNForm* dialog) { dialog->SetModalResult(mrOk); });
    EXPECT_EQ(form->ShowModal(), mrOk);
    EXPECT_FALSE(form->isVisible());

    // The form takes back its result, then refuses to close, then closes.
    InNextDialog([&](TZNForm* dialog) {
        dialog->SetModalResult(mrOk);
        dialog->SetModalResult(mrNone);
        PostCallAfter(dialog, 10, [&, dialog] {
            EXPECT_TRUE(form->isVisible());
            form->MayClose = false;
            form->SetModalResult(mrYes);
            PostCallAfter(dialog, 10, [&] {
                EXPECT_TRUE(form->isVisible());
                EXPECT_EQ(form->ModalResult(), mrNone);
                form->MayClose = true;
                form->Close();
            });
        });
    });
    EXPECT_EQ(form->ShowModal(), mrCancel);
}

TEST_F(Forms, ClosingAModalFormActivatesItsOwner) {
    QWidget main, owner;
    SetMainForm(&main);
    owner.show();
    main.show();
    main.activateWindow();
    Settle();
    const TFormPtr form(CreateForm<Diary>(&owner));
    InNextDialog([](TZNForm* dialog) { dialog->SetModalResult(mrOk); });
    form->ShowModal();
    Settle();
    EXPECT_EQ(QApplication::activeWindow(), &owner);
}

TEST_F(Forms, ResultSetWhileShowingClosesTheForm) {
    const TFormPtr form(CreateForm<Diary>(nullptr));
    form->ResultAtShow = mrOk;
    EXPECT_EQ(form->ShowModal(), mrOk);
    Settle();
}

TEST_F(Forms, AModalFormIsCancelledWhenItsOwnerIsDeleted) {
    auto* owner = new QWidget;
    owner->show();
    TFormPtr form(CreateForm<Diary>(owner));
    InNextDialog([&](TZNForm*) { delete owner; });
    EXPECT_EQ(form->ShowModal(), mrCancel);
    EXPECT_FALSE(form);
    EXPECT_EQ(StepsDone(), "ctor AfterConstruction BeforeDestruction dtor");
}

TEST_F(Forms, GetKeysBeforeTheirControls) {
    class Preview : public TZNForm {
    public:
        explicit Preview(QWidget* owner) : TZNForm(owner), edit(new QLineEdit(this)) {}
        bool FormKeyDown(QKeyEvent* e) override {
            keys += QKeySequence(e->key()).toString();
            return e->key() == Qt::Key_A;
        }
        QLineEdit* edit;
        QStringList keys;
    };
    const TFormPtr form(CreateForm<Preview>(nullptr));
    form->show();
    Press(form.get(), "ab", "Esc");
    EXPECT_EQ(form->keys, QStringList({"A", "B", "Esc"})); // once each
    EXPECT_EQ(form->edit->text(), "b");
}

TEST(AllgemeinForms, DialogsArePlacedOverTheirOwner) {
    QWidget main;
    SetMainForm(&main);
    const auto placed = [&](QRect owner, QSize size) {
        main.setGeometry(owner);
        main.show();
        const TFormPtr form(CreateForm<Diary>(&main));
        form->resize(size);
        CenterDlgForm(form.get());
        return form->pos();
    };
    const int screen = main.screen()->availableGeometry().bottom() + 1;
    EXPECT_EQ(placed({100, 100, 400, 300}, {200, 100}), QPoint(200, 200));
    EXPECT_EQ(placed({0, 0, 100, 300}, {200, 100}), QPoint(0, 100));
    // Below the owner's title.
    EXPECT_EQ(placed({100, 100, 400, 100}, {200, 300}), QPoint(200, 100));
    EXPECT_EQ(placed({100, screen - 100, 400, 100}, {200, 200}), QPoint(200, screen - 200));
}

TEST(AllgemeinForms, LayerCoversAVisibleOwnerOnly) {
    QWidget owner;
    EXPECT_FALSE(CreateDarkLayer(nullptr, true));
    EXPECT_FALSE(CreateDarkLayer(&owner, true));
    owner.setGeometry(50, 60, 300, 200);
    owner.show();
    const auto layer = CreateDarkLayer(&owner, false);
    ASSERT_TRUE(layer);
    EXPECT_EQ(layer->geometry(), owner.rect());
}

TEST(AllgemeinForms, CursorIsAlwaysRestored) {
    {
        const TWaitCursor outer;
        EXPECT_THROW(
            {
                const TWaitCursor usual(false);
                EXPECT_FALSE(QGuiApplication::overrideCursor());
                CursorWait();
                Abort();
            },
            EAbort);
        EXPECT_TRUE(QGuiApplication::overrideCursor());
    }
    EXPECT_FALSE(QGuiApplication::overrideCursor());
}

TEST(AllgemeinForms, DialogHasTheIconOfItsButton) {
    class Dialog : public TZNForm {
    public:
        explicit Dialog(QWidget* owner)
            : TZNForm(owner), Icon(Named("FormIcon", new TZNGraphicButton(this))) {}
        TZNGraphicButton* Icon;
        bool Locked = false;

    protected:
        void HandleMessage(TZNMessage& message) override {
            if (message.As<TIconLockedMsg>()) Locked = true;
        }
    };
    const TFormPtr dialog(CreateForm<Dialog>(nullptr));
    TZNGraphicButton button;
    button.SetImage(&ImageModul().imlMenuMld, 3);
    CopyFormIcon(nullptr, dialog.get());
    CopyFormIcon(&button, dialog.get());
    Settle();
    EXPECT_EQ(dialog->Icon->Images()->Normal(), &ImageModul().imlMenuMld);
    EXPECT_EQ(dialog->Icon->ImageIndex(), 3);
    EXPECT_TRUE(dialog->Locked);
}

TEST(AllgemeinForms, EditGetsItsSelectionBack) {
    const TFormPtr form(CreateForm<Diary>(nullptr));
    auto* edit = new QLineEdit("Altdorf", form.get());
    edit->setSelection(2, 3);
    PostEditSelection(form.get(), edit);
    edit->selectAll();
    Settle();
    EXPECT_EQ(edit->selectedText(), "tdo");
    PostEditSelection(form.get(), edit);
    delete edit;
    Settle();
}

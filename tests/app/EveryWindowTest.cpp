// Opens each registered window in the real main window, explores it (support/app/Walk.h) and closes
// it, in German and in English. To test a single window:
//
//     test_app --gtest_filter='*TQVMldTeilnehmerForm*'
//
// QV_PICTURES=folder saves a picture of each step. SpecialWindows.cpp lists the windows that need
// preparation or open a message box.
#include "SpecialWindows.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/web/WebPortal.h"
#include "framework/work/WindowRegistry.h"
#include "shell/MainMenu.h"
#include "shell/WKMainFenster.h"
#include "support/app/Walk.h"

namespace {

constexpr char NamesInData[] = "Pokal Archiv Altdorf Bern Cham Kim Toni Bus";
constexpr const char* PortalGroups[PortalCount]{"mpEventor", "mpOris", "mpolEvents", "mpOResults"};

// Tells the menu that the competition is linked to an event. `Link` is the real portal, which the
// windows use.
struct TLinkedPortal : IWebPortal {
    std::unique_ptr<IWebPortal> Link;

    bool HasCfgTable() const override { return true; }
    bool IsLinked() const override { return true; }
};

std::string LanguageName(TLanguage language) {
    return language == German ? "German" : "English";
}

class EveryWindow : public ProgramTest,
                    public testing::WithParamInterface<std::tuple<QString, TLanguage>> {
protected:
    EveryWindow() {
        Looks.Allow(NamesInData);
        Looks.Allow(Special.Words);
        WindowsDetail::Modals::Instance().IsPatient = true;
        AwaitDialog();
    }
    ~EveryWindow() override {
        Stop();
        WindowsDetail::Modals::Instance().Waiting.clear();
        for (auto& [portal, factory] : factories_) SetPortalFactory(portal, std::move(factory));
    }

    // Returns the menu entries that open the window, and creates the data that they require.
    QStringList PrepareEntries() {
        if (*Special.Entry) return {Special.Entry};
        QStringList entries;
        for (const TMenu& menu : MainMenus()) {
            for (const TMenuColumn& column : menu.Columns) {
                for (const TMenuGroup& group : column) {
                    for (const TMenuEntry& entry : group.Entries) {
                        if (Window != entry.Action.Window) continue;
                        if (entry.OnlyFor == TOnlyFor::Daze) UseDaze();
                        LinkPortalOf(group);
                        entries += entry.Name;
                    }
                }
            }
        }
        return entries;
    }

    // Opens the window as the main window opens follow-up windows.
    void OpenByRegistry() {
        Guarded([&] {
            const QPointer<TZNForm> form = CreateRegisteredWindow(Window, Main);
            if (form->windowType() == Qt::Dialog) {
                TFormPtr(form.data())->ShowModal();
                return;
            }
            form->show();
            Settle();
            SendMsg(form, TAfterVisibleMsg());
        });
    }

    // Dialogs are visited while opening, so only other windows are left.
    void VisitOpenWindows() {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (!IsWindowOfClass(window, Window) || !window->isVisible()) continue;
            const QPointer<QWidget> still = window;
            Visit(window);
            EXPECT_TRUE(!still || !still->isVisible()) << "it doesn't close";
            return;
        }
    }

    const QString Window = std::get<QString>(GetParam());
    const TLanguage Language = std::get<TLanguage>(GetParam());
    const TSpecialWindow Special = SpecialOf(Window);
    TLooks Looks{Language};
    int Visits = 0;

private:
    void LinkPortalOf(const TMenuGroup& group) {
        for (int i = 0; i < PortalCount; ++i) {
            const auto portal = static_cast<TPortal>(i);
            if (qstrcmp(group.Name, PortalGroups[i]) != 0 || factories_.contains(portal)) continue;
            factories_[portal] = SetPortalFactory(portal, [this, portal](const QString& wkVerz) {
                auto linked = std::make_unique<TLinkedPortal>();
                if (factories_[portal]) linked->Link = factories_[portal](wkVerz);
                return linked;
            });
        }
    }

    void Visit(const QPointer<QWidget>& window) {
        const QString name = Window + '_' + LanguageName(Language).c_str();
        WalkThrough(window, Looks, ++Visits > 1 ? name + QString::number(Visits) : name);
        ASSERT_TRUE(window) << "it has closed by itself";
        CloseByMouse(window);
    }

    void AwaitDialog() {
        InNextDialog([this](TZNForm* dialog) {
            AwaitDialog();
            InDialog(dialog);
        });
    }

    void InDialog(const QPointer<TZNForm>& dialog) {
        if (!IsWindowOfClass(dialog, Window)) {
            Answer(dialog);
        } else if (QGuiApplication::overrideCursor() ||
                   QApplication::activeModalWidget() != dialog) { // still loading
            PostCallAfter(dialog, 5, [=, this] { InDialog(dialog); });
            return;
        } else {
            Visit(dialog.data());
        }
        if (!dialog || dialog->ModalResult() != mrNone) return;
        ADD_FAILURE() << NameOf(dialog).toStdString() << " doesn't close";
        dialog->SetModalResult(mrCancel);
    }

    void Answer(TZNForm* box) {
        const auto* label = FindPart<QLabel>(box, "lblText");
        const QString shown = box->windowTitle() + (label ? ": " + label->text() : QString());
        for (const TExpectedBox& expected : Special.Boxes) {
            if (!shown.contains(MLText(expected.Text))) continue;
            Looks.Check(box);
            ClickLikeAPerson(FindPart(box, expected.Button));
            return;
        }
        ADD_FAILURE() << "an unexpected box: \"" << shown.toStdString()
                      << "\"\nIf it is right to come, name it in tests/app/SpecialWindows.cpp.";
        box->SetModalResult(mrCancel);
    }

    std::map<TPortal, TPortalFactory> factories_; // the program's own factories
};

std::vector<QString> AllWindows() {
    ProgramTest::SetUpProgram();
    const QStringList names = RegisteredWindows();
    return {names.begin(), names.end()};
}

class MainWindow : public ProgramTest, public testing::WithParamInterface<TLanguage> {};

} // namespace

TEST_P(EveryWindow, OpensAndCloses) {
    const QStringList entries = PrepareEntries();
    if (Window.contains("Archiv")) AddArchive();
    if (Special.Prepare) Special.Prepare(*this);
    ASSERT_NO_FATAL_FAILURE(Start(Language));

    for (const QString& entry : entries) {
        const int before = Visits;
        Choose(entry);
        VisitOpenWindows();
        EXPECT_GT(Visits, before) << entry.toStdString() << " doesn't open it";
    }
    if (!entries.isEmpty()) return;
    OpenByRegistry();
    VisitOpenWindows();
    EXPECT_GT(Visits, 0) << "it doesn't open";
}

INSTANTIATE_TEST_SUITE_P(, EveryWindow,
                         testing::Combine(testing::ValuesIn(AllWindows()),
                                          testing::Values(German, English)),
                         [](const auto& info) {
                             return std::get<QString>(info.param).toStdString() + '_' +
                                    LanguageName(std::get<TLanguage>(info.param));
                         });

TEST_P(MainWindow, ShowsAllItsMenus) {
    TLooks looks(GetParam());
    looks.Allow(NamesInData);
    AddArchive();
    ASSERT_NO_FATAL_FAILURE(Start(GetParam()));
    const QString language = LanguageName(GetParam()).c_str();
    WalkThrough(Main, looks, "Main_" + language);
    WalkThrough(Main->Fenster, looks, "Fenster_" + language);
}

INSTANTIATE_TEST_SUITE_P(, MainWindow, testing::Values(German, English),
                         [](const auto& info) { return LanguageName(info.param); });

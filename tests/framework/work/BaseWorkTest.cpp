#include "framework/work/BaseWork.h"

#include "SampleWork.h"
#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/IniFile.h"

namespace {

class BaseWork : public WorkTest {
protected:
    QString IniFileName() { return GetFormIniDateiName(4711); }
    void ReOpen() {
        window->close();
        Settle();
        ASSERT_FALSE(window);
        Open();
    }
};

} // namespace

TEST_F(BaseWork, HooksRunInOrder) {
    AddTeams();
    window = CreateForm<TSampleWorkForm>(&Main);
    EXPECT_EQ(TSampleWorkForm::Calls(),
              "constructor BeforeCreate InitForm StoreOrgGridLayout ReadSettings InitStatusLine "
              "TranslateForm BeforeLinkTables LinkTables OpenTables AfterCreate");
    window->show();
    EXPECT_EQ(TSampleWorkForm::Calls(),
              "ReadGridLayout CheckSlidePanels AdjustLayout RealignGrid AfterShow");
    SendMsg(window, TAfterVisibleMsg());
    EXPECT_EQ(TSampleWorkForm::Calls(), "AfterVisible CloseQuery(refused)");
    Settle();

    Press(window, "7"); // changes a record
    EXPECT_FALSE(window->close());
    EXPECT_EQ(TSampleWorkForm::Calls(), "CloseQuery(refused)");
    EXPECT_TRUE(window->isVisible());
    Press(window, "Esc");
    EXPECT_TRUE(window->close());
    EXPECT_EQ(TSampleWorkForm::Calls(), "CloseQuery BeforeClose SaveGridLayout WriteSettings "
                                        "CloseTables FreeObjects");
    Settle();
    EXPECT_FALSE(window);
}

// Minimising only hides the window, so nothing is read or selected again.
TEST_F(BaseWork, MinimisedWindowIsRestoredUnchanged) {
    AddTeams();
    Open();
    TSampleWorkForm::Calls();
    window->WorkDB.Locate("IdNr", 3);
    Click(window->btn_MinForm);
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(Main.Calls, QStringList("minimized Staffeln"));
    window->show();
    Settle();
    EXPECT_EQ(TSampleWorkForm::Calls(), "");
    EXPECT_EQ(window->WorkDB.FieldByName("IdNr").AsInteger(), 3);
}

// The program ends only if no window has unsaved changes, including minimised ones.
TEST_F(BaseWork, MainWindowAsksBeforeItClosesAnything) {
    AddTeams();
    Open();
    EXPECT_TRUE(window->ConfirmClose());
    Press(window, "7"); // a change after the confirmation
    EXPECT_FALSE(window->close());
    Click(window->btn_MinForm);
    EXPECT_FALSE(window->ConfirmClose());
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(Main.Calls, QStringList({"minimized Staffeln", "shown Staffeln"}));
    window->ResetCloseConfirmation();
    Press(window, "Esc");
    TSampleWorkForm::Calls();
    EXPECT_TRUE(window->ConfirmClose());
    EXPECT_TRUE(window->close());
    EXPECT_TRUE(TSampleWorkForm::Calls().startsWith("CloseQuery BeforeClose"));
}

TEST_F(BaseWork, MainWindowLearnsTheNewTitleAndTheClosing) {
    Open();
    window->FormCaption = "Staffeln D21";
    window->SetFormCaption();
    window->ChangeFensterCaption();
    EXPECT_EQ(window->FormTitleText->text(), "Staffeln D21");
    Click(window->btn_CloseForm);
    EXPECT_EQ(Main.Calls,
              QStringList({"called Staffeln D21 Staffeln D21", "removed Staffeln D21"}));
    EXPECT_FALSE(window);
}

TEST_F(BaseWork, WindowWorksWithoutAMainWindow) {
    QWidget other;
    other.show();
    for (QWidget* owner : {static_cast<QWidget*>(nullptr), &other}) {
        const TFormPtr alone(CreateForm<TSampleWorkForm>(owner));
        alone->show();
        Click(alone->btn_MinForm);
        EXPECT_TRUE(alone->isMinimized());
        alone->close();
        Settle();
    }
    EXPECT_EQ(Main.Calls, QStringList());
}

TEST_F(BaseWork, SettingsAreRestored) {
    AddTeams();
    Open();
    EXPECT_TRUE(window->fld_ZeitAbs->WKZeitAbs());
    window->resize(777, 555);
    window->fld_ZeitFormat->SetWKZeitFormat(MMMSS);
    window->fld_ZeitAbs->SetWKZeitAbs(false);
    window->fld_NameLayout->SetNameLayout(2);
    window->spWorkLeft->SetOpenedSize(260);
    ReOpen();
    EXPECT_EQ(window->size(), QSize(777, 555));
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), MMMSS);
    EXPECT_FALSE(window->fld_ZeitAbs->WKZeitAbs());
    EXPECT_EQ(window->fld_NameLayout->NameLayout(), 2);
    EXPECT_EQ(window->spWorkLeft->OpenedSize(), 260);
}

// If the user chooses another format, it applies only to races that are timed with the same
// precision as this one.
TEST_F(BaseWork, TimesAreShownWithThePrecisionOfTheTiming) {
    Open();
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), SSMMSS);
    QWidget other;
    other.show();
    other.activateWindow();
    WKDaten.Exactness = SSMMSSZ; // set in another window
    window->activateWindow();
    Settle();
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), SSMMSSZ);
    window->fld_ZeitFormat->SetWKZeitFormat(MMMSS);
    ReOpen();
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), MMMSS);
    WKDaten.Exactness = SSMMSSHH;
    ReOpen();
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), SSMMSSHH);
}

// If UseWorkStdFormat is set, all work windows share a format. Their own formats are kept, but not
// used.
TEST_F(BaseWork, CommonFormatReplacesTheFormatOfEachWindow) {
    Open();
    window->fld_ZeitFormat->SetWKZeitFormat(MMMSS);
    const auto restore = qScopeGuard([] { AppCfg().UseWorkStdFormat = false; });
    AppCfg().UseWorkStdFormat = true;
    AppCfg().WorkStdZeitFormat = SSMMSSZ;
    AppCfg().WorkStdNameLayout = 1;
    ReOpen();
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), SSMMSSZ);
    EXPECT_EQ(window->fld_NameLayout->NameLayout(), 1);
    EXPECT_EQ(IniFile(IniFileName()).ReadInteger("Settings", "TimeFormat", -1), MMMSS);

    // The common format gets this competition's precision.
    AppCfg().WorkStdZeitFormat = MMMSS;
    WKDaten.Exactness = SSMMSSZ;
    ReOpen();
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), MMMSSZ);
}

TEST_F(BaseWork, OpensWithoutAValidSettingsFile) {
    AddTeams();
    const std::function<void(QFile&)> damages[] = {
        [](QFile& file) { file.remove(); },
        [](QFile& file) { file.write(QByteArray(5000, '\0') + "\xff\xfe[tvWorkGridDB"); },
        [](QFile& file) {
            file.write("[SampleWorkForm]\nLeft=x\nWidth=-99999999999\nRelDate=\n[Settings]\n"
                       "TimeFormat=77\nNameLayout=-3\n[spWorkLeft]\nOW=999999\n"
                       "[tvWorkGridDB]\ntvWorkGridDBName=1,,x\n");
        },
    };
    for (const auto& damage : damages) {
        QFile file(IniFileName());
        ASSERT_TRUE(file.open(QFile::ReadWrite | QFile::Truncate));
        damage(file);
        file.close();
        Open();
        EXPECT_EQ(window->tvWorkGridDB->RowCount(), 3);
        EXPECT_EQ(window->tvWorkGridDB->VisibleColumns().size(), 4u);
        EXPECT_LT(window->spWorkLeft->width(), window->width() / 2);
        window->close();
        Settle();
        EXPECT_FALSE(window);
    }
}

TEST_F(BaseWork, OpensAndClosesIfNoSettingsCanBeWritten) {
    AddTeams();
    QDir().mkpath(IniFileName() + "/x"); // a folder in place of the settings file
    Open();
    EXPECT_EQ(window->tvWorkGridDB->RowCount(), 3);
    window->close();
    Settle();
    EXPECT_FALSE(window);
    QDir(IniFileName()).removeRecursively();
}

TEST_F(BaseWork, TooLargeSlidePanelsOpenSmall) {
    Open();
    window->spWorkBottom->SetIsOpen(true);
    window->spWorkBottom->SetOpenedSize(window->WorkPanel->height() * 9 / 10);
    window->spWorkLeft->SetOpenedSize(window->width() * 9 / 10);
    ReOpen();
    EXPECT_EQ(window->spWorkBottom->OpenedSize(), window->spWorkBottom->MinOpenedSize());
    EXPECT_EQ(window->spWorkLeft->OpenedSize(), window->spWorkLeft->MinOpenedSize());
}

TEST_F(BaseWork, FailedConstructionIsReportedOnce) {
    class TBroken : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        void AfterCreate() override { throw std::runtime_error("broken"); }
    };
    AnswerNextBox("Enter");
    EXPECT_THROW(CreateForm<TBroken>(&Main), EAbort);
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Diese Funktion kann nicht aufgerufen werden"));

    Settle();

    TKarteiTable(Path(), "Teiln").DeleteTable();
    AnswerNextBox("Enter");
    EXPECT_THROW(CreateForm<TSampleWorkForm>(&Main), EAbort);
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Datei nicht gefunden"));
    Settle();
    EXPECT_EQ(Main.findChildren<QWidget*>("SampleWorkForm").size(), 0);
}

TEST_F(BaseWork, TablesAreReopenedAfterALockConflict) {
    AddTeams();
    Open();
    Press(window, "7"); // lost together with the lock
    AnswerNextBox("Enter");
    ShowKarteiError(window, EKarteiEngineError(10223, {.TableName = "Teiln"}), {});
    EXPECT_FALSE(window->WorkDB.Active());
    Settle();
    EXPECT_EQ(window->tvWorkGridDB->RowCount(), 3);
    EXPECT_FALSE(window->Geaendert());
    EXPECT_TRUE(window->miInsert->isEnabled());
}

// Makes each attempt to reopen the table fail.
TEST_F(BaseWork, LastingConflictIsReportedOnceForEachCommand) {
    AddTeams();
    Open();
    window->WorkDB.BeforeOpen = [](TDataSet&) {
        throw EKarteiEngineError(10223, {.TableName = "Teiln"});
    };
    AnswerNextBox("Enter");
    ShowKarteiError(window, EKarteiEngineError(10223, {.TableName = "Teiln"}), {});
    Settle();
    EXPECT_EQ(ShownBoxes().size(), 1);
    AnswerNextBox("Enter");
    Click(window->miRefresh);
    EXPECT_EQ(ShownBoxes().size(), 1);
    window->WorkDB.BeforeOpen = {};
    Click(window->miRefresh);
    EXPECT_EQ(window->tvWorkGridDB->RowCount(), 3);
}

TEST_F(BaseWork, RefreshShowsWhatOthersHaveChanged) {
    AddTeams();
    Open();
    TKarteiTable other(Path(), "Teiln");
    other.Open();
    Add(other, {{4, "Chamdorf"}});
    const int reads = WKDaten.CfgReads;
    Press(window, "F5");
    EXPECT_EQ(window->tvWorkGridDB->RowCount(), 4);
    EXPECT_EQ(WKDaten.CfgReads, reads + 1);
}

TEST_F(BaseWork, KeysWorkInTheGridAfterClicksInTheMenus) {
    AddTeams();
    Open();
    for (TZNMenuItem* item :
         {window->miRefresh, window->miOptimizeWorkGrid, window->miRestoreWorkGrid}) {
        if (!item->isVisible()) Click(window->miWorkGridLayout);
        Click(item);
        const int row = window->tvWorkGridDB->FocusedRow();
        Press(window, row == 0 ? "Down" : "Up");
        EXPECT_NE(window->tvWorkGridDB->FocusedRow(), row) << item->objectName().toStdString();
    }
}

TEST_F(BaseWork, StageChangesTheShownTimes) {
    AddTeams();
    Open();
    window->fld_MT->show();
    TSampleWorkForm::Calls();
    const auto shown = [this] {
        TZNGridView& view = *window->tvWorkGridDB;
        return view.DisplayText(view.RecordAt(0), view.Column("Start"));
    };
    EXPECT_EQ(shown(), "10:00:01");
    Press(window->fld_Etappe, "x", "Backspace");
    window->fld_Etappe->setFocus();
    Press(window, "Up");
    EXPECT_EQ(TSampleWorkForm::Calls(), "EtappeChanged");
    EXPECT_EQ(shown(), "11:00:01");
}

// The list of a combo box is a separate window, but must not close the menu.
TEST_F(BaseWork, TimeFormatIsChosenInTheOpenMenu) {
    AddTeams();
    Open();
    Click(window->miFormate);
    window->fld_ZeitAbs->setFocus();
    Press(window, "Home"); // running times
    Click(window->fld_ZeitFormat);
    EXPECT_TRUE(window->smFormate->isVisible());
    QWidget* list = window->fld_ZeitFormat->view();
    ASSERT_TRUE(list->isVisible());
    Press(list, "Home", "Enter");
    EXPECT_TRUE(window->smFormate->isVisible());
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), MMMSS);
    TZNGridView& view = *window->tvWorkGridDB;
    EXPECT_EQ(view.DisplayText(view.RecordAt(0), view.Column("Start")), "0:01");

    // Times of day need a format with hours.
    window->fld_ZeitAbs->setFocus();
    Press(window, "End");
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), SSMMSS);
    EXPECT_EQ(view.DisplayText(view.RecordAt(0), view.Column("Start")), "10:00:01");
    window->FocusForm();
    EXPECT_FALSE(window->smFormate->isVisible());
}

TEST_F(BaseWork, ViewMenuHidesAndShowsPanels) {
    Open();
    const std::pair<TZNCheckbox*, QWidget*> parts[] = {
        {window->fld_ShowLeftSlider, window->spWorkLeft},
        {window->fld_ShowBottomSlider, window->spWorkBottom},
        {window->fld_ShowStatusbar, window->WorkStatusLine},
    };
    for (const auto& [box, panel] : parts) {
        if (!box->isVisible()) Click(window->miAnsicht);
        Click(box);
        EXPECT_FALSE(panel->isVisible()) << box->text().toStdString();
        Click(box);
        EXPECT_TRUE(panel->isVisible()) << box->text().toStdString();
    }
    Click(window->fld_ShowWorkMenueCaptions);
    EXPECT_FALSE(window->miRefresh->ShowCaption());
}

TEST_F(BaseWork, Pictures) {
    AddTeams();
    TMLTranslator translator(&Main);
    for (const int language : {2, 3}) {
        translator.SetLanguage(language);
        Open();
        const QString name = QString("work-%1-").arg(language);
        Picture(window, name + "open");
        for (TZNMenuItem* item : {window->miWorkGridLayout, window->miWorkGridColumns,
                                  window->miFormate, window->miAnsicht}) {
            Click(item);
            Picture(window, name + item->objectName());
        }
        window->FocusForm();
        Press(window, "Ins");
        Picture(window, name + "insert");
        Press(window, "Enter");
        Picture(window, name + "wrong");
        Press(window, "Esc");
        window->close();
        Settle();
    }
}

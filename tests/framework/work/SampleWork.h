// A work window with the main window and competition that it needs:
//
//     class Sample : public WorkTest { … };
//     Open();                            // as the main window opens it
//     Press(window, "Ins", "4", "Enter");
//     EXPECT_EQ(Stored("Teiln"), …);
#pragma once

#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/grid/ZNDXIntegerEdit.h"
#include "framework/grid/ZNDXWKZeitEdit.h"
#include "framework/tabledb/DBTables.h"
#include "framework/work/BaseWork.h"
#include "support/framework/Tables.h"
#include "support/framework/Windows.h"

// Records its notifications: "minimized Staffeln", "removed Staffeln".
class TSampleMainForm : public TGuarded<QWidget>, public IFensterListe {
public:
    TSampleMainForm() {
        SetMainForm(this);
        resize(1000, 700);
        show();
    }
    QStringList Calls;

    void ChangeFensterItemStatus(QWidget* form, TFensterArt art, bool minimized) override {
        Note(minimized ? "minimized" : "shown", form, art);
    }
    void ChangeFensterItemCaption(QWidget* form, TFensterArt art, const QString& caption) override {
        Note("called " + caption, form, art);
    }
    void RemoveFensterFromItems(QWidget* form, TFensterArt art) override {
        Note("removed", form, art);
    }

private:
    void Note(const QString& call, QWidget* form, TFensterArt art) {
        EXPECT_EQ(art, faWork);
        Calls += call + ' ' + form->windowTitle();
    }
};

class TSampleWKDaten : public IWKDaten {
public:
    explicit TSampleWKDaten(const QString& folder) : folder_(folder) { SetAktWKDaten(this); }
    ~TSampleWKDaten() { SetAktWKDaten(nullptr); }

    void LinkDB(TKarteiTable& table) override { LinkTableToFolder(table, folder_); }
    void ReadWKCfg() override { ++CfgReads; }
    int RefreshAndGetTimeBasisVersion() override { return Mark; }
    int GetAktNullzeit(int etappe) const override { return (9 + etappe) * Zeit::Stunde; }
    TWKZeitFormat GetCalcZeitFormat() const override { return Exactness; }
    int CfgReads = 0;
    int Mark = 0;
    TWKZeitFormat Exactness = SSMMSS;

private:
    QString folder_;
};

// Shows teams with number, name, class and start time. Records the order of its hooks.
class TSampleWorkForm : public TBaseWorkForm {
public:
    explicit TSampleWorkForm(QWidget* owner) : TBaseWorkForm(owner, "SampleWorkForm") {
        setWindowTitle("Staffeln");
        FormIcon->SetImage(&ImageModul().imlWorkMld, 0);
        WorkDB.SetTableName("Teiln");
        tvWorkGridDB->NoDataText = "Keine Staffeln gefunden";
        tvWorkGridDB->AddColumns({
            {"IdNr", "Nr", 60},
            {"Name", "Name", 180},
            {"Kat", "Kategorie", 100},
            {"Start", "Startzeit", 90},
        });
        tvWorkGridDB->Column("Start").SetProperties<TZNDXWKZeitEditProperties>();
        fld_Club = Named("fld_Club", new TZNTextEdit);
        gb_Settings->Items->addWidget(fld_Club);
        spWorkBottom->SetCaption("Auswahl");
        spWorkBottom->Items->addWidget(new TZNLabel("Kategorie"));
        Note("constructor");
    }
    TZNTextEdit* fld_Club;

    // Returns the hooks called since the last Calls().
    static QString Calls() { return std::exchange(calls, {}).join(' '); }
    inline static QString ForbiddenName; // ValidateRecord() rejects it

    using TBaseWorkForm::Closing, TBaseWorkForm::FormIniDateiName, TBaseWorkForm::FormCaption,
        TBaseWorkForm::NewGridRelDate, TBaseWorkForm::NameCol, TBaseWorkForm::VornameCol,
        TBaseWorkForm::UseAutoIncIdNr, TBaseWorkForm::txDeleteConfirm, TBaseWorkForm::PostPressed,
        TBaseWorkForm::AttachTable, TBaseWorkForm::AttachView, TBaseWorkForm::SetFormCaption,
        TBaseWorkForm::CheckGeaendert, TBaseWorkForm::EnableControls, TBaseWorkForm::RefreshData;

protected:
    void BeforeCreate() override { Note("BeforeCreate"); }
    void InitForm() override {
        HelpContext = 4711;
        Note("InitForm");
    }
    void StoreOrgGridLayout() override {
        Note("StoreOrgGridLayout");
        TBaseWorkForm::StoreOrgGridLayout();
    }
    void ReadSettings() override {
        Note("ReadSettings");
        TBaseWorkForm::ReadSettings();
    }
    void InitStatusLine() override {
        Note("InitStatusLine");
        TBaseWorkForm::InitStatusLine();
    }
    void TranslateForm() override {
        Note("TranslateForm");
        TBaseWorkForm::TranslateForm();
    }
    void BeforeLinkTables() override { Note("BeforeLinkTables"); }
    void LinkTables() override {
        Note("LinkTables");
        TBaseWorkForm::LinkTables();
    }
    void OpenTables() override {
        Note("OpenTables");
        TBaseWorkForm::OpenTables();
    }
    void AfterCreate() override { Note("AfterCreate"); }

    void ReadGridLayout() override {
        Note("ReadGridLayout");
        TBaseWorkForm::ReadGridLayout();
    }
    void CheckSlidePanels() override {
        Note("CheckSlidePanels");
        TBaseWorkForm::CheckSlidePanels();
    }
    void AdjustLayout() override {
        Note("AdjustLayout");
        TBaseWorkForm::AdjustLayout();
    }
    void RealignGrid() override {
        Note("RealignGrid");
        TBaseWorkForm::RealignGrid();
    }
    void AfterShow() override { Note("AfterShow"); }
    void AfterVisible() override {
        Note("AfterVisible");
        EXPECT_FALSE(close());
    }

    void CloseQuery(bool& canClose) override {
        TBaseWorkForm::CloseQuery(canClose);
        Note(canClose ? "CloseQuery" : "CloseQuery(refused)");
    }
    void BeforeClose() override { Note("BeforeClose"); }
    void SaveGridLayout() override {
        Note("SaveGridLayout");
        TBaseWorkForm::SaveGridLayout();
    }
    void WriteSettings() override {
        Note("WriteSettings");
        TBaseWorkForm::WriteSettings();
    }
    void CloseTables() override {
        Note("CloseTables");
        TBaseWorkForm::CloseTables();
    }
    void FreeObjects() override { Note("FreeObjects"); }

    void BeforeInsert() override { Note("BeforeInsert"); }
    void InitNewRecord() override {
        Note("InitNewRecord");
        WorkDB.FieldByName("Kat").SetValue("H21");
        WorkDB.FieldByName("Start").SetValue(Zeit::Keine);
    }
    void ValidateRecord() override {
        Note("ValidateRecord");
        CheckSpalteEingabe(tvWorkGridDB->Column("Name"));
        if (!ForbiddenName.isEmpty() && WorkDB.FieldByName("Name").AsString() == ForbiddenName) {
            SetSpalteFehler(tvWorkGridDB->Column("Name"), "Name schon vorhanden");
        }
    }
    void BeforeDelete() override { Note("BeforeDelete"); }
    TZNGridColumn* GetZeitColumn() override { return &tvWorkGridDB->Column("Start"); }
    void EtappeChanged() override { Note("EtappeChanged"); }

private:
    static void Note(const char* hook) { calls += hook; }
    inline static QStringList calls;
};

class WorkTest : public TableTest {
protected:
    WorkTest() {
        InstallZNStyle();
        QFile::remove(GetFormIniDateiName(4711));
        Create("Teiln",
               {{"IdNr", ftInteger},
                {"Name", ftString, 30},
                {"Kat", ftString, 20},
                {"Start", ftInteger}},
               {{"", "IdNr", ixPrimary | ixUnique}})
            .Close();
        TSampleWorkForm::Calls();
        TSampleWorkForm::ForbiddenName.clear();
    }
    ~WorkTest() {
        FreeForm(window);
        Settle();
    }

    // Adds three teams: 1 Altdorf 1, 2 Altdorf 2, 3 Burgstadt.
    void AddTeams() {
        TKarteiTable table(Path(), "Teiln");
        table.Open();
        Add(table, {{1, "Altdorf 1", "H21", 100},
                    {2, "Altdorf 2", "D21", 200},
                    {3, "Burgstadt", "H21", 300}});
    }
    // Opens the window as the main window does.
    template <class Form = TSampleWorkForm>
    void Open() {
        window = CreateForm<Form>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
    }

    TSampleWKDaten WKDaten{Path()};
    TSampleMainForm Main;
    QPointer<TSampleWorkForm> window;
};

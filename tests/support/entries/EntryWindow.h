// The entry window over a competition of its own, as the main window opens it.
//
//     class Teams : public EntryTest { … };
//     Competition wk = Competition::With("H21 3 legs");
//     Open();
//     Press(window, "Ins", …);
//     EXPECT_EQ(Marks(), …);
#pragma once

#include "entries/window/QVMldTeilnehmer.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/grid/GridLookup.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

// Lets tests at what only the window itself uses.
class TEntryWindow : public TQVMldTeilnehmerForm {
public:
    using TQVMldTeilnehmerForm::AdjustSavedTeiln, TQVMldTeilnehmerForm::CalcStartgeld,
        TQVMldTeilnehmerForm::GetClubBezahlt, TQVMldTeilnehmerForm::miAdresse,
        TQVMldTeilnehmerForm::ShowTeilnSt, TQVMldTeilnehmerForm::SetColumnLayout,
        TQVMldTeilnehmerForm::TeilnStGrid, TQVMldTeilnehmerForm::TQVMldTeilnehmerForm,
        TQVMldTeilnehmerForm::tvTeilnSt;
};

class EntryTest : public testing::Test {
protected:
    EntryTest() : wk(Competition::With()) {
        InstallZNStyle();
        wk.Daten().ChipOptions.ChipOptionsOK = true;
        wk.Daten().WriteWKCfg(0);
        AppCfg().LAstArchivVerz.clear();
        for (const int code : {2010, 2060}) QFile::remove(GetFormIniDateiName(code));
        SetMainForm(&Main);
        Main.resize(1200, 800);
        Main.show();
    }
    ~EntryTest() {
        FreeForm(window);
        Settle();
    }

    void Open() {
        window = CreateForm<TEntryWindow>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
    }
    void Close() {
        EXPECT_TRUE(window->close());
        Settle();
        EXPECT_FALSE(window);
    }
    void ReOpen() {
        Close();
        Open();
    }
    void GoTo(TQVMldTeilnehmerForm::TView view) {
        window->WorkTabs->setCurrentIndex(view);
        Settle();
    }

    // --- Clubs and classes by their names ---

    int AddKat(const QString& kurz, int anzL, const Competition::TValues& values = {}) {
        Competition::TValues all{{"KatKurz", kurz},
                                 {"KatLang", kurz},
                                 {"AnzL", anzL},
                                 {"StartZ1", 0},
                                 {"Startgeld", 20.0}};
        all.insert(all.end(), values.begin(), values.end());
        return wk.Add("Kat", all);
    }
    int AddClub(const QString& ort, const QString& abk = {}) {
        return wk.Add("Club", {{"Ort", ort}, {"Abk", abk}});
    }

    // --- What people see ---

    TZNGridView& View() const { return *window->WorkGrid->ActiveView(); }
    // The marks in all grids and at all edits: "Eingabe fehlt".
    QStringList Marks() const {
        QStringList texts;
        for (QObject* child : window->findChildren<QObject*>()) {
            const auto* mark = dynamic_cast<TZNFehlerHintPanel*>(child);
            if (mark && mark->isVisible()) texts += mark->LastFehlertext;
        }
        return texts;
    }
    QString Focused() const {
        const TZNGridColumn* column = View().FocusedColumn();
        return column ? column->FieldName() : QString();
    }
    // Goes to the cell and types; a look-up completes what is typed.
    template <class... Keys>
    void Type(const QString& column, const Keys&... keys) {
        Type(View(), column, keys...);
    }
    template <class... Keys>
    void Type(TZNGridView& view, const QString& column, const Keys&... keys) {
        view.CloseEditor(); // an editor that opens has marked its text
        view.FocusColumn(&view.Column(column));
        view.setFocus();
        view.ShowEditor();
        Press(window, keys...);
    }
    // The records of a table: "1 Altdorf, 2 Bern".
    QString Stored(const QString& tableName, const QString& fields, const QString& order = {}) {
        TKarteiTable table = wk.Table(tableName);
        if (!order.isEmpty()) table.SetIndexName(order);
        QStringList records;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (const TField* field : table.FieldList(fields)) values += field->AsString();
            records += values.join(' ');
        }
        return records.join(", ");
    }

    Competition wk;
    TGuarded<QWidget> Main;
    QPointer<TEntryWindow> window;
};

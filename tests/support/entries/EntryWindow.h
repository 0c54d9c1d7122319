// Opens the entry window with a competition, as the main window does.
//
//     class Teams : public EntryTest { … };
//     Competition wk = Competition::With("H21 3 legs");
//     Open();
//     Press(window, "Ins", …);
//     EXPECT_EQ(Marks(), …);
#pragma once

#include "entries/window/QVMldTeilnehmer.h"
#include "framework/config/QVAppCfg.h"
#include "framework/grid/GridLookup.h"
#include "platform/files/IniFile.h"
#include "support/data/Competition.h"
#include "support/framework/WorkWindow.h"

class TEntryWindow : public TQVMldTeilnehmerForm {
public:
    using TQVMldTeilnehmerForm::CalcStartgeld, TQVMldTeilnehmerForm::GetClubBezahlt,
        TQVMldTeilnehmerForm::miAdresse, TQVMldTeilnehmerForm::ShowTeilnSt,
        TQVMldTeilnehmerForm::SetColumnLayout, TQVMldTeilnehmerForm::TeilnStGrid,
        TQVMldTeilnehmerForm::TQVMldTeilnehmerForm, TQVMldTeilnehmerForm::tvTeilnSt;
};

class EntryTest : public WorkWindowTest<TEntryWindow> {
protected:
    EntryTest() : wk(Competition::With()) {
        wk.Daten().ChipOptions.ChipOptionsOK = true;
        wk.Daten().NzDatum = QDateTime::currentDateTime();
        wk.Daten().WriteWKCfg(0);
        AppCfg().LastArchivVerz.clear();
        for (const int code : {2010, 2060}) QFile::remove(GetFormIniDateiName(code));
    }
    ~EntryTest() { Free(); }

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

    // Stores a tick that this PC remembers for the competition: "SetPaid" or "SetRented".
    void Tick(const char* key, bool isTicked = true) {
        IniFile ini(GetFormIniDateiName(2010));
        ini.WriteBool(AktWK()->WKIdentity(), key, isTicked);
        ini.Save();
    }

    // Returns the fields of a table's records: "1 Altdorf, 2 Bern".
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
};

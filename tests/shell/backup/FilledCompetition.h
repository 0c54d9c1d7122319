// The main window with a competition that has data of all types.
#pragma once

#include "../DialogsFromMenu.h"
#include "data/backup/DataFiles.h"
#include "data/backup/OLWKSichern.h"
#include "data/competition/WKFolders.h"
#include "data/schema/TableUpgrade.h"
#include "shell/QVRptWKReparieren.h"
#include "shell/QVWKKopieren.h"
#include "shell/QVWKWiederherstellen.h"
#include "support/framework/Has.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

class FilledCompetition : public DialogsFromMenu {
protected:
    const QString Root = QFileInfo(Verz).path() + '/';

    void SetUp() override {
        Register<TOLWKSichernForm>("TOLWKSichernForm");
        Register<TQVWKWiederherstellenForm>("TQVWKWiederherstellenForm");
        Register<TQVWKKopierenForm>("TQVWKKopierenForm");
        Register<TQVRptWKReparierenForm>("TQVRptWKReparierenForm");
        WindowsDetail::Modals::Instance().IsPatient = true;
        AppCfg().aktDatenVerz = AppCfg().LastDatenVerzLokal = Root;
        QDir(AppCfg().GetAppSettingsSubVerz("Logs")).removeRecursively();
        QDir(AppCfg().GetAutoBackupVerz()).removeRecursively();
        Start();
        AktWK()->Bez = "Frühling";
        AktWK()->WriteWKCfg(0);
        Wk.Add("Bahnen", {{"Bez", "Lang"}});
        Wk.Add("Kat", {{"KatKurz", "H21"}, {"AnzL", 2}, {"StartZ1", 0}, {"BahnNr1", 1}});
        Wk.Add("Adress", {{"Ort", "Zürich"}});
        Wk.Add("Adress", {{"Ort", "Bern"}});
        Wk.Add("Club", {{"Ort", "Zürich"}, {"AdressIdNr1", 1}, {"AdressIdNr2", 77}});
        Wk.AddTeam("H21", "1", {"Müller", "Huber"});
        Wk.Set("Teiln", 1, {{"StartNr", 101}, {"Ziel1", 5000}, {"NCKen2", 3}});
        Wk.Set("TeilnSt", 1, {{"AdressIdNr", 2}, {"Var", "AB"}, {"Ziel", 5000}});
        Wk.Add("Chip", {{"TbNr", 1}, {"ChipNr", 4711}});
        Wk.Add("FinishLog", {});
        CreateChipLogDB(AktWK()->GetAktLogVerz(), "ChipLog");
        ReplaceFile(AktWK()->GetAktLogVerz() + "Übersicht.txt", "log");
    }

    // Returns all records of all tables and the names of the logs.
    static QStringList Contents(const QString& verz) {
        QStringList lines;
        for (const QString& name : QDir(verz).entryList({"*.dat"})) {
            if (name.contains('~')) continue;
            TKarteiTable table(verz, name);
            for (table.Open(); !table.Eof(); table.Next()) {
                QString& line = lines.emplace_back(name);
                for (int i = 0; i < table.FieldCount(); ++i) {
                    line += '|' + table.Fields(i).Value().toString();
                }
            }
        }
        for (const QString& log : PermanentFiles(GetLogVerzName(verz))) {
            lines << QFileInfo(log).fileName() + QString::number(QFileInfo(log).size());
        }
        return lines;
    }
    static QStringList SubFolders(const QString& verz) {
        return QDir(verz).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    }
};

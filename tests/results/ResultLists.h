// Result lists of a race that contains all special cases.
#pragma once

#include "framework/basics/ZNML.h"
#include "reports/output/PrintDispatch.h"
#include "reports/output/WebDispatch.h"
#include "reports/publish/OutputFolder.h"
#include "reports/publish/PublishedFields.h"
#include "reports/window/SampleReport.h"
#include "results/lists/QVRptErgKategorien.h"
#include "support/data/Exports.h"
#include "support/data/Race.h"

#include <gmock/gmock.h>

class ResultTest : public testing::Test {
protected:
    ResultTest() {
        InstallZNStyle();
        InstallPublishAndExportOutputs();
        InstallPrintOutputs();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
    }
    ~ResultTest() override {
        for (const auto& form : forms_) FreeForm(form);
        Settle();
    }

    template <class Form = TQVRptErgKategorienForm, class... Code>
    Form* Open(Code... code) {
        Form* const form = CreateForm<Form>(&Main, code...);
        forms_.push_back(window = form);
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }
    void Close() {
        EXPECT_TRUE(window->Close());
        Settle();
    }

    // Returns the visible text of headers and lines, or only of the lines in `layout`.
    QStringList Lines(int layout = 0) const {
        QStringList lines;
        for (const TReportZeile& zeile : window->ReportWriter.ZeilenListe) {
            if (zeile.zTyp != ztHeader && zeile.zTyp != ztLog && zeile.zTyp <= ztListe) continue;
            if (layout > 0 && zeile.zTyp != ztListe + layout) continue;
            const QStringList fields = zeile.Zeilentext.split('\t');
            QStringList texts;
            for (int column :
                 ShownColumnsInOrder(window->ReportWriter.ColumnsOfLineType(zeile.zTyp))) {
                texts += TrimField(fields.value(column));
            }
            lines += texts.join(' ').simplified();
        }
        return lines;
    }
    // Exports a new list through the export dialog. If `withDialog` is false, exports the list that
    // the window shows.
    QString Export(TExportTyp typ, bool withDialog = true) {
        TZNReportWriter& report = window->ReportWriter;
        report.ExportTyp = typ;
        report.CSVFilename = report.XMLFilename = Out / "export";
        for (const char* old : {"export.csv", "export.xml"}) QFile::remove(Out / old);
        if (!withDialog || typ == TExportTyp::XML) { // the dialog offers only the newer version
            window->WriteExportFile();
        } else {
            InNextDialog([](TZNForm* dialog) { Click(dialog->findChild<QWidget*>("btn_OK")); });
            Click(window->miExport);
        }
        EXPECT_TRUE(window->LastExportOK) << ShownBoxes().join('\n').toStdString();
        return QString::fromUtf8(ReadWholeFile(window->LastExportDateiName));
    }

    int Team(const QString& name) const { return WK.Find("Teiln", "StBez", name); }
    int Runner(const QString& name) const { return WK.Find("TeilnSt", "Name", name); }
    // Adds a card from codes and minutes: "31=10 32=20".
    void AddCard(const QString& runner, const QString& punches) const {
        TChipSatz chip(WK.Daten(), Runner(runner));
        chip.ChipNr = 500000 + chip.IdNr;
        chip.ChipVersion = ChipTyp::SI6;
        for (const QString& punch : punches.split(' ')) {
            chip.Stempel.Add(0, punch.section('=', 0, 0).toInt(), RaceTime(punch.section('=', 1)));
        }
        TKarteiTable chipDB = WK.Table("Chip");
        chipDB.Open();
        chip.WriteToDB(chipDB, false);
    }

    const ExportSettings Settings;
    LayoutFolders Folders;
    OutputFolder Out;
    Competition WK = Competition::With();
    TSampleMainForm Main;
    QPointer<TBaseReportForm> window;

private:
    std::vector<QPointer<TBaseReportForm>> forms_;
};

class ResultsOfRace : public ResultTest {
protected:
    ResultsOfRace() {
        WK.Add(
            "Club",
            {{"ClubNr", 1}, {"Ort", "Uri"}, {"Abk", "OLG"}, {"Nat", "SUI"}, {"Region", "Mitte"}});
        WK.Add("Club", {{"ClubNr", 2}, {"Ort", "Linz & Co"}, {"Nat", "AUT"}});
        AddRace(WK, R"(
            H21 AnzL=3 NotStartZ13=65 BahnNr1=1 BahnNr2=1 BahnNr3=2 Xtra2=True
                Altdorf  30  58    95  StartNr=1 ClubNr=1
                Bern     31  60    95  StartNr=2 ClubNr=2
                Cham     40  70    89  StartNr=3 ClubNr=1
                Davos    29  61/3  96  StartNr=4 ClubNr=2 NCKommentar=P2
                Emmen    28  56    90  StartNr=5 ClubNr=2 AKKen=True
                Frick    32  62    94  StartNr=6 ClubNr=2 StrafZeit=3 GutZeit=1
                Genf     33  -     -   StartNr=7 ClubNr=2
                Horw     -/1 -     -   StartNr=8 ClubNr=2
                Ins      -   -     -   StartNr=9 ClubNr=2
                Vakant   -   -     -   StartNr=10 ClubNr=0
            D21 AnzL=2 RestartZ2=50 BahnNr1=2 BahnNr2=2
                Jona     35  80        StartNr=11 ClubNr=1 Start2=50
                Kloten   37  79        StartNr=12 ClubNr=2 Start2=52
            H35 AnzL=3 BahnNr1=1 BahnNr2=1 BahnNr3=2
                Luzern   30  59  94:30 StartNr=21 ClubNr=2
        )");
        for (const auto& [lNr, name, ziel] :
             {std::tuple(201, "Gast", "57"), {202, "Daheim", "-"}}) {
            WK.Add("TeilnSt", {{"StIdNr", Team("Altdorf")},
                               {"LNr", lNr},
                               {"Xtra", true},
                               {"Name", name},
                               {"Ziel", RaceTime(ziel)}});
        }
        WK.Add("Bahnen", {{"BahnNr", 1}, {"Bez", "Lang"}});
        WK.Add("Bahnen", {{"BahnNr", 2}, {"Bez", "Kurz"}});
        for (const auto& [var, fork] : {std::pair("A", 32), {"B", 33}}) {
            WK.Add("BahnTeil", {{"BahnNr", 1},
                                {"TbNr", 1},
                                {"Var", var},
                                {"BahnKm", 4.2},
                                {"CodeNr1", 31},
                                {"CodeNr2", fork},
                                {"CodeNr3", 34}});
        }
        Runs("Altdorf1", "A", "31=10 32=20 34=28");
        Runs("Altdorf2", "B", "31=39 33=47 77=50 34=57");
        Runs("Bern1", "B", "31=11 33=18 34=30");
        Runs("Davos2", "A", "31=35 34=60");
        Runs("Genf3", "A", "41=70");
    }
    void Runs(const QString& runner, const QString& var, const QString& punches) const {
        WK.Set("TeilnSt", Runner(runner), {{"Var", var}});
        AddCard(runner, punches);
    }

    // If the text differs, it is saved in the test program's folder.
    static void ExpectStored(const QString& name, const QString& text) {
        QFile stored(QV_SOURCE_DIR "/tests/results/stored/" + name);
        const QString expected = stored.open(QIODevice::ReadOnly) ? stored.readAll() : "";
        if (text != expected)
            ReplaceFile(QCoreApplication::applicationDirPath() + "/written-" + name, text.toUtf8());
        EXPECT_EQ(text.toStdString(), expected.toStdString());
    }
};

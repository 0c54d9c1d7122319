#include "startlists/checks/QVRptStlErstellenKat.h"
#include "startlists/checks/QVRptStlErstellenKatPruefen.h"
#include "startlists/checks/QVRptStlOrganisationKat.h"
#include "startlists/checks/QVRptStlOrganisationKatPruefen.h"
#include "support/reports/LayoutFolders.h"
#include "support/startlists/Boards.h"

using testing::ElementsAre;

namespace {

class StartChecks : public StartTest {
protected:
    StartChecks() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
        SetMainForm(&Main);
        Main.resize(1000, 700);
        Main.show();
    }
    ~StartChecks() override {
        FreeForm(window);
        Settle();
    }

    template <class Form>
    void Open() {
        FreeForm(window);
        window = CreateForm<Form>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
        Picture(window, window->objectName());
    }
    // Returns the report's lines with the texts of these fields: "D21|2". `withBlank` keeps the
    // blank lines between them.
    QStringList Lines(const std::vector<int>& feldIds, bool withBlank = false) const {
        const TZNReportWriter& report = window->ReportWriter;
        QStringList lines;
        for (const auto& [typ, idNr, text] : report.ZeilenListe) {
            QStringList texts;
            if (typ == ztHeader) texts += report.GetHeaderColumnText(text, Feld::Text);
            if (typ == ztLog) texts += text.trimmed();
            for (const int id : feldIds) {
                if (typ > ztListe) texts += report.GetRptColumnText(typ - ztListe, text, id);
            }
            texts.removeAll("");
            if (!texts.isEmpty() || (withBlank && !lines.isEmpty())) lines += texts.join('|');
        }
        while (!lines.isEmpty() && lines.last().isEmpty()) lines.removeLast();
        return lines;
    }
    void SortByNumber() {
        TZNAuswahlView* const view = window->tvReportAuswahl;
        const QPoint head = CellPlace(*view, 0, 1) - QPoint(0, view->RowHeight());
        ClickAt(view, view->mapFromGlobal(head));
        Press(window, "F5");
    }

    LayoutFolders Folders;
    TBoardMainForm Main;
    QPointer<TBaseReportForm> window;

    const int Bahn = wk.Add(Bahnen::Table, {{Bahnen::Bez, "Lang"}});
    const int D14 = AddKat("D14", {{Kat::StartZ1, 30 * Zeit::Minute}, {Kat::BahnNr(1), 77}});
    const int H21 = AddKat("H21", {{Kat::Vakant, 2}, {Kat::StartNr1, 101}, {Kat::BahnNr(1), Bahn}});
    const int D21 = AddKat("D21");
    const int Reserve = AddKat("R", {{Kat::KatNr, ReserveKatNr}, {Kat::StartZ1, Zeit::Keine}});
};

TEST_F(StartChecks, OrganisationAddsUpEachStartTime) {
    AddTeams(H21, "- - - -v");
    AddTeams(D21, "- -");
    Open<TQVRptStlOrganisationKatForm>();
    const std::vector<int> fields{Feld::Startzeit, Feld::KatKurz, Feld::Anzahl, Feld::Vakant,
                                  Feld::BahnBez};
    EXPECT_THAT(Lines(fields, true), ElementsAre("10:00:00|H21|3|2|Lang", "10:00:00|D21|2", "7", "",
                                                 "10:30:00|D14|0", "0"));
    const TZNAuswahlView& view = *window->tvReportAuswahl;
    EXPECT_EQ(view.DisplayText(view.RecordAt(2), view.Column(Kat::BahnNr(1))), "??? 77");
    SortByNumber();
    EXPECT_THAT(Lines({Feld::KatKurz, Feld::Anzahl}, true), ElementsAre("D21|2", "H21|3", "D14|0"));
}

TEST_F(StartChecks, DrawOverviewIncludesVacantPlaces) {
    AddTeams(H21, "101 102 103v");
    wk.Set(Kat::Table, D14, {{Kat::StartNr1, 104}});
    Open<TQVRptStlErstellenKatForm>();
    EXPECT_THAT(Lines({Feld::KatKurz, Feld::Anzahl, Feld::StartNr}, true),
                ElementsAre("H21|3|101 - 103", "D21|0", "", "D14|0"));
}

TEST_F(StartChecks, OrganisationListsClassesWithoutAStart) {
    Open<TQVRptStlOrganisationKatPruefenForm>();
    const QString title = "Kategorien mit unvollstaendigen Angaben";
    EXPECT_THAT(Lines({Feld::KatLang}).mid(0, 2), ElementsAre(title, "+++ keine Fehler"));
    EXPECT_TRUE(
        Lines({Feld::KatLang}).contains("H21, Strecke 2: Keine Bahn (Zuordnung Kategorie - Bahn)"));
    wk.Set(Kat::Table, D21, {{Kat::StartZ1, Zeit::Keine}});
    Press(window, "F5");
    EXPECT_THAT(Lines({Feld::KatLang}).mid(0, 2), ElementsAre(title, "D21 lang"));
}

TEST_F(StartChecks, DrawListsMissingAndDuplicateNumbers) {
    AddTeams(H21, "1 2 2");
    AddTeams(Reserve, "2 101 -");
    Open<TQVRptStlErstellenKatPruefenForm>();
    const std::vector<int> fields{Feld::KatLang, Feld::Staffel, Feld::StartNr};
    EXPECT_THAT(Lines(fields).mid(0, 13),
                ElementsAre("Kategorien ohne Startzeit", "+++ keine Fehler",
                            "Modus der Startnummern-Vergabe:  nach Kategorien",
                            "Staffeln ohne Startnummer", "Kategorie|Staffel|Stnr",
                            "+++ keine Fehler", "Doppelte oder fehlende Startnummern",
                            "Kategorie|Staffel|Stnr", "H21 lang|Altdorf b|2",
                            "H21 lang|Altdorf c|2", "H21 lang|Altdorf c|2", "R lang|Altdorf a|2",
                            "3 - 100: Startnummern fehlen"));

    AddTeams(D21, QString("- ").repeated(12));
    Press(window, "F5");
    EXPECT_EQ(Lines(fields).filter("D21 lang").size(), 10);
    EXPECT_TRUE(Lines(fields).contains(".....>>.....>>.....>>..... + 2"));
}

} // namespace

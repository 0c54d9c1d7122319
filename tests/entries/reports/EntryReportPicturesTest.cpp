#include "entries/reports/EntryReports.h"
#include "entries/reports/QVRptMldClubAdressen.h"
#include "entries/reports/QVRptMldClubs.h"
#include "entries/reports/QVRptMldKategorien.h"
#include "entries/reports/QVRptMldTeilnStAdressen.h"
#include "framework/basics/ZNML.h"

// Saves pictures of a competition of normal size for visual checks, in all languages.
class EntryReportPictures : public EntryReportTest {
protected:
    EntryReportPictures() {
        translator.SetLanguage(2);
        TKarteiTable types = WK.Table("KatTyp");
        types.Open();
        InitKatTypDB(types);
        types.Close();
        AddClasses();
        AddClubs();
        AddTeams();
    }

    int AddAdresse(int number) {
        static const QStringList names{"Meier", "Huber-Zumbrunnen", "Schneider", "Müller", "Weiß"};
        static const QStringList streets{"Bahnhofstraße 12", "Am Alten Sportplatz 7", "Seeweg 3"};
        static const QStringList towns{"Altdorf", "Neumarkt in der Oberpfalz", "Zürich"};
        static const QStringList firstNames{"Anna", "Hans-Peter", "Jörg", "Elisabeth"};
        const QString name = names[number % names.size()];
        return WK.Add("Adress", {{"Name", name},
                                 {"Vorname", firstNames[number % firstNames.size()]},
                                 {"Strasse", streets[number % streets.size()]},
                                 {"PLZ", QString::number(8050 + number * 37 % 90000)},
                                 {"Ort", towns[number % towns.size()]},
                                 {"Tel", "+49 9181 4711" + QString::number(number)},
                                 {"EMail", name.toLower() + "@olv.example"}});
    }

    TMLTranslator translator{&Main};

private:
    void AddClasses() {
        const QStringList names{"Elite", "Aktive", "Jugend", "Senioren", "Offen"};
        for (int i = 0; i < 20; ++i) {
            const bool isMale = i % 2 == 0;
            const QString kurz = (isMale ? "H" : "D") + QString::number(14 + i / 2 * 5);
            WK.Add("Kat", {{"KatKurz", kurz},
                           {"KatLang", (isMale ? "Herren " : "Damen ") + names[i % names.size()]},
                           {"AnzL", 3 + i % 3},
                           {"Startgeld", 45.0 + i * 5},
                           {"Startgeld2", 5.5},
                           {"KatTyp1", i % 5 + 1},
                           {"Xtra1", i % 4 == 0},
                           {"Xtra3", i % 4 == 0}});
        }
    }
    void AddClubs() {
        const QStringList places{"Altdorf",
                                 "Neumarkt in der Oberpfalz",
                                 "Bern",
                                 "Zürich",
                                 "Garmisch-Partenkirchen",
                                 "Linz",
                                 "Nürnberg",
                                 "Bad Harzburg",
                                 "Wien"};
        const QStringList abks{"OLG", "TSV 1860", "OLV", "SV"};
        for (int i = 0; i < 30; ++i) {
            const QString number = i < places.size() ? "" : " " + QString::number(i);
            WK.Add("Club", {{"ClubNr", i + 1},
                            {"Ort", places[i % places.size()] + number},
                            {"Abk", abks[i % abks.size()]},
                            {"Nat", i % 3 == 0 ? "SUI" : "GER"},
                            {"ClubOrt", places[i % places.size()]},
                            {"Region", i % 3 == 0 ? "Zentralschweiz" : "Bayern"},
                            {"AdressIdNr1", AddAdresse(i)},
                            {"AdressIdNr2", i % 3 == 0 ? AddAdresse(i + 50) : QVariant()}});
        }
    }
    void AddTeams() {
        for (int i = 0; i < 40; ++i) {
            const int team = WK.Add("Teiln", {{"StartNr", 101 + i},
                                              {"ClubNr", i % 30 + 1},
                                              {"KatNr", i % 20 + 1},
                                              {"StBez", QString::number(i % 3 + 1)}});
            for (int lNr = 1; lNr <= 3; ++lNr) {
                WK.Add("TeilnSt",
                       {{"StIdNr", team},
                        {"LNr", lNr == 3 ? 201 : lNr},
                        {"Xtra", lNr == 3},
                        {"Name", QStringList{"Meier", "Huber-Zumbrunnen", "Amrein"}[(i + lNr) % 3]},
                        {"Vorname", lNr == 2 ? "Hans-Peter" : "Anna"},
                        {"AdressIdNr", AddAdresse(i * 3 + lNr)}});
            }
        }
    }
};

TEST_F(EntryReportPictures, AllWindows) {
    const auto take = [&](const QString& name) {
        Settle();
        Picture(window, QString("report-%1-%2").arg(name).arg(translator.Language()));
        window->Close();
        Settle();
    };
    for (const int language : {2, 3}) {
        translator.SetLanguage(language);
        Open<TQVRptMldKategorienForm>();
        take("classes");
        auto* clubs = Open<TQVRptMldClubsForm>();
        clubs->fld_ShowAdresse2->setChecked(true);
        Press(clubs, "F5");
        take("clubs");
        Open<TQVRptMldClubAdressenForm>();
        take("clubaddresses");
        Open<TQVRptMldTeilnStAdressenForm>();
        take("runners");
    }
}

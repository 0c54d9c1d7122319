#include "entries/reports/EntryReports.h"
#include "entries/reports/QVRptMldTeilnStAdressen.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

class ReportTeilnStAdressen : public EntryReportTest {
protected:
    const int Club =
        WK.Add("Club", {{"Ort", "Neumarkt in der Oberpfalz"}, {"Abk", "TSV Jahn 1860"}});
    const int Kat = WK.Add("Kat", {{"KatKurz", "H21"}, {"KatLang", "Herren"}, {"AnzL", 3}});
    const int Team = WK.Add(
        "Teiln",
        {{"StartNr", 7}, {"ClubNr", Club}, {"KatNr", Kat}, {"StBez", "Erste Mannschaft; A"}});

    int AddRunner(const QString& name, int lNr, const QString& addressee) {
        const QVariant adresse = addressee.isEmpty()
                                     ? QVariant()
                                     : WK.Add("Adress", {{"Name", addressee}, {"Ort", "Chur"}});
        return WK.Add("TeilnSt", {{"StIdNr", Team},
                                  {"LNr", lNr},
                                  {"Xtra", lNr > MaxLegs},
                                  {"Name", name},
                                  {"AdressIdNr", adresse}});
    }
};

TEST_F(ReportTeilnStAdressen, ListsRunnersWithAnAddress) {
    AddRunner("Moser", 1, "");
    const int meier = AddRunner("Meier", 2, "Meier");
    const int huber = AddRunner("Huber", 201, "Familie Huber");
    const int lost = AddRunner("Zumstein", 3, "Zumstein");
    WK.Set("TeilnSt", lost, {{"StIdNr", 99}});

    Open<TQVRptMldTeilnStAdressenForm>();
    EXPECT_THAT(Column("Name"), ElementsAre("Huber", "Meier"));
    EXPECT_THAT(Row(0), ElementsAre("Huber", "", "7", "Neumarkt in der Oberpfalz, TSV Jahn 1860",
                                    "Erste Mannschaft; A", "*2", "H21", "", "", "Chur"));
    EXPECT_THAT(
        Lines({5, 30, 144, 3, 15, 83, 2, 8}),
        ElementsAre("7|*2|Huber|Herren|H21|Erste Mannschaft; A|TSV Jahn 1860 Neumarkt in der "
                    "Oberpfalz|Chur",
                    "7|2|Meier|Herren|H21|Erste Mannschaft; A|TSV Jahn 1860 Neumarkt in der "
                    "Oberpfalz|Chur"));
    EXPECT_THAT(Label(huber), IsSupersetOf({"12=Pokal", "144=Familie Huber", "5=7", "30=*2"}));

    const auto lines = Export({huber, meier, lost});
    EXPECT_EQ(lines[0].mid(0, 6).join('|'), "QV0019|Stnr|Lnr|Bez|Kategorie|Club-Nr.");
    EXPECT_EQ(lines[1].mid(0, 6).join('|'), "|7|*2|Erste Mannschaft; A|Herren|1");
    EXPECT_EQ(lines[1].size(), lines[0].size());
    EXPECT_EQ(lines[2][2], "2");
    EXPECT_THAT(lines[3], ElementsAre("", "???"));
}

TEST_F(ReportTeilnStAdressen, RunnersOfTeamsWithoutAClubAreListed) {
    const int meier = AddRunner("Meier", 1, "Meier");
    const int deleted = WK.Add("Teiln", {{"ClubNr", 99}, {"KatNr", 99}});
    WK.Set("TeilnSt", AddRunner("Huber", 1, "Huber"), {{"StIdNr", deleted}});
    WK.Set("Teiln", Team, {{"ClubNr", {}}});
    Open<TQVRptMldTeilnStAdressenForm>();
    EXPECT_EQ(Row(0)[3], "???");
    EXPECT_EQ(Row(0)[6], "???");
    EXPECT_THAT(Lines({144, 2}), ElementsAre("Huber|", "Meier|"));
    EXPECT_THAT(Label(meier), IsSupersetOf({"144=Meier"}));
    const auto lines = Export({meier});
    EXPECT_EQ(lines[1].size(), lines[0].size());
}

#include "archive/clubcopy/QVRptArchivClubKopieren.h"
#include "support/archive/Archive.h"
#include "support/engine/SecondProcess.h"
#include "support/imports/ImportRun.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const TPeerAction openTable("openTable", [](const TPeerArguments& arguments) {
    // The process ends with them.
    static auto* const engine = new TKarteiEngine;
    InitDBEngine();
    static auto* const table = new TKarteiTable(arguments[0].c_str(), arguments[1].c_str());
    table->Open();
    return std::string(engine ? "yes" : "no");
});

class ClubCopy : public ImportTest {
protected:
    void OpenCopy() { Open<TQVRptArchivClubKopierenForm>(TImportHandler(IniName(8160001))); }
    void Copy() {
        AnswerNextBox("Ja");
        OpenCopy();
    }
    QStringList Clubs() const { return Records("Club", {"ClubNr", "Ort"}); }
    // Without the line that tells the time.
    QStringList Told() const {
        QStringList lines = Protokoll();
        lines.removeIf([](const QString& line) { return line.startsWith("Zeit: "); });
        return lines;
    }

    const Archive Archiv{WK, "Kader"};
    const int Altdorf = Archiv.AddClub("Altdorf", "OLG", {{"ClubNr", 30}, {"Region", "Uri"}});
    const int Former = WK.Add("Club", {{"ClubNr", 7}, {"Ort", "Bern"}});
};

} // namespace

TEST_F(ClubCopy, ReplacesTheClubsWithTheirAddresses) {
    const auto adresse = [&](int idNr, const char* name) {
        return Archiv.Add("ArAdress", {{"IdNr", idNr}, {"Name", name}});
    };
    Archiv.Set("ArClub", Altdorf,
               {{"AdressIdNr1", adresse(1, "Meier")},
                {"AdressIdNr2", adresse(5, "Huber")},
                {"AdressIdNr3", 99}});
    Archiv.AddClub("Cham", "", {{"AdressIdNr2", adresse(40, "Moser")}});
    WK.Set("Club", Former, {{"AdressIdNr2", WK.Add("Adress", {{"Name", "of a former club"}})}});
    WK.Add("Adress", {{"IdNr", 5}, {"Name", "of a runner"}});
    for (const QVariant& clubNr : QVariantList{Altdorf, Former, Former, {}}) {
        WK.Add("Teiln", {{"ClubNr", clubNr}});
    }

    Copy();
    EXPECT_THAT(Records("Club", {"ClubNr", "Abk", "Ort", "Region", "SG1", "AdressIdNr1",
                                 "AdressIdNr2", "AdressIdNr3"}),
                ElementsAre("30|OLG|Altdorf|Uri|0|1|6|", "31||Cham||0||40|"));
    EXPECT_THAT(Records("Adress", {"IdNr", "Name"}),
                ElementsAre("1|Meier", "5|of a runner", "6|Huber", "40|Moser"));
    EXPECT_THAT(Told(),
                ElementsAre("\001Archiv: Kader", "\001Wettkampf: Pokal",
                            "     Anzahl Vereine vorher: 1", "Ergebnis", "Anzahl Vereine: 2",
                            "Warnungen", "Vereine, die durch diesen Import verloren gingen|1||",
                            "     7"));
}

TEST_F(ClubCopy, TakesTheArchivesClubZeroWhenTheCompetitionHasNone) {
    Archiv.AddClub("Vereinslos", "", {{"ClubNr", 0}});
    Copy();
    EXPECT_THAT(Clubs(), ElementsAre("0|Vereinslos", "30|Altdorf"));
}

TEST_F(ClubCopy, KeepsTheProgramsOwnClubsAndNamesWhatIsLeftOut) {
    WK.Add("Club", {{"ClubNr", VakantClubNr}, {"Ort", "Frei"}});
    WK.Add("Club", {{"ClubNr", BckClubNr}, {"Ort", "Additional Chip"}});
    const int adresse = Archiv.Add("ArAdress", {{"Name", "Meier"}});
    Archiv.AddClub("Vereinslos", "", {{"ClubNr", 0}});
    Archiv.AddClub("vakant", "", {{"ClubNr", 12}, {"AdressIdNr1", adresse}});
    Archiv.AddClub("Zug", "SV", {{"ClubNr", BckClubNr}});

    Copy();
    EXPECT_THAT(Clubs(), ElementsAre("0|Vakant", "30|Altdorf", "1000000|Additional Chip"));
    EXPECT_EQ(WK.Count("Adress"), 0);
    EXPECT_THAT(Told().filter("kann nicht"),
                ElementsAre("12 vakant|Verein kann nicht eingefuegt werden",
                            "1000000 SV Zug|Verein kann nicht eingefuegt werden"));
    EXPECT_THAT(Told(), Contains("Anzahl Vereine: 4"));
}

TEST_F(ClubCopy, NamesLostClubsTenToALine) {
    for (int clubNr = 22; clubNr >= 0; --clubNr) WK.Add("Teiln", {{"ClubNr", clubNr}});
    Copy();
    EXPECT_THAT(Told().last(4), ElementsAre("Vereine, die durch diesen Import verloren gingen|23||",
                                            "     0 1 2 3 4 5 6 7 8 9",
                                            "     10 11 12 13 14 15 16 17 18 19", "     20 21 22"));
}

TEST_F(ClubCopy, AsksBeforeEveryRun) {
    AnswerNextBox("Nein");
    OpenCopy();
    EXPECT_FALSE(window);
    EXPECT_THAT(Clubs(), ElementsAre("7|Bern"));

    Copy();
    WK.Add("Club", {{"Ort", "Neudorf"}});
    const QStringList told = Told();
    AnswerNextBox("Nein");
    Press(window, "F5");
    EXPECT_THAT(Clubs(), ElementsAre("30|Altdorf", "31|Neudorf"));
    EXPECT_EQ(Told(), told);

    AnswerNextBox("Ja");
    Press(window, "F5");
    EXPECT_THAT(Clubs(), ElementsAre("30|Altdorf"));
    EXPECT_THAT(Told(), Contains("     Anzahl Vereine vorher: 2"));
}

TEST_F(ClubCopy, ChangesNothingWhileAnotherPCUsesTheCompetition) {
    WK.Set("Club", Former, {{"AdressIdNr1", WK.Add("Adress", {{"Name", "Meier"}})}});
    for (const char* table : {Club::Table, Kat::Table}) {
        SCOPED_TRACE(table);
        TSecondProcess other;
        ASSERT_EQ(other.Call("openTable", {WK.Verz().toStdString(), table}), "yes");
        AnswerNextBox("Ja");
        AnswerNextBox("OK");
        OpenCopy();
        EXPECT_FALSE(window);
        EXPECT_THAT(ShownBoxes().join('|').toStdString(), HasSubstr("exclusiver Zugriff"));
        EXPECT_THAT(Clubs(), ElementsAre("7|Bern"));
        EXPECT_EQ(WK.Count("Adress"), 1);
        other.Kill();
    }
}

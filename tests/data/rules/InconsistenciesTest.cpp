/*
 * Checks which faults FindInconsistencies reports in the stored data of a competition. The fixture
 * fills the tables with a faultless race, and the tests then spoil some of its values. Found reads
 * a new snapshot at each call and turns every reported fault into one text, so changes to the
 * tables show up at once. The texts are compared literally, including the two blanks between bib
 * number and team name.
 */
#include "data/rules/Inconsistencies.h"

#include "data/schema/FieldNames.h"
#include "support/data/RacePunches.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// H21 runs the course "Lang" with two parts and two variants on both legs. D21 runs "Kurz" without
// forks. The data are consistent.
class Unstimmigkeiten : public testing::Test {
protected:
    Unstimmigkeiten() {
        AddRace(wk, R"(
            H21 AnzL=2 NotStartZ12=60 RestartZ2=Null
                Altdorf - - StartNr=1
                Bern - - StartNr=2
            D21 AnzL=1
                Cham - StartNr=3
        )");
        // The case table below addresses this course as number 1, so it has to be added first.
        const int lang = wk.Add("Bahnen", {{"Bez", "Lang"}, {"AnzTb", 2}, {"AnzVar", 2}});
        const int kurz = wk.Add("Bahnen", {{"Bez", "Kurz"}, {"AnzTb", 1}, {"AnzVar", 1}});
        // The codes are 31 or 41 plus the part: variant A has 32 and 33, variant B has 42 and 43.
        for (int tbNr = 1; tbNr <= 2; ++tbNr) {
            for (const int code : {31, 41}) {
                wk.Add("BahnTeil", {{"BahnNr", lang},
                                    {"TbNr", tbNr},
                                    {"Var", code == 31 ? "A" : "B"},
                                    {"CodeNr1", code + tbNr}});
            }
        }
        wk.Add("BahnTeil", {{"BahnNr", kurz}, {"TbNr", 1}, {"Var", "A"}, {"CodeNr1", 51}});
        wk.Set("Kat", H21, {{"BahnNr1", lang}, {"BahnNr2", lang}});
        wk.Set("Kat", D21, {{"BahnNr1", kurz}});
        // Each letter is the variant for one part. Altdorf1 with AB runs 32 and 43, Altdorf2 with
        // BA runs 42 and 33, so a team runs each variant of each part once.
        for (const auto& [name, var] :
             {std::pair("Altdorf1", "AB"), {"Altdorf2", "BA"}, {"Bern1", "AA"}, {"Bern2", "BB"}}) {
            wk.Set("TeilnSt", RaceRunner(wk, name), {{"Var", var}, {"Vorname", name}});
        }
        AddRadioControls(wk, "H21", 2, {32});
    }

    QStringList Found() const {
        QStringList texts;
        for (const TInconsistency& each : FindInconsistencies(ReadWKSnapshot(wk.Daten()))) {
            texts += each.Subject + ": " + each.Problem;
        }
        return texts;
    }

    // These are the numbers that the classes get in AddRace, so H21 must stay first in the race
    // text.
    static constexpr int H21 = 1, D21 = 2;
    Competition wk = Competition::With();
};

TEST_F(Unstimmigkeiten, EachRuleFindsItsFault) {
    EXPECT_THAT(Found(), IsEmpty());
    const struct {
        const char* Table;
        int Nr;
        Competition::TValues Values;
        const char* Expected;
    } cases[] = {
        {"Bahnen", 1, {{"AnzVar", 1}}, ""}, // without forks no combination is needed
        {"Bahnen",
         1,
         {{"AnzTb", 3}},
         "1  Altdorf, Strecke 1: Die Bahn Lang hat keine Kombination AB"},
        {"Bahnen",
         1,
         {{"SimpleModus", true}},
         "1  Altdorf, Strecke 1: Die Bahn Lang hat keine Kombination AB"},
        {"TeilnSt", 1, {{"Var", ""}}, "1  Altdorf: Keine Kombination, Strecken: 1"},
        {"Kat", H21, {{"BahnNr2", {}}}, "H21, Strecke 2: Keine Bahn"},
        {"Kat", H21, {{"BahnNr2", 7}}, "H21, Strecke 2: Keine Bahn"},
        {"Kat",
         H21,
         {{"StartZ1", 65 * Zeit::Minute}},
         "H21, Strecke 2: Notstartzeit frueher als Startzeit"},
        {"Kat",
         H21,
         {{"RestartZ2", -Zeit::Minute}},
         "H21, Strecke 2: Neustart frueher als Startzeit"},
        {"Kat",
         D21,
         {{"StartZ1", 23 * Zeit::Stunde}},
         "D21: Die Startzeit ist mehr als 12 Stunden nach der Nullzeit"},
        {"Kat",
         H21,
         {{"NotStartZ12", 24 * Zeit::Stunde}},
         "H21, Strecke 2: Zielzeiten nach mehr als 24 Stunden brauchen die Einstellung \"Dauer des "
         "Wettkampfs\""},
        {"Teiln", 3, {{"StartNr", 1}}, "1  Cham: Die Startnummer hat auch Altdorf H21"},
        {"SpKat", 1, {{"CodeNr", 99}}, "H21, Strecke 2: Der Funkposten 99 ist nicht auf der Bahn"},
    };
    // Each case changes one record, compares only the first report and writes the old values back.
    // For an empty list value(0) gives an empty string, which matches the expected text of the
    // case without forks.
    for (const auto& [table, nr, values, expected] : cases) {
        Competition::TValues before;
        for (const auto& [field, value] : values) {
            before.emplace_back(field, wk.Value(table, nr, field));
        }
        wk.Set(table, nr, values);
        EXPECT_EQ(Found().value(0), expected);
        wk.Set(table, nr, before);
    }
    // Fails if a case has left a changed value behind.
    EXPECT_THAT(Found(), IsEmpty());
}

TEST_F(Unstimmigkeiten, ExtraRunnersWithoutACombinationAreFound) {
    // 201 is the first extra runner of leg 2. He gets no Var, and the report names his leg, 2.
    wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 201}, {"Xtra", true}, {"Name", "Late"}});
    EXPECT_THAT(Found(), ElementsAre("1  Altdorf: Keine Kombination, Strecken: 2"));
}

TEST_F(Unstimmigkeiten, TeamsEnteredTwiceAreFound) {
    // The names are crossed: Bern2 becomes Altdorf1 and Bern1 becomes Altdorf2. So the teams must
    // be recognised even if their runners have swapped legs.
    for (const int leg : {1, 2}) {
        const QString name = "Altdorf" + QString::number(leg);
        wk.Set("TeilnSt", RaceRunner(wk, "Bern" + QString::number(3 - leg)),
               {{"Name", name}, {"Vorname", name}});
    }
    EXPECT_THAT(Found(), ElementsAre("2  Bern: Dieselben Laeufer wie Altdorf H21"));
}

// In a race over night, classes may start at night.
TEST_F(Unstimmigkeiten, LongRacesMayStartAtAnyTime) {
    wk.Set("Kat", D21, {{"StartZ1", 23 * Zeit::Stunde}});
    wk.Set("Kat", H21, {{"RestartZ2", 23 * Zeit::Stunde}, {"NotStartZ12", 24 * Zeit::Stunde}});
    EXPECT_EQ(Found().size(), 2);
    // The setting is changed only in memory, so the snapshot has to take it from this object.
    wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    EXPECT_THAT(Found(), IsEmpty());
}

} // namespace

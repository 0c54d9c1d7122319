#include "results/ResultLists.h"

using testing::ElementsAre;

class Rangfolge : public ResultTest {
protected:
    // Returns places and teams in the order of lists: "1 First", "- Running".
    QStringList Places(const TErgOptions& options = {}) {
        for (TDataSet* table : std::initializer_list<TDataSet*>{&Kat, &Teiln, &TeilnSt, &Club})
            table->Open();
        const TErgebnisse ergebnisse({Teiln, TeilnSt, Club, Kat}, options);
        QStringList places;
        for (const TErgStaffel* staffel : ergebnisse.Staffeln([](const auto&) { return true; })) {
            const int pl = staffel->Gesamt().Pl;
            places += (pl > 0 ? QString::number(pl) : "-") + ' ' + staffel->StBez;
        }
        return places;
    }

    TKarteiTable Kat = WK.Table("Kat"), Teiln = WK.Table("Teiln");
    TKarteiTable TeilnSt = WK.Table("TeilnSt"), Club = WK.Table("Club");
    bool hasMoved_ = false;
};

TEST_F(Rangfolge, MassRestartsCanComeLastAndShareAPlace) {
    AddRace(WK, R"(
        H21 AnzL=2 NotStartZ12=40
            Last      39 99
            First     38 90
            Running   35 -
            Waited    50 70
            Marked    60 M90
            GaveUp    30 60/2
            OutOf     20 40 AKKen=True
    )");
    EXPECT_THAT(Places(), ElementsAre("1 Waited", "2 First", "3 Last", "4 Marked", "- OutOf",
                                      "- Running", "- GaveUp"));
    EXPECT_THAT(Places({.NotstartAmEnde = true}),
                ElementsAre("1 First", "2 Last", "3 Waited", "4 Marked", "- OutOf", "- Running",
                            "- GaveUp"));
    WK.Set("Teiln", Team("Waited"), {{"Ziel2", RaceTime("89")}}); // 50 + 49 minutes, like Last
    EXPECT_THAT(Places({.NotstartAmEnde = true}),
                ElementsAre("1 First", "2 Last", "2 Waited", "4 Marked", "- OutOf", "- Running",
                            "- GaveUp"));
}

// The reserve class only holds cards without a runner.
TEST_F(Rangfolge, ReserveTeamsHaveNoResult) {
    AddRace(WK, R"(
        H21 AnzL=1
            Altdorf  30
        Res AnzL=1 KatNr=11000
            Reserve  20
    )");
    EXPECT_THAT(Places(), ElementsAre("1 Altdorf"));
}

TEST_F(Rangfolge, ExtraRunnerIsListedOnceHeHasFinished) {
    AddRace(WK, "H21 AnzL=2 Xtra2=True\nAltdorf 30 60");
    const std::tuple<const char*, int, bool> runs[] = {
        {"55", 0, true}, {"-", 0, false}, {"-", 1, false}, {"-", 2, true}, {"55", 3, true}};
    const int xtra =
        WK.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 201}, {"Xtra", true}, {"Name", "Moser"}});
    for (const auto& [ziel, ncKen, isListed] : runs) {
        WK.Set("TeilnSt", xtra, {{"Ziel", RaceTime(ziel)}, {"NCKen", ncKen}});
        for (TDataSet* table : std::initializer_list<TDataSet*>{&Kat, &Teiln, &TeilnSt, &Club})
            table->Open();
        TeilnSt.Refresh();
        const TErgebnisse ergebnisse({Teiln, TeilnSt, Club, Kat}, {});
        const auto isXtra = [&](const TErgTeamRunner& start) {
            return start.Laeufer->IdNr == xtra;
        };
        EXPECT_EQ(!ergebnisse.Laeufer(isXtra).empty(), isListed) << ziel << '/' << ncKen;
    }
}

TEST_F(Rangfolge, TeamThatChangesItsClassDuringTheRunIsListedOnce) {
    AddRace(WK, R"(
        H21 AnzL=1
            Altdorf  30 KatNr=2
            Bern     31
            Cham     29
        H35 AnzL=1
    )");
    // After Bern and Cham were read, Cham moves to the next class.
    Teiln.SetIndexFieldNames(Teiln::KatNr);
    Teiln.SetFiltered(true);
    Teiln.SetOnFilterRecord([this](TDataSet& team, bool&) {
        if (team.FieldByName("KatNr").AsInteger() != 2 || std::exchange(hasMoved_, true)) return;
        WK.Set("Teiln", Team("Cham"), {{"KatNr", 2}});
    });
    EXPECT_THAT(Places(), testing::UnorderedElementsAre("2 Altdorf", "1 Bern", "1 Cham"));
}

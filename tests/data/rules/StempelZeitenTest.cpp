#include "data/rules/times/StempelZeiten.h"

#include "support/data/Race.h"

#include <gmock/gmock.h>

namespace {

constexpr int Altdorf = 1;

class StempelZeiten : public testing::Test {
protected:
    StempelZeiten() {
        AddRace(Wk, R"(
            H21 AnzL=4 RestartZ4=100
                Altdorf  30 60:30 95 120 Start4=100
                Bern     31 61 M96 -
        )");
        Wk.Set("TeilnSt", 1, {{"ChipNr", 11}});
        Wk.Set("TeilnSt", 2, {{"ChipNr", 22}});
    }
    // Corrects the finish times. The runners' read cards are in `Cards`, by IdNr. Returns whether a
    // finish time was wrong.
    bool Check(const std::optional<TChipOptions>& former = {}) {
        const auto readCard = [this](int teilnSt, int, int, bool) {
            const auto card = Cards.find(teilnSt);
            return card == Cards.end() ? std::nullopt : std::optional(card->second);
        };
        TStempelZeiten zeiten(Wk.Daten(), readCard, former);
        if (!zeiten.HasWrongZiele()) return false;
        zeiten.CorrectWrongZiele();
        EXPECT_FALSE(zeiten.HasWrongZiele());
        return true;
    }
    // Returns start and finish of each leg: "->30 30>60:30 …".
    QString Times(int team) {
        QStringList legs;
        for (int lNr = 1; lNr <= 4; ++lNr) {
            const int start = Wk.Value("Teiln", team, Teiln::Start(lNr)).toInt();
            const int ziel = Wk.Value("Teiln", team, Teiln::Ziel(lNr)).toInt();
            legs += (start == Zeit::Notstart ? "M" : RaceText(start)) + ">" + RaceText(ziel);
        }
        return legs.join(' ');
    }

    Competition Wk = Competition::With();
    std::map<int, TStempelZeiten::TCardZiel> Cards;
};

} // namespace

TEST_F(StempelZeiten, AreKeptIfAllSourcesAgree) {
    Wk.Set("Teiln", Altdorf, {{"Start2", 29 * Zeit::Minute}}); // typed start
    Cards[1] = {30 * Zeit::Minute};
    Cards[2] = {}; // no finish punch
    EXPECT_FALSE(Check());
    EXPECT_EQ(Times(Altdorf), "->30 29>60:30 60:30>95 100>120");
}

TEST_F(StempelZeiten, ComeFromTheCards) {
    Cards[1] = {32 * Zeit::Minute};
    Cards[3] = {94 * Zeit::Minute};
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->32 32>60:30 60:30>94 100>120");
    EXPECT_EQ(Times(2), "->31 31>61 M>96 96>-");
}

TEST_F(StempelZeiten, ComeFromTheFinishLog) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    const auto add = [&](const QVariant& chipNr, int minutes) {
        Wk.Add("FinishLog", {{"ChipNr", chipNr}, {"Zeit", minutes * Zeit::Minute}});
    };
    add({}, 3); // no card
    add(11, 33);
    add(11, 90);
    Cards[1] = {};
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->33 33>60:30 60:30>95 100>120");
}

// The log has three times of this runner. The one closest to his stored finish counts. If no finish
// is stored, the last one counts.
TEST_F(StempelZeiten, IgnoreTimesOfARunnerWhoPassesTheFinishDuringHisRun) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
    for (const int minutes : {20, 29, 45}) {
        Wk.Add("FinishLog",
               {{"ChipNr", 11}, {"StartNr", 5}, {"LNr", 1}, {"Zeit", minutes * Zeit::Minute}});
    }
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->29 29>60:30 60:30>95 100>120");
    Wk.Set("Teiln", Altdorf, {{"Ziel1", Zeit::Keine}});
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->45 45>60:30 60:30>95 100>120");
}

TEST_F(StempelZeiten, AreNotGivenToRunnersWhoDidNotStart) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Add("FinishLog", {{"ChipNr", 11}, {"Zeit", 33 * Zeit::Minute}});
    Wk.Set("Teiln", Altdorf, {{"NCKen1", 1}});
    EXPECT_TRUE(Check());
    EXPECT_EQ(Wk.Value("Teiln", Altdorf, "NCKen1"), 1);
}

TEST_F(StempelZeiten, OfACardUsedTwiceComeFromTheRowsOfEachLeg) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
    Wk.Set("TeilnSt", 3, {{"ChipNr", 11}});
    const auto add = [&](int chipNr, const QVariant& startNr, int lNr, int minutes) {
        Wk.Add("FinishLog", {{"ChipNr", chipNr},
                             {"StartNr", startNr},
                             {"LNr", lNr},
                             {"Zeit", minutes * Zeit::Minute}});
    };
    add(11, {}, 0, 2);
    add(11, 5, 1, 33);
    add(11, 5, 3, 96);
    add(22, 6, 2, 70); // another team's time
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->33 33>60:30 60:30>96 100>120");
}

// The finish times were stored in whole seconds. The new settings ask for tenths, which only the
// finish log has.
TEST_F(StempelZeiten, WithoutACardGetTheirTenthsFromTheFinishLog) {
    constexpr int Taken = 95 * Zeit::Minute + 40;
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    const TChipOptions former = Wk.Daten().ChipOptions;
    Wk.Daten().ChipOptions.WKCalcZeitFormat = SSMMSSZ;
    Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
    for (const auto& [lNr, zeit] : {std::pair(3, Taken), {4, Taken}}) {
        Wk.Add("FinishLog", {{"StartNr", 5}, {"LNr", lNr}, {"Zeit", zeit}});
    }
    EXPECT_TRUE(Check(former));
    EXPECT_EQ(Wk.Value("Teiln", Altdorf, "Ziel3"), Taken);
    EXPECT_EQ(Wk.Value("Teiln", Altdorf, "Ziel4"), 120 * Zeit::Minute); // corrected by hand
}

TEST_F(StempelZeiten, OfALegWithExtraRunnersComeFromTheOneWhoCounts) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
    for (const auto& [chipNr, lNr, minutes] : {std::tuple(44, 102, 28), {11, 101, 33}}) {
        Wk.Add(
            "FinishLog",
            {{"ChipNr", chipNr}, {"StartNr", 5}, {"LNr", lNr}, {"Zeit", minutes * Zeit::Minute}});
    }
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->33 33>60:30 60:30>95 100>120");
}

TEST_F(StempelZeiten, OfExtraRunnersComeFromTheFinishLog) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
    Wk.Add("TeilnSt", {{"StIdNr", Altdorf},
                       {"LNr", 101},
                       {"Xtra", true},
                       {"Name", "Kim"},
                       {"ChipNr", 44},
                       {"Ziel", 31 * Zeit::Minute}});
    int kims = 0;
    for (const auto& [chipNr, lNr, minutes] : {std::tuple(11, 1, 33), {44, 101, 31}}) {
        kims = Wk.Add(
            "FinishLog",
            {{"ChipNr", chipNr}, {"StartNr", 5}, {"LNr", lNr}, {"Zeit", minutes * Zeit::Minute}});
    }
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->31 31>60:30 60:30>95 100>120"); // Kim counts now
    Wk.Set("FinishLog", kims, {{"Zeit", 28 * Zeit::Minute}});
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->28 28>60:30 60:30>95 100>120");
}

// A damaged competition may have lost the team's class.
TEST_F(StempelZeiten, OfExtraRunnersAreKeptIfTheClassIsMissing) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("Teiln", Altdorf, {{"KatNr", 99}});
    const int xtra =
        Wk.Add("TeilnSt",
               {{"StIdNr", Altdorf}, {"LNr", 101}, {"Xtra", true}, {"Ziel", 31 * Zeit::Minute}});
    Cards[xtra] = {33 * Zeit::Minute};
    EXPECT_FALSE(Check());
}

TEST_F(StempelZeiten, ComeFromTheRadioControl) {
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    const auto add = [&](int lNr, int opTyp, int zeit) {
        Wk.Add("SpPunch", {{"StIdNr", Altdorf}, {"LNr", lNr}, {"opTyp", opTyp}, {"WKZeit", zeit}});
    };
    add(1, 0, 10 * Zeit::Minute);
    add(1, 9, 33 * Zeit::Minute);
    add(2, 9, Zeit::Keine);       // changes nothing
    add(3, 9, 50 * Zeit::Minute); // before his start
    add(3, 9, 94 * Zeit::Minute);
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->33 33>60:30 60:30>94 100>120");
}

TEST_F(StempelZeiten, IgnoreExtraRunnersWhoDoNotCount) {
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    for (const auto& [chipNr, minutes] : {std::pair(44, 28), {11, 33}}) {
        Wk.Add("SpPunch", {{"StIdNr", Altdorf},
                           {"LNr", 1},
                           {"opTyp", 9},
                           {"ChipNr", chipNr},
                           {"WKZeit", minutes * Zeit::Minute}});
    }
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->33 33>60:30 60:30>95 100>120");
}

TEST_F(StempelZeiten, AreRounded) {
    Wk.Daten().ChipOptions.WKCalcZeitFormat = SSMM;
    EXPECT_TRUE(Check());
    EXPECT_EQ(Times(Altdorf), "->30 30>60 60>95 100>120");
}

// Altdorf's first finish was typed; the card has another one.
TEST_F(StempelZeiten, TypedTimesAreKeptWhenTheSettingsChange) {
    const TChipOptions former = Wk.Daten().ChipOptions;
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    for (const auto& [chipNr, minutes] : {std::pair(11, 33), {22, 61}}) {
        Wk.Add("FinishLog", {{"ChipNr", chipNr}, {"Zeit", minutes * Zeit::Minute}});
    }
    TStempelZeiten zeiten(
        Wk.Daten(),
        [](int teilnSt, int, int ziel, bool) -> std::optional<TStempelZeiten::TCardZiel> {
            if (teilnSt == 1) return TStempelZeiten::TCardZiel{ziel, false, 29 * Zeit::Minute};
            if (teilnSt != 2) return std::nullopt;
            return TStempelZeiten::TCardZiel{ziel, false, 60 * Zeit::Minute + 30 * Zeit::Sekunde};
        },
        former);
    EXPECT_TRUE(zeiten.HasWrongZiele());
    zeiten.CorrectWrongZiele();
    EXPECT_EQ(Times(Altdorf), "->30 30>61 61>95 100>120");
}

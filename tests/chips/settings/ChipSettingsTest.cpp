#include "chips/settings/ChipSettings.h"

#include "chips/card/ChipSatz.h"
#include "chips/settings/QVDazeCfg.h"
#include "support/chips/Devices.h"
#include "support/data/Race.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr int Altdorf = 1;

class ChipSettings : public testing::Test {
protected:
    ChipSettings() {
        RegisterChipCallbacks();
        AddRace(Wk, "H21 AnzL=3 \n Altdorf 30 60 90");
        ChipDB.Open();
    }
    void StoreCard(int runner, const char* card) {
        TChipSatz chip(Wk.Daten(), runner);
        Wk.Daten().ChipSystem == TChipSystem::SportIdent ? chip.ReadFromSIKarte(SimCard(card))
                                                         : chip.ReadFromECard(SimCard(card));
        chip.WriteToDB(ChipDB, false);
    }
    void Edit(const std::function<void(TChipCfgBaseForm&)>& work, bool allowNullzeit = true) {
        InNextDialog([&](TZNForm* form) {
            auto& dialog = dynamic_cast<TChipCfgBaseForm&>(*form);
            work(dialog);
            Click(dialog.btn_OK);
        });
        Wk.Daten().EditChipOptions(nullptr, nullptr, allowNullzeit, false);
        Wk.Daten().ReadWKCfg();
    }
    static void Type(QWidget* edit, const char* text) {
        Click(edit);
        Press(edit, "Ctrl+A", "Backspace", text);
    }
    int Time(const char* field) { return Wk.Value("Teiln", Altdorf, field).toInt(); }

    Competition Wk = Competition::With();
    TKarteiTable ChipDB = Wk.Table("Chip");
};

} // namespace

TEST_F(ChipSettings, AnotherZeroTimeOrPrecisionChangesFinishesAndHandovers) {
    StoreCard(1, "100 day=0 finish=10:30:00.75");
    StoreCard(2, "200 day=0 31=10:40"); // no finish punch
    Edit([](TChipCfgBaseForm& dialog) {
        AnswerNextBox("Ja"); // allows changed results
        Type(dialog.fld_Nullzeit, "9:50:00");
        Press(&dialog, "Tab", "Down", "Tab", "Down");
    });
    const TChipOptions& options = Wk.Daten().ChipOptions;
    EXPECT_TRUE(options.ChipOptionsOK);
    EXPECT_EQ(options.WKDauerSI, WKDauerUeber24h);
    EXPECT_EQ(Time("Ziel1"), 40 * Zeit::Minute + 70);
    EXPECT_EQ(Time("Start2"), Time("Ziel1"));
    EXPECT_EQ(Time("Ziel2"), 70 * Zeit::Minute); // unchanged time of day
}

TEST_F(ChipSettings, AnotherYearAsksWhetherToKeepTheResults) {
    const QDate former = Wk.Daten().NzDatum.date();
    Edit([&](TChipCfgBaseForm& dialog) {
        dialog.fld_nzDatum->SetDate(former.addYears(1));
        AnswerNextBox("Nein");
        Click(dialog.btn_OK);
        EXPECT_TRUE(ShownBoxes().last().contains("3 Ergebnisse"));
        dialog.fld_nzDatum->SetDate(former.addDays(1));
    });
    EXPECT_EQ(Wk.Daten().NzDatum.date(), former.addDays(1));
}

// The race began on Saturday at 22:00, but was dated to Sunday. So a finish on Sunday at 0:30
// seemed to be before the start, and was stored a day early. The finish of leg 2 is right, because
// it was typed.
TEST_F(ChipSettings, CorrectsANightRaceDatedToTheNextMorning) {
    TQVWKDaten& wk = Wk.Daten();
    wk.NullZeit = 22 * Zeit::Stunde;
    wk.WriteWKCfg(0);
    StoreCard(1, "100 day=0 finish=00:30:00");
    StoreCard(2, "200 day=0 finish=01:00:00");
    const int ziel = 150 * Zeit::Minute, typed = 181 * Zeit::Minute;
    Wk.Set("Teiln", Altdorf, {{"Ziel1", ziel - Zeit::Tag}, {"Ziel2", typed}});
    wk.NzDatum = wk.NzDatum.addDays(-1);
    wk.WriteWKCfg(0);
    wk.CheckStempelZeiten();
    EXPECT_EQ(Time("Ziel1"), ziel);
    EXPECT_EQ(Time("Start2"), ziel);
    EXPECT_EQ(Time("Ziel2"), typed);
}

TEST_F(ChipSettings, ConsistentTimesAreNotRewritten) {
    StoreCard(1, "100 day=0 finish=10:30:00.75");
    Wk.Set("Teiln", Altdorf, {{"Start2", 29 * Zeit::Minute}});
    Edit([](TChipCfgBaseForm& dialog) { EXPECT_FALSE(dialog.fld_Nullzeit->isEnabled()); }, false);
    EXPECT_EQ(Time("Start2"), 29 * Zeit::Minute);
}

TEST_F(ChipSettings, FinishByRadioRequiresDefinedRadioControls) {
    InNextDialog([](TZNForm* form) {
        auto& dialog = dynamic_cast<TChipCfgBaseForm&>(*form);
        Click(dialog.rb_ZielFunk);
        Click(dialog.btn_OK);
    });
    AnswerNextBox("Enter");
    Wk.Daten().EditChipOptions(nullptr, nullptr, true, true);
    EXPECT_EQ(ShownBoxes().last(), "Bitte definieren Sie die Funkposten fuer Start und/oder Ziel!");
    EXPECT_EQ(Wk.Daten().ChipOptions.ZielpostenTyp, 1);
}

TEST_F(ChipSettings, AnotherDazeFinishCodeUpdatesStoredCards) {
    Wk.Daten().ChipSystem = TChipSystem::Daze;
    Wk.Daten().WriteWKCfg(0);
    Wk.Set("Teiln", Altdorf, {{"Ziel1", Zeit::Keine}});
    StoreCard(1, "77 day=-1 31=10:10 100=10:33 250=10:35");
    Edit([](TChipCfgBaseForm& form) {
        auto& dialog = dynamic_cast<TQVDazeCfgForm&>(form);
        Type(dialog.fld_ZielCodeNr[2], "300");
        Click(dialog.btn_OK);
        EXPECT_FALSE(AktWK()->ChipOptions.ChipOptionsOK);
        Type(dialog.fld_ZielCodeNr[2], "100");
    });
    EXPECT_THAT(Wk.Daten().ChipOptions.DazeZielCodeNr, ElementsAre(100, -1, -1));
    EXPECT_EQ(Time("Ziel1"), 33 * Zeit::Minute);
    EXPECT_EQ(Wk.Value("Chip", 1, "ChipZielP"), 100);
}

TEST_F(ChipSettings, TypedFinishesAreKept) {
    StoreCard(1, "100 day=0 finish=10:35:00"); // the typed finish is 10:30
    const auto ok = [](TChipCfgBaseForm&) {};
    Edit(ok);
    EXPECT_EQ(Time("Ziel1"), 30 * Zeit::Minute);
    Edit([](TChipCfgBaseForm& dialog) { dialog.fld_Genauigkeit->setCurrentIndex(1); });
    EXPECT_EQ(Time("Ziel1"), 30 * Zeit::Minute);
}

// Only the finish log has these times, no card.
TEST_F(ChipSettings, SwitchingBackToTenthsRestoresMeasuredTenths) {
    StoreCard(2, "200 day=0 31=10:40");
    Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
    for (const int lNr : {1, 2}) {
        const int zeit = lNr * 30 * Zeit::Minute + 40;
        Wk.Add("FinishLog", {{"StartNr", 5}, {"LNr", lNr}, {"Zeit", zeit}});
        Wk.Set("Teiln", Altdorf, {{Teiln::Ziel(lNr), zeit}});
    }
    for (const int tenths : {40, 0, 40}) {
        Edit([&](TChipCfgBaseForm& dialog) {
            dialog.fld_Genauigkeit->setCurrentIndex(tenths > 0 ? 1 : 0);
        });
        EXPECT_EQ(Time("Ziel1"), 30 * Zeit::Minute + tenths);
        EXPECT_EQ(Time("Ziel2"), 60 * Zeit::Minute + tenths);
    }
}

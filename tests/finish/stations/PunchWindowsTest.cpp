#include "finish/stations/QVRptZielSIStationen.h"
#include "finish/stations/QVRptZielSIStationenStempel.h"
#include "finish/stations/QVZielSIStationenAuswerten.h"
#include "support/finish/Relay.h"

using testing::ElementsAre;

namespace {

class PunchWindows : public RelayTest {
protected:
    PunchWindows() {
        Station.Mode = SIMode::Posten;
        Station.CodeNr = 31;
        Station.Punch(8000011, SimTime("10:05"), 0);
        Station.Punch(8000099, SimTime("10:06"), 0);
        Station.Punch(8000022, SimTime("10:40"), 0);
        Window = Open<TQVZielSIStationenAuswertenForm>();
    }

    QString Read() {
        Click(Window->miStempelLesen);
        TOLChipSIStationenAuslesenForm* const dialog = Window->SIStationenLeseForm;
        Click(dialog->btn_OK);
        Click(dialog->btn_Cancel);
        return dialog->pb_Status->StatusText();
    }
    QStringList Rows() const {
        const TZNGridView& view = *Window->tvWorkGridDB;
        QStringList rows;
        for (int i = 0; i < view.RowCount(); ++i) {
            rows += view.DisplayText(view.RecordAt(i), view.Column("WKZeit")) + ' ' +
                    view.DisplayText(view.RecordAt(i), view.Column("Name"));
        }
        return rows;
    }

    TSimStation Station;
    TQVZielSIStationenAuswertenForm* Window;
};

TEST_F(PunchWindows, AStationIsReadOnlyOnce) {
    EXPECT_EQ(Read(), "Anzahl Stempel Eingefuegt: 3 / Korrigiert: 0");
    Station.Punch(8000012, SimTime("10:41"), 0);
    EXPECT_EQ(Read(), "Anzahl Stempel Eingefuegt: 1 / Korrigiert: 3");
    EXPECT_THAT(Rows(), ElementsAre("10:05:00 A1", "10:06:00 --- Chip nicht gefunden",
                                    "10:40:00 B2", "10:41:00 A2"));
    EXPECT_EQ(Wk.Count("SIStation"), 2);
    EXPECT_EQ(Wk.Value("SIPunch", 1, "WKZeit"), 5 * Zeit::Minute);
}

TEST_F(PunchWindows, OldFirmwareAndCardReadersAreRejected) {
    Station.Firmware = "554";
    AnswerNextBox("OK");
    Read();
    EXPECT_TRUE(ShownBoxes().last().startsWith("SI-Firmware 5.54"));
    Station.Firmware = "555";
    Station.Mode = SIMode::Readout;
    AnswerNextBox("OK");
    Read();
    EXPECT_EQ(Wk.Count("SIStation") + Wk.Count("SIPunch"), 0);
    Station.Mode = SIMode::BeaconStart;
    Read();
    EXPECT_EQ(Wk.Count("SIPunch"), 3);
}

TEST_F(PunchWindows, PunchesOfAStationOrOfUnknownCardsCanBeDeleted) {
    Read();
    Wk.Add("SIPunch", {{"Boardnumber", 7}, {"ChipNr", 8000013}});
    Click(Window->miRefresh);
    Click(Window->miStempelLoeschen);
    EXPECT_FALSE(Window->miStempelLesen->isEnabled());
    Click(Window->btn_StempelLoeschen);
    EXPECT_EQ(Wk.Count("SIPunch"), 4);
    Click(Window->btn_AuswUnbekannt);
    EXPECT_EQ(Window->gb_Loeschen->Caption(), "Stempel loeschen  1/4");
    for (const char* answer : {"Enter", "Ja"}) {
        AnswerNextBox(answer);
        EXPECT_EQ(Wk.Count("SIPunch"), 4);
        Click(Window->btn_StempelLoeschen);
    }
    EXPECT_THAT(Rows(), ElementsAre("10:05:00 A1", "10:40:00 B2", " A3"));
    Click(Window->btn_AuswStation);
    AnswerNextBox("Ja");
    Click(Window->btn_StempelLoeschen);
    Click(Window->btn_Cancel);
    EXPECT_THAT(Rows(), ElementsAre(" A3"));
    EXPECT_TRUE(Window->miStempelLesen->isEnabled());
}

TEST_F(PunchWindows, ListsShowStationsAndKnownPunches) {
    Read();
    Wk.Set("SIPunch", 1, {{"WKZeit", 0}}); // with another zero time
    const QString number = Wk.Value("SIStation", 1, "Boardnumber").toString();
    EXPECT_THAT(NewLines(Open<TQVRptZielSIStationenStempelForm>()),
                ElementsAre("31 Posten 10:05:00 8000011 1 1 A1 A H21 10:00:00 " + number,
                            "31 Posten 10:40:00 8000022 2 2 B2 B H21 " + number,
                            "Anzahl Stempel: 3/3"));
    const QStringList stations = NewLines(Open<TQVRptZielSIStationenForm>());
    ASSERT_EQ(stations.size(), 2);
    EXPECT_TRUE(stations[0].startsWith("31 Posten " + number + " 3 "));
    EXPECT_EQ(stations[1], "Anzahl SI-Stationen: 1/1");
}

} // namespace

// Runners may have their cards read as a test before they start. This test creates a random race,
// and checks that such readings change no result. QV_RACE_SEED selects another race.
#include "finish/cards/CardLog.h"
#include "finish/cards/CardRecheck.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/recovery/CardInsertion.h"
#include "support/finish/Relay.h"

#include <random>

namespace {

constexpr int Teams = 6, RaceLegs = 3;
constexpr int Stop = 100; // minutes after the start; some runners are still out

struct TReading {
    int Minute;
    QString Card; // without the readout time
    bool IsTrial;
};

class TriedCards : public RelayTest {
protected:
    TriedCards() {
        InstallCardRecheck();
        QString race = "D21 AnzL=3 BahnNr1=1 BahnNr2=1 BahnNr3=1 NotStartZ13=80\n";
        for (int i = 0; i < Teams; ++i)
            race += QString("T%1 - - - StartNr=%2\n").arg(i).arg(i + 10);
        AddRace(Wk, race);
        for (int i = 0; i < Teams * RaceLegs; ++i) {
            Wk.Set("TeilnSt", FirstRunner + i,
                   {{"ChipNr", FirstChip + i}, {"Var", i % RaceLegs == 1 ? "B" : "A"}});
        }
        const char* const seed = std::getenv("QV_RACE_SEED");
        random_.seed(seed ? std::atoi(seed) : 1);
        for (int i = 0; i < Teams; ++i) RunTeam(i);
        std::ranges::stable_sort(readings_, {}, &TReading::Minute);
    }

    void Read(bool withTrials) {
        TCardTables db(Wk.Daten());
        for (const auto& [minute, text, isTrial] : readings_) {
            if (minute > Stop || (isTrial && !withTrials)) continue;
            TBaseControlCard card = SimCard(text);
            card.LeseZeit = QDateTime(QDate(2024, 5, 12), QTime(9, 0)).addSecs((minute + 60) * 60);
            TChipSatz read = ToChipSatz(Wk.Daten(), card);
            read.IdNr = ProcessReadCard(db, read, {}).IdNr;
            log_.push_back(read);
        }
    }
    // Returns each team's results up to its first runner without a finish. Later runners may only
    // have tested their cards.
    QStringList Results() const {
        QStringList results;
        for (int team = B + 1; team <= B + Teams; ++team) {
            const QStringList legs = Legs(team, RaceLegs).split(' ');
            const auto out = std::ranges::find_if(legs, [](auto& leg) { return leg == "-"; });
            results += legs.mid(0, out - legs.begin() + 1).join(' ');
        }
        return results;
    }
    void Forget() {
        for (const char* name : {"Chip", "Teiln"}) {
            TKarteiTable table = Wk.Table(name);
            for (table.Open(); !table.Eof();) {
                if (QLatin1String(name) == "Chip") {
                    table.Delete();
                    continue;
                }
                table.Edit();
                for (int leg = 1; leg <= RaceLegs; ++leg) {
                    table.FieldByName(Teiln::Ziel(leg)).SetValue(Zeit::Keine);
                    table.FieldByName(Teiln::NCKen(leg)).SetValue(0);
                    table.FieldByName(Teiln::Start(leg + 1)).SetValue(Zeit::Keine);
                }
                table.Post();
                table.Next();
            }
        }
        log_.clear();
    }

    static constexpr int FirstRunner = 7, FirstChip = 8000101;
    std::vector<TChipSatz> log_;

private:
    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }
    static QString Clock(int minute) {
        return QTime(9, 0).addSecs((minute + 60) * 60).toString("HH:mm");
    }

    void RunTeam(int team) {
        int start = 0;
        for (int leg = 0; leg < RaceLegs; ++leg) {
            const QString chip = QString::number(FirstChip + team * RaceLegs + leg) + " day=0";
            for (int tries = Number(0, 2); tries > 0; --tries) {
                const int minute = Number(-30, start - 1);
                const bool hasPunch = Number(0, 1) == 1;
                readings_.push_back(
                    {minute, chip + (hasPunch ? " 31=" + Clock(minute - 1) : QString()), true});
            }
            const int finish = start + Number(20, 45);
            QString card = chip + " 31=" + Clock(start + 5);
            if (Number(1, 5) > 1) card += (leg == 1 ? " 42=" : " 32=") + Clock(start + 10);
            card += " 33=" + Clock(start + 15) + " finish=" + Clock(finish);
            readings_.push_back({finish + 1, card, false});
            start = leg == 1 ? std::min(finish, 80) : finish;
        }
    }

    std::mt19937 random_;
    std::vector<TReading> readings_;
};

} // namespace

TEST_F(TriedCards, ChangeNoResults) {
    Read(false);
    const QStringList expected = Results();
    Forget();
    Read(true);
    EXPECT_EQ(Results(), expected);

    // The first runner gets another card number. The log still has the cards with his former
    // number.
    Wk.Set("TeilnSt", FirstRunner, {{"ChipNr", 8999999}});
    const QString results = Results().join(", ");
    const int reserve = ReserveTeams();
    TCardTables db(Wk.Daten());
    for (const TInsertMode mode : {TInsertMode::InsertOnly, TInsertMode::InsertUpdate}) {
        for (const TChipSatz& card : log_) {
            InsertLoggedCard(db, card,
                             {.Mode = mode, .KeepsAssignment = true, .GuessesRunner = true});
        }
        EXPECT_EQ(Results().join(", "), results) << int(mode);
    }
    std::vector<int> runners(Teams * RaceLegs);
    std::iota(runners.begin(), runners.end(), FirstRunner);
    db.Refresh();
    EXPECT_EQ(CorrectResultsFromCards(db, runners).size(), 0u);
    EXPECT_EQ(ReserveTeams(), reserve);
}

// Simulates a relay whose runners finish in dense groups. One PC takes the times. Another one has
// the station, the cards and a clock that is 50 s fast. Two runners forget to punch, one passes the
// finish during his run, and one tests his card there. Officials do only what the readout tells
// them. QV_GROUPS sets the number of races.
#include "finish/cards/CardIntake.h"
#include "finish/checks/FinishCheck.h"
#include "finish/readout/CardLines.h"
#include "finish/timing/log/FinishLog.h"
#include "support/chips/SimCard.h"
#include "support/data/Race.h"
#include "support/data/TimeZone.h"

#include <random>

namespace {

// With 16 teams in groups of 8, each leg has two dense groups.
constexpr int Teams = 16, Legs = 2, Together = 8;
constexpr int Ahead = 50;

struct TRunner {
    int Team, Leg, ChipNr;
    double Line, Read; // seconds after the start
};

// The base class sets the time zone before the members are initialized, so begin_ is already taken
// in that zone.
class TDenseRace : TTimeZone {
public:
    explicit TDenseRace(unsigned seed) : TTimeZone(OfAfternoon()), random_(seed) {
        SetUp();
        // Tells the second PC that its clock shows 50 s when the first one shows 0.
        helper_.Clock.UpdateDifference(At(Ahead), At(0));
        std::vector<int> order(Teams);
        std::iota(order.begin(), order.end(), 1);
        for (int leg = 1; leg <= Legs; ++leg) {
            std::ranges::shuffle(order, random_);
            double line = 2000 * leg;
            for (int i = 0; i < Teams; ++i) {
                // The first runner of a group comes 200 s after the one before, the others 0.5 to
                // 3 s apart.
                line += i % Together == 0 ? 200 : Between(.5, 3);
                // Team 7 on leg 2 gets card 8000072. SetUp() must give the same numbers to the
                // runners in the tables.
                runners_.push_back({order[std::size_t(i)], leg,
                                    8000000 + 10 * order[std::size_t(i)] + leg, line,
                                    line + Between(200, 500)});
            }
        }
        // A second loop is needed because the events keep references to the runners, and these
        // would dangle if the vector still grew.
        for (const TRunner& runner : runners_) AddRunner(runner);
        const TRunner &passing = runners_[3], &trying = runners_.back();
        // The fourth finisher of leg 1 punches 700 s too early, in the middle of his run.
        AddEvent(passing.Line - 700, [&] { Punch(passing); });
        // The last finisher of leg 2 tries his card just after the first runner of leg 1 has come
        // in, long before his own finish.
        AddEvent(runners_.front().Line + 1, [&] { Punch(trying); });
    }

    // The map delivers the events in order of time, whatever order they were added in. The clock
    // must be set before each event, since the actions read it.
    void Run() {
        for (const auto& [at, happens] : events_) {
            now_ = at;
            happens();
        }
    }

    void CompareResults() {
        for (const TRunner& runner : runners_) {
            // Results are in whole seconds with the fraction cut off, so a line time of 2203.7
            // counts as 2203.
            const int ziel = int(runner.Line) * Zeit::Sekunde;
            EXPECT_EQ(wk_.Value("Teiln", runner.Team, Teiln::Ziel(runner.Leg)), ziel)
                << runner.Team << '-' << runner.Leg;
        }
    }
    int Asked = 0;

private:
    double Between(double from, double to) {
        return std::uniform_real_distribution(from, to)(random_);
    }
    QDateTime At(double second) const { return begin_.addMSecs(qRound64(second * 1000)); }
    void AddEvent(double at, std::function<void()> happens) {
        events_.emplace(at, std::move(happens));
    }

    void SetUp() {
        wk_.Daten().NzDatum = begin_.date().startOfDay();
        // The zero time is in hundredths of a second, hence the division of the milliseconds by
        // 10.
        wk_.Daten().NullZeit = begin_.time().msecsSinceStartOfDay() / 10;
        wk_.Daten().ChipSystem = TChipSystem::SportIdent;
        wk_.Daten().ChipOptions.PunchZielzeit = false;
        wk_.Daten().WriteWKCfg(0);
        QString race = "H21 AnzL=2 BahnNr1=1 BahnNr2=1";
        for (int team = 1; team <= Teams; ++team) race += QString("\nT%1 - - StartNr=%1").arg(team);
        AddRace(wk_, race);
        wk_.Add("BahnTeil", {{"BahnNr", 1}, {"TbNr", 1}, {"Var", "A"}, {"CodeNr1", 31}});
        for (int i = 0; i < Teams * Legs; ++i) {
            // For i = 13 this gives team 7 and leg 2, thus 8000072 as in the constructor.
            const int chipNr = 8000000 + 10 * (i / Legs + 1) + i % Legs + 1;
            wk_.Set("TeilnSt", i + 1, {{"ChipNr", chipNr}, {"Var", "A"}});
        }
        // Both logs were created with the members, before the race was set up, so they have to
        // load it now.
        beam_.Reload();
        helper_.Reload();
    }

    void AddRunner(const TRunner& runner) {
        AddEvent(runner.Line, [&] {
            // The beam measures hundredths of a second but knows no runner.
            beam_.AppendFinishLog({int(runner.Line * 100), LogFlag::Device, -1, -1, At(now_)});
        });
        // Forgetting the punch affects one team, and so one runner on each leg.
        const bool forgets = runner.Team == 5;
        if (!forgets) {
            // Runners queue at the station: each punches 4 to 6 s after the line, but at least 0.7
            // s after the one before. In a dense group the delay can therefore grow from runner to
            // runner.
            lastPunch_ = std::max(runner.Line + Between(4, 6), lastPunch_ + Between(.7, 1.5));
            AddEvent(lastPunch_, [&] { Punch(runner); });
        }
        AddEvent(runner.Read, [&] { Read(runner); });
    }

    void Punch(const TRunner& runner) {
        const QDateTime moment = At(now_);
        // The punch has the true time of day, while its folder time comes from the clock that is
        // 50 s ahead.
        helper_.MergeChipPunch({runner.ChipNr, 10, WochenTag(moment.date()),
                                moment.time().msecsSinceStartOfDay() / 10, false,
                                helper_.Clock.ToFolderTime(moment.addSecs(Ahead))});
    }

    void Read(const TRunner& runner) {
        // Compares before the card is stored, while the check still depends on the times and
        // punches alone.
        CompareMissing();
        const auto clock = [&](double at) { return At(at).toString("HH:mm:ss"); };
        // The card has its finish punch 5 s after the line, even for runners whose punch never
        // reached the PC.
        TBaseControlCard read = SimCard(QString("%1 day=%2 31=%3 finish=%4")
                                            .arg(runner.ChipNr)
                                            .arg(WochenTag(begin_.date()))
                                            .arg(clock(runner.Line - 600), clock(runner.Line + 5)));
        read.LeseZeit = At(now_);
        TChipSatz card(wk_.Daten());
        card.ReadFromSIKarte(read);
        TCardTables db(wk_.Daten());
        const TStoredCard stored = ProcessReadCard(db, card, {});
        db.LocateOrThrow(stored.IdNr);
        const TTimeWarnings doubts = TimeWarnings(stored, db, {.Ziel = db.Ziel().Wert});
        // A warning about the time is the only reason to ask. Without one, a wrong time would
        // remain and CompareResults() would find it.
        if (!doubts.Short.isEmpty()) Ask(runner);
    }

    // Simulates an official who asks the runner whom he followed into the finish, and then gives
    // him the right time.
    void Ask(const TRunner& runner) {
        ++Asked;
        // Loads the log again before searching it, because the times were appended through the
        // other PC's log.
        helper_.Reload();
        for (const auto& [idNr, row] : helper_.Rows()) {
            if (row.Zeit != int(runner.Line * 100) || !row.IsMeasured()) continue;
            // Passes a copy of the row and leaves the loop at once, since assigning may change the
            // rows being iterated.
            EXPECT_TRUE(helper_.Assign(TLogRow(row), runner.Team, runner.Leg));
            return;
        }
    }

    void CompareMissing() {
        const TZielSnapshot snapshot(wk_.Daten(), 0);
        const TFinishCheck check(wk_.Daten(), snapshot, At(now_));
        for (const TRunner& runner : runners_) {
            // Runners are numbered through the teams, so team 7 on leg 2 is number 14.
            const TZielLaeufer* const laeufer =
                snapshot.FindLaeufer((runner.Team - 1) * Legs + runner.Leg);
            const TFinishIssue mangel = check.IssueOf(*laeufer);
            const double start = runner.Leg == 1 ? 0 : LineOfMate(runner);
            // If the previous runner finished unnoticed, the next one isn't known to have started.
            const bool isOut = start < now_ && now_ < runner.Line;
            const bool isListed =
                mangel == TFinishIssue::Missing || mangel == TFinishIssue::NotStarted;
            // Everyone who is still out must be listed. Between the line and the readout both
            // answers are accepted, but after the readout a runner must not be listed any more.
            EXPECT_TRUE(isListed || !isOut) << runner.Team << '-' << runner.Leg << " at " << now_;
            if (runner.Read < now_) {
                EXPECT_FALSE(isListed) << runner.Team << '-' << runner.Leg << " at " << now_;
            }
        }
    }
    // Valid for leg 2 only, as nobody runs before leg 1 and the search would then find no element.
    double LineOfMate(const TRunner& runner) const {
        return std::ranges::find_if(runners_,
                                    [&](const TRunner& mate) {
                                        return mate.Team == runner.Team &&
                                               mate.Leg == runner.Leg - 1;
                                    })
            ->Line;
    }

    std::mt19937 random_;
    // Three hours are enough to put the whole race into the past: the last card is read less than
    // 5000 s after the start.
    const QDateTime begin_ = QDateTime::currentDateTime().addSecs(-3 * 3600);
    double now_ = 0, lastPunch_ = 0;
    std::vector<TRunner> runners_;
    std::multimap<double, std::function<void()>> events_; // by time in seconds
    // Must be declared before the two logs, which are built on its data. Both logs share this
    // competition, as two PCs would.
    Competition wk_ = Competition::With();
    TFinishLog beam_{wk_.Daten()}, helper_{wk_.Daten()};
};

} // namespace

TEST(DenseFinish, HasCorrectTimesIfOfficialsFollowTheProgramsAdvice) {
    // Runs at least two races. The seed is traced, so a failing race can be repeated exactly.
    for (int seed = 1; seed <= std::max(2, qEnvironmentVariableIntValue("QV_GROUPS")); ++seed) {
        SCOPED_TRACE(seed);
        TDenseRace race(static_cast<unsigned>(seed));
        race.Run();
        race.CompareResults();
        EXPECT_LT(race.Asked, Teams); // with the clocks uncorrected, nearly all would be asked
    }
}

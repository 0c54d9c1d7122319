// Simulates a random finish line. Runners cross it, trigger the beam once, twice or not, and punch
// soon, late or never, while a helper on another PC corrects numbers. Half an hour later all return
// with the same card, on leg 3 or for another class. A third of the cards has been read by then.
// QV_LINES sets the number of lines, QV_LINE_SEED selects others.
#include "finish/timing/log/FinishLog.h"
#include "support/data/Race.h"
#include "support/engine/SecondProcess.h"

#include <random>

namespace {

constexpr int People = 25;
constexpr int Runners = 2 * People; // all run twice
constexpr double Break = 1800;      // seconds between the runs
constexpr int FirstPairs = 5;
constexpr double Alone = 15; // seconds to all other times and punches

// A time or punch, in seconds. Some times reach the PC after their punches.
struct TSeen {
    double At;
    double Comes;
    int Runner; // -1 if it isn't a runner
    bool IsPunch;
};

struct TCrossing {
    double Line = 0;
    std::optional<double> Punch = {};
    int Triggers = 1;
};

int ToZeit(double seconds) {
    return 30 * Zeit::Minute + qRound(seconds * 100);
}

struct TRun {
    int StartNr, LNr;
    bool operator==(const TRun&) const = default;
};

TRun RunOf(int runner) {
    if (runner < People) return {runner + 1, 1};
    const bool isForOtherTeam = runner % 2;
    return isForOtherTeam ? TRun{runner + 1, 1} : TRun{runner - People + 1, 3};
}

bool IsCardRead(int runner) {
    return runner % People % 3 == 0;
}

// Assigns one of the newest times to its runner if it has none or the wrong one.
const TPeerAction correctNumber("correctNumber", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    static std::optional<TFinishLog> log;
    static TQVWKDaten wk;
    if (!log) {
        InitDBEngine();
        wk.aktWKVerz = QString::fromStdString(arguments[0]);
        log.emplace(wk);
    }
    std::map<int, TRun> runs; // by time
    for (std::size_t i = 1; i + 1 < arguments.size(); i += 2) {
        runs[std::stoi(arguments[i])] = RunOf(std::stoi(arguments[i + 1]));
    }
    log->Reload();
    for (auto entry = log->Rows().rbegin(); entry != log->Rows().rend(); ++entry) {
        const TLogRow row = entry->second;
        const auto truth = runs.find(row.Zeit);
        if (truth == runs.end() || truth->second == TRun{row.StartNr, row.LNr}) continue;
        const auto [startNr, lNr] = truth->second;
        return std::string(log->Assign(row, startNr, lNr) ? "corrected" : "changed meanwhile");
    }
    return std::string("nothing");
});

class TFinishLine {
public:
    explicit TFinishLine(unsigned seed) : random_(seed) {
        double moment = 0;
        for (TCrossing& crossing : crossings_) {
            moment +=
                Chance(0.1) ? Between(0, 1) : 1 + std::exponential_distribution(1 / 20.0)(random_);
            const int runner = static_cast<int>(&crossing - crossings_.data());
            if (runner == People) moment += Break;
            crossing.Line = moment;
            crossing.Triggers = Chance(0.1) ? 2 : Chance(0.03) ? 0 : 1;
            const double way = Chance(0.05) ? Between(15, 200) : Between(3, 8);
            if (!Chance(0.05)) crossing.Punch = moment + way;
            // Some times arrive 12 seconds late, after their punches. The program can match these
            // only after it has matched a few others, so the first times are never late.
            const double late = runner >= FirstPairs && Chance(0.05) ? 12 : 0;
            for (int i = 0; i < crossing.Triggers; ++i) {
                Add(moment + i * Between(0.2, 1), runner, false, late);
            }
            if (crossing.Punch) Add(*crossing.Punch, runner, true);
            if (Chance(0.03)) Add(moment + Between(0, 20), -1, false);
        }
        std::ranges::stable_sort(Events, {}, &TSeen::Comes);
    }

    bool Chance(double chance) { return Between(0, 1) < chance; }
    const TCrossing& Of(int runner) const { return crossings_[static_cast<std::size_t>(runner)]; }
    // The runner crossed and punched normally, and nobody was near.
    bool IsAlone(int runner) const {
        const TCrossing& own = Of(runner);
        if (!own.Punch || own.Triggers != 1 || *own.Punch - own.Line > Alone) return false;
        return std::ranges::none_of(Events, [&](const TSeen& event) {
            return event.Runner != runner && event.At > own.Line - Alone &&
                   event.At < *own.Punch + Alone;
        });
    }

    std::vector<TSeen> Events;

private:
    double Between(double from, double to) {
        return std::uniform_real_distribution(from, to)(random_);
    }
    void Add(double at, int runner, bool isPunch, double late = 0) {
        Events.push_back({at, at + late, runner, isPunch});
    }

    std::mt19937 random_;
    std::array<TCrossing, Runners> crossings_;
};

int FinishOf(double seconds) {
    return ToZeit(seconds) / Zeit::Sekunde * Zeit::Sekunde;
}

// The finish station is behind the line.
int CardFinish(const TCrossing& crossing) {
    return FinishOf(crossing.Line + 9);
}

int Setting(const char* name, int usual) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

} // namespace

TEST(FinishLine, ARunnerWhoFinishesAloneGetsHisOwnTime) {
    const int first = Setting("QV_LINE_SEED", 1);
    int alone = 0, corrected = 0;
    for (int seed = first; seed < first + Setting("QV_LINES", 2); ++seed) {
        SCOPED_TRACE(seed);
        Competition wk = Competition::With();
        QString race = "H21 AnzL=3";
        for (int i = 1; i <= People; ++i) race += QString("\nT%1 - - - StartNr=%1").arg(i);
        race += "\nD21 AnzL=1";
        for (int i = People + 1; i <= Runners; ++i) race += QString("\nT%1 - StartNr=%1").arg(i);
        AddRace(wk, race);
        for (int i = 0; i < Runners; ++i) {
            const auto [startNr, lNr] = RunOf(i);
            const int runner = wk.Find("TeilnSt", "Name", QString("T%1%2").arg(startNr).arg(lNr));
            wk.Set("TeilnSt", runner, {{"ChipNr", 1000 + i % People}});
        }

        TFinishLine line(static_cast<unsigned>(seed));
        TFinishLog log(wk.Daten());
        TSecondProcess helper;
        bool areCardsRead = false;
        const QDateTime begin = QDateTime::currentDateTime().addSecs(-3 * 3600);
        TPeerArguments truth{wk.Verz().toStdString()}; // the runners who have crossed so far
        wk.Set("Kat", 2, {{"StartZ1", ToZeit(line.Of(People).Line - Break / 2)}});
        const auto readCards = [&] {
            for (int i = 0; i < People; ++i) {
                if (!IsCardRead(i)) continue;
                const int handover = ToZeit(line.Of(i).Line + Break / 2);
                wk.Set(
                    "Teiln", i + 1,
                    {{"Ziel1", CardFinish(line.Of(i))}, {"Ziel2", handover}, {"Start3", handover}});
            }
        };
        for (const TSeen& event : line.Events) {
            const QDateTime moment = begin.addMSecs(qRound64(event.Comes * 1000));
            if (event.Runner >= People && !std::exchange(areCardsRead, true)) readCards();
            if (event.IsPunch) {
                log.MergeChipPunch({1000 + event.Runner % People, 10, 0,
                                    10 * Zeit::Stunde + ToZeit(event.At), false, moment});
            } else {
                log.AppendFinishLog({ToZeit(event.At), LogFlag::Device, -1, -1, moment});
            }
            if (!event.IsPunch && event.Runner >= 0 && event.At == line.Of(event.Runner).Line) {
                truth.push_back(std::to_string(ToZeit(event.At)));
                truth.push_back(std::to_string(event.Runner));
            }
            if (line.Chance(0.1)) corrected += helper.Call("correctNumber", truth) == "corrected";
        }
        for (int i = 0; i < Runners; ++i) {
            const auto [startNr, lNr] = RunOf(i);
            // The same card is used on legs 1 and 3. If the runner of leg 1 has neither punched nor
            // had his card read, the program takes the punch of leg 3 for his.
            const bool isKnown = lNr == 1 || IsCardRead(i) || line.Of(i - People).Punch;
            if (!line.IsAlone(i) || !isKnown) continue;
            ++alone;
            const bool isOfCard = i < People && IsCardRead(i);
            EXPECT_EQ(wk.Value("Teiln", startNr, Teiln::Ziel(lNr)),
                      isOfCard ? CardFinish(line.Of(i)) : FinishOf(line.Of(i).Line))
                << "runner " << i << " at " << line.Of(i).Line;
        }
    }
    EXPECT_GT(alone, 5);
    EXPECT_GT(corrected, 5);
}

// A random finish line: runners cross it, trigger the beam once, twice or not, and punch behind it
// soon, late or never, while a helper on another PC corrects numbers. A plain list knows who
// crossed when. QV_LINES asks for so many lines instead of two, QV_LINE_SEED for other ones.
#include "data/rules/LegResult.h"
#include "finish/timing/log/FinishLog.h"
#include "support/data/Race.h"
#include "support/engine/SecondProcess.h"

#include <random>

namespace {

constexpr int Runners = 50;
constexpr int FirstPairs = 5;
constexpr double Alone = 15; // seconds to all other times and punches

// What the beam or the station sees, in seconds. Some times come to the PC behind their punches.
struct TSeen {
    double At;
    double Comes;
    int Runner; // -1: nobody's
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

// Looks at the newest times, and gives one that is nobody's or somebody else's to whom it belongs.
const TPeerAction correctNumber("correctNumber", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    static std::optional<TFinishLog> log;
    static TQVWKDaten wk;
    if (!log) {
        InitDBEngine();
        wk.aktWKVerz = QString::fromStdString(arguments[0]);
        log.emplace(wk);
    }
    std::map<int, int> startNrs; // by time
    for (std::size_t i = 1; i + 1 < arguments.size(); i += 2) {
        startNrs[std::stoi(arguments[i])] = std::stoi(arguments[i + 1]);
    }
    log->Reload();
    for (auto entry = log->Rows().rbegin(); entry != log->Rows().rend(); ++entry) {
        const TLogRow row = entry->second;
        const auto truth = startNrs.find(row.Zeit);
        if (truth == startNrs.end() || truth->second == row.StartNr) continue;
        return std::string(log->Assign(row, truth->second, 1) ? "corrected" : "changed meanwhile");
    }
    return std::string("nothing");
});

class TFinishLine {
public:
    explicit TFinishLine(unsigned seed) : random_(seed) {
        double now = 0;
        for (TCrossing& crossing : crossings_) {
            now +=
                Chance(0.1) ? Between(0, 1) : 1 + std::exponential_distribution(1 / 20.0)(random_);
            crossing.Line = now;
            crossing.Triggers = Chance(0.1) ? 2 : Chance(0.03) ? 0 : 1;
            const double way = Chance(0.05) ? Between(15, 200) : Between(3, 8);
            if (!Chance(0.05)) crossing.Punch = now + way;
            const int runner = static_cast<int>(&crossing - crossings_.data());
            // Until there are pairs only the moments of arrival tell whose a time is.
            const double late = runner >= FirstPairs && Chance(0.05) ? 12 : 0;
            for (int i = 0; i < crossing.Triggers; ++i) {
                Add(now + i * Between(0.2, 1), runner, false, late);
            }
            if (crossing.Punch) Add(*crossing.Punch, runner, true);
            if (Chance(0.03)) Add(now + Between(0, 20), -1, false);
        }
        std::ranges::stable_sort(Events, {}, &TSeen::Comes);
    }

    bool Chance(double chance) { return Between(0, 1) < chance; }
    const TCrossing& Of(int runner) const { return crossings_[static_cast<std::size_t>(runner)]; }
    // He crossed, took the usual way and punched, and nobody was near.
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

int Setting(const char* name, int usual) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

} // namespace

TEST(FinishLine, WhoeverIsAloneHasHisOwnTime) {
    const int first = Setting("QV_LINE_SEED", 1);
    int alone = 0, corrected = 0;
    for (int seed = first; seed < first + Setting("QV_LINES", 2); ++seed) {
        SCOPED_TRACE(seed);
        Competition wk = Competition::With();
        QString race = "H21 AnzL=1";
        for (int i = 1; i <= Runners; ++i) race += QString("\nT%1 - StartNr=%1").arg(i);
        AddRace(wk, race);
        for (int i = 1; i <= Runners; ++i) wk.Set("TeilnSt", i, {{"ChipNr", 1000 + i}});

        TFinishLine line(static_cast<unsigned>(seed));
        TFinishLog log(wk.Daten());
        TSecondProcess helper;
        const QDateTime begin = QDateTime::currentDateTime().addSecs(-3 * 3600);
        TPeerArguments truth{wk.Verz().toStdString()}; // as far as anybody has crossed
        for (const TSeen& event : line.Events) {
            const QDateTime moment = begin.addMSecs(qRound64(event.Comes * 1000));
            if (event.IsPunch) {
                log.MergeChipPunch({1001 + event.Runner, 10, 0,
                                    10 * Zeit::Stunde + ToZeit(event.At), false, moment});
            } else {
                log.AppendFinishLog({ToZeit(event.At), LogFlag::Device, -1, -1, moment});
            }
            if (!event.IsPunch && event.Runner >= 0 && event.At == line.Of(event.Runner).Line) {
                truth.push_back(std::to_string(ToZeit(event.At)));
                truth.push_back(std::to_string(event.Runner + 1));
            }
            if (line.Chance(0.1)) corrected += helper.Call("correctNumber", truth) == "corrected";
        }
        for (int i = 0; i < Runners; ++i) {
            if (!line.IsAlone(i)) continue;
            ++alone;
            EXPECT_EQ(wk.Value("Teiln", i + 1, "Ziel1"),
                      CutZeit(ToZeit(line.Of(i).Line), wk.Daten().ChipOptions.WKCalcZeitFormat))
                << "runner " << i + 1 << " at " << line.Of(i).Line;
        }
    }
    EXPECT_GT(alone, 5);
    EXPECT_GT(corrected, 5);
}

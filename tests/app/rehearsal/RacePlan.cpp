#include "RacePlan.h"

#include <algorithm>
#include <climits>
#include <random>

namespace {

constexpr int Minute = 60;
constexpr int FastestLeg = 20 * Minute, SlowestLeg = 40 * Minute;
constexpr int FirstChipNr = 8'100'000;
constexpr int FirstGroup = 11, GroupGap = 5;     // teams whose first runners finish close together
constexpr int TiedTeam = 5;                      // has the same total time as the team before
constexpr int FirstAstray = 3, AstrayEvery = 41; // teams with a runner on a wrong forking

// Each part of the course has a variant for each leg, and ends with these common controls.
const std::vector<int> Parts[]{
    {40},
    {TRacePlan::RadioControl},
    {TRacePlan::FailingControl, TRacePlan::PrewarningControl},
};

std::vector<int> Controls(int part, int variant) {
    const int first = 110 + (variant * int(std::size(Parts)) + part) * 10;
    std::vector<int> codes{first, first + 1, first + 2, first + 3};
    codes.insert(codes.end(), Parts[part].begin(), Parts[part].end());
    return codes;
}

constexpr int At(int hour, int minute) {
    return (hour * 60 + minute) * Minute;
}

// Teams are strong or weak on all legs, so that some miss every handover.
//
// The first group finishes leg 1 within a minute. The simulation is faster than the race, so some
// of these times seem to arrive late. If a time were over a minute late, the program would assume
// that a clock was set.
int LegTime(int team, int leg, int legs) {
    if (team == TiedTeam) return LegTime(team - 1, legs - 1 - leg, legs);
    if (team < FirstGroup && leg == 0) return FastestLeg + team * GroupGap;
    constexpr int Span = SlowestLeg - FastestLeg;
    std::mt19937 luck(team);
    const auto form = luck() % (Span * 3 / 4);
    luck.discard(leg);
    return FastestLeg + static_cast<int>(form + luck() % (Span / 4));
}

} // namespace

int TPlanTeam::TimeAfter(int legs) const {
    int sum = 0;
    for (int leg = 0; leg < legs; ++leg) sum += Runners[leg].Time();
    return sum;
}

bool TPlanTeam::IsClassifiedAfter(int legs) const {
    return std::none_of(Runners.begin(), Runners.begin() + legs,
                        [](const TPlanRunner& runner) { return runner.IsMispunched; });
}

QString ClockText(int seconds) {
    return QString::asprintf("%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

QString DurationText(int seconds) {
    if (seconds >= 3600) return ClockText(seconds);
    return QString::asprintf("%d:%02d", seconds / 60, seconds % 60);
}

TRacePlan::TRacePlan(int teams, int legs)
    : Forkings{{"ABC", "BCD", "CDA", "DAB"},
               {"CAA", "DBB", "ADC", "BCD"},
               {"DDB", "ACA", "BAD", "CBC"}},
      Legs(legs),
      Classes{
          {"Herren", At(10, 0), {0, At(10, 33), At(11, 5), At(11, 38)}},
          {"Damen", At(10, 10), {0, At(10, 46), At(11, 19), At(12, 25)}, At(12, 0), 20 * Minute}} {
    for (int leg = 4; leg < Legs; ++leg) InsertLeg();
    const QStringList places{"Aubrück", "Birkenau", "Erlenmoos", "Föhrental", "Lindach"};
    const int clubs = std::max<int>(places.size(), teams / 8);
    for (int i = 0; i < teams; ++i) {
        const int club = i % clubs;
        TPlanTeam team{.Club = places[club % places.size()] + '-' + QChar('A' + club / 5 / 26) +
                               QChar('a' + club / 5 % 26),
                       .Number = i / clubs + 1,
                       .Class = i % 4 == 3 ? RestartClass : MassRestartClass,
                       .Runners = std::vector<TPlanRunner>(Legs)};
        for (int leg = 0; leg < Legs; ++leg) {
            team.Runners[leg].Name = QString("Läufer%1%2").arg(i).arg(QChar('a' + leg));
            team.Runners[leg].ChipNr = FirstChipNr + i * Legs + leg;
        }
        Teams.push_back(team);
    }
}

// Inserts a leg before the last one. The last leg keeps its kind of start, which differs by class.
void TRacePlan::InsertLeg() {
    constexpr int Longer = 33 * Minute;
    for (QStringList& legs : Forkings) {
        legs +=
            QString(std::size(Parts), QChar(u'A' + ushort(legs.size()))); // a variant for each leg
    }
    for (TPlanClass& kat : Classes) {
        std::vector<int>& starts = kat.MassRestart;
        starts.insert(starts.end() - 1, starts.end()[-2] + Longer);
        starts.back() += Longer;
        if (kat.Restart) kat.Restart += Longer;
    }
}

// --- Files ---

QByteArray TRacePlan::ClassesXml() const {
    QString xml = "<?xml version='1.0' encoding='UTF-8'?>\n<ClassList iofVersion='3.0'>\n";
    for (int id = 0; const TPlanClass& kat : Classes) {
        xml += QString("<Class><Id>%1</Id><Name>%2</Name><ShortName>%2</ShortName>%3</Class>\n")
                   .arg(++id)
                   .arg(kat.Name, QString("<Leg/>").repeated(Legs));
    }
    return (xml + "</ClassList>\n").toUtf8();
}

QByteArray TRacePlan::EntriesXml() const {
    QString xml = "<?xml version='1.0' encoding='UTF-8'?>\n<EntryList iofVersion='3.0'>\n";
    for (const TPlanTeam& team : Teams) {
        xml += QString("<TeamEntry><Name>%1</Name><Organisation><Name>%2</Name></Organisation>\n")
                   .arg(team.Number)
                   .arg(team.Club);
        for (int leg = 0; const TPlanRunner& runner : team.Runners) {
            xml += QString("<TeamEntryPerson><Person><Name><Family>%1</Family><Given>Kim</Given>"
                           "</Name></Person><Leg>%2</Leg><ControlCard>%3</ControlCard>"
                           "</TeamEntryPerson>\n")
                       .arg(runner.Name)
                       .arg(++leg)
                       .arg(runner.ChipNr);
        }
        xml += QString("<Class><Id>%1</Id><Name>%2</Name></Class></TeamEntry>\n")
                   .arg(team.Class + 1)
                   .arg(Classes[team.Class].Name);
    }
    return (xml + "</EntryList>\n").toUtf8();
}

QByteArray TRacePlan::CoursesCsv() const {
    QString csv = QString("QV0015;\n\n\n;1;Gabelbahn;;;0;%1;%2\n").arg(Legs).arg(std::size(Parts));
    csv += Classes[0].Name + ';' + Classes[1].Name + '\n';
    for (int part = 0; part < std::ssize(Parts); ++part) {
        for (int variant = 0; variant < Legs; ++variant) {
            csv += QString("1;%1;%2;;1.5;40").arg(part + 1).arg(QChar('A' + variant));
            for (const int code : Controls(part, variant)) csv += ';' + QString::number(code);
            csv += '\n';
        }
    }
    return (csv + "//***\n").toUtf8();
}

// --- The race ---

void TRacePlan::Run() {
    for (int leg = 0; leg < Legs; ++leg) {
        SetStarts(leg);
        for (int team = 0; team < std::ssize(Teams); ++team) RunLeg(team, leg);
    }
    Rank();
}

void TRacePlan::SetStarts(int leg) {
    int leader = INT_MAX;
    for (const TPlanTeam& team : Teams) {
        if (team.Class != RestartClass || !team.IsClassifiedAfter(leg)) continue;
        leader = std::min(leader, team.TimeAfter(leg));
    }
    for (TPlanTeam& team : Teams) {
        const TPlanClass& kat = Classes[team.Class];
        int& start = team.Runners[leg].Start;
        if (leg == 0) {
            start = kat.Start;
        } else if (leg == Legs - 1 && kat.Restart) {
            const int gap = team.TimeAfter(leg) - leader;
            const bool chases = team.IsClassifiedAfter(leg) && gap <= kat.LargestGap;
            start = chases ? kat.Restart + gap : kat.MassRestart[leg];
        } else {
            start = std::min(team.Runners[leg - 1].Finish, kat.MassRestart[leg]);
        }
    }
}

void TRacePlan::RunLeg(int index, int leg) {
    TPlanTeam& team = Teams[index];
    const auto before = std::ranges::count_if(Teams, [&](const TPlanTeam& other) {
        return other.Class == team.Class && other.StartNr < team.StartNr;
    });
    const QString forking = Forkings[before % Forkings.size()][leg];
    std::vector<int> codes;
    for (int part = 0; part < std::ssize(Parts); ++part) {
        const std::vector<int> controls = Controls(part, forking[part].unicode() - 'A');
        codes.insert(codes.end(), controls.begin(), controls.end());
    }

    TPlanRunner& runner = team.Runners[leg];
    runner.IsMispunched = leg == 1 && index % AstrayEvery == FirstAstray;
    if (runner.IsMispunched) {
        for (const int code : codes)
            runner.Trained.push_back({code, At(18, int(runner.Trained.size()))});
        codes.front() = Controls(0, forking[0] == 'A').front();
    }
    runner.Finish = runner.Start + LegTime(index, leg, Legs);
    for (int done = 0; const int code : codes) {
        const int time = runner.Start + runner.Time() * ++done / int(codes.size() + 1);
        const bool fails = index == UnluckyTeam && leg == UnluckyLeg && code == FailingControl;
        if (!fails) runner.Punches.push_back({code, time});
    }
}

// Teams with equal times share a place, and the next place is skipped.
void TRacePlan::Rank() {
    for (TPlanTeam& team : Teams) {
        if (!team.IsClassifiedAfter(Legs)) continue;
        team.Place = 1 + int(std::ranges::count_if(Teams, [&](const TPlanTeam& other) {
                         return other.Class == team.Class && other.IsClassifiedAfter(Legs) &&
                                other.TimeAfter(Legs) < team.TimeAfter(Legs);
                     }));
    }
}

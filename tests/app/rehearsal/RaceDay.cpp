/*
 * Rehearses a whole relay event with several simulated PCs that share one competition folder, and
 * compares what they show and write with a computed plan. Prepare() must come first, because it
 * creates the competition and reads the start numbers into the plan. Race() then turns the plan
 * into events sorted by time, and a timer feeds them to simulated stations, a radio control and a
 * light beam. News from the PCs removes cards from unstored_, which decides when a part of the
 * race is over. Publishing, restoring and End() follow the race.
 */
#include "RaceDay.h"

#include "ResultChecks.h"
#include "support/data/TimeZone.h"
#include "support/framework/Print.h"

#include <QDir>

namespace {

constexpr int PatienceAtStation = 20'000; // ms, until the runner inserts his card again
constexpr int CardsWithoutFinishPC = 3;   // until the finish PC is switched on again
constexpr int EndOfDay = 24 * 3600;
constexpr int BeamedRunners = 8; // the beam is off for all others
constexpr int WayToStation = 7;  // s, from the beam to the station
const QStringList TriedTimes{"10:20:00", "10:25:00"};

// Sets a time zone in which the race is already over today. The PCs inherit it.
void MakeItAfternoon() {
    qputenv("TZ", TTimeZone::OfAfternoon());
    tzset();
}

// Returns a time zone in which it is 11 pm on the day before.
QByteArray LastEvening() {
    const QDateTime now = QDateTime::currentDateTime();
    // In a TZ value the number is what must be added to local time to get UTC. At 14:30 with an
    // offset of +2 h this gives 14 + 1 - 2 = 13, and 12:30 UTC minus 13 h is 23:30 on the day
    // before.
    return "QVT" + QByteArray::number(now.time().hour() + 1 - now.offsetFromUtc() / 3600);
}

// Builds a card that still holds punches from the day before, followed by those of today.
// Yesterday is (today + 6) % 7, so 3 gives 2 and 0 gives 6. The check is five minutes before the
// start.
TBaseControlCard CardOf(const TPlanRunner& runner) {
    const int today = WochenTag(QDate::currentDate());
    QString text = QString("%1 day=%2").arg(runner.ChipNr).arg((today + 6) % 7);
    for (const auto& [code, time] : runner.Trained) {
        text += QString(" %1=%2").arg(code).arg(ClockText(time));
    }
    text += QString(" day=%1 check=%2").arg(today).arg(ClockText(runner.Start - 300));
    for (const auto& [code, time] : runner.Punches) {
        text += QString(" %1=%2").arg(code).arg(ClockText(time));
    }
    return SimCard(text + " finish=" + ClockText(runner.Finish));
}

} // namespace

// With 4 cards per second a runner arrives every 250 ms. With 0 there is no fixed rate, and the
// next runner arrives when the queue is empty.
TRaceDay::TRaceDay(int teams, int cardsPerSecond, int legs)
    : folder_(QDir::tempPath() + "/day"),
      Plan(teams, legs),
      Office("Buero", folder_.path()),
      Finish("Ziel", folder_.path()),
      Beam("Strahl", folder_.path()),
      Spare("Ersatz", folder_.path()),
      cardInterval_(cardsPerSecond ? 1000 / cardsPerSecond : 0),
      readers_{{Office}, {Finish}} {
    // Must be set before the first PC is switched on, since the PCs inherit it.
    MakeItAfternoon();
    clock_.start();
    // Only these two PCs read cards. News from the others isn't heard.
    for (TRacePC* pc : {&Office, &Finish}) {
        pc->OnNews = [this, pc](const QStringList& news) { Hear(*pc, news); };
    }
}

// Without content it only returns the path, for files that a PC writes or that exist already.
QString TRaceDay::File(const QString& name, const QByteArray& content) const {
    QFile file(folder_.filePath(name));
    if (!content.isEmpty() && file.open(QIODevice::WriteOnly)) file.write(content);
    return file.fileName();
}

// Notes the duration in milliseconds under a readable name and returns what the step returned.
QStringList TRaceDay::Timed(const QString& what, TRacePC& pc, const QString& step,
                            const QStringList& arguments) {
    const qint64 start = clock_.elapsed();
    const QStringList seen = pc.Do(step, arguments);
    StepTimes.emplace_back(what, clock_.elapsed() - start);
    return seen;
}

// --- Before the race ---

void TRaceDay::Prepare() {
    Office.SwitchOn();
    // Holds the folder of the new competition and is passed on unchanged, so that the other PCs
    // open the same one.
    const QStringList share =
        Office.Do("NewCompetition", {"Generalprobe", ClockText(TRacePlan::ZeroTime)});
    EnterTeams();
    SetStarts();
    // The numbers must be drawn before they can be read into the plan.
    Timed("drawing the start numbers", Office, "DrawStartNumbers");
    ReadStartNumbers();
    for (const TPlanClass& kat : Plan.Classes) {
        QStringList arguments{kat.Name};
        for (const QStringList& legs : Plan.Forkings) arguments += legs.join(' ');
        Timed("distributing the forkings, " + kat.Name, Office, "Distribute", arguments);
    }
    Office.Do("SetRadioControls", {QString::number(TRacePlan::RadioControl),
                                   QString::number(TRacePlan::PrewarningControl)});
    Finish.SwitchOn();
    Finish.Do("OpenCompetition", share);
    TryBeam(share);
    Plan.Run();
}

// Times taken the evening before must not be assigned today, even at the same time of day.
void TRaceDay::TryBeam(const QStringList& share) {
    // Only this start has the shifted time zone. The PC is quit at the end, so that OpenWindows()
    // can start it again with today's date.
    Beam.SwitchOn(LastEvening());
    Beam.Do("OpenCompetition", share);
    PlugInBeam();
    Beam.Do("OpenTimeTaking");
    for (const QString& time : TriedTimes) beam_->Punch(0, SimTime(time));
    // These two times stay at the front of times_. The expected times of the race are added behind
    // them, and CheckTimes() compares the whole list.
    times_ = Beam.Do("ReadTimes", {QString::number(TriedTimes.size())});
    EXPECT_EQ(times_, TriedTimes);
    Beam.Do("CloseTimeTaking");
    Beam.Quit();
}

void TRaceDay::EnterTeams() {
    Office.Do("ImportClasses", {File("classes.xml", Plan.ClassesXml())});
    Timed("importing the entries", Office, "ImportEntries",
          {File("entries.xml", Plan.EntriesXml())});
    Office.Do("ImportCourses", {File("courses.csv", Plan.CoursesCsv())});
}

void TRaceDay::SetStarts() {
    for (const TPlanClass& kat : Plan.Classes) {
        Office.Do("SetStart", {kat.Name, ClockText(kat.Start)});
        QStringList arguments{kat.Name};
        // The first leg has the class start, so with three legs this gives the times of legs 2 and
        // 3.
        for (int leg = 1; leg < Plan.Legs; ++leg) arguments += ClockText(kat.MassRestart[leg]);
        Office.Do("SetMassRestarts", arguments);
        // A class whose Restart is 0 has none.
        if (!kat.Restart) continue;
        Office.Do("SetRestart", {kat.Name + '/' + QString::number(Plan.Legs),
                                 ClockText(kat.Restart), DurationText(kat.LargestGap)});
    }
}

// Bib numbers are drawn at random, so the plan reads them from the program.
void TRaceDay::ReadStartNumbers() {
    const QStringList seen = Office.Do("ReadStartNumbers");
    std::set<int> numbers;
    for (TPlanTeam& team : Plan.Teams) {
        // The list alternates between team and number, so the number follows the name. A missing
        // team counts as number 0.
        const qsizetype at = seen.indexOf(team.Name());
        team.StartNr = at < 0 ? 0 : seen[at + 1].toInt();
        // Each team needs a number above 0 that no other team has. Anything else ends the
        // rehearsal with an exception, as the expected results are built on these numbers.
        if (team.StartNr > 0 && numbers.insert(team.StartNr).second) continue;
        throw std::runtime_error(team.Name().toStdString() + " has no start number of its own in " +
                                 seen.mid(0, 40).join(", ").toStdString());
    }
}

// --- The race ---

void TRaceDay::Race() {
    // Only punches at the two radio controls become events of their own. Code 0 marks the finish.
    // The events point into Plan.Teams, which must not be changed until the race is over.
    for (const TPlanTeam& team : Plan.Teams) {
        for (const TPlanRunner& runner : team.Runners) {
            for (const auto& [code, time] : runner.Punches) {
                if (code != TRacePlan::RadioControl && code != TRacePlan::PrewarningControl)
                    continue;
                events_.push_back({time, code, &runner});
            }
            events_.push_back({runner.Finish, 0, &runner});
        }
    }
    // Stable, so that events with the same time keep their order: a runner's radio punch stays
    // ahead of his finish.
    std::ranges::stable_sort(events_, {}, &TEvent::Time);

    OpenWindows();
    NoteMemory();
    // The restart is calculated when the cards of all who finished before it are stored.
    RunUntil(Plan.Classes[TRacePlan::RestartClass].Restart);
    Timed("calculating the restart", Office, "CalculateRestart");
    Timed("finding and correcting a card", Finish, "CreditControl",
          {Plan.Teams[TRacePlan::UnluckyTeam].Runners[TRacePlan::UnluckyLeg].Name,
           QString::number(TRacePlan::FailingControl)});
    if (CorrectsStart) CorrectStart();
    RunUntil(EndOfDay);
    CheckTimes();
    CheckSpeaker();
}

// With a zero time of 10:00, a start at 9:00 is on the next day.
void TRaceDay::CorrectStart() {
    const TPlanClass& kat = Plan.Classes[TRacePlan::MassRestartClass];
    Office.Do("Agree");
    Office.Do("Use", {"miStlOrganisationKategorien"});
    Office.Do("Cell", {"tvOrg", kat.Name});
    // Arrivals are due from now on. Otherwise the runners who became due since the last run would
    // all arrive at once.
    nextArrival_ = clock_.elapsed();
    // Runners keep arriving while the office types. Freezes aren't measured here, because
    // isRacing_ is set only in RunUntil().
    const auto forest = Forest(EndOfDay);
    // First an hour too early, then the right start again, so that the results still have to match
    // the plan.
    for (const int start : {kat.Start - 3600, kat.Start}) {
        Office.Do("Type", {"fld_StartZ1", ClockText(start)});
        Timed("a class start becomes " + ClockText(start), Office, "Keys", {"Enter"});
    }
}

void TRaceDay::OpenWindows() {
    // The station is plugged in before the window is set up, because that step waits until the
    // station is ready. IsReady comes last, since from then on cards are inserted.
    for (TReader& reader : readers_) {
        PlugIn(reader);
        reader.PC.Do("SetUpReadout", {&reader == readers_ ? "first" : "later"});
        reader.PC.Do("OpenReadout");
        reader.IsReady = true;
    }
    Beam.SwitchOn();
    PlugInBeam();
    Beam.Do("OpenTimeTaking");
    // Connects to the port that the server window has returned.
    radio_.emplace(Office.Do("OpenRadioServer").value(0).toInt());
    const QStringList lastLeg{Plan.Classes[TRacePlan::MassRestartClass].Name,
                              QString::number(Plan.Legs)};
    Office.Do("OpenSpeaker", lastLeg);
    Office.Do("OpenBoard", lastLeg);
    Office.Do("OpenPrewarning", {QString::number(TRacePlan::PrewarningControl)});
    Office.Do("OpenLiveResults");
}

void TRaceDay::PlugIn(TReader& reader) {
    // The variable belongs to the whole process, so it is set anew for each device before the
    // device is created.
    qputenv("QV_SERIAL_PORTS", reader.PC.PortsFolder().toLocal8Bit());
    // Also replaces the old station when the PC is started again. The new one has no callback yet
    // and needs it set here.
    reader.Station.emplace();
    reader.Station->OnConfirmed = [this, &reader](int) { Confirmed(reader); };
}

void TRaceDay::PlugInBeam() {
    qputenv("QV_SERIAL_PORTS", Beam.PortsFolder().toLocal8Bit());
    beam_.emplace();
    beam_->SetUp(SIMode::TimedFinish, 20);
}

void TRaceDay::CrossBeam(const TPlanRunner& runner) {
    // times_ begins with the two tried times, so this stops at 2 + 8 = 10 entries.
    if (times_.size() == TriedTimes.size() + BeamedRunners) return;
    // The beam gives a time without a number, and seven seconds later the station gives the card
    // number. The window must join both: a finish at 11:00:00 and a card at 11:00:07 are expected
    // as one entry with 11:00:00 and the start number.
    beam_->Punch(0, runner.Finish * Zeit::Sekunde);
    beam_->Punch(runner.ChipNr, (runner.Finish + WayToStation) * Zeit::Sekunde);
    // Finds the team by the runner's address, so `runner` must be the object in the plan and not a
    // copy.
    const auto team = std::ranges::find_if(Plan.Teams, [&](const TPlanTeam& each) {
        return &runner >= each.Runners.data() && &runner <= &each.Runners.back();
    });
    times_ += ClockText(runner.Finish) + ' ' + QString::number(team->StartNr);
}

void TRaceDay::CheckTimes() {
    EXPECT_EQ(Beam.Do("ReadTimes", {QString::number(times_.size())}), times_);
    Beam.Do("CloseTimeTaking");
}

// Freezes count only during the race and are noted with the number of arrivals so far, to show how
// they grow with the load.
void TRaceDay::Hear(TRacePC& pc, const QStringList& news) {
    if (news[0] == "frozen" && isRacing_) {
        Measures[pc.Name].Freezes.push_back({news[1].toInt(), news[2].toInt(), arrivals_});
    }
    if (news[0] != "stored") return;
    // extract() removes the card, so a second report of the same card finds nothing and isn't
    // measured twice. The lost card is left out, because its time would include the restart of the
    // PC.
    const auto card = unstored_.extract(news[1].toInt());
    if (card && card.key() != lostChipNr_) CardTimes.push_back(clock_.elapsed() - card.mapped());
}

// Returns a timer that lets runners arrive while it lives.
std::unique_ptr<QTimer> TRaceDay::Forest(int until) {
    auto forest = std::make_unique<QTimer>();
    QObject::connect(forest.get(), &QTimer::timeout, [this, until] { Advance(until); });
    forest->setTimerType(Qt::PreciseTimer);
    forest->start(2);
    return forest;
}

// Runs the race until all cards of runners who finish before `time` are stored. Runners also arrive
// while a PC starts.
void TRaceDay::RunUntil(int time) {
    const QScopedValueRollback racing(isRacing_, true);
    nextArrival_ = clock_.elapsed();
    const auto forest = Forest(time);

    // All three must be empty: runners still to come, runners waiting for a station, and cards
    // inserted but not yet reported as stored.
    const auto isOver = [&] {
        return (events_.empty() || events_.front().Time >= time) && queue_.empty() &&
               unstored_.empty();
    };
    while (!isOver()) {
        const std::size_t before = CardTimes.size();
        Await("another card is stored", [&] {
            for (const TReader& reader : readers_) {
                // Only ready PCs are checked, since the finish PC is off on purpose for a while.
                if (reader.IsReady) reader.PC.CheckRunning();
            }
            return CardTimes.size() > before || isOver();
        });
        // The finish PC stays off until three more cards have been measured. If it was killed
        // after 40, it starts again at 43, and until then the office reads all cards.
        if (readers_[1].IsReady || CardTimes.size() < restartAfter_) continue;
        PlugIn(readers_[1]);
        Finish.SwitchOn();
        Finish.Do("UseReadout");
        readers_[1].IsReady = true;
        unstored_.erase(lostChipNr_); // may have been stored just before the PC was killed
    }
}

// Radio punches are sent at once, but a finish that isn't due yet stops the loop, so that later
// events can't overtake it.
void TRaceDay::Advance(int until) {
    while (!events_.empty() && events_.front().Time < until) {
        const auto [time, code, runner] = events_.front();
        if (code != 0) {
            radio_->WriteEnciphered({"WALD", 0, code, runner->ChipNr,
                                     QDate::currentDate().dayOfWeek() % 7, time * Zeit::Sekunde});
        } else {
            // With a fixed rate the planned time decides. If the timer comes 600 ms late at 250 ms
            // per card, three runners arrive in this call.
            if (cardInterval_ ? clock_.elapsed() < nextArrival_ : !queue_.empty()) break;
            CrossBeam(*runner);
            // Measured from the planned arrival, so that a delay of the timer counts as waiting
            // time too.
            unstored_[runner->ChipNr] = cardInterval_ ? nextArrival_ : clock_.elapsed();
            nextArrival_ += cardInterval_;
            queue_.push_back(runner);
            if (++arrivals_ % std::ssize(Plan.Teams) == 0) NoteMemory();
        }
        events_.pop_front();
    }
    // Runners alternate between the two stations, unless one is occupied.
    for (int i = 0; i < 2; ++i) Serve(readers_[(arrivals_ + i) % 2]);
}

// A free station takes the next runner from the queue. A runner who has had no signal for 20
// seconds inserts the same card again.
void TRaceDay::Serve(TReader& reader) {
    if (!reader.IsReady) return;
    if (reader.Runner ? clock_.elapsed() - reader.Since < PatienceAtStation : queue_.empty())
        return;
    if (!reader.Runner) {
        reader.Runner = queue_.front();
        queue_.pop_front();
    }
    reader.Since = clock_.elapsed();
    reader.Station->Insert(CardOf(*reader.Runner));
}

// Kills the PC at the worst moment: the runner has left after the signal, and his card is being
// stored.
void TRaceDay::Confirmed(TReader& reader) {
    // Clears the place first, so that the next runner can come. A signal without a runner kills
    // nothing.
    const TPlanRunner* const runner = std::exchange(reader.Runner, nullptr);
    // True from two fifths of all arrivals on: with 100 teams and 3 legs, from 120 of 300.
    const bool isHalfTime = arrivals_ >= std::ssize(Plan.Teams) * Plan.Legs * 2 / 5;
    // lostChipNr_ stays set afterwards, so the PC is killed only once.
    if (runner && &reader.PC == &Finish && isHalfTime && lostChipNr_ == 0) {
        lostChipNr_ = runner->ChipNr;
        restartAfter_ = CardTimes.size() + CardsWithoutFinishPC;
        // Set before the kill, so that no card is inserted and the PC isn't expected to run.
        // RunUntil() replaces the station later, not this method, which is called by that station.
        reader.IsReady = false;
        Finish.Kill();
    }
    reader.Station->Remove();
}

void TRaceDay::NoteMemory() {
    for (const TRacePC* pc : {&Office, &Finish}) Measures[pc->Name].Memory.push_back(pc->Memory());
}

// The windows must update by their own timers.
void TRaceDay::CheckSpeaker() {
    const auto await = [this](const char* step, const std::function<bool(QStringList)>& isRight) {
        QStringList seen;
        // Reports the last texts seen even if Await() is left by an exception.
        const auto tell = qScopeGuard([&] {
            EXPECT_TRUE(isRight(seen))
                << step << " has " << seen.mid(0, 20).join('\n').toStdString();
        });
        // A new QDeadlineTimer has already expired, so the first look comes at once and the next
        // ones at least 250 ms apart.
        QDeadlineTimer nextLook;
        Await(step, [&] {
            if (!nextLook.hasExpired()) return false;
            nextLook.setRemainingTime(250);
            return isRight(seen = Office.Do(step));
        });
    };

    QStringList standings, leaders;
    for (const TPlanTeam& team : Plan.Teams) {
        // Teams without a place aren't expected in the standings.
        if (team.Class != TRacePlan::MassRestartClass || !team.Place) continue;
        standings += QString("%1|%2").arg(team.StartNr).arg(team.Place);
        if (team.Place == 1) leaders += team.Runners.back().Name;
    }
    await("ReadSpeaker", [&](const QStringList& rows) {
        QSet<QString> timed; // teams timed at the radio control
        for (QString row : rows) {
            // A row that ends with "|" has no radio time and is left out. "12|3*|25:10" becomes
            // "12|3", the form used in standings.
            if (!row.endsWith('|')) timed += row.remove('*').section('|', 0, 1);
        }
        return std::ranges::all_of(standings, [&](auto& row) { return timed.contains(row); });
    });
    await("ReadBoard", [&](const QStringList& leader) {
        // Several teams can share first place, and the board may show any of them.
        return std::ranges::any_of(leaders,
                                   [&](auto& name) { return leader.value(0).contains(name); });
    });
    await("ReadPrewarning", [&](const QStringList& rows) {
        // Each runner must have one row: 100 teams with 3 legs give 300.
        return rows.value(0).toInt() == std::ssize(Plan.Teams) * Plan.Legs;
    });
}

// --- After the race ---

void TRaceDay::PublishResults() {
    // The list stays open while the three files are written, and each file is then compared with
    // the plan.
    Timed("results by class", Finish, "OpenList", {"miRptErgKatOffz"});
    Timed("… as PDF", Finish, "WritePdf", {File("results.pdf")});
    Timed("… as HTML", Finish, "WriteHtml", {File("results.html")});
    Timed("… as IOF XML", Finish, "WriteXml", {File("results.xml")});
    Finish.Do("CloseList");
    CheckPdf(Plan, File("results.pdf"));
    CheckHtml(Plan, File("results.html"));
    CheckXml(Plan, File("results.xml"));
}

void TRaceDay::RestoreElsewhere() {
    SCOPED_TRACE("restored");
    Timed("backup", Office, "Backup", {File("backup.znb")});
    // This PC hasn't opened the competition before. Its list must match the same plan using only
    // the data from the backup.
    Spare.SwitchOn();
    Timed("restore", Spare, "Restore", {File("backup.znb")});
    Spare.Do("OpenList", {"miRptErgKatOffz"});
    Spare.Do("WriteXml", {File("restored.xml")});
    CheckXml(Plan, File("restored.xml"));
}

void TRaceDay::End() {
    for (TRacePC* pc : {&Spare, &Beam, &Finish, &Office}) pc->Quit();
}

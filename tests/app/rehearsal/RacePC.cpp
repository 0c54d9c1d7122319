#include "RacePC.h"

#include "PCSteps.h"
#include "support/data/TimeZone.h"
#include "support/framework/Windows.h"

#include <csignal>
#include <iostream>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;

constexpr auto Patience = 300s; // the machine may be very busy
constexpr char HomeVariable[] = "QV_RACE_PC", ZoneVariable[] = "QV_RACE_ZONE";
// If the clock is simulated, a program starts at the same local time in every time zone. For all
// PCs to have the same moment, they start in the zone of this process. Then they change to their
// own zones.
const QByteArray ZoneAtStart = qgetenv("TZ");

// A message is a line with its mark and texts, separated by tabs.
const QString AnswerMark = "@answer", NewsMark = "@news";

void Say(const QString& mark, const QStringList& texts) {
    std::cout << (QStringList{mark} + texts).join('\t').toStdString() << std::endl;
}

class TEndAtFailure : public testing::EmptyTestEventListener {
    void OnTestPartResult(const testing::TestPartResult& result) override {
        if (!result.failed()) return;
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (window->isVisible()) Picture(window, "failed-" + window->objectName());
        }
        std::cout.flush();
        _exit(1);
    }
};

// Processes events until the next order arrives. Returns an empty list once the input is closed.
QStringList NextOrder() {
    QEventLoop idle;
    const QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, &idle, &QEventLoop::quit);
    idle.exec();
    std::string line;
    if (!std::getline(std::cin, line)) return {};
    return QString::fromStdString(line).split('\t');
}

} // namespace

// --- On the PC ---

bool IsRacePC() {
    return qEnvironmentVariableIsSet(HomeVariable);
}

void TellNews(const QStringList& news) {
    Say(NewsMark, news);
}

void WorkAsRacePC() {
    qputenv("HOME", qgetenv(HomeVariable));
    const TTimeZone zone(qgetenv(ZoneVariable));
    testing::UnitTest::GetInstance()->listeners().Append(new TEndAtFailure);
    TPCSteps person;
    for (QStringList order; !(order = NextOrder()).isEmpty();) {
        Say(AnswerMark, person.Do(order.first(), order.mid(1)));
    }
}

void Await(const QString& what, const std::function<bool()>& condition) {
    const QDeadlineTimer deadline(Patience);
    QTimer tick;
    tick.start(5);
    while (!condition()) {
        if (deadline.hasExpired()) throw std::runtime_error("in vain: " + what.toStdString());
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}

TRacePC::TRacePC(QString name, const QString& parentFolder)
    : Name(std::move(name)), Folder(parentFolder + '/' + Name) {
    QDir().mkpath(PortsFolder());
    process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process_.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    QObject::connect(&process_, &QProcess::readyRead, [this] { Read(); });
}

TRacePC::~TRacePC() {
    OnNews = {};
    Kill();
}

void TRacePC::SwitchOn(const QByteArray& timeZone) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(HomeVariable, Folder);
    environment.insert("QV_SERIAL_PORTS", PortsFolder());
    environment.insert("TMPDIR", Folder); // deleted even if the PC is killed
    for (const char* variable : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX", "GTEST_OUTPUT"}) {
        environment.remove(variable);
    }
    environment.insert(ZoneVariable, timeZone.isEmpty() ? qgetenv("TZ") : timeZone);
    ZoneAtStart.isEmpty() ? environment.remove("TZ") : environment.insert("TZ", ZoneAtStart);
    process_.setProcessEnvironment(environment);
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    process_.start(QCoreApplication::applicationFilePath(),
                   {QString("--gtest_filter=%1.%2").arg(test.test_suite_name(), test.name()),
                    "--gtest_brief=1"});
    Do("Start");
}

void TRacePC::Kill() {
    process_.kill();
    process_.waitForFinished(-1);
}

void TRacePC::Quit() {
    Do("Quit");
    process_.closeWriteChannel();
    Await(Name + " ends", [this] { return process_.state() == QProcess::NotRunning; });
    EXPECT_TRUE(process_.exitStatus() == QProcess::NormalExit && process_.exitCode() == 0)
        << Name.toStdString() << " has ended badly";
}

QStringList TRacePC::Do(const QString& step, const QStringList& arguments) {
    answer_.reset();
    process_.write((QStringList{step} + arguments).join('\t').toUtf8() + '\n');
    Await(Name + ": " + step,
          [this] { return answer_ || process_.state() == QProcess::NotRunning; });
    if (!answer_) throw std::runtime_error((Name + " has failed at " + step).toStdString());
    return *answer_;
}

void TRacePC::CheckRunning() const {
    if (process_.state() != QProcess::NotRunning) return;
    throw std::runtime_error(Name.toStdString() + " has ended");
}

qint64 TRacePC::Memory() const {
    QFile pages(QString("/proc/%1/statm").arg(process_.processId()));
    if (!pages.open(QIODevice::ReadOnly)) return 0;
    return pages.readAll().split(' ').value(1).toLongLong() * sysconf(_SC_PAGESIZE);
}

// Reads the PC's output. Skips the summary of its test run, because it would look like the summary
// of this process.
void TRacePC::Read() {
    while (process_.canReadLine()) {
        const QString line = QString::fromUtf8(process_.readLine().chopped(1));
        const QStringList texts = line.split('\t');
        if (texts.first() == AnswerMark) {
            answer_ = texts.mid(1);
        } else if (texts.first() == NewsMark) {
            if (OnNews) OnNews(texts.mid(1));
        } else if (!line.startsWith('[') && !line.startsWith("Note:")) {
            std::cout << (Name + ": " + line).toStdString() << std::endl;
        }
    }
}

// SimStation: simulates a SportIdent station or a Daze unit on a pseudo terminal. Text commands
// control it: see docs/devices.md.
#include "support/chips/SimDaze.h"
#include "support/chips/SimStation.h"

#include <QCoreApplication>

#include <unistd.h>

namespace {

constexpr auto Usage = R"(SimStation FOLDER [PORT [DAZE-TYPE]]
The program finds the port when it is started with QV_SERIAL_PORTS=FOLDER.
With a type (MTR4, ECU, ETS, ETR ...) it is a Daze unit. Lines on standard input:

  card NUMBER [day=0..6] [check=TIME] [start=TIME] CODE=TIME ... [finish=TIME]
  punch NUMBER [TIME [DAY]]   number 0 is the light beam; TIME is 10:05:10.25 or now
  unplug | plug | silent on|off | clock SECONDS-AHEAD | raw HEX | wait SECONDS | quit
SportIdent:
  remove                      takes the card out
  store NUMBER ...            as card, but only into the backup memory
  mode MODE CODE              2 control, 3 start, 4 finish, 5 reader, 13 finish with trigger
  autosend on|off | older on|off | baud RATE | damage FRAMES | pull BLOCKS
Daze:
  time TIME [STARTNR [LEG]] | code CODE
)";

using TWords = QStringList; // arguments of the command
using TCommands = QHash<QString, std::function<void(const TWords&)>>;

void Say(const QString& text) {
    puts(qPrintable(text));
    fflush(stdout);
}

int NumberAt(const TWords& words, int index) {
    return words.value(index, "-1").toInt();
}

template <class Device>
TCommands SharedCommands(Device& device) {
    return {
        {"card", [&](const TWords& w) { device.Insert(SimCard(w.join(' '))); }},
        {"unplug", [&](const TWords&) { device.Port.Unplug(); }},
        {"plug", [&](const TWords&) { device.Port.Plug(); }},
        {"silent", [&](const TWords& w) { device.IsSilent = w.contains("on"); }},
        {"clock", [&](const TWords& w) { device.ClockAhead = w.value(0).toLongLong() * 1000; }},
        {"raw",
         [&](const TWords& w) { device.Port.Write(QByteArray::fromHex(w.join("").toLatin1())); }},
        {"quit", [](const TWords&) { QCoreApplication::quit(); }},
    };
}

TCommands CommandsOf(TSimStation& station) {
    station.OnConfirmed = [](int chipNr) { Say("beep " + QString::number(chipNr)); };
    TCommands commands = SharedCommands(station);
    commands.insert({
        {"punch",
         [&](const TWords& w) {
             station.Punch(w.value(0).toInt(), SimTime(w.value(1, "now")), NumberAt(w, 2));
         }},
        {"remove", [&](const TWords&) { station.Remove(); }},
        {"store", [&](const TWords& w) { station.StoreCard(SimCard(w.join(' '))); }},
        {"mode",
         [&](const TWords& w) { station.SetUp(w.value(0).toInt(), w.value(1, "10").toInt()); }},
        {"autosend", [&](const TWords& w) { station.Autosend = w.contains("on"); }},
        {"older", [&](const TWords& w) { station.IsOlder = w.contains("on"); }},
        {"baud", [&](const TWords& w) { station.BaudRate = NumberAt(w, 0); }},
        {"damage", [&](const TWords& w) { station.DamagedFrames = NumberAt(w, 0); }},
        {"pull", [&](const TWords& w) { station.PullAfterBlocks = NumberAt(w, 0); }},
    });
    return commands;
}

TCommands CommandsOf(TSimDaze& unit) {
    TCommands commands = SharedCommands(unit);
    commands.insert({
        {"punch",
         [&](const TWords& w) { unit.Punch(w.value(0).toInt(), SimTime(w.value(1, "now"))); }},
        {"time",
         [&](const TWords& w) {
             unit.Time(SimTime(w.value(0, "now")), NumberAt(w, 1), NumberAt(w, 2));
         }},
        {"code", [&](const TWords& w) { unit.Status.CodeNr = NumberAt(w, 0); }},
    });
    return commands;
}

// Runs the commands from standard input. The device also answers during "wait". The program ends
// with its input.
class TScript : public QObject {
public:
    explicit TScript(TCommands commands) : commands_(std::move(commands)) {
        commands_["wait"] = [this](const TWords& w) {
            pause_.start(qRound(w.value(0).toDouble() * 1000));
        };
        pause_.setSingleShot(true);
        connect(&pause_, &QTimer::timeout, this, [this] { RunLines(); });
        connect(&readable_, &QSocketNotifier::activated, this, [this] { Read(); });
    }

private:
    void Read() {
        char buffer[4096];
        const ssize_t count = read(STDIN_FILENO, buffer, sizeof buffer);
        input_ += count > 0 ? QByteArray(buffer, count) : "\nquit\n";
        readable_.setEnabled(count > 0);
        RunLines();
    }
    void RunLines() {
        for (qsizetype end; !pause_.isActive() && (end = input_.indexOf('\n')) >= 0;) {
            const TWords words = QString::fromUtf8(input_.left(end)).simplified().split(' ');
            input_.remove(0, end + 1);
            if (commands_.contains(words[0])) {
                commands_[words[0]](words.mid(1));
            } else if (!words[0].isEmpty()) {
                Say("unknown: " + words[0]);
            }
        }
    }

    TCommands commands_;
    QByteArray input_;
    QSocketNotifier readable_{STDIN_FILENO, QSocketNotifier::Read};
    QTimer pause_;
};

template <class Device>
int Run(Device&& device) {
    TScript script(CommandsOf(device));
    Say("ready " + device.Port.Name());
    return QCoreApplication::exec();
}

} // namespace

int main(int argc, char** argv) {
    const QCoreApplication app(argc, argv);
    const QStringList args = QCoreApplication::arguments();
    if (args.size() < 2 || args[1].startsWith('-')) {
        Say(Usage);
        return 2;
    }
    qputenv("QV_SERIAL_PORTS", args[1].toLocal8Bit());
    const QString port = args.value(2, "ttySI0");
    return args.size() > 3 ? Run(TSimDaze(args[3], port)) : Run(TSimStation(port));
}

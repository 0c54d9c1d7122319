// The functions of the display-board library, as docs/display-board.md describes them.
//
// The library lives in the program's process, on its main thread, and uses its application object.
// Only these functions are exported, and no exception leaves them.
#include "base/Text.h"
#include "display/QVDisplayDemo.h"

#include <QApplication>
#include <QFile>
#include <QPointer>

namespace {

using TText = const char*;
using TForm = TQVDisplayDemoForm;

constexpr quint8 PrewarnMode = 'c';

QPointer<TForm> board;
int holders = 0;

QString Decoded(QByteArrayView text) {
    return QString::fromStdU16String(
        AnsiToUnicode({text.data(), static_cast<std::size_t>(text.size())}));
}

// None when the file can't be read.
std::optional<QStringList> ReadLines(TText fileName) {
    QFile file(QFile::decodeName(QByteArray(fileName)));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly | QIODevice::Text)) return {};
    QStringList lines = Decoded(file.readAll()).split('\n');
    if (lines.last().isEmpty()) lines.removeLast();
    return lines;
}

// A window that was closed by hand comes back with the next call.
template <class Work>
void OnBoard(const Work& work) noexcept try {
    if (!board) return;
    work(*board);
    if (board->isHidden()) board->show();
} catch (...) {
    // The next call may succeed.
}

} // namespace

#define QV_ENTRY extern "C" Q_DECL_EXPORT void

QV_ENTRY InitDevice() {
    if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return;
    if (!board) {
        board = new TForm;
        holders = 0;
    }
    ++holders;
    board->show();
}

QV_ENTRY CloseDevice() {
    if (board && --holders == 0) delete board;
}

QV_ENTRY DrawDisplay(quint8 mode) {
    OnBoard([=](TForm& b) { mode == PrewarnMode ? b.ClearPrewarnings() : b.gb_Board->show(); });
}

QV_ENTRY ClearDisplay(quint8 mode) {
    OnBoard([=](TForm& b) { mode == PrewarnMode ? b.ClearPrewarnings() : b.ClearBoard(); });
}

QV_ENTRY ShowDescription(TText kat, TText leg, TText control, quint8 kind) {
    OnBoard([=](TForm& b) {
        b.fld_KatKurz->setText(Decoded(kat));
        b.fld_LNr->setText(Decoded(leg));
        b.fld_Posten->setText(Decoded(control));
    });
}

// --- Clocks ---

QV_ENTRY ShowClockTime(TText time) {
    OnBoard([=](TForm& b) { b.ShowClock(Decoded(time)); });
}

QV_ENTRY StartClockTime(TText time) {
    OnBoard([](TForm& b) { b.StartClock(); });
}

QV_ENTRY ClearClock() {
    OnBoard([](TForm& b) { b.ClearClock(); });
}

QV_ENTRY ShowRunnerTime(TText time, TText behind) {
    OnBoard([=](TForm& b) { b.ShowRunnerTime(Decoded(time), Decoded(behind)); });
}

QV_ENTRY StartRunnerTime(TText time, TText behind, quint8 format) {
    const TWKZeitFormat known = format <= SSMMSSHH ? TWKZeitFormat(format) : SSMMSS;
    OnBoard([=](TForm& b) { b.StartRunnerClock(Decoded(time), Decoded(behind), known); });
}

QV_ENTRY StopRunnerTime() {
    OnBoard([](TForm& b) { b.StopRunnerClock(); });
}

// --- Teams ---

QV_ENTRY ShowRunnerPrewarning(TText startNr, TText leg, TText time, TText name, TText team) {
    OnBoard([=](TForm& b) {
        b.AddPrewarning(Decoded(leg).toInt(), Decoded(time) + "   " + Decoded(startNr));
    });
}

QV_ENTRY ShowLeadingRunner(TText place, TText startNr, TText time, TText behind, TText name,
                           TText team, TText nation) {
    OnBoard([=](TForm& b) {
        b.Leader.Show(Decoded(place), Decoded(startNr), Decoded(time), Decoded(name), Decoded(team),
                      Decoded(nation));
    });
}

QV_ENTRY ShowFinishedNumber(TText kat, TText leg, TText count) {
    OnBoard([=](TForm& b) { b.ShowFinishedNumber(Decoded(leg).toInt(), Decoded(count)); });
}

// Their names belong to a driver, but the program never calls them.
QV_ENTRY ShowRunner() {}
QV_ENTRY ShowRunnerPlace() {}
QV_ENTRY ShowNexttoBeatRunner() {}

// --- Lists ---

QV_ENTRY ShowList(TText fileName, quint8 mode) {
    OnBoard([=](TForm& b) { b.ShowList(ReadLines(fileName).value_or(QStringList())); });
}

QV_ENTRY ShowCurrentList(TText fileName, quint8 mode) {
    OnBoard([=](TForm& b) {
        if (const auto lines = ReadLines(fileName)) b.ShowCurrentList(*lines);
    });
}

QV_ENTRY ClearList(quint8 mode) {
    OnBoard([](TForm& b) { b.ClearList(); });
}

QV_ENTRY ListPgUp() {
    OnBoard([](TForm& b) { b.TurnList(-1); });
}

QV_ENTRY ListPgDn() {
    OnBoard([](TForm& b) { b.TurnList(1); });
}

// The exported functions of the display-board library (docs/display-board.md). The program calls
// them in its main thread. They use its QApplication, and don't throw.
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

QString DecodeAnsi(QByteArrayView text) {
    return QString::fromStdU16String(
        AnsiToUnicode({text.data(), static_cast<std::size_t>(text.size())}));
}

// Returns std::nullopt if the file can't be read.
std::optional<QStringList> ReadLines(TText fileName) {
    QFile file(QFile::decodeName(QByteArray(fileName)));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly | QIODevice::Text)) return {};
    QStringList lines = DecodeAnsi(file.readAll()).split('\n');
    if (lines.last().isEmpty()) lines.removeLast();
    return lines;
}

// Runs a function with the display board. Shows the board again if the user has closed its window.
template <class Work>
void RunOnBoardAndUnhide(const Work& work) noexcept try {
    if (!board) return;
    work(*board);
    if (board->isHidden()) board->show();
} catch (...) {
    // Ignores errors, since the next call may succeed.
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
    RunOnBoardAndUnhide(
        [=](TForm& b) { mode == PrewarnMode ? b.ClearPrewarnings() : b.gb_Board->show(); });
}

QV_ENTRY ClearDisplay(quint8 mode) {
    RunOnBoardAndUnhide(
        [=](TForm& b) { mode == PrewarnMode ? b.ClearPrewarnings() : b.ClearBoard(); });
}

QV_ENTRY ShowDescription(TText kat, TText leg, TText control, quint8 kind) {
    RunOnBoardAndUnhide([=](TForm& b) {
        b.fld_KatKurz->setText(DecodeAnsi(kat));
        b.fld_LNr->setText(DecodeAnsi(leg));
        b.fld_Posten->setText(DecodeAnsi(control));
    });
}

// --- Clocks ---

QV_ENTRY ShowClockTime(TText time) {
    RunOnBoardAndUnhide([=](TForm& b) { b.ShowClock(DecodeAnsi(time)); });
}

QV_ENTRY StartClockTime(TText time) {
    RunOnBoardAndUnhide([](TForm& b) { b.StartClock(); });
}

QV_ENTRY ClearClock() {
    RunOnBoardAndUnhide([](TForm& b) { b.ClearClock(); });
}

QV_ENTRY ShowRunnerTime(TText time, TText behind) {
    RunOnBoardAndUnhide([=](TForm& b) { b.ShowRunnerTime(DecodeAnsi(time), DecodeAnsi(behind)); });
}

QV_ENTRY StartRunnerTime(TText time, TText behind, quint8 format) {
    const TWKZeitFormat known = format <= SSMMSSHH ? TWKZeitFormat(format) : SSMMSS;
    RunOnBoardAndUnhide(
        [=](TForm& b) { b.StartRunnerClock(DecodeAnsi(time), DecodeAnsi(behind), known); });
}

QV_ENTRY StopRunnerTime() {
    RunOnBoardAndUnhide([](TForm& b) { b.StopRunnerClock(); });
}

// --- Teams ---

QV_ENTRY ShowRunnerPrewarning(TText startNr, TText leg, TText time, TText name, TText team) {
    RunOnBoardAndUnhide([=](TForm& b) {
        b.AddPrewarning(DecodeAnsi(leg).toInt(), DecodeAnsi(time) + "   " + DecodeAnsi(startNr));
    });
}

QV_ENTRY ShowLeadingRunner(TText place, TText startNr, TText time, TText behind, TText name,
                           TText team, TText nation) {
    RunOnBoardAndUnhide([=](TForm& b) {
        b.Leader.Show(DecodeAnsi(place), DecodeAnsi(startNr), DecodeAnsi(time), DecodeAnsi(name),
                      DecodeAnsi(team), DecodeAnsi(nation));
    });
}

QV_ENTRY ShowFinishedNumber(TText kat, TText leg, TText count) {
    RunOnBoardAndUnhide(
        [=](TForm& b) { b.ShowFinishedNumber(DecodeAnsi(leg).toInt(), DecodeAnsi(count)); });
}

// A display driver must export these functions, but the program never calls them.
QV_ENTRY ShowRunner() {}
QV_ENTRY ShowRunnerPlace() {}
QV_ENTRY ShowNexttoBeatRunner() {}

// --- Lists ---

QV_ENTRY ShowList(TText fileName, quint8 mode) {
    RunOnBoardAndUnhide([=](TForm& b) { b.ShowList(ReadLines(fileName).value_or(QStringList())); });
}

QV_ENTRY ShowCurrentList(TText fileName, quint8 mode) {
    RunOnBoardAndUnhide([=](TForm& b) {
        if (const auto lines = ReadLines(fileName)) b.ShowCurrentList(*lines);
    });
}

QV_ENTRY ClearList(quint8 mode) {
    RunOnBoardAndUnhide([](TForm& b) { b.ClearList(); });
}

QV_ENTRY ListPgUp() {
    RunOnBoardAndUnhide([](TForm& b) { b.ScrollList(-1); });
}

QV_ENTRY ListPgDn() {
    RunOnBoardAndUnhide([](TForm& b) { b.ScrollList(1); });
}

#include "framework/tabledb/SessionRestart.h"

#include "engine/session/EngineManager.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/DBEngine.h"
#include "tables/engine/KarteiDataSet.h"

#include <QApplication>
#include <QLineEdit>
#include <QPointer>

using TFile = kartei::TKarteiPhysicalFile;

namespace {

constexpr int ReopenPause = 2000, LookPause = 1000; // milliseconds

struct TReopen {
    QPointer<QObject> Context;
    std::function<void()> Run;
};
// Of the windows that are still there.
std::vector<TReopen>& Reopens() {
    static std::vector<TReopen> reopens;
    std::erase_if(reopens, [](const TReopen& reopen) { return !reopen.Context; });
    return reopens;
}

// The user has been told once, and goes on working meanwhile.
void Reopen(const TReopen& reopen) {
    if (RunUnattended(LockWait, reopen.Run) || !reopen.Context) return;
    PostCallAfter(reopen.Context, ReopenPause, [reopen] { Reopen(reopen); });
}

TFile::TState StateOfFiles() {
    return GetDefaultEngine().Handle().Files.WorstState();
}

// --- What a restart would cost ---

// What was typed may still be in the editor alone.
bool IsTyping() {
    const auto* const edit = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    return edit && edit->isModified();
}

// After each new record the windows begin the next one, which is nothing yet.
bool HasInput(const TDataSet& table) {
    return table.State() == dsEdit ||
           (table.State() == dsInsert && (table.Modified() || IsTyping()));
}

QString TableWithInput() {
    const TKarteiSession& session = GetDefaultSession();
    for (int i = 0; i < session.DatabaseCount(); ++i) {
        const TKarteiDatabase& database = session.Databases(i);
        for (int j = 0; j < database.DataSetCount(); ++j) {
            if (HasInput(database.DataSets(j))) return database.DataSets(j).TableName();
        }
    }
    return {};
}

// --- The watch ---

bool isWatching = false;
QString waitsFor;

void Look() {
    waitsFor.clear();
    const TFile::TState files = StateOfFiles();
    isWatching = files != TFile::Fine;
    if (!isWatching) return;
    const bool isBusy = QGuiApplication::overrideCursor(); // a command lets events through
    if (files == TFile::Dead && !isBusy) {
        waitsFor = TableWithInput();
        if (waitsFor.isEmpty()) RestartSession();
    }
    PostCallAfter(qApp, LookPause, Look);
}

} // namespace

// What fails here shows at the next use.
void RestartSession() {
    try {
        GetDefaultSession().Close();
    } catch (...) {
        qWarning("The default session didn't close in good order");
    }
    try {
        OpenDefaultSession();
    } catch (const std::exception& error) {
        qWarning("%s", error.what());
    }
    for (const TReopen& reopen : Reopens()) {
        PostCall(reopen.Context, [reopen] { Reopen(reopen); });
    }
}

bool HasDeadFiles() {
    return StateOfFiles() == TFile::Dead;
}

void WatchOutage() {
    if (!std::exchange(isWatching, true)) PostCallAfter(qApp, LookPause, Look);
}

QString RestartWaitsFor() {
    return waitsFor;
}

void OnTablesClosed(QObject* context, std::function<void()> reopen) {
    Reopens().push_back({context, std::move(reopen)});
}

#include "framework/tabledb/SessionRestart.h"

#include "engine/session/EngineManager.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/grid/GridView.h"
#include "framework/tabledb/DBEngine.h"
#include "tables/engine/KarteiDataSet.h"

#include <QApplication>
#include <QLineEdit>
#include <QPointer>

#include <map>
#include <memory>

using TFile = kartei::TKarteiPhysicalFile;

namespace {

constexpr int ReopenPause = 2000, LookPause = 1000; // milliseconds

struct TReopenHandler {
    QPointer<QObject> Context;
    std::function<void()> Run;
};
// Returns the handlers whose windows still exist.
std::vector<TReopenHandler>& ReopenHandlers() {
    static std::vector<TReopenHandler> reopens;
    std::erase_if(reopens, [](const TReopenHandler& reopen) { return !reopen.Context; });
    return reopens;
}

void ForEachOpenTable(const std::function<void(TDataSet& table)>& act) {
    const TKarteiSession& session = GetDefaultSession();
    for (int i = 0; i < session.DatabaseCount(); ++i) {
        const TKarteiDatabase& database = session.Databases(i);
        for (int j = 0; j < database.DataSetCount(); ++j) act(database.DataSets(j));
    }
}

// The current record of each open table before the session's restart. Don't dereference the
// pointers: a window may have deleted its table meanwhile.
using TCurrentRecords = std::map<const TDataSet*, TBookmark>;

TCurrentRecords BookmarkCurrentRecords() {
    TCurrentRecords places;
    ForEachOpenTable([&](TDataSet& table) {
        if (table.Active()) places[&table] = table.GetBookmark();
    });
    return places;
}

void RestoreCurrentRecords(TCurrentRecords& places) {
    ForEachOpenTable([&](TDataSet& table) {
        if (table.State() != dsBrowse) return;
        const auto place = places.extract(&table);
        if (place && table.BookmarkValid(place.mapped())) table.GotoBookmark(place.mapped());
    });
}

// Shows no errors, because the user has already seen one.
void ReopenOrRetryLater(const TReopenHandler& reopen,
                        const std::shared_ptr<TCurrentRecords>& places) {
    const TOutcome outcome = RunUnattended(LockWait, reopen.Run);
    (void)RunUnattended(LockWait, [&] { RestoreCurrentRecords(*places); });
    if (outcome || !reopen.Context) return;
    PostCallAfter(reopen.Context, ReopenPause, [=] { ReopenOrRetryLater(reopen, places); });
}

TFile::TState ReadWorstFileState() {
    return GetDefaultEngine().Handle().Files.ProbeOpenFiles();
}

// --- What a restart would cost ---

// Text typed in the focused edit may not be in the record yet.
bool IsFocusedEditModified() {
    const auto* const edit = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    return edit && edit->isModified();
}

// An empty new record doesn't count as unsaved input: when the user has saved a new record, the
// window begins the next one by itself.
bool HasUnsavedInput(const TDataSet& table) {
    return table.State() == dsEdit ||
           (table.State() == dsInsert && (table.Modified() || IsFocusedEditModified()));
}

// Returns the table's name if no window shows the table.
QString WindowTitleOf(const TDataSet& table) {
    for (const QWidget* const widget : QApplication::allWidgets()) {
        const auto* const view = dynamic_cast<const TZNGridView*>(widget);
        if (view && view->DataSet() == &table) return view->window()->windowTitle();
    }
    return table.TableName();
}

QString FindTitleOfUnsavedWindow() {
    QString window;
    ForEachOpenTable([&](const TDataSet& table) {
        if (window.isEmpty() && HasUnsavedInput(table)) window = WindowTitleOf(table);
    });
    return window;
}

// --- The watch ---

bool isWatching = false;
QString waitsFor;

void WatchUntilFilesFine() {
    waitsFor.clear();
    const TFile::TState files = ReadWorstFileState();
    isWatching = files != TFile::Fine;
    if (!isWatching) return;
    // Waits for a running command, which shows the wait cursor and may process events meanwhile.
    const bool isBusy = QGuiApplication::overrideCursor();
    if (files == TFile::Dead && !isBusy) {
        waitsFor = FindTitleOfUnsavedWindow();
        if (waitsFor.isEmpty()) RestartSession();
    }
    PostCallAfter(qApp, LookPause, WatchUntilFilesFine);
}

} // namespace

// Errors are only logged. They occur again at the next use.
void RestartSession() {
    const auto places = std::make_shared<TCurrentRecords>(BookmarkCurrentRecords());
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
    for (const TReopenHandler& reopen : ReopenHandlers()) {
        PostCall(reopen.Context, [=] { ReopenOrRetryLater(reopen, places); });
    }
}

bool NeedsSessionRestart() {
    return ReadWorstFileState() == TFile::Dead;
}

void RestartSessionWhenOutageEnds() {
    if (!std::exchange(isWatching, true)) PostCallAfter(qApp, LookPause, WatchUntilFilesFine);
}

QString WindowDelayingRestart() {
    return waitsFor;
}

void AddReopenHandler(QObject* context, std::function<void()> reopen) {
    ReopenHandlers().push_back({context, std::move(reopen)});
}

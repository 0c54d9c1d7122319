// A race that began an hour ago, its windows, and a board that records its calls.
#pragma once

#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "platform/files/IniFile.h"
#include "platform/system/Library.h"
#include "speaker/board/OLSpDisplayDriv.h"
#include "speaker/window/RaceForm.h"
#include "support/data/RacePunches.h"
#include "support/framework/Eventually.h"

#include <gmock/gmock.h>

using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

// Copies the library that records the calls to the board, so that each test loads it afresh.
class TRecordingBoard {
public:
    TRecordingBoard() {
        QFile::copy(QCoreApplication::applicationDirPath() + "/BoardRecorder" + LibraryExtension(),
                    FileName);
    }
    // Returns the calls since the last call of this function. `names` can limit them to calls whose
    // names begin with certain words: "Init|Close".
    QStringList Calls(const QString& names = {}) const {
        // Loads the copy if it isn't loaded yet and finds the function by its plain name.
        const auto take =
            reinterpret_cast<const char* (*)()>(QLibrary::resolve(FileName, "TakeCalls"));
        // The text is copied before it is filtered, so calls that `names` leaves out are gone as
        // well. Empty `names` give the pattern "^()", which matches every line.
        return QString::fromLatin1(take())
            .split('\n', Qt::SkipEmptyParts)
            .filter(QRegularExpression("^(" + names + ")"));
    }
    void DuringNextCall(std::function<void()> action) const {
        // Static, because the plain function pointer given to the library can't capture anything.
        // All boards share it, so a second action replaces one still waiting. It is emptied before
        // it runs, so the action may register the next one.
        static std::function<void()> waiting;
        waiting = std::move(action);
        reinterpret_cast<void (*)(void (*)())>(QLibrary::resolve(FileName, "DuringNextCall"))(
            [] { std::exchange(waiting, {})(); });
    }

    // Must stay above FileName, which is built from its path.
    const QTemporaryDir Folder;
    const QString FileName = Folder.filePath("Board" + LibraryExtension());
};

class RaceWindows : public testing::Test {
protected:
    RaceWindows() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
        QDir().mkpath(AppCfg().GetAutoBackupVerz());
        // Settings left by an earlier test must not affect the windows of this one.
        for (const int code : {6010, 6020, 6100}) QFile::remove(GetFormIniDateiName(code));
        // Date and time of day both come from this value, so a start before midnight keeps the
        // right day: at 00:30 the zero time is 23:30 of the day before.
        const QDateTime zero = QDateTime::currentDateTime().addSecs(-3600);
        wk.Daten().NzDatum = zero.date().startOfDay();
        // The division drops the milliseconds: 13:20:05.700 becomes 48005 seconds.
        wk.Daten().NullZeit = zero.time().msecsSinceStartOfDay() / 1000 * Zeit::Sekunde;
        wk.Daten().WriteWKCfg(0);
    }
    // Frees the windows while wk still exists, since members are destroyed after this body.
    ~RaceWindows() override {
        for (const QPointer<QWidget>& window : windows_) FreeForm(window);
        Settle();
    }

    static void Setting(const QString& iniFile, const QString& section, const QString& key,
                        const QVariant& value) {
        IniFile ini(iniFile);
        ini.WriteString(section, key, value.toString());
        ini.Save();
    }
    // Shows a new window and lets it finish its work after becoming visible. The fixture frees it
    // at the end; a QPointer turns null if a test destroys it earlier.
    template <class Form>
    Form* Open() {
        Form* const form = CreateForm<Form>(nullptr);
        windows_.emplace_back(form);
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }
    // `columns` holds names with single spaces between them. Each row becomes one text with its
    // cells joined by '|', in the order of the names.
    static QStringList Rows(const TZNGridView* view, const QString& columns) {
        QStringList rows;
        for (int row = 0; row < view->RowCount(); ++row) {
            QStringList texts;
            for (const QString& name : columns.split(' ')) {
                texts += view->DisplayText(view->RecordAt(row), view->Column(name)).trimmed();
            }
            rows += texts.join('|');
        }
        return rows;
    }
    static QRect Cell(const TZNGridView* view, int row, const QString& column) {
        return view->CellRect(view->RecordAt(row), view->Column(column));
    }
    static QString Ground(TZNGridView* view, int row, const QString& column) {
        // Takes a pixel just inside the corner, to get the background and not the cell's edge. The
        // result looks like "#ffffff".
        return view->grab()
            .toImage()
            .pixelColor(Cell(view, row, column).topLeft() + QPoint(2, 2))
            .name();
    }
    static void Step(QWidget* control, const char* key) {
        control->setFocus();
        Press(control, key);
    }

    Competition wk = Competition::With();

private:
    std::vector<QPointer<QWidget>> windows_;
};

// The main function of tests that need Qt, with an invisible screen of 1366 x 768 and a temporary
// home folder. So no test touches the settings of the person who runs it.

#include "support/LeftOut.h"

#include <QApplication>
#include <QTemporaryDir>
#include <gmock/gmock.h>

int main(int argc, char** argv) {
    QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) qunsetenv(name);
    if (const QByteArray platform = qgetenv("QT_QPA_PLATFORM");
        platform.isEmpty() || platform == "offscreen") {
        // Qt reads QT_QPA_PLATFORM as Latin-1. If the file's path has an umlaut, the test uses a
        // copy of the file. Qt also splits the variable at colons, so the path must have no drive
        // letter.
        QString screen = QV_SOURCE_DIR "/tests/support/screen.json";
        if (screen.toUtf8() != screen.toLatin1()) {
            const QString copy = home.filePath("screen.json");
            QFile::copy(screen, copy);
            screen = copy;
        }
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screen.toUtf8());
    }

    QApplication app(argc, argv);
    // If a click takes longer than this interval, Qt treats it as a held button. Clicks take long
    // on a busy machine, so the interval is long. It must be shorter than the 10 seconds that
    // ClickAt() puts between two clicks.
    QApplication::setDoubleClickInterval(9000);
    testing::InitGoogleMock(&argc, argv);
    TLeftOut::Apply();
    return RUN_ALL_TESTS();
}

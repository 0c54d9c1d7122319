// The main function of tests that need Qt: an unseen screen of 1366 x 768, and a home folder of
// their own, so that no test reads or writes the settings of the person who runs it.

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
        // Qt reads this variable as Latin-1 and cuts it at colons: with an umlaut in the checkout's
        // path it gets a copy, and on Windows a path without a drive.
        QString screen = QV_SOURCE_DIR "/tests/support/screen.json";
        if (screen.toUtf8() != screen.toLatin1()) {
            const QString copy = home.filePath("screen.json");
            QFile::copy(screen, copy);
            screen = copy;
        }
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screen.toUtf8());
    }

    QApplication app(argc, argv);
    // On a busy machine a click takes long, but isn't one that holds the button down. ClickAt
    // leaves more than that between two clicks.
    QApplication::setDoubleClickInterval(9000);
    testing::InitGoogleMock(&argc, argv);
    TLeftOut::Apply();
    return RUN_ALL_TESTS();
}

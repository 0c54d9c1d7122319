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
        // Qt reads this variable as Latin-1 and splits it at colons. If the path has an umlaut or a
        // drive, the test uses a copy of the file.
        QString screen = QV_SOURCE_DIR "/tests/support/screen.json";
        if (screen.toUtf8() != screen.toLatin1()) {
            const QString copy = home.filePath("screen.json");
            QFile::copy(screen, copy);
            screen = copy;
        }
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screen.toUtf8());
    }

    QApplication app(argc, argv);
    // Keeps slow clicks on a busy machine from counting as held buttons. ClickAt() leaves more time
    // between two clicks.
    QApplication::setDoubleClickInterval(9000);
    testing::InitGoogleMock(&argc, argv);
    TLeftOut::Apply();
    return RUN_ALL_TESTS();
}

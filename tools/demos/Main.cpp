// MakeDemo BACKUP TEXT…: makes a demonstration competition or archive from texts, as a backup file.
// The build runs it; see cmake/Demos.cmake.
#include "People.h"
#include "Preparation.h"
#include "Race.h"
#include "data/backup/BackupFile.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBEngine.h"
#include "tables/engine/KarteiSession.h"

#include <iostream>

// Whatever the machine speaks that builds them. The people's names are German in both.
constexpr int GermanLanguage = 2, EnglishLanguage = 3;
constexpr int GermanLocaleId = 1031;

static void MakeDemo(const QString& backup, const TDemoText& text, const QString& verz) {
    TMLTranslator translator(nullptr);
    translator.SetLanguage(text.IsEnglish() ? EnglishLanguage : GermanLanguage);
    TKarteiEngine engine;
    DBLocaleId = GermanLocaleId;
    InitDBEngine();
    GetDefaultSession().SetForceBufferFlush(false);
    const auto close = qScopeGuard([] { SetAktWK(nullptr); });
    if (text.Has("Archive")) {
        MakeArchive(text, verz);
    } else {
        PrepareCompetition(text, verz);
        if (text.Has("Incidents")) RunRace(text);
    }
    GetDefaultSession().DropConnections();
    WriteBackup(verz, backup);
}

int main(int argc, char** argv) {
    // Nothing is read from or left in the settings of the person who builds.
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"}) qunsetenv(name);
    // Without windows: a message box ends it, instead of waiting for somebody.
    const QCoreApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    if (arguments.size() < 3) {
        std::cerr << "MakeDemo BACKUP TEXT...\n";
        return 2;
    }
    try {
        MakeDemo(arguments[1], TDemoText(arguments.mid(2)), home.filePath("Demo"));
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "MakeDemo: " << error.what() << '\n';
        return 1;
    }
}

// MakeDemo BACKUP TEXT…: creates a demo competition or archive from texts, as a backup file. The
// build runs it: see cmake/Demos.cmake.
#include "People.h"
#include "Preparation.h"
#include "Race.h"
#include "data/backup/BackupFile.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBEngine.h"
#include "tables/engine/KarteiSession.h"

#include <iostream>

// Demos don't depend on the language of the building PC. Names of people are always German.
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
    // Keeps away from the settings of the person who builds.
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"}) qunsetenv(name);
    // Without windows, a message box ends the program instead of waiting.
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

#include "framework/tabledb/DBEngine.h"

#include "base/Abort.h"
#include "engine/support/text/Locales.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/system/Secrets.h"
#include "tables/engine/KarteiSession.h"

int DBLocaleId = 0;

static kartei::TKarteiEngineSettings WithProgramSettings(kartei::TKarteiEngineSettings settings) {
    settings.MaxDataBufferCount = 32768;
    // With smaller caches, writing to tables that other PCs have open is much slower.
    settings.MaxDataBufferSize = settings.MaxIndexBufferSize = 16 << 20;
    settings.TempTablesInDatabase = true;
    // All installations that work on the same folders need the same LockFileName and Signature.
    settings.LockFileName = "tessari.znlc";
    settings.Signature = "RoubtequisZ";
    settings.RemoteEncryptPassword = ReadShippedKey("RemoteAccess").toStdString();
    settings.ServerDefaultAdminPassword = ReadShippedKey("ServerAdministrator").toStdString();
    return settings;
}

void InitDBEngine() {
    DoneDBEngine();
    TKarteiEngine& engine = GetDefaultEngine();
    engine.SetSettings(WithProgramSettings(engine.Settings()));
    engine.SetActive(true);
    if (DBLocaleId == 0) DBLocaleId = kartei::DefaultLocaleID();
    try {
        engine.DefaultSession().SetPrivateDir(GetAppDataVerz());
        engine.DefaultSession().SetForceBufferFlush(true); // what is shown as saved is on the disk
        OpenDefaultSession();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(nullptr, error, {});
        Abort();
    }
}

void DoneDBEngine() {
    GetDefaultEngine().SetActive(false);
}

void OpenDefaultSession() {
    TKarteiSession& session = GetDefaultSession();
    session.Open();
    session.AddPassword(ReadShippedKey("SettingsTables"));
}

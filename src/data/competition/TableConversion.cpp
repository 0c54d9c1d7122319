#include "data/competition/TableConversion.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/Files.h"

void RunTableConversionOrAbort(const std::function<void()>& change) {
    const TWaitCursor wait;
    try {
        change();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(nullptr, error, {});
        Abort();
    } catch (const EFileError& error) {
        ShowFehlerAbort(nullptr, QString::fromUtf8(error.what()));
    }
}

void DeleteBackupFiles(const QString& folder) {
    for (const char* backups : {"*.IBK", "*.DBK", "*.IUP", "*.DUP"}) DeleteFiles(folder, backups);
}

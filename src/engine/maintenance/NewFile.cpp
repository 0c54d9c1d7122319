/*
 * Writes a file under an unused name and, once it is complete, gives it the old file's name. The
 * old file is set aside first and deleted last, so it can come back if a rename fails.
 */
#include "engine/maintenance/NewFile.h"

#include "base/Text.h"
#include "engine/maintenance/TableSwap.h"
#include "engine/storage/Renames.h"
#include "engine/support/ScopeGuard.h"

namespace kartei {

TKarteiNewFile::TKarteiNewFile(TKarteiFileRegistry& registry, std::string fileName)
    : FRegistry(registry),
      FFileName(std::move(fileName)),
      FFreeName(UnusedFileName(FFileName)),
      FFile(registry) {
    FFile.ProperName = Utf8ToAnsi(FFileName);
    FFile.FileName = FFreeName;
    FFile.CreateFile();
}

TKarteiNewFile::~TKarteiNewFile() {
    FFile.CloseFile();
    FRegistry.DeleteFile(FFreeName, false);
}

void TKarteiNewFile::ReplaceOldFile() {
    FFile.Flush();
    FFile.CloseFile();
    const std::string setAside = UnusedFileName(FFileName);
    TKarteiRenames renames(FRegistry, false, {.TableName = FFile.ProperName});
    renames.Add(FFileName, setAside);
    renames.Add(FFreeName, FFileName);
    // If the second rename fails after the first has succeeded, the undo gives the old file its
    // name back.
    TKarteiScopeGuard takeBack([&] { renames.Undo(); });
    renames.Apply();
    takeBack.Dismiss();
    SysFlushFolder(ExtractFilePath(FFileName));
    FRegistry.DeleteFile(setAside, false);
}

} // namespace kartei

#include "data/backup/Sicherung.h"

#include "data/backup/DataFiles.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "platform/Files.h"
#include "platform/Zip.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/KarteiTable.h"
#include "tables/engine/StillFolder.h"

#include <QFileInfo>
#include <QTemporaryDir>

static const QString LogsFolder = "Logs";

// Packing comes later: others wait only while the files are read.
static void AddFiles(TZipWriter& zip, const QString& verz, const QString& inFolder) {
    const TStillFolder still(verz);
    for (const QString& file : DataFiles(verz)) {
        zip.AddContent(WithSlash(inFolder) + QFileInfo(file).fileName(), ReadWholeFile(file));
    }
}

void WriteSicherung(const QString& verz, const QString& fileName) {
    if (DataFiles(verz).isEmpty()) throw EFileError("Ordner nicht gefunden", verz);
    TZipWriter zip;
    AddFiles(zip, verz, {});
    const QString logVerz = GetLogVerzName(verz);
    if (!DataFiles(logVerz).isEmpty()) {
        zip.AddFolderEntry(LogsFolder);
        AddFiles(zip, logVerz, LogsFolder);
    }
    zip.Save(fileName);
}

bool HasServiceKey(const QString& verz) try {
    // The links of src/services/ that hold one.
    static constexpr std::pair<const char*, const char*> keys[]{{"OResultsCfg", "WKApiKey"},
                                                                {"olEventsCfg", "WKToken"}};
    return std::ranges::any_of(keys, [&](const auto& key) {
        TKarteiTable link(verz, key.first);
        if (!link.Exists()) return false;
        link.Open();
        return !link.IsEmpty() && !link.FieldByName(key.second).AsString().isEmpty();
    });
} catch (const EDatabaseError&) {
    return false;
}

static QString BezOf(const QString& verz) {
    TKarteiTable settings(verz, WKCfg::Table);
    settings.Open();
    return settings.FieldByName(WKCfg::WKBez).AsString();
}

QString OtherInSicherung(const QString& fileName, const QString& verz) try {
    if (!IsZipFile(fileName)) return {};
    const QTemporaryDir folder;
    const auto leave = qScopeGuard([] { GetDefaultSession().DropConnections(); });
    ExtractZip(fileName, folder.path(), "WKCfg.*");
    const QString bez = BezOf(folder.path());
    return bez == BezOf(verz) ? QString() : bez;
} catch (const std::exception&) {
    return {};
}

// The two are of one competition unless name and day both tell otherwise. One that can't be opened
// any more is what backups are for.
static bool IsSameWK(const QString& verz, const QString& otherVerz) try {
    TKarteiTable settings(verz, WKCfg::Table), others(otherVerz, WKCfg::Table);
    settings.Open();
    others.Open();
    const auto isSame = [&](const char* field) {
        return settings.FieldByName(field).Value() == others.FieldByName(field).Value();
    };
    return isSame(WKCfg::WKBez) || isSame(WKCfg::WKNzDatum);
} catch (const EDatabaseError&) {
    return true;
}

void RestoreSicherung(const QString& extractedVerz, const QString& verz, bool isArchiv) {
    const bool isNew = !QFileInfo::exists(FindPath(verz));
    const QString logs = WithSlash(extractedVerz) + LogsFolder;
    const bool keepsLogs = isArchiv || (!isNew && IsSameWK(extractedVerz, verz));
    TVerzSwap swap(verz);
    for (const QString& file : DataFiles(extractedVerz)) {
        const QString name = QFileInfo(file).fileName();
        if (name.compare(LastLinesFile, Qt::CaseInsensitive) != 0) swap.Daten().Add(file);
    }
    swap.TakeLastLines(extractedVerz);
    if (keepsLogs) {
        swap.AddMissingLogs(logs);
    } else if (isNew) {
        swap.AddLogs(logs);
    } else {
        swap.ReplaceLogs(logs);
    }
    swap.Commit();
}

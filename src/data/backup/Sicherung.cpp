#include "data/backup/Sicherung.h"

#include "data/backup/DataFiles.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "platform/Files.h"
#include "platform/IniFile.h"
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
    for (const QString& file : FilesToPack(verz)) {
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

static bool HasWebKey(const QString& verz) {
    const IniFile ini(WithSlash(verz) + WebPunchIni);
    return std::ranges::any_of(ini.Sections(), [&](const QString& section) {
        return !ini.ReadString(section, "ApiKey").isEmpty();
    });
}

bool HasServiceKey(const QString& verz) try {
    if (HasWebKey(verz)) return true;
    // The links of src/services/ that hold one.
    static constexpr std::pair<const char*, const char*> keys[]{{"OResultsCfg", "WKApiKey"},
                                                                {"olEventsCfg", "WKToken"}};
    return std::ranges::any_of(keys, [&](const auto& key) {
        TKarteiTable link(verz, key.first);
        if (!link.Exists()) return false;
        link.Open();
        return !link.IsEmpty() && !link.FieldByName(key.second).AsString().isEmpty();
    });
} catch (const std::exception&) {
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

QString OtherInVerz(const QString& extractedVerz, const QString& verz) try {
    const auto read = [](const QString& folder) {
        TKarteiTable settings(folder, WKCfg::Table);
        settings.Open();
        const QDateTime datum = settings.FieldByName(WKCfg::WKNzDatum).AsDateTime();
        return settings.FieldByName(WKCfg::WKBez).AsString() +
               (datum.isValid() ? datum.toString(", dd.MM.yyyy") : QString());
    };
    const QString other = read(extractedVerz);
    return other == read(verz) ? QString() : other;
} catch (const EDatabaseError&) {
    return {}; // one that can't be opened any more is what backups are for
}

void RestoreSicherung(const QString& extractedVerz, const QString& verz) {
    TVerzSwap swap(verz);
    for (const QString& file : FilesToBring(DataFiles(extractedVerz), verz)) {
        const QString name = QFileInfo(file).fileName();
        if (name.compare(LastLinesFile, Qt::CaseInsensitive) != 0) swap.Daten().Add(file);
    }
    swap.TakeLastLines(extractedVerz);
    swap.TakeLogs(WithSlash(extractedVerz) + LogsFolder);
    swap.Commit();
}

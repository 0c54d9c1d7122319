#include "data/backup/BackupFile.h"

#include "data/backup/DataFiles.h"
#include "data/backup/RepairSchema.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "engine/maintenance/StoredRecords.h"
#include "framework/basics/ZNML.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/files/Zip.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/KarteiTable.h"
#include "tables/engine/WriteFreeze.h"

#include <QFileInfo>
#include <QTemporaryDir>

static const QString LogsFolder = "Logs";

// Returns a translated line if the table's data file is damaged, otherwise an empty text.
static QString DamageText(const QFileInfo& file, const QByteArray& content) {
    const QString name = file.completeBaseName();
    kartei::TKarteiDataHeader header;
    std::memcpy(&header, content.data(), std::min<std::size_t>(content.size(), sizeof header));
    int count = -1;
    try {
        const QString password =
            header.Encrypted ? TKarteiTable(file.path(), name).Password() : QString();
        const kartei::TKarteiPassword key(ToAnsi(password), kartei::MakeBlowfishCipher);
        count = kartei::CountDamagedRecords(
            {reinterpret_cast<const std::uint8_t*>(content.data()), std::size_t(content.size())},
            header.Encrypted ? &key : nullptr);
    } catch (const EDatabaseError& error) {
        qWarning().noquote() << name << error.what();
    }
    if (count == 0) return {};
    return count < 0 ? name : MLText("%1: %2 Datensaetze").arg(name).arg(count);
}

// Returns a translated line for each missing table. Such a backup couldn't be restored.
static QStringList MissingTableLines(const QString& verz) {
    const auto missing = [&](const TRepairSchema& art) {
        QStringList lines;
        for (const QString& name : art.Tables) {
            if (!TKarteiTable(verz, name).Exists())
                lines << MLText("Die Tabelle %1 fehlt.").arg(name);
        }
        return lines;
    };
    return std::ranges::min(missing(RepairSchemaOfWK()), missing(RepairSchemaOfArchiv()), {},
                            &QStringList::size);
}

// Reads all files before packing them, so that other PCs wait less. Returns a line for each damaged
// table.
static QStringList PackFilesAndReportDamage(TZipWriter& zip, const QString& verz,
                                            const QString& inFolder) {
    std::vector<std::pair<QFileInfo, QByteArray>> files;
    QSet<QString> names;
    {
        const TWriteFreeze still(verz);
        for (const QString& file : PermanentFilesExceptBackups(verz)) {
            files.emplace_back(file, ReadWholeFile(file));
            names += files.back().first.fileName().toLower();
        }
    }
    QStringList damaged;
    for (const auto& [file, content] : files) {
        zip.AddContent(WithSlash(inFolder) + file.fileName(), content);
        const QString name = file.fileName().toLower();
        const bool isTable = name.endsWith(".dat") && names.contains(name.chopped(4) + ".idx");
        if (isTable) damaged << DamageText(file, content);
    }
    damaged.removeAll(QString());
    return damaged;
}

void WriteBackup(const QString& verz, const QString& fileName,
                 const std::function<void(const QStringList& damaged)>& onDamage) {
    if (PermanentFiles(verz).isEmpty()) throw EFileError("Ordner nicht gefunden", verz);
    TZipWriter zip;
    QStringList damaged = MissingTableLines(verz) + PackFilesAndReportDamage(zip, verz, {});
    const QString logVerz = GetLogVerzName(verz);
    if (!PermanentFiles(logVerz).isEmpty()) {
        zip.AddFolderEntry(LogsFolder);
        damaged << PackFilesAndReportDamage(zip, logVerz, LogsFolder);
    }
    if (!damaged.isEmpty() && onDamage) onDamage(damaged);
    zip.Save(fileName);
}

static bool HasWebPunchKey(const QString& verz) {
    const IniFile ini(WithSlash(verz) + WebPunchIni);
    return std::ranges::any_of(ini.Sections(), [&](const QString& section) {
        return !ini.ReadString(section, "ApiKey").isEmpty();
    });
}

bool HasServiceKey(const QString& verz) try {
    if (HasWebPunchKey(verz)) return true;
    // The tables of src/services/ that may contain a key, and the key's field.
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

QString OtherWKNameInBackup(const QString& fileName, const QString& verz) try {
    if (!IsZipFile(fileName)) return {};
    const QTemporaryDir folder;
    const auto leave = qScopeGuard([] { GetDefaultSession().DropConnections(); });
    ExtractZip(fileName, folder.path(), "WKCfg.*");
    const QString bez = BezOf(folder.path());
    return bez == BezOf(verz) ? QString() : bez;
} catch (const std::exception&) {
    return {};
}

QString OtherWKNameInExtractedVerz(const QString& extractedVerz, const QString& verz) try {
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
    return {}; // a damaged folder can't be compared
}

void RestoreBackup(const QString& extractedVerz, const QString& verz) {
    TVerzSwap swap(verz);
    swap.ReplaceImportHistory(extractedVerz);
    const QStringList taken = ImportHistoryFiles(extractedVerz);
    for (const QString& file : ExcludeExistingUserFiles(PermanentFiles(extractedVerz), verz)) {
        if (!taken.contains(file)) swap.Daten().Add(file);
    }
    swap.MergeLogs(WithSlash(extractedVerz) + LogsFolder);
    swap.Commit();
}

#include "data/competition/WKDatenAllg.h"

#include "base/Abort.h"
#include "data/competition/DamagedData.h"
#include "data/competition/DatenVerz.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/OpenMark.h"
#include "data/competition/TableConversion.h"
#include "data/competition/WKFolders.h"
#include "data/competition/WKMount.h"
#include "data/schema/FieldNames.h"
#include "data/schema/TableUpgrade.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"
#include "tables/dataset/AnsiText.h"

#include <QDir>

static constexpr char DamagedText[] = "Die Tabelle %1 ist beschaedigt.";

[[noreturn]] static void ShowDamageAbort(const QString& incompleteText, const char* fault,
                                         const QString& tableName) {
    ShowFehler(nullptr, MLText(incompleteText) + ":\n" + MLText(fault).arg(tableName) + '\n' +
                            MLText("Waehlen Sie im Menue \"Reparieren\", oder stellen Sie eine "
                                   "Sicherung wieder her."));
    throw EDamagedData();
}

// If opening fails, shows the reason, suggests a repair if that would help, and throws.
static void OpenTableOrAbort(TKarteiTable& table, const QString& incompleteText) {
    try {
        table.Open();
    } catch (const EKarteiEngineError& error) {
        if (!NeedsRepair(error) && error.ErrorCode != kartei::KARTEI_OSENOENT) {
            ShowKarteiError(nullptr, error, table.TableName());
            Abort();
        }
        ShowDamageAbort(incompleteText, NeedsRepair(error) ? DamagedText : "Die Tabelle %1 fehlt.",
                        table.TableName());
    } catch (const EDatabaseError&) {
        OpenTable(table); // shows the error
    }
}

// --- Opening ---

void TUrWKDaten::Create(const QString& wkVerz) {
    SetAktDBVersion();
    aktWKVerz = ToForwardSlashes(wkVerz);
    while (aktWKVerz.size() > 1 && aktWKVerz.endsWith('/')) aktWKVerz.chop(1);
    SetDirectories();
    CheckMount(aktWKVerz);
    for (const QString& verz : {aktWKVerz, GetLogVerzName(aktWKVerz, IsRemote())}) {
        if (TUpgradeLock::IsInterrupted(verz)) {
            RunTableConversionOrAbort([&] { const TUpgradeLock bringsBackOldTables(verz); });
        } else {
            TUpgradeLock::RestoreOrDeleteLeftovers(verz);
        }
    }
    // Skips a folder without tables: ReadWKCfg() tells the user that it is no competition.
    const bool holdsTables = HasTablesOfApp(aktWKVerz, GetWKApp());
    if (holdsTables || QFileInfo::exists(PathAsOnDisk(aktWKVerz + "/WKCfg.Dat"))) {
        TKarteiTable settings = CreateWKTable(WKCfg::Table);
        OpenTableOrAbort(settings, GetDatenUnvollstText());
        if (holdsTables && !AreSettingsSound(settings)) {
            ShowDamageAbort(GetDatenUnvollstText(), DamagedText, settings.TableName());
        }
    }
    ReadWKCfg();
    if (App != GetWKApp()) ShowFehlerAbort(nullptr, GetFolderNotFoundText());
    InitWKDBList();
    CheckDBVersion();
    CheckWKTables();
    GetAktLogVerz();
    AddToWKsOfLogVerz(aktWKVerz);
}

bool TUrWKDaten::IsRemote() const {
    if (isRemote_.first != aktWKVerz) isRemote_ = {aktWKVerz, IsNetzwerkLaufwerk(aktWKVerz)};
    return isRemote_.second;
}

void TUrWKDaten::SetDirectories() {
    if (IsFolder(aktWKVerz)) return;
    PathAsOnDisk(
        WithSlash(aktWKVerz)); // throws if the disk doesn't answer, since the folder may exist
    ShowFehlerAbort(nullptr, GetFolderNotFoundText());
}

void TUrWKDaten::CheckWKTables() {
    for (const QString& name : WKDBList) {
        TKarteiTable table = CreateWKTable(name);
        OpenTableOrAbort(table, GetDatenUnvollstText());
        if (!table.CanModify()) {
            ShowFehlerAbort(nullptr, MLText("Unzureichende Zugriffsrechte auf Programmdaten") +
                                         ":\n" + ToSystemPath(aktWKVerz));
        }
        CloseTable(table);
    }
    // Deletes the lock file of programs that used the engine's default settings.
    DeleteUnusedFile(WithSlash(aktWKVerz) + "kartei.lck");
}

// --- Data versions ---

static constexpr char OlderVersionText[] =
    "Die Daten dieses Wettkampfes stammen aus einer aelteren Version.";

bool TUrWKDaten::IsKnownDBVersion() const {
    return DBVersion <= aktDBVersion;
}

bool TUrWKDaten::HasAktDBVersionPrefix() const {
    return DBVersion.startsWith(aktDBVersion.trimmed());
}

bool TUrWKDaten::ConfirmDBUpdate() {
    return FrageIstOK(nullptr, "Wettkampf aus frueherer Version",
                      MLText(OlderVersionText) + '\n' +
                          MLText("Sie werden jetzt in das aktuelle Format konvertiert.") + '\n' +
                          MLText("Danach braucht jeder PC diese Programm-Version."));
}

void TUrWKDaten::CheckDBVersion() {
    if (HasAktDBVersionPrefix()) return;
    if (!IsKnownDBVersion()) {
        ShowFehlerAbort(nullptr, "Daten-Version unbekannt.\\\\nInstallieren Sie bitte die neueste "
                                 "Programm-Version und versuchen Sie es noch einmal.");
    }
    const auto checkOthers = [this] {
        const QStringList pcs = PCsOfOtherUsersOfWK(aktWKVerz);
        if (pcs.isEmpty()) return;
        ShowFehlerAbort(nullptr, MLText(OlderVersionText) + '\n' + MLText(NeedsExclusiveText) +
                                     "\nPC: " + pcs.join(", "));
    };
    checkOthers();
    if (!ConfirmDBUpdate()) Abort();
    checkOthers(); // another PC may have opened the data during the question
    ConfirmChangeOnServer(nullptr, aktWKVerz);
    QString damagedTable;
    RunTableConversionOrAbort([&] {
        const TUpgradeLock lock(aktWKVerz);
        ReadWKCfg(); // another PC may have converted the data meanwhile
        if (HasAktDBVersionPrefix()) return;
        try {
            UpdateDB();
        } catch (const EKarteiEngineError& error) {
            damagedTable = FromAnsi(error.Names.TableName);
            // Treats a duplicate key as damage, since intact tables have none.
            const bool isDamage = NeedsRepair(error) || error.ErrorCode == kartei::KARTEI_KEYVIOL;
            if (!isDamage || damagedTable.isEmpty()) throw;
            return;
        }
        DBVersion = aktDBVersion;
        RunWithWKCfgOrAbort(true, [this](TDataSet& table) {
            table.FieldByName(WKCfg::WKDBVersion).SetValue(DBVersion);
        });
    });
    if (!damagedTable.isEmpty()) ShowDamageAbort(GetDatenUnvollstText(), DamagedText, damagedTable);
    DeleteBackupFiles(aktWKVerz);
}

// --- Settings ---

void TUrWKDaten::RunWithWKCfgOrAbort(bool edit, const std::function<void(TDataSet& table)>& work) {
    TKarteiTable table = CreateWKTable(WKCfg::Table);
    RunWithWKCfgOrAbort(table, edit, work);
}

void TUrWKDaten::RunWithWKCfgOrAbort(TKarteiTable& table, bool edit,
                                     const std::function<void(TDataSet& table)>& work) {
    try {
        OpenTable(table);
        if (edit) table.Edit();
        work(table);
        if (edit) table.Post();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(nullptr, error, table.TableName());
        Abort();
    }
}

void TUrWKDaten::RunWithCachedWKCfg(const std::function<void(TKarteiTable& table)>& read) {
    if (!cachedWKCfg_) {
        cachedWKCfg_ = std::make_shared<TKarteiTable>(aktWKVerz, WKCfg::Table);
        cachedWKCfg_->ClosesWithOthers = true;
    }
    // Takes the table out of the cache while it is read. If reading fails, a timer may call this
    // function again while the error is shown, and mustn't get the same table.
    const std::shared_ptr<TKarteiTable> table = std::exchange(cachedWKCfg_, nullptr);
    read(*table);
    cachedWKCfg_ = table;
    table->Database()->CloseDataSetsIfNoneNeeded();
}

void TUrWKDaten::ReadWKCfg() {
    RunWithCachedWKCfg([this](TKarteiTable& table) {
        RunWithWKCfgOrAbort(table, false, [this](TDataSet& record) { GetWKCfgFields(record); });
    });
}

void TUrWKDaten::ReadWKCfgOrThrow() {
    RunWithCachedWKCfg([this](TKarteiTable& table) {
        table.Active() ? table.Refresh() : table.Open();
        GetWKCfgFields(table);
    });
}

// Reads the settings again afterwards, since other PCs may have changed some too.
void TUrWKDaten::WriteWKCfg(int windowCode, int index) {
    RunWithWKCfgOrAbort(true, [&](TDataSet& table) { SetWKCfgFields(table, windowCode, index); });
    ReadWKCfg();
}

// --- Tables ---

void TUrWKDaten::LinkDB(TKarteiTable& table) const {
    if (!aktWKVerz.isEmpty()) LinkTableToFolder(table, aktWKVerz);
}

// --- Logs ---

static QString WithEtappe(const QString& name, int etappe) {
    return etappe > 0 ? name + QString::number(etappe) : name;
}

QString TUrWKDaten::GetAktLogVerz() const {
    const QString folder = GetLogVerzName(aktWKVerz, IsRemote());
    QDir().mkpath(folder);
    return folder;
}

QString TUrWKDaten::GetChipLogDBName(int etappe) const {
    return WithEtappe("ChipLog", etappe);
}

QString TUrWKDaten::GetFinishLogDBName(int etappe) const {
    return WithEtappe("FinishLog", etappe);
}

QString TUrWKDaten::GetPunchLogDBName(int etappe) const {
    return WithEtappe("PunchLog", etappe);
}

// --- CSV exports ---

QString TUrWKDaten::InitCSVLabel(const QString& idCSV, int delimiter, QChar delimiterChar) const {
    return App + idCSV + GetCSVDelimiter(delimiter, delimiterChar);
}

QString TUrWKDaten::InitCSVLine() const {
    return GetCSVDelimiter();
}

#include "data/backup/TableRepair.h"

#include "data/backup/DataFiles.h"
#include "data/backup/RecordRescue.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/ChipSystem.h"
#include "data/competition/DatenVerz.h"
#include "data/competition/LostRunners.h"
#include "data/schema/FieldNames.h"
#include "engine/maintenance/StoredRecords.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/WKZeit.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/Files.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiSession.h"

using kartei::TKarteiDataHeader;
using kartei::TKarteiStoredRecords;

// --- Files of a table ---

static QByteArray DigestOf(const QString& verz, const QString& tableName) {
    QCryptographicHash digest(QCryptographicHash::Md5);
    for (const QString& file : TableFiles(verz, tableName)) digest.addData(ReadWholeFile(file));
    return digest.result();
}

static void DeleteTableFiles(const QString& verz, const QString& tableName) {
    for (const QString& file : TableFiles(verz, tableName)) DeleteUnusedFile(file);
}

static void ReplaceTableFiles(const QString& from, const QString& to, const QString& tableName) {
    DeleteTableFiles(to, tableName);
    for (const QString& file : TableFiles(from, tableName)) {
        CopyFileSafely(file, WithSlash(to) + QFileInfo(file).fileName());
    }
}

static QByteArray ReadDataFile(const QString& verz, const QString& tableName) {
    const QString file = TableFiles(verz, tableName).value(0);
    return file.endsWith(".dat", Qt::CaseInsensitive) ? ReadWholeFile(file) : QByteArray();
}

// A data file that ends within its header, as after a power cut, counts as missing.
static bool IsMissingOrCutOff(const QString& verz, const QString& tableName) {
    if (!TKarteiTable(verz, tableName).Exists()) return true;
    const QString dataFile = TableFiles(verz, tableName).value(0);
    return QFileInfo::exists(dataFile) && QFileInfo(dataFile).size() < kartei::FileHeaderSize;
}

// --- Layouts ---

static TKarteiDataHeader HeaderOf(const QByteArray& data) {
    TKarteiDataHeader header;
    std::memcpy(&header, data.data(), std::min<std::size_t>(data.size(), sizeof header));
    return header;
}

static bool HasSameRecordSize(const QByteArray& data, const QByteArray& layout) {
    const TKarteiDataHeader a = HeaderOf(data), b = HeaderOf(layout);
    return a.FieldCount == +b.FieldCount && a.RecordLength == +b.RecordLength;
}

static bool HasFieldDefinitions(const QByteArray& data) {
    const TKarteiDataHeader header = HeaderOf(data);
    return header.RecordLength > kartei::RecordHeaderSize &&
           data.size() >= kartei::FileHeaderSize + header.FieldCount * kartei::DefinitionSize;
}

static std::span<const std::uint8_t> Bytes(const QByteArray& data) {
    return {reinterpret_cast<const std::uint8_t*>(data.data()), std::size_t(data.size())};
}

static TKarteiStoredRecords DecodeRecords(const QByteArray& data, const QByteArray& layout,
                                          const QString& password) {
    const kartei::TKarteiPassword key(ToAnsi(password), kartei::MakeBlowfishCipher);
    return {Bytes(layout), Bytes(data), password.isEmpty() ? nullptr : &key};
}

static QString PasswordOf(const QString& verz, const QString& tableName) {
    TKarteiTable table(verz, tableName);
    return table.Encrypted() ? table.Password() : QString();
}

static QStringList DefinitionsOf(const QString& verz, const QString& tableName) {
    TKarteiTable table(verz, tableName);
    table.FieldDefs().Update();
    table.IndexDefs().Update();
    QStringList texts;
    for (const TKarteiFieldDef& field : table.FieldDefs()) {
        texts << QString("%1 %2 %3").arg(field.Name).arg(field.DataType()).arg(field.Size());
    }
    for (const TKarteiIndexDef& index : table.IndexDefs()) {
        texts << QString("%1: %2 %3").arg(index.Name, index.Fields).arg(index.Options().toInt());
    }
    return texts;
}

// --- Reading ---

TTableRepair::TTableRepair(const QString& verz, const TRepairSchema& art, const QString& tempVerz)
    : verz_(verz), schema_(art), tempVerz_(tempVerz) {}

// Delegates, so that the destructor runs even if this constructor throws.
TTableRepair::TTableRepair(const QString& verz, const TRepairSchema& art)
    : TTableRepair(verz, art, GetTempVerz(verz)) {
    if (!readVerz_.isValid()) {
        throw EFileError("Ordner kann nicht erstellt werden", readVerz_.path());
    }
    schema_.CreateNew(tempVerz_);
}

TTableRepair::~TTableRepair() {
    try {
        DeleteTempVerz();
    } catch (...) {
        TDataSet::HandleException();
    }
}

void TTableRepair::ReadTable(const QString& tableName) {
    TTableState& tabelle = tabellen_[tableName];
    TTableResult& befund = tabelle.TableResult;
    befund.IsMissing = IsMissingOrCutOff(verz_, tableName);
    tabelle.Digest = DigestOf(verz_, tableName);
    const QByteArray data = ReadDataFile(verz_, tableName);
    if (befund.IsMissing) {
        befund.RecordsBefore =
            std::max<int>(HeaderOf(data).RecordCount, 0); // negative if the header is damaged
    } else {
        ReplaceTableFiles(verz_, readVerz_.path(), tableName);
        tabelle.HasStoredLayout = !HasCurrentLayout(tableName, data);
        befund.WasDamaged = !IsSound(tableName);
        if (!tabelle.HasStoredLayout) {
            RescueByCurrentLayout(tableName, data);
        } else {
            befund.RecordsBefore = HeaderOf(data).RecordCount;
            befund.IsMissing = !RescueByStoredLayout(tableName);
        }
    }
    if (tableName == schema_.Tables.front()) {
        dbVersion_ = StoredDBVersion();
        areSettingsLost_ = dbVersion_.isEmpty();
        if (areSettingsLost_) dbVersion_ = DBVersionFromLayouts();
    }
}

bool TTableRepair::IsSound(const QString& tableName) const {
    try {
        TKarteiTable table(readVerz_.path(), tableName);
        table.SetExclusive(true);
        const bool isOlder = tabellen_[tableName].HasStoredLayout && HasFormerDBVersion();
        return TableFiles(verz_, tableName).size() > 1 && table.VerifyTable() &&
               (isOlder ||
                DefinitionsOf(readVerz_.path(), tableName) == DefinitionsOf(tempVerz_, tableName));
    } catch (const EDatabaseError&) {
        return false;
    }
}

// The file's record size may be damaged. If it isn't the current one, decodes the records with the
// current layout and with the file's. The layout with more valid checksums is right.
bool TTableRepair::HasCurrentLayout(const QString& tableName, const QByteArray& data) const {
    const bool isExpected = dbVersion_.isEmpty() || schema_.HasCurrentLayout(tableName, dbVersion_);
    const QByteArray present = ReadDataFile(tempVerz_, tableName);
    if (HasSameRecordSize(data, present)) return isExpected;
    const QString password = PasswordOf(tempVerz_, tableName);
    const int byPresent = DecodeRecords(data, present, password).SoundCount();
    const int byOwn =
        HasFieldDefinitions(data) ? DecodeRecords(data, data, password).SoundCount() : 0;
    return byPresent == byOwn ? isExpected && !HasFieldDefinitions(data) : byPresent > byOwn;
}

// Writes only the data file. The engine creates the index.
void TTableRepair::RescueByCurrentLayout(const QString& tableName, const QByteArray& data) {
    const TKarteiStoredRecords records =
        DecodeRecords(data, ReadDataFile(tempVerz_, tableName), PasswordOf(tempVerz_, tableName));
    DeleteTableFiles(readVerz_.path(), tableName);
    ReplaceFile(readVerz_.filePath(tableName + ".dat"),
                {reinterpret_cast<const char*>(records.File().data()),
                 static_cast<qsizetype>(records.File().size())});
    TTableState& tabelle = tabellen_[tableName];
    tabelle.Damaged = records.Damaged();
    tabelle.TableResult.RecordsBefore = records.FormerCount();
}

// Returns false if the table can't be read at all.
bool TTableRepair::RescueByStoredLayout(const QString& tableName) {
    static const QRegularExpression damaged("^Checksum .*logical record ID of (\\d+)");
    static const QRegularExpression deleted("(physical record # \\d+).*record deleted$");
    TTableState& tabelle = tabellen_[tableName];
    TKarteiTable table(readVerz_.path(), tableName);
    table.SetExclusive(true);
    table.OnRepairLog = [&](TKarteiTable&, const QString& line) {
        if (const auto found = damaged.match(line); found.hasMatch()) {
            tabelle.Damaged.insert(found.captured(1).toInt());
        } else if (const auto record = deleted.match(line); record.hasMatch()) {
            tabelle.TableResult.LeftOut << record.captured(1);
        }
    };
    try {
        table.UpgradeTable();
    } catch (const EDatabaseError&) {
        // Ignores the error, since RepairTable() below repairs the table.
    }
    for (const QString& index : {QString(), readVerz_.filePath(tableName + ".idx")}) {
        if (!index.isEmpty()) DeleteUnusedFile(index); // the engine creates a new index
        try {
            table.RepairTable(true);
            return true;
        } catch (const EKarteiEngineError& error) {
            if (!NeedsRepair(error)) throw;
        }
    }
    return false;
}

// --- The version of the data ---

// Returns an empty text if the version can't be read reliably.
QString TTableRepair::StoredDBVersion() const {
    const QString& settings = schema_.Tables.front();
    const TTableState tabelle = tabellen_[settings];
    if (tabelle.TableResult.IsMissing || !tabelle.Damaged.empty()) return {};
    TKarteiTable table(readVerz_.path(), settings);
    table.Open();
    return table.FieldByName(WKCfg::WKDBVersion).AsString();
}

QString TTableRepair::DBVersionFromLayouts() const {
    QStringList formerTables;
    for (const QString& name : schema_.Tables.sliced(1)) {
        if (IsMissingOrCutOff(verz_, name)) continue;
        const QByteArray data = ReadDataFile(verz_, name);
        if (!HasCurrentLayout(name, data)) formerTables << name;
    }
    return schema_.LastVersionWithFormerLayouts(formerTables);
}

// --- Copying ---

const TTableRepair::TTableResult&
TTableRepair::CopyRecords(const QString& tableName,
                          const std::function<void(int count)>& onProgress) {
    TTableState& tabelle = tabellen_[tableName];
    TTableResult& befund = tabelle.TableResult;
    const bool isSettings = tableName == schema_.Tables.front();
    // A table from an older data version keeps its layout. A lost table gets the current layout.
    // The upgrade after the repair accepts both layouts.
    const bool isLost = befund.IsMissing || (isSettings && areSettingsLost_);
    if (tabelle.HasStoredLayout && !isLost && HasFormerDBVersion()) {
        CopyWithStoredLayout(tabelle, tableName);
        return befund;
    }
    if (isSettings) {
        RebuildSettingsTable(tabelle);
        return befund;
    }
    if (befund.IsMissing) return befund;
    TKarteiTable source(readVerz_.path(), tableName), target(tempVerz_, tableName);
    for (TKarteiTable* table : {&source, &target}) table->SetExclusive(true);
    target.EmptyTable();
    source.Open();
    target.Open();
    const auto initRec = schema_.InitRecs.value(tableName);
    const TRescuedRecords rescued = RescueRecords(
        source, tabelle.Damaged, target,
        [&](TDataSet& table) {
            if (initRec) initRec(table);
        },
        onProgress);
    target.IncreaseLastRecordIDTo(source.LastRecordID()); // so that no record ID is used twice
    befund.RecordsAfter = rescued.Count;
    befund.LeftOut << rescued.LeftOut;
    befund.Doubtful = rescued.Doubtful;
    befund.WasDamaged |= befund.RecordsBefore != befund.RecordsAfter || !befund.Doubtful.isEmpty();
    return befund;
}

// Copies the table unconverted. The program converts it when it next opens the folder.
void TTableRepair::CopyWithStoredLayout(TTableState& tabelle, const QString& tableName) {
    ReplaceTableFiles(readVerz_.path(), tempVerz_, tableName);
    TKarteiTable table(tempVerz_, tableName);
    table.Open();
    tabelle.TableResult.RecordsAfter = table.RecordCount();
    for (; !table.Eof(); table.Next()) {
        if (tabelle.Damaged.contains(table.RecordID())) {
            tabelle.TableResult.Doubtful << DescribeRecord(table);
        }
    }
}

// Returns Null for an impossible number. No setting is negative or above the highest zero time,
// Zeit::Tag.
static QVariant PlausibleSetting(const TField& field) {
    const QVariant value = PlausibleValue(field);
    const bool isNumber = value.typeId() == QMetaType::Int;
    return isNumber && (value.toInt() < 0 || value.toInt() > Zeit::Tag) ? QVariant() : value;
}

void TTableRepair::RebuildSettingsTable(TTableState& tabelle) {
    const QString& tableName = schema_.Tables.front();
    TKarteiTable settings(tempVerz_, tableName);
    settings.Open(); // with the one record of a new competition
    settings.Edit();
    if (!tabelle.TableResult.IsMissing) {
        TKarteiTable source(readVerz_.path(), tableName);
        source.Open();
        for (int i = 0; i < source.FieldCount() && !source.IsEmpty(); ++i) {
            TField* const field = settings.FindField(source.Fields(i).FieldName());
            if (!field) continue;
            const QVariant value =
                areSettingsLost_ ? PlausibleSetting(source.Fields(i)) : source.Fields(i).Value();
            if (!areSettingsLost_ || !value.isNull()) field->SetValue(value);
        }
    }
    if (areSettingsLost_) {
        settings.FieldByName(WKCfg::WKApp).SetValue(schema_.WKApp);
        settings.FieldByName(WKCfg::WKDBVersion).SetValue(dbVersion_);
        TField& bez = settings.FieldByName(WKCfg::WKBez);
        if (bez.IsNull()) bez.SetValue(QDir(verz_).dirName());
        TField* const system = settings.FindField(WKCfg::WKChipSystem);
        if (system && system->IsNull()) system->SetValue(int(TChipSystem::SportIdent));
        // Makes the program ask for the chip settings before it uses them.
        if (TField* const chip = settings.FindField(WKCfg::WKChipOptionsOK)) chip->SetValue(false);
    }
    settings.Post();
    tabelle.TableResult.RecordsAfter = 1;
}

QStringList TTableRepair::RepairTeamsAndRunners() const {
    if (HasFormerDBVersion() || !schema_.Tables.contains(TeilnSt::Table)) return {};
    const TMissingRecords lost = FindMissingRecords(tempVerz_);
    if (!lost.IsEmpty()) CreateMissingRecords(tempVerz_, lost);
    return lost.MissingKatAndClubLines() + lost.IncompleteTeamLines();
}

// --- Taking over ---

QString TTableRepair::ReplaceOldTablesOrAbort() {
    const QString oldVerz = UnusedRepairVerz(verz_);
    TVerzSwap swap(verz_);
    for (const QString& name : schema_.Tables) {
        for (const QString& file : TableFiles(tempVerz_, name)) swap.Daten().Add(file);
    }
    for (const QString& file : LeftoverFiles(verz_)) swap.Daten().Remove(file);
    swap.Daten().SetOldFilesFolder(QFileInfo(oldVerz).fileName());
    bool isChanged = false;
    try {
        swap.Commit([&](const QString& movedVerz) {
            for (const auto& [name, tabelle] : tabellen_.asKeyValueRange()) {
                isChanged = DigestOf(movedVerz, name) != tabelle.Digest;
                if (isChanged) throw EError("A table has changed");
            }
        });
    } catch (const EError&) {
        // Shows the message only now, when the old tables are back in place.
        if (isChanged) ShowFehlerAbort(nullptr, NeedsExclusiveText);
        throw;
    }
    return oldVerz;
}

bool TTableRepair::DeleteTempVerz() const {
    GetDefaultSession().DropConnections();
    for (const QString& name : schema_.Tables) DeleteTableFiles(tempVerz_, name);
    return PermanentFiles(tempVerz_).isEmpty() && DeleteVerz(tempVerz_);
}

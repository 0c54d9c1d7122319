/*
 * Stores the code settings of a competition, and prepares its log tables for use. A TLogKind
 * describes a log table by a field that older versions lack, and by how to create the table and
 * fill that field. The Check functions point the caller's table at the right folder and name and
 * create a table that doesn't exist; chip and punch logs are also upgraded. The Update functions
 * convert copied tables, and UpgradeLogDBs converts existing ones in advance.
 */
#include "data/competition/OLWKDaten.h"

#include "data/competition/ForeignLogs.h"
#include "data/export/XMLWriter.h"
#include "data/race/OpTyp.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "data/schema/TableUpgrade.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

QString TOLWKDaten::GetFolderNotFoundText() const {
    return MLText("Wettkampf wurde nicht gefunden:") + " " + ToSystemPath(aktWKVerz);
}

QString TOLWKDaten::GetDatenUnvollstText() const {
    return "Wettkampfdaten sind nicht vollstaendig";
}

void TOLWKDaten::ReadInsCodes() {
    RunWithWKCfgOrAbort(false, [this](TDataSet& table) {
        InsCodeList = table.FieldByName(WKCfg::WKInsCodeList).AsString();
        const TField& last = table.FieldByName(WKCfg::WKLastInsCode);
        // An empty field reads as -1. WriteInsCodes stores that as a number, and a later read
        // gives -1 again.
        LastInscode = last.IsNull() ? -1 : last.AsInteger();
    });
}

void TOLWKDaten::WriteInsCodes() {
    RunWithWKCfgOrAbort(true, [this](TDataSet& table) {
        table.FieldByName(WKCfg::WKInsCodeList).SetValue(InsCodeList);
        table.FieldByName(WKCfg::WKLastInsCode).SetValue(LastInscode);
    });
}

// --- Log tables ---

namespace {

// A kind of log table, and how to convert it from an older version, which lacks the field NewField.
struct TLogKind {
    const char* NewField;
    TTableUpgrade::TCreateTable Create;
    TTableUpgrade::TInitRec InitRec;
    QVariant (*ValueOf)(TDataSet& log); // returns the value of NewField for an old record
};

const TLogKind ChipLogKind{Chip::TbNr, CreateChipLogDB, InitChipRec,
                           [](TDataSet&) { return QVariant(1); }};

const TLogKind PunchLogKind{
    PunchLog::opTyp, CreatePunchLogDB, InitPunchLogRec, [](TDataSet& log) {
        // Old logs don't contain the type of a punch, so it is derived from the code: ZielCodeNr
        // becomes Finish, any other code Control.
        const int code = log.FieldByName(PunchLog::ChipStempelP).AsInteger();
        return QVariant(code == ZielCodeNr ? OpTyp::Finish : OpTyp::Control);
    }};

bool HasField(TKarteiTable& log, const char* name) {
    // Forces a new read of the definitions, since the table object may have been pointed at
    // another table since the last one.
    log.FieldDefs().Updated = false;
    log.FieldDefs().Update();
    return std::any_of(log.FieldDefs().begin(), log.FieldDefs().end(),
                       [&](const TKarteiFieldDef& field) {
                           return field.Name.compare(name, Qt::CaseInsensitive) == 0;
                       });
}

void UpgradeLogDB(TKarteiTable& log, const TLogKind& kind) {
    // The field serves as the version mark, so a second call changes nothing and takes no lock.
    if (HasField(log, kind.NewField)) return;
    const TUpgradeLock lock(log.DatabaseName());
    TTableUpgrade step(log.DatabaseName());
    // The callback needs a table that already has NewField, and derives its value from the other
    // fields of the same record. If it throws, Commit() below isn't reached.
    step.RebuildIfPresent(log.TableName(), kind.Create, kind.InitRec, [&](TKarteiTable& table) {
        TField& field = table.FieldByName(kind.NewField);
        for (table.First(); !table.Eof(); table.Next()) {
            table.Edit();
            field.SetValue(kind.ValueOf(table));
            table.Post();
        }
    });
    step.Commit();
}

void EnsureLogDB(TKarteiTable& log, const QString& folder, const QString& name,
                 const TLogKind& kind) {
    // Folder and name must be set before Exists() and UpgradeLogDB, which work on the table that
    // they identify.
    LinkTableToFolder(log, folder);
    log.SetTableName(name);
    if (log.Exists()) {
        UpgradeLogDB(log, kind);
    } else {
        kind.Create(folder, name);
    }
}

void UpgradeLogDBIfExists(const QString& folder, const QString& name, const TLogKind& kind) {
    TKarteiTable log(folder, name);
    try {
        if (log.Exists()) UpgradeLogDB(log, kind);
    } catch (const EError&) {
        // Ignores the error: the next caller that needs the log tries again, and reports it.
    }
}

// All competitions share the folder of the emergency logs.
QString NotfallLogVerz() {
    return AppCfg().GetAppSettingsSubVerz("Logs");
}

const QString NotfallSuffix = "_EM";

} // namespace

void UpdatePunchLogDB(TKarteiTable& log) {
    // Tests two fields of a punch log first, since a copied table may be of another kind.
    // UpgradeLogDB alone would rebuild any table that lacks opTyp.
    if (HasField(log, PunchLog::TransOK) && HasField(log, PunchLog::ChipStempelP)) {
        UpgradeLogDB(log, PunchLogKind);
    }
}

void UpdateChipLogDB(TKarteiTable& log) {
    if (HasField(log, Chip::RecordIdNr) && HasField(log, Chip::ChipZiel)) {
        UpgradeLogDB(log, ChipLogKind);
    }
}

void TOLWKDaten::CheckChipLogDB(int etappe, TKarteiTable& chipLogDB) {
    EnsureLogDB(chipLogDB, GetAktLogVerz(), GetChipLogDBName(etappe), ChipLogKind);
}

void TOLWKDaten::CheckPunchLogDB(int etappe, TKarteiTable& punchLogDB) {
    EnsureLogDB(punchLogDB, GetAktLogVerz(), GetPunchLogDBName(etappe), PunchLogKind);
}

void TOLWKDaten::CheckNotfallChipLogDB(int etappe, TKarteiTable& chipLogDB) {
    EnsureLogDB(chipLogDB, NotfallLogVerz(), GetChipLogDBName(etappe) + NotfallSuffix, ChipLogKind);
}

void TOLWKDaten::CheckNotfallFinishLogDB(int etappe, TKarteiTable& finishLogDB) {
    // Has no TLogKind: an existing finish log is used as it is, without an upgrade.
    LinkTableToFolder(finishLogDB, NotfallLogVerz());
    finishLogDB.SetTableName(GetFinishLogDBName(etappe) + NotfallSuffix);
    if (!finishLogDB.Exists()) {
        CreateFinishLogDB(finishLogDB.DatabaseName(), finishLogDB.TableName());
    }
}

void TOLWKDaten::UpgradeLogDBs() {
    // Converts only the logs for 0. Those for other values of `etappe` are upgraded when a Check
    // function prepares them.
    UpgradeLogDBIfExists(GetAktLogVerz(), GetChipLogDBName(0), ChipLogKind);
    UpgradeLogDBIfExists(GetAktLogVerz(), GetPunchLogDBName(0), PunchLogKind);
    UpgradeLogDBIfExists(NotfallLogVerz(), GetChipLogDBName(0) + NotfallSuffix, ChipLogKind);
}

// --- Texts ---

QString TOLWKDaten::GetZeitnahmeFehlerText(int fCode) {
    static const char* const texts[]{"Startnummer unbekannt", "Zeit frueher als Startzeit",
                                     "Startzeit spaeter als Zielzeit", "Chip nicht gefunden"};
    // Codes 1 to 4 map to indexes 0 to 3, so 2 gives "*** " and the translated "Zeit frueher als
    // Startzeit". Any other code gives an empty text instead of reading outside the array.
    return fCode >= 1 && fCode <= 4 ? "*** " + MLText(texts[fCode - 1]) : QString();
}

QString TOLWKDaten::LoadExportXMLBahn(int idNr, TDataSet& bahnenDB, const QString& xmlTyp) {
    if (!bahnenDB.Locate(Bahnen::BahnNr, idNr)) return {};
    const bool isList = xmlTyp == "StartList" || xmlTyp == "ResultList";
    TXMLWriter xml;
    // With "StartList" or "ResultList", only ClassShortName is written. Any other type gets
    // ClassId before it.
    if (!isList) xml.Value("ClassId", QString::number(idNr));
    xml.Value("ClassShortName", bahnenDB.FieldByName(Bahnen::Bez).AsString());
    return xml.Text();
}

#include "data/backup/WKCopyOptions.h"

#include "data/backup/DataFiles.h"
#include "data/backup/OpenedTable.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/race/RaceKat.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBEngine.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "tables/dataset/RecordReader.h"
#include "tables/engine/WriteFreeze.h"

#include <QDir>
#include <QSet>

#include <set>

namespace {

const QStringList KatTables{Kat::Table, KatTyp::Table, SpKat::Table};
const QStringList BahnTables{Bahnen::Table, BahnTeil::Table, PosBes::Table, PosReserv::Table};
const QVariant Null;
constexpr const char* ZeitSettings[]{
    WKCfg::WKNullzeit,        WKCfg::WKChipSystem,      WKCfg::WKDauerSI,
    WKCfg::WKCalcZeitFormat,  WKCfg::WKPunchZielzeit,   WKCfg::WKZielPostenTyp,
    WKCfg::WKDazeZielCodeNr1, WKCfg::WKDazeZielCodeNr2, WKCfg::WKDazeZielCodeNr3};
constexpr const char* StartNrSettings[]{WKCfg::WKStlStartNr1, WKCfg::WKStlStartNrKat};

using TValues = std::vector<std::pair<QString, QVariant>>;

// Returns whether the file belongs to a table such as olEventsCfg, which links the competition to
// an online event. A copy with this table would send its results to the former event.
bool IsCfgTable(const QString& file) {
    const QString name = QFileInfo(file).completeBaseName();
    return name.endsWith("Cfg", Qt::CaseInsensitive) &&
           !TableFiles(QFileInfo(file).path(), name).isEmpty();
}

// The club's record must be in edit state.
void ClearSondergelderOfClub(TDataSet& clubDB) {
    for (int i = 1; i <= 5; ++i) {
        clubDB.FieldByName(Club::SGAnz(i)).SetValue(0);
        clubDB.FieldByName(Club::SG(i)).SetValue(0.0);
    }
}

// Builds the target's new tables beside its old ones.
class TWKCopier {
public:
    explicit TWKCopier(const TWKCopyOptions& kopie)
        : kopie_(kopie), swap_(kopie.ZielVerz), neuVerz_(swap_.Daten().NewVerz()) {}

    void Run();

private:
    void CreateZielWK();
    void CopyWKCfg();
    void CopyAllFiles();
    bool HasTargetWebPunchIni() const;
    void ClearWebEventSettings();
    void CopyClubs();
    void CopyKat();
    void CopyBahnen();
    void CopyTeiln();
    void ClearKatData();
    void RestoreKatBahnen();
    void RemapKatBahnen();
    void ClearTeilnData();
    void DeleteReserveTeams();
    void ClearFieldsOfDuplicateRecords();

    void StepProgress(const QString& text);
    void AddTablesToSwap(const QString& verz, const QStringList& names);
    void CopyReferencedAdressen(const QString& tableName, const QStringList& fields);
    void EditAllRecords(const QString& tableName, const std::function<void(TDataSet& table)>& edit);
    void SetInAllRecords(const QString& tableName, const TValues& values);

    const TWKCopyOptions& kopie_;
    TVerzSwap swap_;
    const QString neuVerz_;
    int step_ = 0, steps_ = 0;
};

void TWKCopier::Run() {
    const TWKCopyOptions& k = kopie_;
    const int parts = k.Club + k.Kat + k.Bahnen + k.Teiln;
    steps_ = 2 + (k.All ? static_cast<int>(PermanentFiles(k.QuellVerz).size()) : parts);
    if (k.IsNew) CreateZielWK();
    {
        const TWriteFreeze still(k.QuellVerz);
        CopyWKCfg();
        if (k.All) {
            CopyAllFiles();
        } else {
            if (k.Club) CopyClubs();
            if (k.Kat) CopyKat();
            if (k.Bahnen) CopyBahnen();
            if (k.Teiln) CopyTeiln();
        }
    }
    swap_.Commit();
}

void TWKCopier::StepProgress(const QString& text) {
    if (kopie_.OnStep) kopie_.OnStep(text, ++step_, steps_);
}

// Replaces the target's tables by empty ones, and deletes its INI files.
void TWKCopier::CreateZielWK() {
    for (const QFileInfo& index : QDir(PathAsOnDisk(kopie_.ZielVerz)).entryInfoList({"*.idx"})) {
        for (const QString& file : TableFiles(kopie_.ZielVerz, index.completeBaseName())) {
            swap_.Daten().Remove(file);
        }
    }
    DBLocaleId = TKarteiTable(kopie_.QuellVerz, WKCfg::Table).LocaleID();
    for (const char* name : WKIniFiles) {
        const QString file = PathAsOnDisk(WithSlash(kopie_.ZielVerz) + name);
        if (QFileInfo::exists(file)) swap_.Daten().Remove(file);
    }
    CreateNeuenWK(neuVerz_);
    TOpenedTable katTypDB(neuVerz_, KatTyp::Table, true);
    InitKatTypDB(katTypDB);
}

void TWKCopier::AddTablesToSwap(const QString& verz, const QStringList& names) {
    for (const QString& name : names) {
        const QStringList files = TableFiles(verz, name);
        if (files.isEmpty()) throw EFileError("Datei nicht gefunden", WithSlash(verz) + name);
        for (const QString& file : files) swap_.Daten().Add(file);
    }
}

void TWKCopier::EditAllRecords(const QString& tableName,
                               const std::function<void(TDataSet& table)>& edit) {
    TOpenedTable table(neuVerz_, tableName, true);
    for (; !table.Eof(); table.Next()) {
        table.Edit();
        edit(table);
        table.Post();
    }
    table.Close();
}

void TWKCopier::SetInAllRecords(const QString& tableName, const TValues& values) {
    if (values.empty()) return;
    EditAllRecords(tableName, [&](TDataSet& table) {
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
    });
}

void TWKCopier::CopyWKCfg() {
    StepProgress(MLText("Kopiere Wettkampf-Einstellungen"));
    AddTablesToSwap(kopie_.CopiesSettings() ? kopie_.QuellVerz : kopie_.ZielVerz, {WKCfg::Table});
    TValues values{{WKCfg::WKBez, kopie_.Bez}};
    const TOpenedTable source(kopie_.QuellVerz, WKCfg::Table);
    const bool hasCards = (kopie_.All || kopie_.Teiln) && !kopie_.TeilnClearZiel;
    if (kopie_.CopiesSettings() && !hasCards) {
        values.insert(values.end(), {{WKCfg::WKInsCodeList, Null}, {WKCfg::WKLastInsCode, Null}});
    }
    if (kopie_.CopiesSettings() && kopie_.Datum.isValid()) {
        values.emplace_back(WKCfg::WKNzDatum, kopie_.Datum.startOfDay());
        // Clears the date for late entries. Otherwise all entries of the next event would count as
        // late.
        if (source.FieldByName(WKCfg::WKNzDatum).AsDateTime().date() != kopie_.Datum) {
            values.emplace_back(WKCfg::WKMldLateDatum, Null);
        }
    }
    if (!kopie_.CopiesSettings() && kopie_.Kat) {
        const auto take = [&](std::span<const char* const> names) {
            for (const char* name : names) {
                values.emplace_back(name, source.FieldByName(name).Value());
            }
        };
        if (!kopie_.KatClearStl) take({{WKCfg::WKNullzeit}}); // the starts of classes count from it
        if (kopie_.Teiln && !kopie_.TeilnClearZiel) take(ZeitSettings);
        if (kopie_.Teiln && !kopie_.TeilnClearStartnr) take(StartNrSettings);
    }
    SetInAllRecords(WKCfg::Table, values);
}

void TWKCopier::CopyAllFiles() {
    const QStringList teamFiles = ImportHistoryFiles(kopie_.QuellVerz);
    for (const QString& file :
         ExcludeExistingUserFiles(PermanentFilesExceptBackups(kopie_.QuellVerz), kopie_.ZielVerz)) {
        const QString name = QFileInfo(file).fileName();
        if (name.contains(WKCfg::Table, Qt::CaseInsensitive) || IsCfgTable(file)) continue;
        if (name.compare(WebPunchIni, Qt::CaseInsensitive) == 0 && HasTargetWebPunchIni()) continue;
        StepProgress(name);
        if (!teamFiles.contains(file)) swap_.Daten().Add(file);
    }
    swap_.ReplaceImportHistory(kopie_.QuellVerz);
    ClearWebEventSettings();
    ClearTeilnData();
    if (kopie_.TeilnClearZiel) return;
    const QString logVerz = GetLogVerzName(kopie_.QuellVerz);
    std::optional<TWriteFreeze> still;
    if (!PermanentFiles(logVerz).isEmpty()) still.emplace(logVerz);
    swap_.MergeLogs(logVerz);
}

bool TWKCopier::HasTargetWebPunchIni() const {
    return !kopie_.IsNew &&
           QFileInfo::exists(PathAsOnDisk(WithSlash(kopie_.ZielVerz) + WebPunchIni));
}

// Removes the event numbers of services that deliver radio punches, but not their addresses.
void TWKCopier::ClearWebEventSettings() {
    IniFile ini(WithSlash(neuVerz_) + WebPunchIni);
    if (!ini.Existed()) return;
    for (const QString& section : ini.Sections()) {
        for (const char* key : {"EventId", "CompetitionId", "LastId", "StartDate", "StartTime"}) {
            ini.DeleteKey(section, key);
        }
    }
    ini.Save();
}

// --- Clubs and addresses ---

void TWKCopier::CopyClubs() {
    StepProgress(MLText("Kopiere Vereine"));
    AddTablesToSwap(kopie_.QuellVerz, {Adress::Table, Club::Table});
    TKarteiTable(neuVerz_, Adress::Table).EmptyTable();
    CopyReferencedAdressen(Club::Table,
                           {Club::AdressIdNr(1), Club::AdressIdNr(2), Club::AdressIdNr(3)});
    if (!kopie_.Teiln) EditAllRecords(Club::Table, ClearSondergelderOfClub);
}

void TWKCopier::CopyReferencedAdressen(const QString& tableName, const QStringList& fields) {
    TOpenedTable quellDB(kopie_.QuellVerz, Adress::Table);
    TOpenedTable zielDB(neuVerz_, Adress::Table, true);
    TOpenedTable table(neuVerz_, tableName, true);
    for (; !table.Eof(); table.Next()) {
        for (const QString& name : fields) {
            TField& field = table.FieldByName(name);
            if (field.IsNull() || zielDB.FindKey({field.Value()})) continue;
            if (quellDB.FindKey({field.Value()})) {
                zielDB.Append();
                CopyRecordFields(quellDB, zielDB);
                zielDB.Post();
            } else {
                table.Edit();
                field.Clear();
                table.Post();
            }
        }
    }
    table.Close();
    zielDB.Close();
}

// --- Classes, courses, teams ---

void TWKCopier::CopyKat() {
    StepProgress(MLText("Kopiere Kategorien"));
    AddTablesToSwap(kopie_.QuellVerz, KatTables);
    ClearKatData();
    if (!kopie_.IsNew && !kopie_.Bahnen) RestoreKatBahnen();
}

// If the courses aren't copied, a class that the target competition already had keeps its courses.
void TWKCopier::RestoreKatBahnen() {
    TOpenedTable formerDB(kopie_.ZielVerz, Kat::Table);
    EditAllRecords(Kat::Table, [&](TDataSet& katDB) {
        const QVariant kurz = katDB.FieldByName(Kat::KatKurz).Value();
        if (!formerDB.Locate(Kat::KatKurz, kurz, loCaseInsensitive)) return;
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            const QString field = Kat::BahnNr(lNr);
            katDB.FieldByName(field).SetValue(formerDB.FieldByName(field).Value());
        }
    });
}

void TWKCopier::ClearKatData() {
    TValues values;
    if (kopie_.KatClearStl) {
        values = {{Kat::StartNr1, Null}, {Kat::Vakant, Null}, {Kat::StartZ1, Zeit::Keine}};
    }
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        if (!kopie_.Bahnen) values.emplace_back(Kat::BahnNr(lNr), Null);
        if (!kopie_.KatClearStl) continue;
        values.insert(values.end(), {{Kat::NotStartZ1(lNr), Zeit::Keine},
                                     {Kat::RestartZ(lNr), Zeit::Keine},
                                     {Kat::RestartL(lNr), Zeit::Keine},
                                     {Kat::ErgDr(lNr), 0},
                                     {Kat::ErgDrOW(lNr), 0}});
    }
    SetInAllRecords(Kat::Table, values);
}

void TWKCopier::CopyBahnen() {
    StepProgress(MLText("Kopiere Bahnen"));
    AddTablesToSwap(kopie_.QuellVerz, BahnTables);
    if (!kopie_.IsNew && !kopie_.Kat) RemapKatBahnen();
}

// Replaces the former courses of each class by the copied courses with the same names.
void TWKCopier::RemapKatBahnen() {
    const TWriteFreeze still(kopie_.ZielVerz);
    AddTablesToSwap(kopie_.ZielVerz, {Kat::Table});
    TOpenedTable formerDB(kopie_.ZielVerz, Bahnen::Table), bahnenDB(neuVerz_, Bahnen::Table);
    EditAllRecords(Kat::Table, [&](TDataSet& katDB) {
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            TField& field = katDB.FieldByName(Kat::BahnNr(lNr));
            if (field.IsNull()) continue;
            const bool isThere =
                formerDB.Locate(Bahnen::BahnNr, field.Value()) &&
                bahnenDB.Locate(Bahnen::Bez, formerDB.Text(Bahnen::Bez), loCaseInsensitive);
            field.SetValue(isThere ? bahnenDB.FieldByName(Bahnen::BahnNr).Value() : QVariant());
        }
    });
}

void TWKCopier::CopyTeiln() {
    StepProgress(MLText("Kopiere Teilnehmer"));
    AddTablesToSwap(kopie_.QuellVerz, QStringList{Teiln::Table, TeilnSt::Table} + RaceDataTables);
    swap_.ReplaceImportHistory(kopie_.QuellVerz);
    CopyReferencedAdressen(TeilnSt::Table, {TeilnSt::AdressIdNr});
    ClearTeilnData();
}

void TWKCopier::ClearTeilnData() {
    TValues team, runner;
    if (kopie_.TeilnClearZiel) {
        for (const QString& name : RaceDataTables) TKarteiTable(neuVerz_, name).EmptyTable();
        DeleteReserveTeams();
        ClearFieldsOfDuplicateRecords();
        team = {{Teiln::GutZeit, Zeit::Keine},
                {Teiln::StrafZeit, Zeit::Keine},
                {Teiln::NCKommentar, Null},
                {Teiln::StBlock, Null}};
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            team.insert(team.end(), {{Teiln::NCKen(lNr), 0},
                                     {Teiln::Start(lNr), Zeit::Keine},
                                     {Teiln::Ziel(lNr), Zeit::Keine}});
        }
        runner = {{TeilnSt::NCKen, 0},          {TeilnSt::Gesagt, Null},
                  {TeilnSt::MergeText, Null},   {TeilnSt::Start, Zeit::Keine},
                  {TeilnSt::Ziel, Zeit::Keine}, {TeilnSt::Zeit, Zeit::Keine}};
    }
    if (kopie_.TeilnClearStartnr) {
        team.emplace_back(Teiln::StartNr, Null);
        // The finish log must lose the bib numbers too, since other teams may get them later.
        SetInAllRecords(FinishLog::Table, {{FinishLog::StartNr, Null}, {FinishLog::LNr, Null}});
    }
    const bool takesBahnen = kopie_.All || kopie_.Bahnen;
    if (!takesBahnen) runner.insert(runner.end(), {{TeilnSt::Var, ""}, {TeilnSt::TbNr, Null}});
    SetInAllRecords(Teiln::Table, team);
    SetInAllRecords(TeilnSt::Table, runner);
}

void TWKCopier::DeleteReserveTeams() {
    QSet<int> teams;
    const auto deleteFrom = [&](const char* tableName, auto isReserve) {
        TOpenedTable table(neuVerz_, tableName, true);
        while (!table.Eof()) isReserve(table) ? table.Delete() : table.Next();
        table.Close();
    };
    deleteFrom(Teiln::Table, [&](const TOpenedTable& team) {
        const bool isReserve = team.Int(Teiln::KatNr) == ReserveKatNr;
        if (isReserve) teams += team.Int(Teiln::IdNr);
        return isReserve;
    });
    deleteFrom(TeilnSt::Table, [&](const TOpenedTable& runner) {
        return teams.contains(runner.Int(TeilnSt::StIdNr));
    });
}

// On a leg with extra runners, the runner who counts for the team has a second record that only
// holds his result. In a copy without results, this function empties that record.
void TWKCopier::ClearFieldsOfDuplicateRecords() {
    TOpenedTable runners(neuVerz_, TeilnSt::Table, true);
    const auto leg = [&] {
        return std::pair(runners.Int(TeilnSt::StIdNr), SplitLNr(runners.Int(TeilnSt::LNr)).Leg);
    };
    std::map<std::pair<int, int>, TPersonKey> counted;
    for (; !runners.Eof(); runners.Next()) {
        const bool isXtra = runners.FieldByName(TeilnSt::Xtra).AsBoolean();
        if (!isXtra && !TeilnStLeer(runners)) counted.emplace(leg(), TPersonKey(runners));
    }
    const QStringList place{TeilnSt::IdNr, TeilnSt::StIdNr, TeilnSt::LNr,
                            TeilnSt::Xtra, TeilnSt::TbNr,   TeilnSt::Var};
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const auto runner = counted.find(leg());
        const bool isXtra = runners.FieldByName(TeilnSt::Xtra).AsBoolean();
        if (!isXtra || runner == counted.end() || !(TPersonKey(runners) == runner->second))
            continue;
        runners.Edit();
        for (int i = 0; i < runners.FieldCount(); ++i) {
            TField& field = runners.Fields(i);
            if (!place.contains(field.FieldName())) field.Clear();
        }
        InitTeilnStRec(runners);
        runners.FieldByName(TeilnSt::Xtra).SetValue(true);
        runners.Post();
    }
    runners.Close();
}

} // namespace

TVerluste VerlusteByCopy(const TWKCopyOptions& kopie) {
    if (TableFiles(kopie.ZielVerz, Teiln::Table).isEmpty()) return {};
    const bool all = kopie.All || kopie.IsNew;
    TQVWKDaten ziel;
    ziel.aktWKVerz = kopie.ZielVerz;
    TVerluste verluste;
    if (all || kopie.Teiln) verluste = StaffelVerluste(ziel, [](int) { return true; });
    if (all || kopie.Bahnen) {
        verluste += PostenlistenVerluste(ziel, [](int, int, const QString&) { return true; });
    }
    const auto countMissing = [&](const char* tableName, const char* number, const char* name,
                                  std::initializer_list<int> madeByProgram) {
        const auto read = [&](const QString& verz) {
            TOpenedTable table(verz, tableName);
            std::set<std::pair<int, QString>> found;
            for (TRecordReader record(table); record.Next();) {
                const int nr = record[number].toInt();
                if (std::ranges::count(madeByProgram, nr) > 0) continue;
                found.emplace(nr, record[name].toString());
            }
            return found;
        };
        const auto source = read(kopie.QuellVerz);
        return static_cast<int>(std::ranges::count_if(
            read(kopie.ZielVerz), [&](const auto& row) { return !source.contains(row); }));
    };
    if (all || kopie.Club) {
        verluste[TVerluste::Vereine] =
            countMissing(Club::Table, Club::ClubNr, Club::Ort, {VakantClubNr, BckClubNr});
    }
    if (all || kopie.Kat) {
        verluste[TVerluste::Kategorien] =
            countMissing(Kat::Table, Kat::KatNr, Kat::KatKurz, {ReserveKatNr});
    }
    return verluste;
}

void CopyWK(const TWKCopyOptions& kopie) {
    TWKCopier(kopie).Run();
}

QStringList CopiedKatsWithNotstartOrRestart(const TWKCopyOptions& kopie) {
    QStringList kats;
    if (!kopie.All && !kopie.Kat) return kats;
    TOpenedTable katDB(kopie.ZielVerz, Kat::Table);
    for (; !katDB.Eof(); katDB.Next()) {
        const TRaceKat kat = ReadKat(katDB);
        if (kat.HasNotstart() || kat.HatRestart()) kats += kat.KatKurz;
    }
    return kats;
}

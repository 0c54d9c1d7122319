#include "data/backup/WKKopie.h"

#include "data/backup/DataFiles.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBEngine.h"
#include "framework/tabledb/DBTables.h"
#include "platform/Files.h"
#include "platform/IniFile.h"
#include "tables/dataset/RecordReader.h"
#include "tables/engine/StillFolder.h"

#include <QDir>
#include <QSet>

#include <set>

namespace {

const QStringList KatTables{Kat::Table, KatTyp::Table, SpKat::Table};
const QStringList BahnTables{Bahnen::Table, BahnTeil::Table, PosBes::Table, PosReserv::Table};
const QStringList ClubAdressFields{Club::AdressIdNr(1), Club::AdressIdNr(2), Club::AdressIdNr(3)};
const QVariant Null;
constexpr const char* ZeitSettings[]{
    WKCfg::WKNullzeit,        WKCfg::WKChipSystem,      WKCfg::WKDauerSI,
    WKCfg::WKCalcZeitFormat,  WKCfg::WKPunchZielzeit,   WKCfg::WKZielPostenTyp,
    WKCfg::WKDazeZielCodeNr1, WKCfg::WKDazeZielCodeNr2, WKCfg::WKDazeZielCodeNr3};
constexpr const char* StartNrSettings[]{WKCfg::WKStlStartNr1, WKCfg::WKStlStartNrKat};

using TValues = std::vector<std::pair<QString, QVariant>>;

class TOpenTable : public TKarteiTable {
public:
    TOpenTable(const QString& verz, const QString& name, bool exclusive)
        : TKarteiTable(verz, name) {
        SetExclusive(exclusive);
        Open();
    }
};

// EventorCfg, OrisCfg …: the link to an event of an online service. The copy would send its results
// to the former event, and take that one's entries.
bool IsServiceLink(const QString& file) {
    const QString name = QFileInfo(file).completeBaseName();
    return name.endsWith("Cfg", Qt::CaseInsensitive) &&
           !TableFiles(QFileInfo(file).path(), name).isEmpty();
}

QSet<int> NumbersIn(const QString& verz, const QString& tableName, const QStringList& fields) {
    QSet<int> numbers;
    for (TOpenTable table(verz, tableName, false); !table.Eof(); table.Next()) {
        for (const QString& name : fields) {
            const TField& field = table.FieldByName(name);
            if (!field.IsNull()) numbers << field.AsInteger();
        }
    }
    return numbers;
}

// Builds the target's new tables beside its old ones.
class TKopierer {
public:
    explicit TKopierer(const TWKKopie& kopie)
        : kopie_(kopie), swap_(kopie.ZielVerz), neuVerz_(swap_.Daten().NewVerz()) {}

    void Run();

private:
    void CreateZielWK();
    void CopyWKCfg();
    void CopyAllFiles();
    bool HasWebPunches() const;
    void ForgetWebEvents();
    void CopyClubs();
    void CopyKat();
    void CopyBahnen();
    void CopyTeiln();
    void ClearKatData();
    void ClearTeilnData();

    void StepProgress(const QString& text);
    void CopyTables(const QString& verz, const QStringList& names);
    void DeleteClubAdressen();
    void CopyAdressen(const QString& tableName, const QStringList& fields);
    void SetInAll(const QString& tableName, const TValues& values);

    const TWKKopie& kopie_;
    TVerzSwap swap_;
    const QString neuVerz_;
    int step_ = 0, steps_ = 0;
};

void TKopierer::Run() {
    const TWKKopie& k = kopie_;
    const int parts = k.Club + k.Kat + k.Bahnen + k.Teiln;
    steps_ = 2 + (k.Alles ? static_cast<int>(DataFiles(k.QuellVerz).size()) : parts);
    if (k.IsNew) CreateZielWK();
    {
        const TStillFolder still(k.QuellVerz);
        CopyWKCfg();
        if (k.Alles) {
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

void TKopierer::StepProgress(const QString& text) {
    if (kopie_.OnStep) kopie_.OnStep(text, ++step_, steps_);
}

// Of what the folder held, the links to online services go too.
void TKopierer::CreateZielWK() {
    for (const QFileInfo& index : QDir(FindPath(kopie_.ZielVerz)).entryInfoList({"*.idx"})) {
        for (const QString& file : TableFiles(kopie_.ZielVerz, index.completeBaseName())) {
            swap_.Daten().Remove(file);
        }
    }
    DBLocaleId = TKarteiTable(kopie_.QuellVerz, WKCfg::Table).LocaleID();
    for (const char* name : WKIniFiles) {
        const QString file = FindPath(WithSlash(kopie_.ZielVerz) + name);
        if (QFileInfo::exists(file)) swap_.Daten().Remove(file);
    }
    CreateNeuenWK(neuVerz_);
    TOpenTable katTypDB(neuVerz_, KatTyp::Table, true);
    InitKatTypDB(katTypDB);
}

void TKopierer::CopyTables(const QString& verz, const QStringList& names) {
    for (const QString& name : names) {
        const QStringList files = TableFiles(verz, name);
        if (files.isEmpty()) throw EFileError("Datei nicht gefunden", WithSlash(verz) + name);
        for (const QString& file : files) swap_.Daten().Add(file);
    }
}

void TKopierer::SetInAll(const QString& tableName, const TValues& values) {
    if (values.empty()) return;
    TOpenTable table(neuVerz_, tableName, true);
    for (; !table.Eof(); table.Next()) {
        table.Edit();
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
        table.Post();
    }
    table.Close();
}

void TKopierer::CopyWKCfg() {
    StepProgress(MLText("Kopiere Wettkampf-Einstellungen"));
    CopyTables(kopie_.TakesSettings() ? kopie_.QuellVerz : kopie_.ZielVerz, {WKCfg::Table});
    TValues values{{WKCfg::WKBez, kopie_.Bez}};
    if (!kopie_.TakesSettings() && kopie_.Teiln) {
        const TOpenTable source(kopie_.QuellVerz, WKCfg::Table, false);
        const auto take = [&](std::span<const char* const> names) {
            for (const char* name : names) {
                values.emplace_back(name, source.FieldByName(name).Value());
            }
        };
        if (!kopie_.TeilnClearZiel) take(ZeitSettings);
        if (!kopie_.TeilnClearStartnr) take(StartNrSettings);
    }
    SetInAll(WKCfg::Table, values);
}

void TKopierer::CopyAllFiles() {
    for (const QString& file : DataFiles(kopie_.QuellVerz)) {
        const QString name = QFileInfo(file).fileName();
        if (name.contains(WKCfg::Table, Qt::CaseInsensitive) || IsServiceLink(file)) continue;
        if (name.compare(WebPunchIni, Qt::CaseInsensitive) == 0 && HasWebPunches()) continue;
        StepProgress(name);
        if (name.compare(LastLinesFile, Qt::CaseInsensitive) != 0) swap_.Daten().Add(file);
    }
    swap_.TakeLastLines(kopie_.QuellVerz);
    ForgetWebEvents();
    const QString logVerz = GetLogVerzName(kopie_.QuellVerz);
    std::optional<TStillFolder> still;
    if (!DataFiles(logVerz).isEmpty()) still.emplace(logVerz);
    swap_.ReplaceLogs(logVerz);
}

bool TKopierer::HasWebPunches() const {
    return !kopie_.IsNew && QFileInfo::exists(FindPath(WithSlash(kopie_.ZielVerz) + WebPunchIni));
}

// Of the services that bring radio punches, addresses and keys stay.
void TKopierer::ForgetWebEvents() {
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

void TKopierer::CopyClubs() {
    StepProgress(MLText("Kopiere Vereine"));
    if (kopie_.Teiln || kopie_.IsNew) {
        CopyTables(kopie_.QuellVerz, {Adress::Table});
        TKarteiTable(neuVerz_, Adress::Table).EmptyTable();
    } else {
        DeleteClubAdressen();
    }
    CopyTables(kopie_.QuellVerz, {Club::Table});
    CopyAdressen(Club::Table, ClubAdressFields);
}

// The target's runners stay, and keep theirs.
void TKopierer::DeleteClubAdressen() {
    const TStillFolder still(kopie_.ZielVerz);
    CopyTables(kopie_.ZielVerz, {Adress::Table});
    const QSet<int> obsolete = NumbersIn(kopie_.ZielVerz, Club::Table, ClubAdressFields) -
                               NumbersIn(kopie_.ZielVerz, TeilnSt::Table, {TeilnSt::AdressIdNr});
    TOpenTable adressDB(neuVerz_, Adress::Table, true);
    for (const int idNr : obsolete) {
        if (adressDB.FindKey({idNr})) adressDB.Delete();
    }
    adressDB.Close();
}

// Those that the copied table names. Beside addresses of the target's own they get new numbers.
void TKopierer::CopyAdressen(const QString& tableName, const QStringList& fields) {
    const bool renumber = !kopie_.Teiln && !kopie_.IsNew;
    TOpenTable quellDB(kopie_.QuellVerz, Adress::Table, false);
    TOpenTable zielDB(neuVerz_, Adress::Table, true);
    zielDB.Last();
    int lastNr = zielDB.IsEmpty() ? 0 : zielDB.FieldByName(Adress::IdNr).AsInteger();
    const auto copy = [&](const QVariant& idNr) -> QVariant {
        if (!quellDB.FindKey({idNr})) return Null;
        if (!renumber && zielDB.FindKey({idNr})) return idNr;
        zielDB.Append();
        CopyRecordFields(quellDB, zielDB);
        if (renumber) zielDB.FieldByName(Adress::IdNr).SetValue(++lastNr);
        zielDB.Post();
        return zielDB.FieldByName(Adress::IdNr).Value();
    };
    TOpenTable table(neuVerz_, tableName, true);
    for (; !table.Eof(); table.Next()) {
        for (const QString& name : fields) {
            TField& field = table.FieldByName(name);
            if (field.IsNull()) continue;
            const QVariant idNr = copy(field.Value());
            if (idNr == field.Value()) continue;
            table.Edit();
            field.SetValue(idNr);
            table.Post();
        }
    }
    table.Close();
    zielDB.Close();
}

// --- Classes, courses, teams ---

void TKopierer::CopyKat() {
    StepProgress(MLText("Kopiere Kategorien"));
    CopyTables(kopie_.QuellVerz, KatTables);
    ClearKatData();
}

void TKopierer::ClearKatData() {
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
    SetInAll(Kat::Table, values);
}

void TKopierer::CopyBahnen() {
    StepProgress(MLText("Kopiere Bahnen"));
    CopyTables(kopie_.QuellVerz, BahnTables);
}

void TKopierer::CopyTeiln() {
    StepProgress(MLText("Kopiere Teilnehmer"));
    CopyTables(kopie_.QuellVerz, QStringList{Teiln::Table, TeilnSt::Table} + ZielTables);
    swap_.TakeLastLines(kopie_.QuellVerz);
    CopyAdressen(TeilnSt::Table, {TeilnSt::AdressIdNr});
    ClearTeilnData();
}

void TKopierer::ClearTeilnData() {
    TValues team, runner;
    if (kopie_.TeilnClearZiel) {
        for (const QString& name : ZielTables) TKarteiTable(neuVerz_, name).EmptyTable();
        team = {{Teiln::GutZeit, Zeit::Keine},
                {Teiln::StrafZeit, Zeit::Keine},
                {Teiln::NCKommentar, Null},
                {Teiln::StBlock, Null}};
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            team.insert(team.end(), {{Teiln::NCKen(lNr), 0},
                                     {Teiln::Start(lNr), Zeit::Keine},
                                     {Teiln::Ziel(lNr), Zeit::Keine}});
        }
        runner = {{TeilnSt::NCKen, 0},
                  {TeilnSt::Start, Zeit::Keine},
                  {TeilnSt::Ziel, Zeit::Keine},
                  {TeilnSt::Zeit, Zeit::Keine}};
    }
    if (kopie_.TeilnClearStartnr) {
        team.emplace_back(Teiln::StartNr, Null);
        // Else they would be the times of whoever gets those numbers.
        SetInAll(FinishLog::Table, {{FinishLog::StartNr, Null}, {FinishLog::LNr, Null}});
    }
    if (!kopie_.Bahnen) runner.insert(runner.end(), {{TeilnSt::Var, ""}, {TeilnSt::TbNr, Null}});
    SetInAll(Teiln::Table, team);
    SetInAll(TeilnSt::Table, runner);
}

} // namespace

TVerluste KopieVerluste(const TWKKopie& kopie) {
    if (TableFiles(kopie.ZielVerz, Teiln::Table).isEmpty()) return {};
    const bool all = kopie.Alles || kopie.IsNew;
    TQVWKDaten ziel;
    ziel.aktWKVerz = kopie.ZielVerz;
    TVerluste verluste;
    if (all || kopie.Teiln) verluste = StaffelVerluste(ziel, [](int) { return true; });
    if (all || kopie.Bahnen) {
        verluste += PostenlistenVerluste(ziel, [](int, int, const QString&) { return true; });
    }
    const auto countMissing = [&](const char* tableName, const char* number, const char* name) {
        const auto read = [&](const QString& verz) {
            TOpenTable table(verz, tableName, false);
            std::set<std::pair<int, QString>> found;
            for (TRecordReader record(table, QStringList{number, name}); record.Next();) {
                found.emplace(record.Value(0).toInt(), record.Value(1).toString());
            }
            return found;
        };
        const auto source = read(kopie.QuellVerz);
        return static_cast<int>(std::ranges::count_if(
            read(kopie.ZielVerz), [&](const auto& row) { return !source.contains(row); }));
    };
    if (all || kopie.Club || kopie.Teiln) {
        verluste[TVerluste::Vereine] = countMissing(Club::Table, Club::ClubNr, Club::Ort);
    }
    if (all || kopie.Kat || kopie.Teiln) {
        verluste[TVerluste::Kategorien] = countMissing(Kat::Table, Kat::KatNr, Kat::KatKurz);
    }
    return verluste;
}

void CopyWK(const TWKKopie& kopie) {
    TKopierer(kopie).Run();
}

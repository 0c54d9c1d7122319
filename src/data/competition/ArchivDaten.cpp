#include "data/competition/ArchivDaten.h"

#include "base/Abort.h"
#include "data/competition/KatTypen.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

QString TArchivDaten::GetFolderNotFoundText() const {
    return MLText("Archiv nicht gefunden") + ": " + ToSystemPath(aktWKVerz);
}

QString TArchivDaten::GetDatenUnvollstText() const {
    return "Archivdaten sind nicht vollstaendig";
}

void TArchivDaten::SetDirectories() {
    if (aktWKVerz.isEmpty()) Abort(); // no archive is chosen yet
    TUrWKDaten::SetDirectories();
}

void TArchivDaten::InitWKDBList() {
    WKDBList = {"ArTeiln", "ArAdress", "ArClub", "ArKat", "ArKatTyp"};
}

QStringList TArchivDaten::GetKatTypList() {
    TKarteiTable katTypDB = CreateWKTable("ArKatTyp");
    return ReadKatTypList(katTypDB);
}

// --- Settings ---

void TArchivDaten::SetWKCfgFields(TDataSet& table, int, int) {
    table.FieldByName(WKCfg::WKDBVersion).SetValue(DBVersion);
    table.FieldByName(WKCfg::WKBez).SetValue(Bez);
    table.FieldByName(WKCfg::WKNzDatum)
        .SetValue(NzDatum.isValid() ? QVariant(NzDatum) : QVariant());
}

void TArchivDaten::GetWKCfgFields(TDataSet& table) {
    App = table.FieldByName(WKCfg::WKApp).AsString();
    DBVersion = table.FieldByName(WKCfg::WKDBVersion).AsString();
    Bez = table.FieldByName(WKCfg::WKBez).AsString();
    NzDatum = table.FieldByName(WKCfg::WKNzDatum).AsDateTime();
}

// --- Older data ---

void TArchivDaten::SetAktDBVersion() {
    aktDBVersion = ArchivDBVersion;
}

bool TArchivDaten::ConfirmDBUpdate() {
    return FrageIstOK(nullptr, "Archiv aus frueherer Version",
                      MLText("Die Daten des Archivs stammen aus einer aelteren Version.") + "\n" +
                          MLText("Sie werden jetzt in das aktuelle Format konvertiert."));
}

static void UpgradeKat(TTableUpgrade& step) {
    UpgradeKatAndKatTypen(step, "ArKat", CreateArKatDB, InitArKatRec);
}

static void UpgradeTeiln(TTableUpgrade& step) {
    step.RebuildIfPresent("ArTeiln", CreateArTeilnDB, InitArTeilnRec);
}

void TArchivDaten::UpdateDB() {
    static constexpr struct {
        const char* From;
        const char* To;
        void (*Tables)(TTableUpgrade& step); // converts all tables but the settings table
    } steps[]{
        {"V110BE", "V120AA", [](TTableUpgrade&) {}},
        {"V120AA", "V120AB", UpgradeKat},
        {"V120AB", "V120AC", UpgradeTeiln},
    };
    static_assert(StepsLeadTo(ArchivDBVersion, steps), "A new data version needs its step.");
    for (const auto& [from, to, tables] : steps) {
        if (DBVersion != from) continue;
        TTableUpgrade step(aktWKVerz);
        tables(step);
        step.RebuildWKCfg(CreateArWKCfgDB, to);
        step.Commit();
        DBVersion = to;
    }
}

#include "data/export/QVLabels.h"

#include "data/rules/QVZeiten.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/formats/ReportValues.h"

#include <QScopedValueRollback>

// --- Teams ---

void DefineTeilnLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDef("Stnr", 5);
    labelLayout.InsertFeldDef("Kategorie (kurz)", 15);
    labelLayout.InsertFeldDef("Kategorie (lang)", 3);
    labelLayout.InsertFeldDef("Staffel", 82);
    labelLayout.InsertFeldDef("Bez", 83);
    DefineExtraLabelFields(labelLayout);
    labelLayout.InsertFeldDef("Startzeit", 4);
}

static QString WithSign(const QString& sign, const QString& zeit) {
    return zeit.isEmpty() ? zeit : sign + zeit;
}

bool LoadLabelTeiln(ILabelFields& label, int idNr, const TWKZeit& anzeige,
                    const TQVExportDBs& dbs) {
    const QScopedValueRollback forPeople(AppCfg().ExcelFormat, false);
    const TQVTeilnExport t = FillTeilnExport(idNr, anzeige, dbs);
    if (!t.TeilnOK) return false;
    label.WriteFeld(t.StartNr, 5);
    label.WriteFeld(t.KatKurz, 15);
    label.WriteFeld(t.KatLang, 3);
    label.WriteFeld(t.StBez, 83);
    label.WriteFeld(GetTeamBezText(dbs.TeilnDB, dbs.ClubDB), 82);
    WriteExtraLabelFields(label, t);
    label.WriteFeld(t.Start, 4);
    label.WriteFeld(t.ncKommentar, 156);
    label.WriteFeld(WithSign("-", t.GutZeit), 154);
    label.WriteFeld(WithSign("+", t.StrafZeit), 155);
    return true;
}

// --- Runners ---

void DefineTeilnStLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDef("Lnr", 30);
    labelLayout.InsertFeldDef("Kombination", 31);
    labelLayout.InsertFeldDef("Name", 1);
    labelLayout.InsertFeldDef("Nachname", 131);
    labelLayout.InsertFeldDef("Vorname", 130);
    labelLayout.InsertFeldDef("Jg", 48);
    labelLayout.InsertFeldDef("Geschlecht", 52);
    labelLayout.InsertFeldDef("Datenbank Id", 47);
    labelLayout.InsertFeldDef("IOF Id", 192);
    labelLayout.InsertFeldDef("Chipnr", 25);
    labelLayout.InsertFeldDef("2 Chipnr", 198);
}

// "ABA", or "#3 long" where the course has whole variants.
static QString KombiText(const TQVTeilnStExport& r, const TQVExportDBs& dbs) {
    const QString ofBahn = FillBahnExport(r, dbs).Laenge.Kombi;
    if (!ofBahn.isEmpty()) return ofBahn;
    return r.SimpleTbNr > 0 ? '#' + QString::number(r.SimpleTbNr) : r.Kombi;
}

bool LoadLabelTeilnSt(ILabelFields& label, int idNr, int serienNr, int nameLayout,
                      bool showXtraName, const TQVExportDBs& dbs) {
    const TQVTeilnStExport r = FillTeilnStExport(idNr, {}, dbs);
    if (!r.TeilnStOK) return false;
    const int index = std::max(serienNr, 0);
    const QString mark = showXtraName && r.Xtra == "X" ? "+ " : "";
    label.WriteFeld(r.LNr, 30, index);
    label.WriteFeld(KombiText(r, dbs), 31, index);
    label.WriteFeld(mark + GetNameStr(dbs.TeilnStDB, nameLayout), 1, index);
    label.WriteFeld(mark + r.NachName, 131, index);
    label.WriteFeld(r.Vorname, 130, index);
    label.WriteFeld(r.Jgg, 48, index);
    label.WriteFeld(GeschlechtFeldToRptStr(r.Maennlich), 52, index);
    label.WriteFeld(r.DBIdNr, 47, index);
    label.WriteFeld(r.IOFIdNr, 192, index);
    label.WriteFeld(r.ChipNr, 25, index);
    label.WriteFeld(r.ChipNrBck, 198, index);
    label.WriteFeld(r.MietChip == "X" ? "X" : "", 62, index);
    return true;
}

// --- Courses ---

void DefineBahnLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDef("Bahnnummer", 10);
    labelLayout.InsertFeldDef("Bahnbezeichnung", 27);
}

bool LoadLabelBahn(ILabelFields& label, int bahnNr, TDataSet& bahnenDB, int index) {
    if (!bahnenDB.Locate("BahnNr", bahnNr)) return false;
    label.WriteFeld(IntFeldToRptStr(bahnenDB.FieldByName("BahnNr").Value()), 10, index);
    label.WriteFeld(bahnenDB.FieldByName("Bez").AsString(), 27, index);
    return true;
}

/*
 * Fills label fields with texts for teams, runners and courses. The Define functions tell a layout
 * which fields it can offer, and the Load functions write their values. Each Load function first
 * looks up its record and returns false before writing anything if there is none. For fields that
 * can repeat on one label, an occurrence number says which copy is meant.
 */
#include "data/export/QVLabels.h"

#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/formats/ReportValues.h"

#include <QScopedValueRollback>

// --- Teams ---

void DefineTeilnLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs(
        {Feld::StartNr, Feld::KatKurz, Feld::KatLang, Feld::Staffel, Feld::StBez});
    DefineExtraLabelFields(labelLayout);
    labelLayout.InsertFeldDefs({Feld::Startzeit});
}

// An empty time stays empty, so that no lone sign is printed: "1:30" becomes "-1:30", but "" stays
// "".
static QString WithSign(const QString& sign, const QString& zeit) {
    return zeit.isEmpty() ? zeit : sign + zeit;
}

bool LoadLabelTeiln(ILabelFields& label, int idNr, const TWKZeit& anzeige,
                    const TQVExportDBs& dbs) {
    // Switches the program's setting ExcelFormat off until the function returns, by whichever way,
    // and then restores it. It must stand before FillTeilnExport, which formats the times.
    const QScopedValueRollback forPeople(AppCfg().ExcelFormat, false);
    const TQVTeilnExport t = FillTeilnExport(idNr, anzeige, dbs);
    if (!t.TeilnOK) return false;
    label.WriteFeld(t.StartNr, Feld::StartNr);
    label.WriteFeld(t.KatKurz, Feld::KatKurz);
    label.WriteFeld(t.KatLang, Feld::KatLang);
    label.WriteFeld(t.StBez, Feld::StBez);
    // The text comes from the current records and not from `t`, so the team must have been read
    // before.
    label.WriteFeld(GetTeamBezText(dbs.TeilnDB, dbs.ClubDB), Feld::Staffel);
    WriteExtraLabelFields(label, t);
    label.WriteFeld(t.Start, Feld::Startzeit);
    label.WriteFeld(t.ncKommentar, Feld::NCKommentar);
    // Time credits get a minus and penalties a plus, since the fields themselves hold no sign.
    label.WriteFeld(WithSign("-", t.GutZeit), Feld::GutZeit);
    label.WriteFeld(WithSign("+", t.StrafZeit), Feld::StrafZeit);
    return true;
}

// --- Runners ---

void DefineTeilnStLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs({Feld::LNr, Feld::Kombi, Feld::Name, Feld::Nachname, Feld::Vorname,
                                Feld::Jgg, Feld::Geschlecht, Feld::DBIdNr, Feld::IOFIdNr,
                                Feld::ChipNr, Feld::ChipNrBck});
}

// Returns the runner's forking, such as "ABA", or "#3 long" in simple mode.
static QString KombiText(const TQVTeilnStExport& r, const TQVExportDBs& dbs) {
    // The course's own text comes first. If it is empty, a SimpleTbNr of 3 gives "#3", and without
    // such a number (-1) the runner's stored Kombi is used.
    const QString ofBahn = FillBahnExport(r, dbs).Laenge.Kombi;
    if (!ofBahn.isEmpty()) return ofBahn;
    return r.SimpleTbNr > 0 ? '#' + QString::number(r.SimpleTbNr) : r.Kombi;
}

bool LoadLabelTeilnSt(ILabelFields& label, int idNr, int serienNr, int nameLayout,
                      bool showXtraName, const TQVExportDBs& dbs) {
    // An empty time format is enough, since no times are written on a runner's label.
    const TQVTeilnStExport r = FillTeilnStExport(idNr, {}, dbs);
    if (!r.TeilnStOK) return false;
    // Negative numbers count as 0, the value for a label with one runner.
    const int occurrence = std::max(serienNr, 0);
    // The mark goes before the full name and the surname, but not before the first name, which may
    // stand beside a marked surname.
    const QString mark = showXtraName && r.Xtra == "X" ? "+ " : "";
    label.WriteFeld(r.LNr, Feld::LNr, occurrence);
    label.WriteFeld(KombiText(r, dbs), Feld::Kombi, occurrence);
    // GetNameStr reads the current record of TeilnStDB, which FillTeilnStExport has just set.
    label.WriteFeld(mark + GetNameStr(dbs.TeilnStDB, nameLayout), Feld::Name, occurrence);
    label.WriteFeld(mark + r.NachName, Feld::Nachname, occurrence);
    label.WriteFeld(r.Vorname, Feld::Vorname, occurrence);
    label.WriteFeld(r.Jgg, Feld::Jgg, occurrence);
    label.WriteFeld(GeschlechtFeldToRptStr(r.Maennlich), Feld::Geschlecht, occurrence);
    label.WriteFeld(r.DBIdNr, Feld::DBIdNr, occurrence);
    label.WriteFeld(r.IOFIdNr, Feld::IOFIdNr, occurrence);
    label.WriteFeld(r.ChipNr, Feld::ChipNr, occurrence);
    label.WriteFeld(r.ChipNrBck, Feld::ChipNrBck, occurrence);
    // Other texts than "X" leave the field empty.
    label.WriteFeld(r.MietChip == "X" ? "X" : "", Feld::MietChip, occurrence);
    return true;
}

// --- Courses ---

void DefineBahnLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs({Feld::BahnNr, Feld::BahnBez});
}

bool LoadLabelBahn(ILabelFields& label, int bahnNr, TDataSet& bahnenDB, int occurrence) {
    // Moves bahnenDB to the course. Both fields are then read from that record.
    if (!bahnenDB.Locate(Bahnen::BahnNr, bahnNr)) return false;
    label.WriteFeld(IntFeldToRptStr(bahnenDB.FieldByName(Bahnen::BahnNr).Value()), Feld::BahnNr,
                    occurrence);
    label.WriteFeld(bahnenDB.FieldByName(Bahnen::Bez).AsString(), Feld::BahnBez, occurrence);
    return true;
}

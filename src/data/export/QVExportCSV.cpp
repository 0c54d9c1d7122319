/*
 * Builds head lines and data lines as plain text, column by column. Heads and values come from
 * separate functions, so a new column has to go into both at the same position. A team's line
 * starts with FillTeilnExport, which makes the team the current record, and then appends a block
 * of columns for each listed runner while his record is current. The pieces are joined with a bare
 * +, which relies on each of them ending in its own separator.
 */
#include "data/export/QVExportCSV.h"

#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/formats/ReportValues.h"

// The number is passed as the suffix of a head: "Xtra" with a count of 10 gives ten heads, with
// the suffixes 1 to 10.
static QString NumberedLabels(const QString& text, int count) {
    QString labels;
    for (int i = 1; i <= count; ++i) labels += CSVLabels({text}, QString::number(i));
    return labels;
}

// --- Teams ---

QString LoadExportCSVLabelTeiln() {
    QString labels = CSVLabels({"Stnr", "Melde Id", "Bez", "Block", "AK_notclass", "Start", "Zeit",
                                "Wertung", "Pl_Place", "Gutschrift -", "Zuschlag +", "Kommentar"}) +
                     ClubCSVLabel(false) + CSVLabels({"Katnr", "Kurz", "Lang", "QV_NoLegs"}) +
                     CSVValueColumns({"Num1", "Num2", "Num3", "Text1", "Text2", "Text3"}) +
                     CSVLabels({"Startgeld", "Bezahlt"});
    // Twenty runners with fifteen columns give 300 heads. The data lines aren't padded or cut to
    // that width: they have as many blocks as the team has listed runners.
    for (int i = 1; i <= CSVRunnersPerTeam; ++i)
        labels += LoadExportCSVLabelTeilnSt(QString::number(i), false);
    return labels;
}

QString LoadExportCSVTeiln(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs, int platz,
                           const TRaceLegs* reckoned) {
    const TQVTeilnExport t =
        FillTeilnExport(idNr, TWKZeit().Init(Zeit::Keine, format), dbs, reckoned);
    if (!t.TeilnOK) return "???";
    // These columns must keep the order of LoadExportCSVLabelTeiln(). The club number is read from
    // TeilnDB, so this works only after FillTeilnExport has moved to the team.
    QString line =
        CSVValueColumns({t.StartNr, t.EntryIdNr}) + CSVTextColumns({t.StBez}) +
        CSVValueColumns({t.StBlock, t.AKKen, t.Start, t.Zeit, t.NCKen, IntFeldToRptStr(platz),
                         t.GutZeit, t.StrafZeit}) +
        CSVTextColumns({t.ncKommentar}) +
        ClubCSVLine(dbs.TeilnDB.FieldByName(Teiln::ClubNr).Value(), dbs.ClubDB, nullptr, false) +
        CSVValueColumns({t.KatNr}) + CSVTextColumns({t.KatKurz, t.KatLang}) +
        CSVValueColumns({t.AnzL, t.NUm1, t.Num2, t.Num3}) +
        CSVTextColumns({t.Text1, t.Text2, t.Text3, t.IstStartgeld}) + CSVValueColumns({t.Bezahlt});
    // The id -1 makes LoadExportCSVTeilnSt read the record that the loop has just made current.
    // Bib and entry number are left out, as they already stand at the front of the line.
    ForEachListedTeilnSt(idNr, dbs.TeilnStDB, [&](const TTeilnStZeile&) {
        line += LoadExportCSVTeilnSt(-1, format, dbs, false);
    });
    return line;
}

// --- Runners ---

QString LoadExportCSVLabelTeilnSt(const QString& tl, bool mitAdresse) {
    // With mitAdresse, the address heads follow the fifteen. LoadExportCSVTeilnSt writes no
    // address values.
    const QString labels =
        CSVLabels({"Xtra", "Lnr", "Xtranr", "Nachname", "Vorname", "Jg", "G_Sex", "Start", "Ziel",
                   "Zeit", "Wertung", "Chipnr", "Gemietet", "Datenbank Id", "IOF Id"},
                  tl);
    return mitAdresse ? labels + AdressCSVLabel() : labels;
}

QString LoadExportCSVTeilnSt(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                             bool mitStartNr) {
    const TQVTeilnStExport r = FillTeilnStExport(idNr, TWKZeit().Init(Zeit::Keine, format), dbs);
    if (!r.TeilnStOK) return {};
    // The leg and the position on it are separate columns: an extra runner shown as "*3" elsewhere
    // gets 3 and, if he is the first extra one, 2.
    return (mitStartNr ? CSVValueColumns({r.StartNr, r.EntryIdNr}) : QString()) +
           CSVValueColumns({r.Xtra, r.OrgLNr, r.XLNr}) + CSVTextColumns({r.NachName, r.Vorname}) +
           CSVValueColumns({r.Jgg, GeschlechtFeldToKuerzel(r.Maennlich), r.Start, r.Ziel, r.Zeit,
                            r.NCKen, r.ChipNr, r.MietChip}) +
           CSVTextColumns({r.DBIdNr, r.IOFIdNr});
}

QString TeamColumnHeadsCSV() {
    return CSVLabels({"Verein", "Katnr", "Kurz", "Bez"});
}

QString TeamColumnValuesCSV(const TQVExportDBs& dbs) {
    // Reads the current record without searching, so the caller must have moved TeilnDB to the
    // team.
    const auto value = [&](const char* field) { return dbs.TeilnDB.FieldByName(field).Value(); };
    return CSVTextColumns({GetClubText(value(Teiln::ClubNr), dbs.ClubDB, true)}) +
           CSVValueColumns({value(Teiln::KatNr).toString()}) +
           CSVTextColumns(
               {GetKatKurz(value(Teiln::KatNr), dbs.KatDB), value(Teiln::StBez).toString()});
}

// --- Classes and courses ---

QString LoadExportCSVLabelKat() {
    const QString labels = CSVLabels({"Katnr", "Kurz", "Lang", "QV_NoLegs"}) +
                           NumberedLabels("Xtra", 10) +
                           CSVLabels({"Startgeld", "Startgeld Xtra", "Start_fee2", "Cat_type",
                                      "Kategorie Zusatztext"});
    return labels.chopped(1);
}

QString LoadExportCSVLabelBahn() {
    const QString bahn =
        CSVLabels({"Bahnnummer", "Bahn", "Start", "Ziel", "QV_SimpleMode", "Varianten", "Teile"});
    return bahn.chopped(1) + "\r\n" + CSVLabels({"Kategorien"}) + "\r\n" +
           CSVLabels({"Bahnnummer", "Teilbahn Nr.", "Variante", "ImportVariation", "km_Kilometer",
                      "Hm_Climbmeter"}) +
           NumberedLabels("Posten", 64);
}

/*
 * Declares the line and label fields of the archive's runners as functions that read TeilnDB's
 * current record when a text is needed. Whoever builds a line must therefore first move TeilnDB to
 * the runner. Club and class texts are kept in two maps, which fill on demand and are emptied when
 * the tables close. The exports get a runner's IdNr and the four tables instead.
 */
#include "archive/lists/OLRptArchivTeilnBase.h"

#include "data/export/ArchivExport.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/formats/ReportValues.h"

static constexpr int LabelId = 8010900;

TOLRptArchivTeilnBaseForm::TOLRptArchivTeilnBaseForm(QWidget* owner, const char* name,
                                                     const QString& title, int reportId)
    : TArchivList(owner, name,
                  {.Title = title, .ReportId = reportId, .LabelId = LabelId, .Size = {1040, 700}}) {
    ReportMainTable = &TeilnDB;
    // Both XML formats are offered, so WriteXMLRecord must be able to write either.
    ReportWriter.AllowXML = ReportWriter.AllowXML3 = true;
    xmlListenTyp = "CompetitorList";
    xml3IncludeEvent = false;
    SetRecordTable(TeilnDB, ArTeiln::IdNr);
    DeclareLineFields();
    DeclareLabelFields();
}

void TOLRptArchivTeilnBaseForm::DeclareLineFields() {
    const auto points = [](const QVariant& value) { return FloatFeldToRptStr(value, 3); };
    Line(1).Add(PersonFelder(TeilnDB));
    // The long and the short class name come from one cached entry, so using both costs no second
    // lookup.
    Line(1).Add({
        {Feld::KatLang, [this] { return KatTexteOfCurrentRunner().Lang; }},
        {Feld::KatKurz, [this] { return KatTexteOfCurrentRunner().Kurz; }},
        {Feld::Verein, [this] { return ClubTexteOfCurrentRunner().AbkOrt; }},
        {Feld::ChipNrDaze, PositiveNumber(TeilnDB, ArTeiln::ChipNrDaze)},
        {Feld::MietChip, CrossIfTrue(TeilnDB, ArTeiln::MietChip)},
        {Feld::Rang, Number(TeilnDB, ArTeiln::Rang)},
        {Feld::RangPunkte, FormattedField(TeilnDB, ArTeiln::RangPunkte, points)},
        {Feld::Text1, Text(TeilnDB, ArTeiln::Text1)},
        {Feld::Text2, Text(TeilnDB, ArTeiln::Text2)},
        {Feld::Text3, Text(TeilnDB, ArTeiln::Text3)},
        {Feld::Num1, Number(TeilnDB, ArTeiln::Num1)},
        {Feld::Num2, Number(TeilnDB, ArTeiln::Num2)},
        {Feld::Num3, Number(TeilnDB, ArTeiln::Num3)},
    });
}

void TOLRptArchivTeilnBaseForm::DeclareLabelFields() {
    // The two fee fields are still declared below, so a label that contains them gets an empty
    // text.
    const auto nothing = [] { return QString(); }; // the archive contains no fees of runners
    // The name layout is known only when a label is written, so it is taken from the formats
    // passed in.
    const auto writeRunner = [this](ILabelFields& to, const TListFormats& formats, int) {
        LoadLabelArTeiln(to, TeilnDB.FieldByName(ArTeiln::IdNr).Value(), TeilnDB, KatDB,
                         formats.NameLayout);
    };
    Label().Add({
        {Feld::MietChip, CrossIfTrue(TeilnDB, ArTeiln::MietChip)},
        {Feld::Startgeld, nothing},
        {Feld::Bezahlt, nothing},
        {DefineArTeilnLabelFields, writeRunner},
        ClubFelder(ClubDB, KeyReaderForField(TeilnDB, ArTeiln::ClubNr)),
        AdressFelder(AdressDB, KeyReaderForField(TeilnDB, ArTeiln::AdressIdNr)),
    });
}

// --- Clubs and classes ---

const TOLRptArchivTeilnBaseForm::TClubTexte& TOLRptArchivTeilnBaseForm::ClubTexteOfCurrentRunner() {
    const QVariant nr = TeilnDB.FieldByName(ArTeiln::ClubNr).Value();
    // try_emplace adds an empty entry only if the number is new, so 200 runners of club 12 cause
    // one lookup. Runners without a club share the entry with the empty key. The returned
    // reference stays valid while other clubs are added, since a std::map doesn't move its
    // entries, but not after CloseTables.
    const auto [club, isNew] = clubs_.try_emplace(nr.toString());
    // The values are assigned by position: AbkOrt first, then OrtAbk. Swapping the members of
    // TClubTexte would swap the texts.
    if (isNew) club->second = {GetClubText(nr, ClubDB, true), GetClubText(nr, ClubDB, false)};
    return club->second;
}

const TOLRptArchivTeilnBaseForm::TKatTexte& TOLRptArchivTeilnBaseForm::KatTexteOfCurrentRunner() {
    const QVariant nr = TeilnDB.FieldByName(ArTeiln::KatNr).Value();
    const auto [kat, isNew] = kategorien_.try_emplace(nr.toString());
    // Here too the order must match the struct: Kurz, then Lang.
    if (isNew) kat->second = {GetKatKurz(nr, KatDB), GetKatLang(nr, KatDB)};
    return kat->second;
}

void TOLRptArchivTeilnBaseForm::CloseTables() {
    // The maps hold copies of table data. If they survived, a club renamed in the meantime would
    // appear under its old name when the tables are opened again.
    clubs_.clear();
    kategorien_.clear();
    TArchivList::CloseTables();
}

// --- Exports ---

QString TOLRptArchivTeilnBaseForm::GetCSVHeader() {
    // This header and the line from LoadExportCSVArTeiln must have the same columns in the same
    // order.
    return WKOrArchivDaten().InitCSVLabel("0009a") + LoadExportCSVLabelArTeiln();
}

QString TOLRptArchivTeilnBaseForm::GetCSVRecord(int idNr) {
    return WKOrArchivDaten().InitCSVLine() +
           LoadExportCSVArTeiln(idNr, TeilnDB, AdressDB, ClubDB, KatDB);
}

QString TOLRptArchivTeilnBaseForm::WriteXMLRecord(int idNr) {
    const bool isXML3 = ReportWriter.ExportTyp == TExportTyp::XML3;
    // Both functions take the same parameters, so one call serves them. Any export type other than
    // XML3 gets the older format.
    const auto load = isXML3 ? LoadExportXMLV3ArTeiln : LoadExportXMLArTeiln;
    return load(idNr, TeilnDB, AdressDB, ClubDB, KatDB);
}

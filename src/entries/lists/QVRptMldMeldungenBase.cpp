#include "entries/lists/QVRptMldMeldungenBase.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/export/QVExportCSV.h"
#include "data/export/QVExportXMLV3.h"
#include "data/export/QVLabels.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "entries/rules/Rechnung.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/ReportValues.h"

#include <QScopedValueRollback>

static QString NameWithAK(const TMldStaffel& staffel) {
    return (staffel.AKKen ? MLText("AK_notclass") + ' ' : QString()) + staffel.Name();
}

QString ExportBetragText(TCents betrag) {
    return ZahlFeldToRptStr(FromCents(betrag), true, false);
}

// --- The window ---

TQVRptMldMeldungenBaseForm::TQVRptMldMeldungenBaseForm(QWidget* owner, const char* name,
                                                       const TMldListe& liste)
    : TListForm(owner, name,
                {.Title = liste.Title,
                 .ReportId = liste.ReportId,
                 .LabelId = liste.LabelId,
                 .Help = 2200,
                 .Size = {1040, 700}}),
      liste_(liste) {
    CopiesTables = true;
    ReportMainTable = &TeilnDB;
    xmlListenTyp = "EntryList";
    gb_ZeitFormat->show();
    HasPlannedTimes = true;
    gb_RptSubIndex->SetCaption("Staffeln sortiert nach");

    gb_Staffeln = AddGroup(gb_Settings, "gb_Staffeln", "Staffeln");
    fld_MitNamen =
        FormSettings.Bind(AddCheckbox(gb_Staffeln, "fld_MitNamen", "Laeufer mit ausgeben"),
                          "ShowLegs", true, objectName());
    fld_Rented = AddCheckbox(gb_Staffeln, "fld_Rented", "Nur gemietete Chips",
                             "Nur die Teilnehmer mit gemieteten Chips anzeigen");
    fld_Rented->OnClick = [this] { fld_MitNamen->setEnabled(!fld_Rented->isChecked()); };
    if (!liste_.RentedId) gb_Staffeln->hide();
    BuildExportMenue();

    Line(1).Add(LaeuferFelder(TeilnStDB)); // line of the list of rented cards
    Line(RunnerLine).Add(LaeuferFelder(TeilnStDB));
}

void TQVRptMldMeldungenBaseForm::BuildExportMenue() {
    auto* menu = Named("smExport", new TZNSubMenu(this));
    TZNGroupbox* const group = AddGroup(menu->AddColumn(), "gb_Export", "Exportieren");
    const TControlImage image{ImageModul().imlReportButtons, 6};
    miExportStandardFormat = AddMenuItem(group, "miExportStandardFormat", "Standard",
                                         miExport->toolTip(), image, [this] { miExportClick(); });
    miExportLegs = AddMenuItem(group, "miExportLegs", "QV_Strecken einzeln", "", image,
                               [this] { miExportLegsClick(); });
    miExportLegs->setEnabled(false);
    if (!liste_.RentedId) return; // a list of fees has only one export, and needs no menu
    miExport->OnClick = [] {};
    miExport->SetSubMenu(menu);
}

void TQVRptMldMeldungenBaseForm::DoRefresh() {
    if (fld_Rented->isChecked() != IsMietChipList()) {
        InsertNewLayouts(fld_Rented->isChecked(), liste_.ReportId, liste_.LabelId, liste_.RentedId,
                         liste_.LabelId, false);
    }
    showsRunners_ = liste_.RentedId && !IsMietChipList() && fld_MitNamen->isChecked();
    EnableLabelsAndExports();
    TListForm::DoRefresh();
}

void TQVRptMldMeldungenBaseForm::EnableLabelsAndExports() {
    ReportWriter.AllowXML3 = liste_.RentedId && !IsMietChipList();
    miExportLegs->setEnabled(showsRunners_);
    for (QWidget* item : std::initializer_list<QWidget*>{
             miLabel, miLabelPdf, miSendEMailsLabelsPDF, sepReportLayout, mpLabelLayout,
             miLabelLayout, miAddLabelLayout, miDeleteLabelLayout, miResetLabelToDefault}) {
        item->setEnabled(!IsMietChipList());
    }
}

void TQVRptMldMeldungenBaseForm::SetListTitel() {
    const QString title = FormCaption + (IsMietChipList() ? " - " + MLText("Gemietete Chips") : "");
    if (title != windowTitle()) {
        setWindowTitle(title);
        FormTitleText->setText(title);
        RegisterWindow();
    }
    TListForm::SetListTitel();
}

void TQVRptMldMeldungenBaseForm::AdjustColumnHeaders() {
    if (!liste_.RentedId || IsMietChipList()) return;
    ReportWriter.HTMLColorZeile[1] = ReportWriter.RptLabelListe[RunnerLine].HeaderAusgeben =
        showsRunners_;
}

// --- Tables ---

void TQVRptMldMeldungenBaseForm::OpenTables() {
    TListForm::OpenTables();
    SetSubIndex(TeilnDB);
}

void TQVRptMldMeldungenBaseForm::CloseTables() {
    meldungen_.reset();
    runnerLines_.clear();
    TListForm::CloseTables();
}

const TMeldungen& TQVRptMldMeldungenBaseForm::Meldungen() {
    if (!meldungen_) meldungen_.emplace(KatDB, ClubDB, TeilnDB, &TeilnStDB);
    return *meldungen_;
}

TQVExportDBs TQVRptMldMeldungenBaseForm::ExportDBs() {
    return {TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB, &AdressDB};
}

// --- Lines ---

void TQVRptMldMeldungenBaseForm::BeforeWrite() {
    AnzGemietet = 0;
    if (IsMietChipList()) {
        TeilnStDB.SetFilter(QString(TeilnSt::MietChip) + "=TRUE");
        TeilnStDB.SetFiltered(true);
    }
    if (IsMietChipList() || showsRunners_) BuildRunnerLines();
}

void TQVRptMldMeldungenBaseForm::BuildRunnerLines() {
    const TField& idNr = TeilnStDB.FieldByName(TeilnSt::IdNr);
    for (TeilnStDB.First(); !TeilnStDB.Eof(); TeilnStDB.Next()) {
        runnerLines_.emplace(idNr.AsInteger(), BuildLine(IsMietChipList() ? 1 : RunnerLine));
    }
}

void TQVRptMldMeldungenBaseForm::AfterWrite() {
    if (!IsMietChipList()) return;
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(MLText("Anzahl Chips") + ": " + QString::number(AnzGemietet));
    ReportWriter.WriteLeer();
}

QString TQVRptMldMeldungenBaseForm::WithCount(const QString& name, const TMldStaffeln& staffeln) {
    return name + "  (" + QString::number(staffeln.size()) + ')';
}

void TQVRptMldMeldungenBaseForm::WriteGroup(TReportFelder header, int idNr,
                                            const TMldStaffeln& staffeln) {
    constexpr int LinesPerTeam = 6, LinesOfHeader = 2;
    const auto hasLines = [this](const TMldStaffel* staffel) {
        return !IsMietChipList() || !staffel->Laeufer.empty();
    };
    if (std::ranges::none_of(staffeln, hasLines)) return;

    // A small group stays on one page.
    const int count = static_cast<int>(staffeln.size());
    const int teamsKept = count > 2 ? 1 : count;
    ReportWriter.WriteCondFF(showsRunners_ ? teamsKept * LinesPerTeam + LinesOfHeader
                                           : LinesPerTeam);
    header.WriteList(idNr);
    ReportWriter.WriteLeer();
    int lfdNr = 0;
    for (const TMldStaffel* staffel : staffeln) WriteStaffel(*staffel, ++lfdNr);
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

void TQVRptMldMeldungenBaseForm::WriteStaffel(const TMldStaffel& staffel, int lfdNr) {
    if (IsMietChipList()) return WriteMietChipLines(staffel);
    if (showsRunners_) ReportWriter.WriteCondFF(static_cast<int>(staffel.Laeufer.size()) + 1);
    TReportFelder zeile(ReportWriter, 1);
    WriteTeamLine(zeile, staffel, lfdNr);
    zeile.WriteList(staffel.IdNr);
    if (!showsRunners_) return;
    for (const TTeilnStZeile& laeufer : staffel.Laeufer) {
        // Skips a runner who was just added on another PC, since he has no line.
        const auto line = runnerLines_.find(laeufer.IdNr);
        if (line != runnerLines_.end()) line->second.WriteList(laeufer.IdNr);
    }
    ReportWriter.WriteLeer();
}

void TQVRptMldMeldungenBaseForm::WriteMietChipLines(const TMldStaffel& staffel) {
    for (const TTeilnStZeile& laeufer : staffel.Laeufer) {
        const auto line = runnerLines_.find(laeufer.IdNr);
        if (line == runnerLines_.end()) continue;
        WriteKatAndStartFelder(line->second, staffel);
        line->second.WriteFeld(staffel.Name(), Feld::Staffel);
        line->second.WriteList(laeufer.IdNr);
        ++AnzGemietet;
    }
}

void TQVRptMldMeldungenBaseForm::WriteKatAndStartFelder(TReportFelder& zeile,
                                                        const TMldStaffel& staffel) const {
    zeile.WriteFeld(staffel.Kat->KatLang, Feld::KatLang);
    zeile.WriteFeld(staffel.Kat->KatKurz, Feld::KatKurz);
    zeile.WriteFeld(Formats().ZeitText(staffel.Kat->StartZ1), Feld::Startzeit);
    zeile.WriteFeld(IntFeldToRptStrNull(staffel.StartNr), Feld::StartNr);
}

void TQVRptMldMeldungenBaseForm::WriteTeamLine(TReportFelder& zeile, const TMldStaffel& staffel,
                                               int lfdNr) {
    const TMldClub& club = *staffel.Club;
    const TCents xtra = CalcStartgeldXtra(staffel);
    const std::pair<TFeld, QString> felder[]{
        {Feld::Verein, FormatClubAbkOrt(club.Ort, club.Abk)},
        {Feld::Anzahl, QString::number(staffel.Kat->Staffeln.size())},
        {Feld::Nat, club.Nat},
        {Feld::Region, club.Region},
        {Feld::LfdNr, IntFeldToRptStr(lfdNr)},
        {Feld::StBez, staffel.StBez},
        {Feld::Staffel, NameWithAK(staffel)},
        {Feld::Startgeld, BetragText(staffel.IstStartgeld)},
        {Feld::StartgeldXtra, xtra == 0 ? QString() : BetragText(xtra)},
        {Feld::Bezahlt, BoolFeldToX(staffel.Bezahlt)},
        {Feld::StBlock, IntFeldToRptStrNull(staffel.StBlock)},
    };
    WriteKatAndStartFelder(zeile, staffel);
    for (const auto& [feld, text] : felder) zeile.WriteFeld(text, feld);
    WriteExtraLabelFields(zeile, ExtraFelderOf(staffel.Extra));
}

// --- Labels ---

void TQVRptMldMeldungenBaseForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    LabelLayout.InsertFeldDefs({Feld::MietChip, Feld::Startgeld, Feld::Bezahlt, Feld::StBlock});
    DefineTeilnLabelFields(LabelLayout);
    DefineTeilnStLabelFields(LabelLayout);
    DefineBahnLabelFields(LabelLayout);
    ClubLabelFields(LabelLayout);
}

void TQVRptMldMeldungenBaseForm::WriteLabelFields(int idNr) {
    ILabelPrint& label = *LabelPrintout;
    const TListFormats formats = Formats();
    label.WriteFeld(WKTitel, Feld::Wettkampf);
    const TMldStaffel* const staffel = Meldungen().FindStaffel(idNr);
    if (!staffel || !LoadLabelTeiln(label, idNr, formats.Anzeige, ExportDBs())) return;
    ClubLabelLoad(label, TeilnDB.FieldByName(Teiln::ClubNr).Value(), ClubDB);

    const QVariant katNr = TeilnDB.FieldByName(Teiln::KatNr).Value();
    int index = 0;
    for (const TTeilnStZeile& laeufer : staffel->Laeufer) {
        if (!LoadLabelTeilnSt(label, laeufer.IdNr, index + 1, formats.NameLayout, false,
                              ExportDBs()))
            continue;
        ++index;
        const TField* const bahnNr = KatDB.FindField(Kat::BahnNr(SplitLNr(laeufer.LNr).Leg));
        if (bahnNr && KatDB.Locate(Kat::KatNr, katNr) && !bahnNr->Value().isNull()) {
            LoadLabelBahn(label, bahnNr->AsInteger(), BahnenDB, index);
        }
    }
    label.WriteFeld(BetragText(StaffelRechnung(*staffel, *AktWK()).Startgeld), Feld::Startgeld);
    label.WriteFeld(BoolFeldToX(staffel->Bezahlt), Feld::Bezahlt);
    label.WriteFeld(IntFeldToRptStrNull(staffel->StBlock), Feld::StBlock);
    if (!staffel->AKKen) return;
    label.DeleteFields(Feld::Staffel);
    label.WriteFeld(NameWithAK(*staffel), Feld::Staffel);
}

// --- Exports. Runners come with their addresses, except in the list of rented chips ---

QString TQVRptMldMeldungenBaseForm::GetCSVHeader() {
    if (!IsRunnerExport()) return AktWK()->InitCSVLabel("0001_V12") + LoadExportCSVLabelTeiln();
    return AktWK()->InitCSVLabel("0018_V12") + CSVLabels({"Stnr", "Melde Id"}) +
           LoadExportCSVLabelTeilnSt({}, !IsMietChipList()) +
           (IsMietChipList() ? QString() : TeamColumnHeadsCSV());
}

QString TQVRptMldMeldungenBaseForm::GetCSVRecord(int idNr) {
    const QString start = AktWK()->InitCSVLine();
    const TWKZeitFormat format = fld_ZeitFormat->WKZeitFormat();
    if (!IsRunnerExport()) return start + LoadExportCSVTeiln(idNr, format, ExportDBs());
    const QString runner = LoadExportCSVTeilnSt(idNr, format, ExportDBs(), true);
    if (IsMietChipList() || runner.isEmpty()) return start + runner;
    const QString adresse =
        AdressCSVLine(TeilnStDB.FieldByName(TeilnSt::AdressIdNr).Value(), &AdressDB);
    const bool hasTeam =
        TeilnDB.Locate(Teiln::IdNr, TeilnStDB.FieldByName(TeilnSt::StIdNr).Value());
    return start + runner + adresse + (hasTeam ? TeamColumnValuesCSV(ExportDBs()) : QString());
}

QString TQVRptMldMeldungenBaseForm::WriteXMLRecord(int idNr) {
    return LoadExportXMLV3Teiln(xlEntry, *AktWK(), idNr, fld_ZeitFormat->WKZeitFormat(),
                                ExportDBs());
}

void TQVRptMldMeldungenBaseForm::miExportLegsClick() {
    RebuildAndRun([this](TBaseReportForm&) {
        const QScopedValueRollback lines(rpt_ztExport, ztListe + RunnerLine);
        const QScopedValueRollback xml(ReportWriter.AllowXML3, false);
        DoExport();
    });
}

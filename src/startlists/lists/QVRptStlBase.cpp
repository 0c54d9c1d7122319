#include "startlists/lists/QVRptStlBase.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/ClubExport.h"
#include "data/export/KatExport.h"
#include "data/export/QVExportCSV.h"
#include "data/export/QVExportXMLV3.h"
#include "data/export/QVLabels.h"
#include "data/race/ListClub.h"
#include "data/race/RaceFelder.h"
#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/OLTables.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/ReportValues.h"
#include "reports/window/ChosenLabels.h"
#include "reports/window/LogForm.h"
#include "startlists/board/LegChoice.h"
#include "startlists/rules/Neustart.h"

#include <ranges>

namespace {
constexpr int Help = 4090;
constexpr int LabelId = 4090900;
constexpr auto XMLList = "StartList";
enum TLayout { lyRecord = 1, lyLaeufer, lyKatTx };
} // namespace

// --- The frame ---

TQVRptStlBaseForm::TQVRptStlBaseForm(QWidget* owner, const char* name, const QString& title,
                                     int reportId, TLineKind zeilen)
    : TStartAuswahlForm(owner, name,
                        {.Title = title, .ReportId = reportId, .LabelId = LabelId, .Help = Help}),
      zeilen_(zeilen) {
    CopiesTables = true;
    ReportMainTable = &TeilnDB;
    gb_RptSubIndex->SetCaption("Staffeln sortiert nach");
    gb_Staffeln = AddGroup(tbReportLeft, "gb_Staffeln", "Staffeln");
    fld_MitNamen = AddCheckbox(gb_Staffeln, "fld_MitNamen", "Laeufer mit ausgeben");
    FormSettings.Bind(fld_MitNamen, "ShowLegs", true, name);
    gb_LabelSelect = AddGroup(tbReportLeft, "gb_LabelSelect", "Etiketten");
    fld_SelectLNr = AddLabeled<TZNCheckCombobox>(gb_LabelSelect, "fld_SelectLNr",
                                                 "Nur diese Strecken drucken:");
    fld_SelectLNr->OnCloseUp = [this] { ChooseAllLegsIfNone(*fld_SelectLNr); };
    if (zeilen == zlStaffeln) return;
    gb_Staffeln->hide();
    gb_LabelSelect->hide();
}

void TQVRptStlBaseForm::CreateObjects() {
    TStartAuswahlForm::CreateObjects();
    FillLegSelection(*fld_SelectLNr);
}

void TQVRptStlBaseForm::DefineClubAuswahl() {
    DefineTableAuswahl(Club::Table,
                       {.Key = Club::ClubNr,
                        .Without = BckClubNr,
                        .SortBy = {Club::ClubNr},
                        .Name = Club::Ort,
                        .Vorname = Club::Abk},
                       {{Club::ClubNr, "Nr", 60},
                        {Club::Abk, "Abk", 100},
                        {Club::Ort, "Vereinsname", 200},
                        {Club::Nat, "Nat", 60},
                        {Club::ClubOrt, "Club_Location", 140},
                        {Club::Region, "Region", 140}});
    DefineOhneVereinRow();
    ReportWriter.TeilnReportTyp = trtClub;
}

// --- The data ---

const TStartliste& TQVRptStlBaseForm::Startliste() {
    if (!liste_) {
        SetSubIndex(TeilnDB);
        TeilnStDB.SetFilter({});
        liste_.emplace(ExportDBs(), fld_NameLayout->NameLayout());
    }
    return *liste_;
}

void TQVRptStlBaseForm::CloseTables() {
    liste_.reset();
    TStartAuswahlForm::CloseTables();
}

// --- Groups ---

void TQVRptStlBaseForm::BeforeWrite() {
    ReportWriter.HTMLColorZeile[lyRecord] = ShowsLaeufer();
    ReportWriter.RptLabelListe[lyLaeufer].HeaderAusgeben = ShowsLaeufer();
    ZoomChanged();
}

QString TQVRptStlBaseForm::TitleWithCount(const QString& text, std::size_t anz) {
    return text + "  (" + QString::number(anz) + ')';
}

QString TQVRptStlBaseForm::StartText(int zeit) const {
    return MLText("Start") + ": " + Formats().ZeitText(zeit);
}

TQVRptStlBaseForm::TGroupHeader TQVRptStlBaseForm::KatHeader(const TRaceKat& kat,
                                                             const QString& zusatz, std::size_t anz,
                                                             int start) {
    return {kat.KatNr,
            {{Feld::KatNr, QString::number(kat.KatNr)},
             {Feld::KatLang, TitleWithCount(kat.KatLang + zusatz, anz)},
             {Feld::KatKurz, TitleWithCount(kat.KatKurz + zusatz, anz)},
             {Feld::Startzeit, StartText(start)}},
            ReportWriter.RptLineisVisible(lyKatTx) ? kat.KatTx : QString()};
}

TQVRptStlBaseForm::TGroupHeader TQVRptStlBaseForm::ClubHeader(const TRaceTeam& staffel,
                                                              std::size_t anz) {
    const TRaceClub& club = *staffel.Club;
    return {ListClubNr(club),
            {{Feld::ClubNr, club.NrText()},
             {Feld::Verein, TitleWithCount(ListClubText(club), anz)},
             {Feld::Nat, club.Nat},
             {Feld::ClubOrt, club.ClubOrt},
             {Feld::Region, club.Region}}};
}

void TQVRptStlBaseForm::WriteGroupHeader(const TGroupHeader& gruppe, int linesToKeep) {
    const bool hasText = !gruppe.KatTx.isEmpty();
    ReportWriter.WriteCondFF(linesToKeep + hasText);
    TReportFelder header(ReportWriter, TReportFelder::Header);
    for (const auto& [feld, text] : gruppe.Felder) header.WriteFeld(text, feld);
    header.WriteList(gruppe.IdNr);
    if (hasText) {
        TReportFelder text(ReportWriter, lyKatTx);
        text.WriteFeld(gruppe.KatTx, Feld::KatTx);
        text.WriteList(TReportZeile::KeinSatz);
    }
    ReportWriter.WriteLeer();
}

// If the list shows runners, keeps a small group on one page, and the header of a larger group on
// the page of its first team.
void TQVRptStlBaseForm::WriteStaffeln(const TGroupHeader& gruppe,
                                      const TStartliste::TStaffeln& staffeln, int linesPerTeam) {
    constexpr int HeaderLines = 2, SmallGroup = 2, LinesWithoutRunners = 6;
    const int anz = static_cast<int>(staffeln.size());
    const int teamsToKeep = anz > SmallGroup ? 1 : anz;
    WriteGroupHeader(gruppe, ShowsLaeufer() ? teamsToKeep * linesPerTeam + HeaderLines
                                            : LinesWithoutRunners);
    int lfdNr = 0;
    for (const TRaceTeam* staffel : staffeln) WriteStaffel(*staffel, ++lfdNr);
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

void TQVRptStlBaseForm::WriteStarts(const TGroupHeader& gruppe,
                                    const std::vector<TStlStart>& starts) {
    constexpr int HeaderLines = 2, SmallGroup = 5;
    const int anz = static_cast<int>(starts.size());
    WriteGroupHeader(gruppe, anz > SmallGroup ? SmallGroup : anz + HeaderLines);
    int lfdNr = 0;
    for (const TStlStart& start : starts) WriteStart(start, ++lfdNr);
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

// --- Lines ---

static void WriteRunner(ILabelFields& zeile, const TRaceRunner& laeufer) {
    WriteLaeuferFelder(zeile, laeufer);
    zeile.WriteFeld(IntFeldToRptStr(laeufer.ChipNrBck), Feld::ChipNrBck);
    zeile.WriteFeld(laeufer.MietChip ? "X" : "", Feld::MietChip);
}

void TQVRptStlBaseForm::WriteTeamColumns(ILabelFields& zeile, const TRaceTeam& staffel, int lfdNr) {
    WriteStaffelFelder(zeile, staffel);
    zeile.WriteFeld(QString::number(staffel.Kat ? Startliste().CountStaffeln(staffel.KatNr) : 0),
                    Feld::Anzahl);
    zeile.WriteFeld(IntFeldToRptStr(lfdNr), Feld::LfdNr);
    zeile.WriteFeld(AKPrefix(staffel) + staffel.Staffel, Feld::Staffel);
    zeile.WriteFeld(Formats().ZeitText(staffel.Leg(1).Start), Feld::Startzeit);
}

void TQVRptStlBaseForm::WriteStartColumns(ILabelFields& zeile, const TStlStart& start, int lfdNr) {
    WriteTeamColumns(zeile, *start.Staffel, lfdNr);
    zeile.WriteFeld(Formats().ZeitText(start.Strecke().Start), Feld::Startzeit);
    WriteRunner(zeile, *start.Laeufer);
}

void TQVRptStlBaseForm::WriteStaffel(const TRaceTeam& staffel, int lfdNr) {
    if (ShowsLaeufer()) ReportWriter.WriteCondFF(static_cast<int>(staffel.Runners.size()) + 1);
    TReportFelder team(ReportWriter, lyRecord);
    WriteTeamColumns(team, staffel, lfdNr);
    team.WriteList(staffel.IdNr);
    if (!ShowsLaeufer()) return;
    for (const TRaceRunner& laeufer : staffel.Runners) {
        TReportFelder zeile(ReportWriter, lyLaeufer);
        WriteRunner(zeile, laeufer);
        zeile.WriteList(laeufer.IdNr);
    }
    ReportWriter.WriteLeer();
}

void TQVRptStlBaseForm::WriteStart(const TStlStart& start, int lfdNr) {
    TReportFelder zeile(ReportWriter, lyRecord);
    WriteStartColumns(zeile, start, lfdNr);
    zeile.WriteList(start.Laeufer->IdNr);
}

void TQVRptStlBaseForm::WriteMissingStarts(std::vector<TStlStart> starts) {
    std::ranges::stable_sort(starts, {},
                             [](const TStlStart& start) { return start.Staffel->StartNr.toInt(); });
    for (const bool isFest : {true, false}) {
        const auto isListed = [&](const TStlStart& start) {
            return start.LacksStart() && start.Strecke().IsFixedToNotstart == isFest;
        };
        const auto count = std::ranges::count_if(starts, isListed);
        if (count == 0) continue;
        ReportWriter.WriteCondFF(2);
        const char* const text = isFest ? OhneNotstartText : NichtBerechnetText;
        ReportWriter.WriteLog(TLogForm::ErrorMark + MLText(text) + ": " + QString::number(count));
        for (const TStlStart& start : starts | std::views::filter(isListed)) WriteStart(start);
        ReportWriter.WriteLeer();
    }
}

void TQVRptStlBaseForm::WriteOutdatedStarts(const std::vector<TStlStart>& listedStarts) {
    std::map<std::pair<const TRaceKat*, int>, std::set<int>> teams; // by class and leg
    for (const TStlStart& start : listedStarts) {
        teams[{start.Staffel->Kat, start.Laeufer->Leg()}].insert(start.Staffel->IdNr);
    }
    std::multimap<int, QString> lines; // by bib number
    for (const auto& [leg, listed] : teams) {
        for (const TChangedStart& neu : Startliste().FindOutdatedStarts(*leg.first, leg.second)) {
            if (!listed.contains(neu.IdNr)) continue;
            const TRaceTeam& staffel = *Startliste().FindStaffel(neu.IdNr);
            const int startNr = staffel.StartNr.toInt();
            lines.emplace(
                startNr,
                QString("     %1  %2: %3").arg(startNr).arg(staffel.Staffel, neu.Text(Formats())));
        }
    }
    if (lines.empty()) return;
    ReportWriter.WriteCondFF(2);
    ReportWriter.WriteLog(TLogForm::ErrorMark + MLText(AndereStartzeitText) + ": " +
                          QString::number(lines.size()));
    for (const auto& [startNr, line] : lines) ReportWriter.WriteLog(line);
    ReportWriter.WriteLeer();
}

// Returns the IdNr of the line's team. If the line shows a runner, makes him TeilnStDB's current
// record. If he is gone, returns std::nullopt.
std::optional<int> TQVRptStlBaseForm::FindTeamAndLocateRunnerOfLine(int idNr) {
    if (zeilen_ == zlStaffeln) return idNr;
    TeilnStDB.SetFilter({});
    if (!TeilnStDB.Locate(TeilnSt::IdNr, idNr)) return {};
    return TeilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
}

// --- Labels ---

void TQVRptStlBaseForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    DefineTeilnLabelFields(LabelLayout);
    DefineTeilnStLabelFields(LabelLayout);
    DefineBahnLabelFields(LabelLayout);
    ClubLabelFields(LabelLayout);
}

void TQVRptStlBaseForm::WriteLabels() {
    const TChosenLabels labels(*this, [this](int idNr) {
        if (zeilen_ != zlStaffeln) return true;
        const TRaceTeam* const staffel = Startliste().FindStaffel(idNr);
        return staffel && std::ranges::any_of(staffel->Runners, [this](const TRaceRunner& laeufer) {
                   return IsLegChosen(*fld_SelectLNr, laeufer.Leg());
               });
    });
    TStartAuswahlForm::WriteLabels();
}

void TQVRptStlBaseForm::WriteLabelFields(int idNr) {
    const std::optional<int> team = FindTeamAndLocateRunnerOfLine(idNr);
    if (!team) return;
    if (zeilen_ == zlLaeufer) return WriteLabel(*team);
    bool isFirst = true; // the caller has already begun the first label
    const auto write = [&](const TTeilnStZeile& runner) {
        if (!IsLegChosen(*fld_SelectLNr, SplitLNr(runner.LNr).Leg)) return;
        if (!std::exchange(isFirst, false)) LabelPrintout->WriteNewLabel();
        WriteLabel(*team);
    };
    const TRaceTeam* const staffel = Startliste().FindStaffel(*team);
    // Vacant places need labels for their maps, even without runners.
    ForEachListedTeilnSt(*team, TeilnStDB, write, staffel && staffel->IsVakant());
}

void TQVRptStlBaseForm::WriteLabel(int stIdNr) {
    ILabelPrint& label = *LabelPrintout;
    const TListFormats formats = Formats();
    const auto replace = [&](const QString& text, int feldId) {
        label.DeleteFields(feldId);
        label.WriteFeld(text, feldId);
    };
    label.WriteFeld(WKTitel, Feld::Wettkampf);
    if (!LoadLabelTeiln(label, stIdNr, formats.Anzeige, ExportDBs())) return;
    ClubLabelLoad(label, TeilnDB.FieldByName(Teiln::ClubNr).Value(), ClubDB);
    LoadLabelTeilnSt(label, -1, 0, formats.NameLayout, false, ExportDBs());
    if (TeilnDB.FieldByName(Teiln::AKKen).AsBoolean()) {
        replace(MLText("AK_notclass") + ' ' + GetTeamBezText(TeilnDB, ClubDB), Feld::Staffel);
    }
    const int lNr = GetTeilnStLNr(TeilnStDB);
    const TField* const bahn = KatDB.FindField(Kat::BahnNr(lNr));
    if (!bahn || !KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value())) return;
    if (!bahn->IsNull()) LoadLabelBahn(label, bahn->AsInteger(), BahnenDB, 0);
    replace(formats.ZeitText(StartZeitForLabel(lNr)), Feld::Startzeit);
}

// Returns Zeit::Keine if the runner starts at his handover, whose time isn't known yet.
int TQVRptStlBaseForm::StartZeitForLabel(int lNr) {
    const TRaceLeg leg = ReadLegsOfTeam(TeilnDB, KatDB)[lNr];
    const bool isPlanned = lNr == 1 || leg.IsFixedToNotstart || ReadKat(KatDB).IsRestartLeg(lNr);
    return isPlanned ? leg.Start : Zeit::Keine;
}

// --- Exports ---

QString TQVRptStlBaseForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0009_V12") + LoadExportCSVLabelTeiln();
}

QString TQVRptStlBaseForm::GetCSVRecord(int idNr) {
    const std::optional<int> team = FindTeamAndLocateRunnerOfLine(idNr);
    if (!team) return "???";
    return AktWK()->InitCSVLine() +
           LoadExportCSVTeiln(*team, fld_ZeitFormat->WKZeitFormat(), ExportDBs());
}

QString TQVRptStlBaseForm::WriteXMLRecord(int idNr) {
    const std::optional<int> team = FindTeamAndLocateRunnerOfLine(idNr);
    if (!team) return {};
    const TWKZeitFormat format = fld_ZeitFormat->WKZeitFormat();
    TQVExportDBs dbs = ExportDBs();
    dbs.ShowsForks = false; // start lists are public, but forks are secret
    return ReportWriter.ExportTyp == TExportTyp::XML3
               ? LoadExportXMLV3Teiln(xlStart, *AktWK(), *team, format, dbs)
               : LoadExportXMLTeiln(xlStart, *AktWK(), *team, format, dbs);
}

void TQVRptStlBaseForm::DefineStartXMLExport(TExportText groupV3, TExportText groupV2) {
    DefineXMLExport(XMLList, {}, "ClassStart", [this, groupV3, groupV2](int idNr) {
        return (ReportWriter.ExportTyp == TExportTyp::XML3 ? groupV3 : groupV2)(idNr);
    });
}

void TQVRptStlBaseForm::DefineKatXMLExport() {
    DefineStartXMLExport(
        [this](int katNr) { return LoadExportXMLV3KatExt(*AktWK(), katNr, KatDB); },
        [this](int katNr) { return KatXMLElement(katNr, KatDB, XMLList); });
}

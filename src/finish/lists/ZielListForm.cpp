#include "finish/lists/ZielListForm.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceFelder.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/QVTables.h"
#include "finish/cards/CardTables.h"
#include "framework/formats/ReportValues.h"
#include "framework/grid/GridCells.h"
#include "reports/window/NewRows.h"
#include "reports/window/WithoutLabels.h"

static constexpr QSize FirstSize{1220, 700};

TZielListForm::TZielListForm(QWidget* owner, const char* name, const TListInfo& info)
    : TListForm(owner, name, info) {
    resize(FirstSize);
    if (!info.LabelId) HideLabels(*this);
    miExport->hide();
    gb_ZeitFormat->show();
}

const TZielSnapshot& TZielListForm::Snapshot() {
    if (!snapshot_) snapshot_.emplace(*AktWK(), Formats().NameLayout);
    return *snapshot_;
}

void TZielListForm::CloseTables() {
    snapshot_.reset();
    TListForm::CloseTables();
}

// --- The selection ---

void TZielListForm::DefineLaeuferAuswahl(TReserve reserve, QStringList shownColumns) {
    reserve_ = reserve;
    const std::pair<TFieldType, TGridColumnDef> allColumns[] = {
        {ftInteger,
         {Ausw::IdNr, "Eingabereihenfolge", 130, shownColumns.isEmpty() ? cvHidden : cvShown}},
        {ftInteger, {Ausw::StartNr, "Startnr", 80}},
        {ftInteger, {Ausw::LNr, "QV_Strecke", 80}},
        {ftString, {Ausw::Club, "Verein", 130}},
        {ftString, {Ausw::StBez, "Bez", 80}},
        {ftString, {Ausw::KatKurz, "Kategorie", 80}},
        {ftString, {Ausw::Bahn, "Bahn", 70}},
        {ftString, {Ausw::Kombi, "Kombination", 95}},
        {ftInteger, {Ausw::ChipNr, "Chipnr", 75}},
        {ftString, {Ausw::Name, "Nachname", 100}},
        {ftString, {Ausw::Vorname, "Vorname", 90}},
        {ftInteger, {Ausw::Start, "Start", 70, cvShown, ZeitCells()}},
        {ftInteger, {Ausw::Ziel, "Ziel", 70, cvShown, ZeitCells()}},
        {ftInteger, {Ausw::ncKen, "Wert.", 60}},
    };
    std::vector<TFieldDef> fields;
    std::vector<TGridColumnDef> shown;
    for (const auto& [type, column] : allColumns) {
        fields.push_back({column.Field, type});
        if (shownColumns.isEmpty() || shownColumns.contains(column.Field)) shown.push_back(column);
    }
    std::ranges::stable_sort(shown, {},
                             [&](const auto& def) { return shownColumns.indexOf(def.Field); });
    DefineMemAuswahl(fields,
                     {.Key = Ausw::IdNr,
                      .SortBy = {Ausw::StartNr, Ausw::LNr},
                      .Name = Ausw::Name,
                      .Vorname = Ausw::Vorname},
                     shown);
    ShowColumnAsLeg(Ausw::LNr);
    setProperty(RefreshesRowsItself, true); // in BeforeWrite
    btn_RefreshAuswahl->OnClick = [this, fill = btn_RefreshAuswahl->OnClick] {
        if (!tvReportAuswahl->DataSet()->Active()) return fill();
        RefreshAuswahlRows();
        CloseTables();
        tvReportAuswahl->setFocus();
    };
    tvReportAuswahl->Column(Ausw::ncKen).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        const QVariant ncKen = tvReportAuswahl->Value(row, Ausw::ncKen);
        text = ncKen.isNull() ? QString() : WertungText(ncKen.toInt());
    };

    QStringList legs;
    for (int leg = 1; leg <= MaxLegs; ++leg) legs += QString::number(leg);
    fld_SelectLNr = AddSchnellauswahl(
        "fld_SelectLNr", "Schnellauswahl: Nur diese Strecken", legs, [this](TGridRecord row) {
            return SplitLNr(tvReportAuswahl->Value(row, Ausw::LNr).toInt()).Leg;
        });
}

void TZielListForm::SelectEverybody() {
    SelectAuswahlRows({});
    if (tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(0);
}

void TZielListForm::FillMemAuswahl() {
    listed_.clear();
    for (const TZielStaffel& staffel : Snapshot().Staffeln()) {
        if (reserve_ == WithoutReserve && staffel.IsReserve()) continue;
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            listed_.try_emplace(laeufer.IdNr, staffel.IdNr, laeufer.Leg(), PersonKeyOf(laeufer));
            AppendAuswahlRow({}, {{Ausw::IdNr, laeufer.IdNr},
                                  {Ausw::StartNr, staffel.StartNr},
                                  {Ausw::LNr, SortLNr(laeufer.LNr)},
                                  {Ausw::Club, staffel.Club->Text(false)},
                                  {Ausw::StBez, staffel.StBez},
                                  {Ausw::KatKurz, staffel.Kat ? staffel.Kat->KatKurz : QString()},
                                  {Ausw::Bahn, laeufer.Bahn->Bez},
                                  {Ausw::Kombi, laeufer.Bahn->Laenge.Kombi},
                                  {Ausw::ChipNr, laeufer.ChipNr > 0 ? laeufer.ChipNr : QVariant()},
                                  {Ausw::Name, laeufer.Nachname},
                                  {Ausw::Vorname, laeufer.Vorname},
                                  {Ausw::Start, laeufer.Start},
                                  {Ausw::Ziel, laeufer.Ziel},
                                  {Ausw::ncKen, staffel.Kat ? laeufer.NCKen() : QVariant()}});
        }
    }
}

std::optional<int> TZielListForm::FindIdNrOf(const TRunner& runner, const TRunners& runners,
                                             int likelyIdNr) {
    const auto same = runners.find(likelyIdNr);
    if (same != runners.end() && same->second == runner) return likelyIdNr;
    const auto other = std::ranges::find(runners, runner, &TRunners::value_type::second);
    return other == runners.end() ? std::nullopt : std::optional(other->first);
}

// Returns the IdNr of the row's runner in `former`, the list before the last refresh, or
// std::nullopt if he is new. Compares team, leg, name and card. If nobody matches, compares the
// IdNr, since the entry may have been corrected.
std::optional<int> TZielListForm::FindFormerIdNr(const TRunners& former, TGridRecord row) const {
    const int idNr = tvReportAuswahl->Value(row, AuswahlKey).toInt();
    if (former.empty()) return idNr; // the rows aren't runners
    const auto runner = listed_.find(idNr);
    if (runner != listed_.end()) {
        if (const auto formerIdNr = FindIdNrOf(runner->second, former, idNr)) return formerIdNr;
    }
    const auto formerRunner = former.find(idNr);
    const bool isSameRunner =
        formerRunner != former.end() && !FindIdNrOf(formerRunner->second, listed_, idNr);
    return isSameRunner ? std::optional(idNr) : std::nullopt;
}

bool TZielListForm::IsLegChosenExplicitly(TGridRecord row) const {
    const int leg = SplitLNr(tvReportAuswahl->Value(row, Ausw::LNr).toInt()).Leg;
    return fld_SelectLNr && !fld_SelectLNr->IsChecked(0) && fld_SelectLNr->IsChecked(leg);
}

void TZielListForm::ApplyZeitFormat() {
    for (const char* field : {Ausw::Start, Ausw::Ziel}) {
        SetZeitColumnFormat(tvReportAuswahl->FindColumn(field));
    }
}

// --- Lines ---

void TZielListForm::BeforeWrite() {
    TeilnGefunden = false;
    RefreshAuswahlRows();
}

// Keeps the selection. Also selects new runners if all runners or their leg were selected.
void TZielListForm::RefreshAuswahlRows() {
    auto* const rows = dynamic_cast<TMemTable*>(tvReportAuswahl->DataSet());
    if (!AuswahlVisible || !rows || !rows->Active()) return;
    (void)Snapshot(); // read it first: if that fails, the rows stay as they are
    tvReportAuswahl->UnsetAllSelectedFlagIfPartial();
    const bool areAllSelected = tvReportAuswahl->AllSelected;
    const int focused = tvReportAuswahl->FocusedValue(AuswahlKey).toInt();
    std::set<int> selected;
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) {
        selected.insert(tvReportAuswahl->Value(row, AuswahlKey).toInt());
    }
    const TRunners former = listed_;
    {
        const TGridUpdate update(*tvReportAuswahl);
        rows->EmptyTable();
        rows->Open();
        FillMemAuswahl();
    }
    for (int i = 0; i < tvReportAuswahl->RowCount(); ++i) {
        const TGridRecord row = tvReportAuswahl->RecordAt(i);
        if (row == TGridRecord::None || FindFormerIdNr(former, row) != focused) continue;
        tvReportAuswahl->FocusRow(i);
        break;
    }
    SelectRows([&](TGridRecord row) {
        const std::optional<int> idNr = FindFormerIdNr(former, row);
        return areAllSelected || (idNr ? selected.contains(*idNr) : IsLegChosenExplicitly(row));
    });
}

void TZielListForm::WriteRecord(int idNr, TGridRecord) {
    const TZielLaeufer* const laeufer = Snapshot().FindLaeufer(idNr);
    if (laeufer && laeufer->Staffel->Kat) ProcessLaeufer(*laeufer);
}

void TZielListForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    WriteTeilnZeile(laeufer);
}

void TZielListForm::WriteTeilnZeile(const TZielLaeufer& laeufer) {
    BuildLaeuferZeile(laeufer).WriteList(laeufer.IdNr);
}

TReportFelder TZielListForm::BuildLaeuferZeile(const TZielLaeufer& laeufer) {
    TeilnGefunden = true;
    TReportFelder zeile(ReportWriter, 1);
    WriteStaffelFelder(zeile, *laeufer.Staffel);
    WriteLaeuferFelder(zeile, laeufer);
    const TListFormats formats = Formats();
    zeile.WriteFeld(formats.ZeitText(laeufer.Start), Feld::Startzeit);
    zeile.WriteFeld(formats.ZeitText(laeufer.Ziel), Feld::Zielzeit);
    zeile.WriteFeld(laeufer.Einzel.ToWKZeit(formats.Anzeige.WKZeitFormat).RptText(), Feld::Zeit);
    zeile.WriteFeld(TimeOfDayText(laeufer.LeseZeit), Feld::Lesezeit);

    const TZielBahn& bahn = *laeufer.Bahn;
    zeile.WriteFeld(IntFeldToRptStr(bahn.BahnNr), Feld::BahnNr);
    zeile.WriteFeld(bahn.Bez, Feld::BahnBez);
    if (!bahn.Laenge.Kombi.isEmpty()) {
        zeile.WriteFeld(GetBahnLaengeStr(bahn.Laenge.Km, bahn.Laenge.Hm), Feld::BahnLaenge);
        zeile.WriteFeld(bahn.Laenge.Kombi, Feld::Kombi);
    }
    return zeile;
}

void TZielListForm::WriteHeading(const QString& text, const QString& rest) {
    TReportFelder zeile(ReportWriter, TReportFelder::Header);
    zeile.WriteFeld(MLText(text) + rest, Feld::Text);
    zeile.WriteList(TReportZeile::KeinSatz);
    ReportWriter.WriteLeer();
}

void TZielListForm::WriteBetweenBlankLines(const QString& text) {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(text);
    ReportWriter.WriteLeer();
}

void TZielListForm::WriteBlankLines(int count) {
    for (int i = 0; i < count; ++i) ReportWriter.WriteLeer();
}

QString TZielListForm::TimeOfDayText(const QDateTime& moment) {
    return moment.time().toString("HH:mm:ss");
}

#include "finish/manual/XtraChoice.h"

#include "base/Abort.h"
#include "data/export/QVExport.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridLayout.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

static const QString HeightKey = "SelectHeight";
static constexpr int SaveImage = 3;

TXtraChoice::TXtraChoice(TBaseReportForm& form) : form_(form) {
    form.spAuswahl->SetCaption("Xtra-Strecke: Bitte den richtigen Laeufer auswaehlen!");
    form.spAuswahl->SetShowSlideButton(false);
    form.AuswahlMenu->hide();
    form.ReportAuswahlGrid->hide();

    auto* const row = new QHBoxLayout;
    form.spAuswahl->Items->addLayout(row, 1);
    TeilnAuswGrid = AddControl<TZNGrid>(row, "TeilnAuswGrid");
    tvTeilnAusw = TeilnAuswGrid->AddView("tvTeilnAusw");
    TeilnAuswGrid->AddLevel("TeilnAuswLevel", {}, tvTeilnAusw);
    form.spAuswahl->setFocusProxy(tvTeilnAusw);
    btn_SaveXtra = AddMenuItem(row, "btn_SaveXtra", {}, "Speichern <Enter>",
                               {ImageModul().imlWorkButtons, SaveImage}, [this] { OnChosen(); });
    row->setStretchFactor(TeilnAuswGrid, 1);
    row->setAlignment(btn_SaveXtra, Qt::AlignTop);

    TZNGridView& view = *tvTeilnAusw;
    view.Options.Editing = view.Options.CellSelect = view.Options.ColumnFiltering = false;
    // The columns are in the order of the values in FindRunnerOrAbortIfSeveral().
    view.AddColumns({
        {TeilnSt::IdNr, "Eingabereihenfolge", 110, cvHidden, ftInteger},
        {Teiln::StartNr, "Startnr", 65, cvShown, ftInteger},
        {TeilnSt::LNr, "QV_Strecke", 70, cvShown, ftInteger},
        {TeilnSt::Name, "Nachname", 130, cvShown, ftString},
        {TeilnSt::Vorname, "", 110, cvShown, ftString},
        {TeilnSt::ChipNr, "Chipnr", 80, cvShown, ftInteger},
        {"Club", "Staffel", 150, cvShown, ftString},
        {Kat::KatKurz, "Kategorie", 80, cvShown, ftString},
    });
    view.Column(TeilnSt::LNr).OnGetDisplayText = [&view](TGridRecord runner, QString& text) {
        text = LegText(view.Value(runner, TeilnSt::LNr).toInt());
    };
    view.OnCellDblClick = [this](const TGridHit&) { OnChosen(); };
    OnEnterKey(&view, [this] { OnChosen(); });

    form.miOptimizeAuswahlGrid->OnClick = [&view] { view.ApplyBestFit(); };
    form.miRestoreAuswahlGrid->OnClick = [this, &view] {
        LoadViewLayout(view, IniFile(form_.GetReportIniDateiName()), view.Name() + OrgLayoutSuffix);
    };
}

// --- The panel ---

bool TXtraChoice::IsShown() const {
    return !form_.spAuswahl->isHidden();
}

void TXtraChoice::Hide() {
    form_.spAuswahl->hide();
}

// No runner is selected at first, so that Enter alone doesn't choose one.
void TXtraChoice::Show() {
    form_.spAuswahl->show();
    form_.spAuswahl->SetIsOpen(true);
    tvTeilnAusw->FocusNone();
    tvTeilnAusw->setFocus();
    SystemBeep(Beep::Information);
}

void TXtraChoice::StoreOrgLayout() {
    StoreOrgGridLayout(*TeilnAuswGrid, form_.GetReportIniDateiName());
}

void TXtraChoice::ReadGridLayout() {
    form_.miAuswahlGridLayout->show();
    const IniFile ini(form_.GetReportIniDateiName());
    LoadViewLayout(*tvTeilnAusw, ini, tvTeilnAusw->Name());
    const int height = ini.ReadInteger(form_.objectName(), HeightKey, 0);
    if (height > 0) form_.spAuswahl->SetOpenedSize(height);
}

void TXtraChoice::SaveLayout() {
    IniFile ini(form_.GetReportIniDateiName());
    WriteViewLayout(*tvTeilnAusw, ini, tvTeilnAusw->Name());
    ini.WriteInteger(form_.objectName(), HeightKey, form_.spAuswahl->OpenedSize());
    ini.Save();
}

// --- The two passes ---

void TXtraChoice::LocateRunnerOrAbort(TDataSet& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                                      TDataSet& clubDB, int leg) {
    const int team = teilnDB.FieldByName(Teiln::IdNr).AsInteger();
    bool isFound = false;
    if (katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) {
        const bool isSecondPass = IsShown() && shownFor_ == std::pair(team, leg);
        shownFor_ = {team, leg};
        const QVariant idNr =
            isSecondPass ? ChosenIdNrOrAbort()
                         : FindRunnerOrAbortIfSeveral(teilnDB, teilnStDB, katDB, clubDB, leg);
        isFound = !idNr.isNull() && teilnStDB.Locate(TeilnSt::IdNr, idNr);
        if (isSecondPass) LocateChosenRunnerOrAbort(isFound ? &teilnStDB : nullptr);
    } else {
        isFound = teilnStDB.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, leg});
    }
    if (isFound) return;
    SystemBeep();
    ShowDBFehler(&form_, "Datenbank inkonsistent", TeilnSt::Table);
    Abort();
}

QVariant TXtraChoice::ChosenIdNrOrAbort() {
    if (tvTeilnAusw->SelectedCount() == 0) ShowFehlerAbort(&form_, "Kein Xtra-Laeufer ausgewaehlt");
    return tvTeilnAusw->FocusedValue(TeilnSt::IdNr);
}

// Before it aborts, hides the list of runners, so that the next attempt to save shows an updated
// list.
void TXtraChoice::LocateChosenRunnerOrAbort(TKarteiTable* teilnStDB) {
    const auto& [team, leg] = shownFor_;
    const TPersonKey chosen(tvTeilnAusw->FocusedValue(TeilnSt::Name).toString(),
                            tvTeilnAusw->FocusedValue(TeilnSt::Vorname).toString(),
                            tvTeilnAusw->FocusedValue(TeilnSt::ChipNr).toInt());
    if (teilnStDB && teilnStDB->FieldByName(TeilnSt::StIdNr).AsInteger() == team &&
        GetTeilnStLNr(*teilnStDB) == leg && LocateRunnerInSameLeg(chosen, *teilnStDB)) {
        return;
    }
    const QString name = chosen.Name + ' ' + chosen.Vorname;
    Hide();
    if (teilnStDB) ShowRecordChangedAbort(&form_, name.trimmed());
    ShowRecordDeletedAbort(&form_, name.trimmed());
}

// Returns the only runner of the leg, or null. If there are several, shows them and aborts.
QVariant TXtraChoice::FindRunnerOrAbortIfSeveral(TDataSet& teilnDB, const TKarteiTable& teilnStDB,
                                                 TDataSet& katDB, TDataSet& clubDB, int leg) {
    TTableCursor runners(teilnStDB);
    runners.SetIndexName(TeilnSt::ByStLNr);
    const auto value = [&](const char* field) { return runners.FieldByName(field).Value(); };
    tvTeilnAusw->ClearRecords();
    const int team = teilnDB.FieldByName(Teiln::IdNr).AsInteger();
    ForEachListedTeilnSt(team, runners, [&](const TTeilnStZeile& runner) {
        if (SplitLNr(runner.LNr).Leg != leg) return;
        tvTeilnAusw->AddRecord({runner.IdNr, teilnDB.FieldByName(Teiln::StartNr).Value(),
                                runner.LNrSort, value(TeilnSt::Name), value(TeilnSt::Vorname),
                                value(TeilnSt::ChipNr), GetTeamBezText(teilnDB, clubDB),
                                katDB.FieldByName(Kat::KatKurz).Value()});
    });
    if (tvTeilnAusw->RowCount() == 0) return {};
    if (tvTeilnAusw->RowCount() == 1) {
        return tvTeilnAusw->Value(tvTeilnAusw->RecordAt(0), TeilnSt::IdNr);
    }
    Show();
    Abort();
}

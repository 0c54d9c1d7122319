#include "archive/window/OLArchivBearbeiten.h"

#include "data/rules/Verluste.h"
#include "data/schema/ArchivTables.h"
#include "entries/panels/ArchivPanel.h"
#include "entries/panels/SharedViews.h"
#include "entries/panels/StoreInTransaction.h"
#include "entries/rules/MldChecks.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

namespace {

constexpr int BezLength = 60; // of the field in the settings table
constexpr QSize FirstSize{1150, 680};

struct TViewInfo {
    int HelpContext;
    const char* DeleteConfirm;
    const char* AdressCaption; // of miAdresse
    const char* AdressHint;
    void (*InitRec)(TDataSet& table);
    QStringList CarriedFields; // copied from the focused record to a new one
};
// Indexed by TView.
const TViewInfo Views[]{
    {8010,
     "Teilnehmer wirklich loeschen?",
     "Adresse",
     "Adresse anzeigen/schliessen",
     InitArTeilnRec,
     {ArTeiln::KatNr, ArTeiln::ClubNr, ArTeiln::Maennlich}},
    {8030, "Verein wirklich loeschen?", "Adressen", "Adressen anzeigen/schliessen", InitArClubRec},
    {8020,
     "Kategorie wirklich loeschen?",
     "",
     "",
     InitArKatRec,
     {ArKat::KatKurz, ArKat::KatLang, ArKat::Startgeld, ArKat::Startgeld2, ArKat::Maennlich,
      ArKat::KatTyp1}},
};

} // namespace

// --- Controls ---

TOLArchivBearbeitenForm::TOLArchivBearbeitenForm(QWidget* owner)
    : TBaseWorkForm(owner, "OLArchivBearbeitenForm") {
    setWindowTitle("Archiv bearbeiten");
    WorkDB.SetTableName(ArTeiln::Table);
    for (TKarteiTable* table : {&ClClubDB, &KlKatDB}) AttachTable(*table);
    BuildWorkMenue();
    BuildSettings();
    BuildPanels();
    BuildTeilnView();
    BuildClubView();
    BuildKatView();
    for (TZNGridView* view : {tvWorkGridDB, tvClubDB, tvKatDB}) {
        view->OnFocusedRecordChanged = [this, view] {
            if (!Creating && view == WorkGrid->ActiveView()) UpdatePanels();
        };
    }
    resize(FirstSize);
}

void TOLArchivBearbeitenForm::BuildWorkMenue() {
    const TZNImageList& pictures = ImageModul().imlWorkMld;
    auto* bar = new QHBoxLayout;
    bar->setSpacing(0);
    mnWorkMenue->Items->insertLayout(mnWorkMenue->Items->indexOf(mpSuchen), bar);
    miJumpDoublette =
        AddMenuItem(bar, "miJumpDoublette", "Doublette", "Naechste Doublette suchen",
                    {ImageModul().imlWorkButtons, 9}, [this] { miJumpDoubletteClick(); });
    miJumpDoublette->ShortCutText = "F12";
    miJumpDoublette->CountsQuickClicks = true;
    miClubEdit =
        AddMenuItem<TMenuToggle>(bar, "miClubEdit", "Verein", "Vereinsdetails anzeigen/schliessen",
                                 {pictures, 3}, [this] { TogglePanel(*spClub); });
    miAdresse = AddMenuItem<TMenuToggle>(bar, "miAdresse", {}, {}, {pictures, 6},
                                         [this] { TogglePanel(AdresseOrClubPanel()); });
    miFormate->hide();
    miGroupBy->show();
}

void TOLArchivBearbeitenForm::BuildSettings() {
    TZNGroupbox* archiv = AddGroup(tbWorkLeft, "gb_Archiv", "Archiv");
    fld_ArchivQuickLoad = AddArchivQuickLoadBox(archiv);
    FormSettings.Bind(fld_ArchivQuickLoad, "ArchiveQuickLoad");
    fld_ArchivQuickLoad->OnClick = [this] { ReloadRunnersInChosenMode(); };
    fld_WKBez = AddLabeled<TZNTextEdit>(archiv, "fld_WKBez", "Bezeichnung");
    fld_WKBez->MaxLength = BezLength;
    fld_nzDatum = AddLabeled<TZNDateEdit>(archiv, "fld_nzDatum", "Datum");
    fld_LastArchivVerz = AddLabeled<TZNTextEdit>(archiv, "fld_LastArchivVerz", "Archiv-Ordner");
    fld_LastArchivVerz->setReadOnly(true);
    fld_LastArchivVerz->setEnabled(false);

    fld_SortModeTeiln =
        AddSortModeCombo(AddGroup(tbWorkLeft, "gb_Teiln", "Teilnehmers"), "fld_SortModeTeiln");
    fld_SortModeTeiln->OnChange = [this] {
        SetClubAndKatSortMode(*tvWorkGridDB, fld_SortModeTeiln->SortByDisplay());
    };
}

// --- Life cycle ---

void TOLArchivBearbeitenForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = Views[vwTeiln].HelpContext;
    fld_SortModeTeiln->SetSortByDisplay(false);
    ArchivDaten = OpenAktArchivOrForgetAndAbort();
}

void TOLArchivBearbeitenForm::ReadSettings() {
    fld_LastArchivVerz->setText(ToSystemPath(ArchivDaten->aktWKVerz));
    fld_WKBez->setText(ArchivDaten->Bez);
    fld_nzDatum->SetDate(ArchivDaten->NzDatum.date());
}

void TOLArchivBearbeitenForm::TranslateForm() {
    TBaseWorkForm::TranslateForm();
    miJumpDoublette->setToolTip(miJumpDoublette->toolTip() + " (" + miJumpDoublette->ShortCutText +
                                ")");
    FillGroupBy(*fld_GroupBy);
}

// Tables whose texts are shown in other tables come first.
std::vector<TKarteiTable*> TOLArchivBearbeitenForm::Tables() {
    return {&AdressDB, &KatTypListeDB, &KatDB, &ClubDB, &KlKatDB, &ClClubDB, &WorkDB};
}

void TOLArchivBearbeitenForm::LinkTables() {
    for (TKarteiTable* table : Tables()) ArchivDaten->LinkDB(*table);
}

void TOLArchivBearbeitenForm::OpenTables() {
    for (TKarteiTable* table : Tables()) OpenTable(*table);
}

void TOLArchivBearbeitenForm::CloseTables() {
    for (TKarteiTable* table : Tables()) CloseTable(*table);
}

void TOLArchivBearbeitenForm::AfterCreate() {
    HandleViewChange();
}

void TOLArchivBearbeitenForm::CloseQuery(bool& canClose) {
    TBaseWorkForm::CloseQuery(canClose);
    if (!canClose || !fld_WKBez->text().trimmed().isEmpty()) return;
    canClose = Closing = false;
    ShowFehler(this, "Bitte geben Sie eine Bezeichnung fuer das Archiv ein.");
    fld_ShowLeftSlider->setChecked(true);
    spWorkLeft->show();
    RevealAndFocus(fld_WKBez);
}

// Writes only the changed settings, since another PC may have changed the others.
void TOLArchivBearbeitenForm::WriteSettings() {
    const QString bez = fld_WKBez->text();
    const QDate datum = fld_nzDatum->Date();
    const bool isOtherBez = bez != ArchivDaten->Bez;
    const bool isOtherDatum =
        datum != ArchivDaten->NzDatum.date() && (fld_nzDatum->IsNull() || fld_nzDatum->IsValid());
    if (!isOtherBez && !isOtherDatum) return;
    ArchivDaten->ReadWKCfg();
    if (isOtherBez) ArchivDaten->Bez = bez;
    if (isOtherDatum) ArchivDaten->NzDatum = datum.startOfDay();
    ArchivDaten->WriteWKCfg(HelpContext);
}

// --- Views ---

TKarteiTable& TOLArchivBearbeitenForm::ActiveTable() {
    return View() == vwTeiln ? WorkDB : View() == vwClub ? ClClubDB : KlKatDB;
}

void TOLArchivBearbeitenForm::WorkGridFocusedViewChanged() {
    if (Creating) return;
    for (TDetailPanel* panel : Panels()) panel->Close();
    // If the user leaves the runners' view, moves to the focused runner's club or class.
    const bool wasTeiln = std::exchange(formerView_, View()) == vwTeiln;
    if (wasTeiln && View() != vwTeiln && WorkDB.Active() && !WorkDB.IsEmpty()) {
        const char* const field = View() == vwClub ? ArTeiln::ClubNr : ArTeiln::KatNr;
        ActiveTable().Locate(field, WorkDB.FieldByName(field).Value());
    }
    HandleViewChange();
    TBaseWorkForm::WorkGridFocusedViewChanged();
    FocusWorkGrid(); // a click on the tab has taken the focus
}

void TOLArchivBearbeitenForm::HandleViewChange() {
    const TViewInfo& view = Views[View()];
    HelpContext = view.HelpContext;
    txDeleteConfirm = MLText(view.DeleteConfirm);
    ShowDefaultHint();
    UseAutoIncIdNr = View() == vwTeiln; // users number clubs and classes themselves
    miJumpDoublette->setVisible(View() == vwTeiln);
    miClubEdit->setVisible(View() == vwTeiln);
    miAdresse->setVisible(View() != vwKat);
    miAdresse->setText(MLText(view.AdressCaption));
    miAdresse->setToolTip(MLText(view.AdressHint));
    spKatTyp->setVisible(View() == vwKat);
    UpdatePanels();
}

void TOLArchivBearbeitenForm::EnableOwnControls() {
    miJumpDoublette->setEnabled(!Geaendert());
    miGroupBy->setEnabled(View() == vwTeiln && !IsQuickMode() && !Geaendert());
    fld_SortModeTeiln->setEnabled(!IsQuickMode());
    EnablePanels();
}

void TOLArchivBearbeitenForm::tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) {
    TBaseWorkForm::tvWorkGridDBEditKeyDown(e, handled);
    if (handled || e->modifiers() != Qt::NoModifier) return;
    if (e->key() == Qt::Key_F8) {
        handled = true;
        FocusNextPanel();
    } else if (e->key() == Qt::Key_F12 && View() == vwTeiln && !Geaendert()) {
        handled = true;
        if (!e->isAutoRepeat()) miJumpDoubletteClick();
    }
}

// --- Records ---

void TOLArchivBearbeitenForm::RefreshData() {
    TBaseWorkForm::RefreshData();
    RefreshOtherTables();
}

// Refreshes the tables that the current view doesn't show. Skips WorkDB, since it may be large.
void TOLArchivBearbeitenForm::RefreshOtherTables() {
    for (TKarteiTable* table : Tables()) {
        if (table == &WorkDB || table == &ActiveTable() || !table->Active()) continue;
        TryChanges(*table, [table] { table->Refresh(); });
    }
    UpdatePanels();
}

void TOLArchivBearbeitenForm::BeforeInsert() {
    TKarteiTable& table = ActiveTable();
    nextNr_ = View() == vwTeiln ? QVariant() : GetNextIdNr(table, {}, 1);
    carriedValues_.clear();
    if (table.IsEmpty()) return;
    for (const QString& field : Views[View()].CarriedFields)
        carriedValues_ += table.FieldByName(field).Value();
}

void TOLArchivBearbeitenForm::InitNewRecord() {
    TKarteiTable& table = ActiveTable();
    const TViewInfo& view = Views[View()];
    view.InitRec(table);
    table.Fields(0).SetValue(nextNr_);
    for (int i = 0; i < carriedValues_.size(); ++i)
        table.FieldByName(view.CarriedFields[i]).SetValue(carriedValues_[i]);
}

void TOLArchivBearbeitenForm::ValidateRecord() {
    switch (View()) {
    case vwTeiln:
        return CheckTeilnAndLinkNewClub();
    case vwClub:
        return CheckClub();
    case vwKat:
        return CheckAndConfirmKat();
    }
}

void TOLArchivBearbeitenForm::WorkDBAfterPost(TDataSet& table) {
    RefreshOtherTables();
    TBaseWorkForm::WorkDBAfterPost(table);
}

void TOLArchivBearbeitenForm::CancelRecord() {
    TBaseWorkForm::CancelRecord();
    UpdatePanels();
}

void TOLArchivBearbeitenForm::BeforeDelete() {
    TSpaltenCheck check(*this, *WorkGrid->ActiveView());
    if (View() == vwClub) CheckClubUnused(check, ClClubDB, WorkDB);
    if (View() == vwKat) CheckDeleteKat(check, KlKatDB, WorkDB);
}

QString TOLArchivBearbeitenForm::VerlusteIfDeleted() const {
    if (View() != vwTeiln) return {};
    const auto isLeer = [&](const char* field) {
        return WorkDB.FieldByName(field).AsString().isEmpty();
    };
    TVerluste verluste;
    if (!isLeer(ArTeiln::Name) || !isLeer(ArTeiln::Vorname)) verluste[TVerluste::Teilnehmer] = 1;
    return verluste.Text();
}

void TOLArchivBearbeitenForm::DeleteFocusedRecord() {
    TZNGridView& view = *WorkGrid->ActiveView();
    if (view.FocusedRecord() == TGridRecord::None) return;
    const int row = view.FocusedRow(), topRow = view.TopRow();
    if (View() == vwKat) {
        TBaseWorkForm::DeleteFocusedRecord();
    } else {
        ConfirmDeletionOrAbort(ActiveTable());
        DeleteWithAdressenOrAbort(this, ActiveTable(), AdressDB);
    }
    // Focuses the grid's next row, possibly the next duplicate to delete. The table's next record
    // may be elsewhere.
    view.FocusRow(std::min(row, view.RowCount() - 1));
    view.SetTopRow(topRow);
    RefreshOtherTables();
}

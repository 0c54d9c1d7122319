// The lower grid of the entry window: the runners of the focused team. LaeuferCheck.h has the
// rules.
#include "base/Abort.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/ArchivLaeufer.h"
#include "entries/rules/Runners.h"
#include "entries/rules/XtraLaeufer.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/work/SpaltenCheck.h"
#include "framework/work/WorkColumnChooser.h"

namespace {

constexpr QColor XtraGround{255, 221, 255};

bool IsBeingEdited(const TDataSet& table) {
    return table.State() == dsEdit || table.State() == dsInsert;
}

} // namespace

// --- Controls ---

void TQVMldTeilnehmerForm::BuildTeilnStControls() {
    auto* rows = new QVBoxLayout;
    rows->setSpacing(0);
    BottomPanel->Items->addLayout(rows);
    mnTeilnSt = Named("mnTeilnSt", new TZNMenuBar);
    rows->addWidget(mnTeilnSt);
    auto* runners = new QHBoxLayout;
    runners->setSpacing(0);
    rows->addLayout(runners, 1);
    TeilnStGrid = Named("TeilnStGrid", new TZNGrid);
    runners->addWidget(TeilnStGrid, 1);
    spAdresse = Named("spAdresse", new TAdressPanel(*this, AdressDB));
    runners->addWidget(spAdresse);

    BuildTeilnStMenue();
    BuildTeilnStView();
    ConnectLaeuferEvents();
}

void TQVMldTeilnehmerForm::BuildTeilnStMenue() {
    const TZNImageList& buttons = ImageModul().imlWorkButtons;
    smTeilnStColumns = Named("smTeilnStColumns", new TWorkColumnChooser(this));
    AddMenuItem(mnTeilnSt, "miTeilnStColumns", "Spalten", "dx_Click here to show/hide/move columns",
                {buttons, 7}, [this] { smTeilnStColumns->FillWorkGridColumns(*tvTeilnSt); })
        ->SetSubMenu(smTeilnStColumns);
    AddMenuItem(mnTeilnSt, "miOptimizeTeilnSt", "Optimieren", "Spaltenbreiten optimieren",
                {buttons, 15}, [this] { tvTeilnSt->ApplyBestFit(); });
    AddMenuItem(mnTeilnSt, "miRestoreTeilnSt", "Zuruecksetzen", "Tabellen-Layout zuruecksetzen",
                {buttons, 4}, [this] { RestoreDefaultTeilnStLayout(); });
    miAdresse =
        AddMenuItem<TMenuToggle>(mnTeilnSt, "miAdresse", "Adresse", "Adresse",
                                 {ImageModul().imlWorkMld, 6}, [this] { miAdresseClick(); });
    mnTeilnSt->Items->addWidget(new TZNMenuSeparator);

    btn_MoveUp = AddMenuItem(mnTeilnSt, "btn_MoveUp", {}, "Laeufer nach oben", {buttons, 12},
                             [this] { btn_MoveClick(-1); });
    btn_MoveDown = AddMenuItem(mnTeilnSt, "btn_MoveDown", {}, "Laeufer nach unten", {buttons, 13},
                               [this] { btn_MoveClick(1); });
    btn_MoveUp->CountsQuickClicks = btn_MoveDown->CountsQuickClicks = true;
    btn_XtraInsert = AddMenuItem(mnTeilnSt, "btn_XtraInsert", {}, "Xtra-Laeufer einfuegen",
                                 {buttons, 1}, [this] { btn_XtraInsertClick(); });
    btn_XtraDelete = AddMenuItem(mnTeilnSt, "btn_XtraDelete", {}, "Xtra-Laeufer loeschen",
                                 {buttons, 2}, [this] { btn_XtraDeleteClick(); });
}

void TQVMldTeilnehmerForm::BuildTeilnStView() {
    tvTeilnSt = TeilnStGrid->AddView("tvTeilnSt");
    TeilnStGrid->AddLevel("TeilnStLevel", {}, tvTeilnSt);
    TZNGridView& view = *tvTeilnSt;
    view.NoDataText = "Interner Fehler";
    view.Options.AlwaysShowEditor = true;
    view.Options.ColumnSorting = false;
    view.Options.ColumnFiltering = false;
    AttachDetail(TeilnStDB, view);
    view.OnKeyDown = [this, others = view.OnKeyDown](QKeyEvent* e, bool& handled) {
        LaeuferKeyDown(*e, handled);
        if (!handled) others(e, handled);
    };
    view.AddColumns({
        {TeilnSt::LNr, "Nr", 40},
        {TeilnSt::Name, "Nachname", 150},
        {TeilnSt::Vorname, "", 120},
        {TeilnSt::Jgg, "", 50, cvShown, IntegerCells(4)},
        {TeilnSt::Maennlich, "Geschlecht", 80, cvShown,
         ChoiceCells({{true, "M_Male"}, {false, "W_Female"}})},
        {TeilnSt::ChipNr, "Chipnr", 90, cvShown, IntegerCells(9)},
        {TeilnSt::ChipNrBck, "2 Chipnr", 90, cvHidden, IntegerCells(9)},
        {TeilnSt::MietChip, "Gemietet", 70},
        {TeilnSt::DBIdNr, "DB Id", 80, cvHidden},
        {TeilnSt::AdressIdNr, "Adresse", 200, cvHidden},
        {TeilnSt::Num2, "Dazetagnr", 80, cvHidden, IntegerCells(9)},
        {TeilnSt::IOFIdNr, "", 80, cvHidden},
        {TeilnSt::Xtra, "", 40, cvInternal},
        {TeilnSt::IdNr, "", 60, cvInternal},
        {"LNrSort", "", 60, cvInternal},
    });
    view.Column("LNrSort").SetSortOrder(soAscending);
    view.Column(TeilnSt::LNr).Editing = view.Column(TeilnSt::LNr).Focusing = false;
    for (const char* name : {TeilnSt::Name, TeilnSt::Vorname})
        view.Column(name).IdentifiesRecord = true;
    view.Column(TeilnSt::LNr).OnGetDisplayText = [this](TGridRecord record, QString& text) {
        const int lNr = tvTeilnSt->Value(record, TeilnSt::LNr).toInt();
        text = LegText(lNr);
    };
    ShowAsAdresse(view.Column(TeilnSt::AdressIdNr), AdressDB, false);

    view.OnFocusedRecordChanged = [this] { ShowAdresse(); };
    view.OnDrawCell = [this](QPainter&, TGridCell& cell) {
        if (!tvTeilnSt->Value(cell.Record, TeilnSt::Xtra).toBool()) return;
        cell.Font.setItalic(true);
        const bool isNr = cell.Column && cell.Column->FieldName() == TeilnSt::LNr;
        if (isNr || cell.Row != tvTeilnSt->FocusedRow()) cell.Background = XtraGround;
    };
}

void TQVMldTeilnehmerForm::RestoreDefaultTeilnStLayout() {
    RestoreOrgDetailLayout();
    spAdresse->SetOpenedSize(spAdresse->MinOpenedSize());
}

// --- Following the team ---

void TQVMldTeilnehmerForm::ShowTeilnSt() {
    if (!TryFilterAndRefreshDetails(TeilnSt::StIdNr, Teiln::IdNr)) return;
    const int runners = tvTeilnSt->RecordCount();
    const QVariant anzL =
        KatDB.Lookup(Kat::KatNr, WorkDB.FieldByName(Teiln::KatNr).Value(), Kat::AnzL);
    const bool hasXtra = !anzL.isNull() && runners > anzL.toInt();
    btn_XtraInsert->setVisible(hasXtra);
    btn_XtraDelete->setVisible(hasXtra);
    SetArchivClubFilter();
}

bool TQVMldTeilnehmerForm::PrepareToFillLaeufer() {
    return View() == vwTeiln && !BottomPanel->isHidden() && TeilnStDB.Active() &&
           !TeilnStDB.IsEmpty() && tvWorkGridDB->CommitAndCloseEditor() &&
           tvTeilnSt->CommitAndCloseEditor();
}

// --- Runner and team are edited together ---

void TQVMldTeilnehmerForm::ConnectLaeuferEvents() {
    TeilnStDB.AddCalculatedField({"LNrSort", ftInteger});
    TeilnStDB.OnCalcFields = [](TDataSet& table) {
        const int lNr = table.FieldByName(TeilnSt::LNr).AsInteger();
        table.FieldByName("LNrSort").SetValue(SortLNr(lNr));
    };
    TeilnStDB.AfterEdit = [this](TDataSet&) {
        // Resets values that a cancelled edit may have left.
        ChipReading.OrgChipNr = {};
        isFromArchiv_ = false;
        spAdresse->DiscardReplacement();
    };
    // If "Gemieteten Chip setzen" is ticked, marks each new card as rented. If it isn't ticked,
    // removes the mark if the card reader has replaced a card number, or if the user has replaced
    // both the runner and his card number.
    TeilnStSrc.OnDataChange = [this](TDataChange, const TField* field) {
        if (!field || field->FieldName() != TeilnSt::ChipNr) return;
        const bool lends = fld_SetArchivGemietet->isChecked();
        const bool isOtherPerson = !field->OldValue().isNull() && IsPersonReplaced(TeilnStDB);
        if (!lends && !isOtherPerson && ChipReading.OrgChipNr.isNull()) return;
        TField& mietChip = TeilnStDB.FieldByName(TeilnSt::MietChip);
        const bool isFormerNr = field->Value() == field->OldValue();
        mietChip.SetValue(isFormerNr ? mietChip.OldValue() : lends && !field->IsNull());
    };
    TeilnStDB.BeforePost = [this](TDataSet&) { TeilnStBeforePost(); };
    TeilnStDB.OnStore = [this](const std::function<void()>& store) { StoreTeilnSt(store); };
}

void TQVMldTeilnehmerForm::CheckAndConfirmTeilnSt() {
    TSpaltenCheck check(*this, *tvTeilnSt);
    const TLaeuferSpalten spalten{tvTeilnSt->Column(TeilnSt::ChipNr).Visible(),
                                  tvTeilnSt->Column(TeilnSt::ChipNrBck).Visible()};
    const int clubNr = WorkDB.FieldByName(Teiln::ClubNr).AsInteger();
    chipRecordAction_ = CheckAndConfirmLaeufer(check, TeilnStDB, ChipDB, spalten, ChipReading,
                                               formerRunners_.Find(TeilnStDB, clubNr));
    SetMietChipIfConfirmed(check, TeilnStDB, ChipDB, [this](int chipNr) {
        return Archiv->IsOpen() &&
               IsMietChipInArchiv(Archiv->ArTeilnDB, chipNr, AktWK()->ChipSystem);
    });
}

// Nothing is stored before both the runner and his team are valid.
void TQVMldTeilnehmerForm::TeilnStBeforePost() {
    const bool isSave = PostPressed;
    // With PostPressed, the checks also read unfinished input.
    const QScopedValueRollback wanted(PostPressed, true);
    isTeilnChecked_ = false;
    ClearFehler();
    CheckControls();
    auto refused = qScopeGuard([this] { PostCall(this, [this] { CancelUnchangedLaeufer(); }); });
    CheckAndConfirmTeilnSt();
    if (IsBeingEdited(WorkDB)) WorkDB.UpdateRecord();
    if (isSave || WorkDB.Modified()) {
        CheckConfirmAndCompleteTeiln();
        isTeilnChecked_ = true;
    } else {
        TSpaltenCheck check(*this, *tvWorkGridDB);
        RejectEditOfZusatzChipTeam(check, WorkDB);
    }
    refused.dismiss();
}

// Ends editing if no value has changed, e.g. after the user has rejected a card number.
void TQVMldTeilnehmerForm::CancelUnchangedLaeufer() {
    if (!IsEditingDetail() || WorkDB.Modified()) return;
    for (const TDetailPanel* panel : DetailPanels()) {
        if (panel->IsGeaendert() || panel->IsNewRecord()) return;
    }
    for (int i = 0; i < TeilnStDB.FieldCount(); ++i) {
        const TField& field = TeilnStDB.Fields(i);
        if (field.FieldKind() == fkData && field.Value() != field.OldValue()) return;
    }
    TeilnStDB.Cancel();
}

// If the name was replaced by another runner's, enters that runner's ids and address.
void TQVMldTeilnehmerForm::ReplaceDataForNewRunner(const TPersonKey& former) {
    const int clubNr = WorkDB.FieldByName(Teiln::ClubNr).AsInteger();
    const std::optional<TPersonalData> found = formerRunners_.Find(TeilnStDB, clubNr);
    formerRunners_.RememberFormer(TeilnStDB, clubNr);
    if (!IsPersonReplaced(TeilnStDB, found.has_value()) || isFromArchiv_) return;
    // If the record had no name before, the user entered its ids and address for this new runner.
    // Keeps them, unless the club already has data of this runner (`found`).
    const bool hadNoName = TRunnerIdentity(former).HasNoName();
    if (hadNoName && !found) return;
    const TPersonalData personalData = found.value_or(TPersonalData());
    for (const auto& [name, id] : {std::pair(TeilnSt::DBIdNr, personalData.DBIdNr),
                                   {TeilnSt::IOFIdNr, personalData.IOFIdNr}}) {
        TField& field = TeilnStDB.FieldByName(name);
        if (field.IsNull() || field.Value() == field.OldValue()) field.SetValue(id);
    }
    if (!hadNoName || !personalData.Adresse.empty())
        spAdresse->ReplaceForNewRunner(personalData.Adresse);
}

// Stores the runner, his read card and his address in one transaction. If the runner has a second
// record, as an extra runner, updates it too.
void TQVMldTeilnehmerForm::StoreTeilnSt(const std::function<void()>& store) {
    const TPersonKey former = TPersonKey::BeforeEdit(TeilnStDB);
    const std::vector<TField*> idFields =
        TeilnStDB.FieldList(Keys(TeilnSt::DBIdNr, TeilnSt::IOFIdNr));
    // If storing fails, restores the former runner's ids, in case the former name is typed again.
    auto refused = qScopeGuard([&idFields, values = ValuesOf(idFields)] {
        Guarded([&] {
            for (std::size_t i = 0; i < idFields.size(); ++i) idFields[i]->SetValue(values[i]);
        });
    });
    if (TRunnerIdentity(former).Key != TRunnerIdentity(TeilnStDB).Key)
        ReplaceDataForNewRunner(former);
    TTableCursor runners(TeilnStDB), cards(ChipDB), addresses(AdressDB);
    TTableTransaction transaction({&runners, &cards, &addresses});
    ApplyChipRecordAction(chipRecordAction_, TeilnStDB, cards);
    QString karte;
    spAdresse->SaveInOpenTransaction(addresses, [&] {
        store();
        UpdateDuplicateRecord(former, TeilnStDB, &cards);
        const int leg = SplitLNr(TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger()).Leg;
        const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
        if (former.IsNobody())
            karte = MoveToPlaceWithMapIfNeeded(runners, runner, HasResult(WorkDB, leg));
        transaction.Commit();
    });
    refused.dismiss();
    if (!karte.isEmpty())
        ShowNonModalMeldung(this, FormCaption, RunnerAndTeamText(TeilnStDB) + ": " + MLText(karte));
}

void TQVMldTeilnehmerForm::RefreshDetailsAndPostMaster() {
    ChipReading.OrgChipNr = {};
    const int katNr = edited_.KatNr;
    TBaseWorkForm::RefreshDetailsAndPostMaster();
    if (edited_.KatNr != katNr) Abort(); // the team has other runners now
    if (PostPressed) return;             // the team is saved next, and writes the hint
    ShowTeamBezahltHint();
}

// --- Focus ---

void TQVMldTeilnehmerForm::SaveNewClubAndFocusLaeufer() {
    if (spClubDetails->IsNewRecord()) miPostClick(); // saves the new club first
    LeaveNewRecordIfEmpty();
    if (IsOnNewRecord() || BottomPanel->isHidden()) return;
    tvTeilnSt->FocusColumn(&tvTeilnSt->Column(TeilnSt::Name));
    FocusDetails();
}

// In the last column, Enter and Tab save the runner and move to the name of the next runner. After
// the last runner, they move to the grid of teams. Enter does the same in the card column, since
// the columns behind it are rarely used.
void TQVMldTeilnehmerForm::LaeuferKeyDown(const QKeyEvent& e, bool& handled) {
    const bool isTab = e.key() == Qt::Key_Tab;
    if (e.key() == Qt::Key_Backtab || (isTab && e.modifiers() == Qt::ShiftModifier)) {
        return BackTabToPreviousLaeufer(e, handled);
    }
    if ((e.modifiers() & ~Qt::KeypadModifier) || (!isTab && !IsEnter(e))) return;
    const std::vector<TZNGridColumn*> columns = tvTeilnSt->VisibleColumns();
    const TZNGridColumn* const focused = tvTeilnSt->FocusedColumn();
    const bool isCard = focused == &tvTeilnSt->Column(TeilnSt::ChipNr);
    if (columns.empty() || (focused != columns.back() && (isTab || !isCard))) return;
    // Lets Tab move to the runner's address.
    if (isTab && !Geaendert() && spAdresse->isVisible()) return;
    handled = true;
    if (e.isAutoRepeat()) return;
    const int next = tvTeilnSt->FocusedRow() + 1;
    if (next < tvTeilnSt->RowCount()) {
        return tvTeilnSt->FocusCell(next, &tvTeilnSt->Column(TeilnSt::Name));
    }
    if (Geaendert()) miPostClick();
    tvWorkGridDB->MarkFocusedRecordAsSeen();
    FocusWorkGrid();
}

// Shift+Tab in the first column moves to the last column of the previous runner.
void TQVMldTeilnehmerForm::BackTabToPreviousLaeufer(const QKeyEvent& e, bool& handled) {
    if (e.modifiers() != Qt::ShiftModifier || tvTeilnSt->FocusedRow() < 1) return;
    const std::vector<TZNGridColumn*> columns = tvTeilnSt->VisibleColumns();
    const auto first = std::ranges::find_if(columns, &TZNGridColumn::Focusing);
    if (first == columns.end() || tvTeilnSt->FocusedColumn() != *first) return;
    handled = true;
    if (e.isAutoRepeat()) return;
    tvTeilnSt->FocusCell(tvTeilnSt->FocusedRow() - 1, columns.back());
}

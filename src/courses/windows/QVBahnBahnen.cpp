#include "courses/windows/QVBahnBahnen.h"

#include "base/Abort.h"
#include "courses/rules/BahnChanges.h"
#include "courses/rules/BahnChecks.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/BahnKombi.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridEditors.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/work/SpaltenCheck.h"
#include "platform/system/System.h"

namespace {

constexpr int BahnenHelp = 3020;
constexpr int PostenHelp = 3010;
constexpr int FirstCodeNr = 31;
constexpr QColor OddTeilGround{255, 255, 221};

constexpr char PostenField[] = "Posten"; // calculated
constexpr int PostenFieldSize = 8 * (MaxTeilPosten + 1);

QString GetDefaultPostenBez(int codeNr) {
    return MLText("Posten") + ' ' + QString::number(codeNr);
}

// "[3] 31 32 45 "
QString GetPostenText(const QList<int>& posten) {
    QString text = QString("[%1] ").arg(posten.size());
    for (const int codeNr : posten) text += QString::number(codeNr) + ' ';
    return text;
}

} // namespace

// --- Controls ---

TQVBahnBahnenForm::TQVBahnBahnenForm(QWidget* owner)
    : TBahnWorkForm(owner, "QVBahnBahnenForm", "Bahnen", BahnenHelp, Bahnen::Table) {
    miBahnDuplizieren =
        AddMenuItem(mnWorkMenue, "miBahnDuplizieren", "Duplizieren", "Bahn duplizieren",
                    {ImageModul().imlWorkButtons, 9}, [this] { miBahnDuplizierenClick(); });
    mnWorkMenue->Items->insertWidget(mnWorkMenue->Items->indexOf(mpSuchen), miBahnDuplizieren);
    BuildBahnenView();
    BuildPostenView();
    BuildTeilePanel();
}

void TQVBahnBahnenForm::BuildBahnenView() {
    TZNGridView& view = *tvWorkGridDB;
    WorkGrid->Levels(0).Caption = "Bahnen";
    view.NoDataText = "Keine Bahnen gefunden";
    view.AddColumns({
        {Bahnen::BahnNr, "Nr", 60, cvShown, IntegerCells(4)},
        {Bahnen::Bez, "Bezeichnung", 240},
        {Bahnen::SimpleModus, "QV_SimpleMode", 110},
        {Bahnen::AnzVar, "Varianten", 80, cvShown, IntegerCells(3)},
        {Bahnen::AnzTb, "Teile", 60, cvShown, IntegerCells(3)},
        {Bahnen::AnzKombi, "Komb.", 70},
    });
    view.Column(Bahnen::BahnNr).SetSortOrder(soAscending);
    TZNGridColumn& kombis = view.Column(Bahnen::AnzKombi);
    kombis.Editing = false;
    kombis.OnGetDisplayText = [this, &view](TGridRecord row, QString& text) {
        const bool isEdited = WorkDB.State() != dsBrowse && row == view.FocusedRecord();
        text = isEdited ? QString()
                        : QString::number(RechneKombi(view.Value(row, Bahnen::AnzTb).toInt(),
                                                      view.Value(row, Bahnen::AnzVar).toInt()));
    };
    view.OnFocusedRecordChanged = [this] { ShowBahnTeile(); };
    WorkDB.AfterEdit = [this](TDataSet&) { isWarned_ = false; };
    WorkDB.OnStore = [this](const std::function<void()>& store) {
        StoreBahnAndTeile(store, WorkDB, RefBahnteilDB);
    };
}

void TQVBahnBahnenForm::BuildPostenView() {
    tvPosten = WorkGrid->AddView("tvPosten");
    TZNGridView& view = *tvPosten;
    WorkGrid->AddLevel("WorkGridLevelPosten", "Postens", &view);
    AttachTable(PosbesDB);
    AttachView(view);
    view.Options = tvWorkGridDB->Options;
    view.NoDataText = "Keine Posten gefunden";
    view.SetDataSet(&PosbesDB);
    view.AddColumns({
        {PosBes::CodeNr, "Nr", 60, cvShown, IntegerCells(4)},
        {PosBes::PBes, "Beschreibung", 260},
    });
    view.Column(PosBes::CodeNr).SetSortOrder(soAscending);
    PosbesSrc.OnDataChange = [this](TDataChange, TField* field) {
        if (field && field->FieldName() == PosBes::CodeNr) UpdateDefaultPostenBez(*field);
    };
}

void TQVBahnBahnenForm::BuildTeilePanel() {
    const int place = WorkPanel->Items->indexOf(WorkGrid);
    WorkPanel->Items->insertWidget(place, CreateDetailSplitter("BahnteilSplitter"), 1);
    BottomPanel->Items->setSpacing(0);
    auto* grid = AddControl<TZNGrid>(BottomPanel, "BahnteilGrid");
    BottomPanel->Items->setStretchFactor(grid, 1);
    BuildTeileView(*grid);

    auto* buttons = new QVBoxLayout;
    BottomPanel->Items->addLayout(buttons);
    const TZNImageList& images = ImageModul().imlWorkButtons;
    btn_BahnteilCopy = AddMenuItem(buttons, "btn_BahnteilCopy", {}, "Teilbahn kopieren",
                                   {images, 9}, [this] { btn_BahnteilCopyClick(); });
    btn_BahnTeilPaste = AddMenuItem(buttons, "btn_BahnTeilPaste", {}, "Teilbahn einfuegen",
                                    {images, 16}, [this] { btn_BahnTeilPasteClick(); });
    buttons->addStretch();

    BahnTeilDB.AddCalculatedField({PostenField, ftString, PostenFieldSize});
    BahnTeilDB.OnCalcFields = [](TDataSet& table) {
        table.FieldByName(PostenField).SetValue(GetPostenText(ReadQVBahnPostenFromDB(table)));
    };
    BahnTeilDB.BeforePost = [this](TDataSet&) { CheckBahnTeil(); };
    BahnTeilDB.AfterEdit = [this](TDataSet&) { EnableControls(); };
}

void TQVBahnBahnenForm::BuildTeileView(TZNGrid& grid) {
    tvBahnteil = grid.AddView("tvBahnteil");
    TZNGridView& view = *tvBahnteil;
    grid.AddLevel("BahnteilLevel", {}, &view);
    view.NoDataText = "Keine Teilbahnen gefunden";
    view.Options.AlwaysShowEditor = true;
    view.Options.ColumnSorting = false;
    view.Options.ColumnFiltering = false;
    AttachDetail(BahnTeilDB, view);
    view.AddColumns({
        {BahnTeil::TbNr, "Nr", 50},
        {BahnTeil::ImportVar, "Importiert", 90},
        {BahnTeil::BahnKm, "Laenge (km)", 85},
        {BahnTeil::BahnHm, "Steigung", 70, cvShown, IntegerCells(4)},
        {PostenField, "Postens", 520},
        {BahnTeil::Var, "", 40, cvInternal},
    });
    TZNGridColumn& nr = view.Column(BahnTeil::TbNr);
    nr.Editing = false;
    nr.OnGetDisplayText = [this, &view](TGridRecord row, QString& text) {
        text = GetTeilText(view.Value(row, BahnTeil::TbNr).toInt(),
                           view.Value(row, BahnTeil::Var).toString(), IsBahnStoredInSimpleModus());
    };
    auto& km = view.Column(BahnTeil::BahnKm).SetProperties<TGridCurrencyProperties>();
    km.Decimals = 3;
    km.MaxLength = 9;
    auto& posten = view.Column(PostenField).SetProperties<TGridButtonProperties>();
    posten.ButtonWidth = 15;
    posten.OnClick = [this] { EditPosten(); };
    view.OnDrawCell = [&view](QPainter&, TGridCell& cell) {
        if (cell.Record == TGridRecord::None || cell.Row == view.FocusedRow()) return;
        const bool isOdd = view.Value(cell.Record, BahnTeil::TbNr).toInt() % 2 == 1;
        cell.Background = isOdd ? OddTeilGround : QColor(Qt::white);
    };
}

// --- What is shown ---

void TQVBahnBahnenForm::AfterCreate() {
    BahnPostenForm = CreateForm<TOLBahnPostenForm>(this, aktPostenListe);
    HandleViewChange();
}

void TQVBahnBahnenForm::AfterVisible() {
    ShowBahnTeile();
}

void TQVBahnBahnenForm::RefreshData() {
    TBahnWorkForm::RefreshData();
    ShowBahnTeile();
}

void TQVBahnBahnenForm::RestoreOrgGridLayout() {
    TBahnWorkForm::RestoreOrgGridLayout();
    if (BottomPanel->isVisible()) RestoreOrgDetailLayout();
}

void TQVBahnBahnenForm::OptimizeWorkGrid() {
    TBahnWorkForm::OptimizeWorkGrid();
    if (BottomPanel->isVisible()) tvBahnteil->ApplyBestFit();
}

void TQVBahnBahnenForm::WorkGridFocusedViewChanged() {
    if (Creating) return;
    HandleViewChange();
    TBahnWorkForm::WorkGridFocusedViewChanged();
    FocusWorkGrid(); // a click on the tab has moved the focus there
}

void TQVBahnBahnenForm::HandleViewChange() {
    HelpContext = IsBahnenView() ? BahnenHelp : PostenHelp;
    txDeleteConfirm =
        MLText(IsBahnenView() ? "Bahn wirklich loeschen?" : "Posten wirklich loeschen?");
    ShowDefaultHint();
}

void TQVBahnBahnenForm::EnableOwnControls() {
    miBahnDuplizieren->setVisible(IsBahnenView());
    miBahnDuplizieren->setEnabled(!Geaendert());
    const bool wasHidden = BottomPanel->isHidden();
    UpdateDetailsVisibility();
    if (wasHidden && !BottomPanel->isHidden()) CopyIdNr.reset();
    btn_BahnTeilPaste->setEnabled(CopyIdNr && !IsEditingDetail());
}

void TQVBahnBahnenForm::ShowBahnTeile() {
    if (Creating || Closing) return;
    TryFilterAndRefreshDetails(BahnTeil::BahnNr, Bahnen::BahnNr);
    EnableOwnControls();
}

bool TQVBahnBahnenForm::IsBahnStoredInSimpleModus() const {
    if (!WorkDB.Active()) return false;
    const TField& simple = WorkDB.FieldByName(Bahnen::SimpleModus);
    return (WorkDB.State() == dsEdit ? simple.OldValue() : simple.Value()).toBool();
}

int TQVBahnBahnenForm::BahnNr() const {
    return WorkDB.FieldByName(Bahnen::BahnNr).AsInteger();
}

// --- Courses and controls ---

void TQVBahnBahnenForm::BeforeInsert() {
    if (!IsBahnenView()) {
        neuNr = GetNextIdNr(PosbesDB, {}, FirstCodeNr);
        return;
    }
    neuNr = GetNextIdNr(WorkDB, {}, 1);
    neuAnzTb = WorkDB.IsEmpty() ? QVariant() : WorkDB.FieldByName(Bahnen::AnzTb).Value();
    neuAnzVar = WorkDB.IsEmpty() ? QVariant() : WorkDB.FieldByName(Bahnen::AnzVar).Value();
}

void TQVBahnBahnenForm::InitNewRecord() {
    if (IsBahnenView()) {
        InitBahnenRec(WorkDB);
        WorkDB.FieldByName(Bahnen::BahnNr).SetValue(neuNr);
        WorkDB.FieldByName(Bahnen::Bez).SetValue(GetDefaultBahnBez(neuNr));
        WorkDB.FieldByName(Bahnen::AnzTb).SetValue(neuAnzTb);
        WorkDB.FieldByName(Bahnen::AnzVar).SetValue(neuAnzVar);
    } else {
        InitPosbesRec(PosbesDB);
        PosbesDB.FieldByName(PosBes::CodeNr).SetValue(neuNr);
        PosbesDB.FieldByName(PosBes::PBes).SetValue(GetDefaultPostenBez(neuNr));
    }
}

void TQVBahnBahnenForm::UpdateDefaultPostenBez(const TField& codeNr) {
    TField& name = PosbesDB.FieldByName(PosBes::PBes);
    if (PosbesDB.State() != dsInsert || codeNr.IsNull()) return;
    if (name.AsString() != GetDefaultPostenBez(neuNr)) return;
    neuNr = codeNr.AsInteger();
    name.SetValue(GetDefaultPostenBez(neuNr));
}

void TQVBahnBahnenForm::ValidateRecord() {
    TSpaltenCheck check(*this, *WorkGrid->ActiveView());
    if (!IsBahnenView()) return CheckPosten(check, PosbesDB, RefBahnenDB, RefBahnteilDB);
    CheckAndCompleteBahn(check, WorkDB, KatDB);
    ConfirmTeilLoss(check, WorkDB, *AktWK());
    const bool isWarning = WorkDB.State() == dsEdit && !isWarned_ && NeedsChipRecheck(WorkDB);
    if (isWarning) WarnIfChipsRead(MessageBoxOwner());
}

void TQVBahnBahnenForm::WorkDBAfterPost(TDataSet& table) {
    TBahnWorkForm::WorkDBAfterPost(table);
    ShowBahnTeile();
}

void TQVBahnBahnenForm::BeforeDelete() {
    TSpaltenCheck check(*this, *WorkGrid->ActiveView());
    if (IsBahnenView()) return CheckDeleteBahn(check, BahnNr(), KatDB);
    CheckDeletePosten(check, PosbesDB.FieldByName(PosBes::CodeNr).AsInteger(), RefBahnenDB,
                      RefBahnteilDB);
}

QString TQVBahnBahnenForm::VerlusteIfDeleted() const {
    if (!IsBahnenView()) return {};
    return PostenlistenVerluste(
               *AktWK(), [nr = BahnNr()](int bahnNr, int, const QString&) { return bahnNr == nr; })
        .Text();
}

// Unlike the base class, also deletes the parts of a course.
void TQVBahnBahnenForm::DeleteFocusedRecord() {
    if (!IsBahnenView()) return TBahnWorkForm::DeleteFocusedRecord();
    if (WorkDB.IsEmpty()) return;
    ConfirmDeletionOrAbort(WorkDB);
    RunOrAbort([this] { DeleteBahn(BahnNr(), WorkDB, RefBahnteilDB); });
    CopyIdNr.reset();
    WorkDB.Refresh();
    ShowBahnTeile();
}

void TQVBahnBahnenForm::miBahnDuplizierenClick() {
    FocusWorkGrid();
    if (WorkDB.IsEmpty()) return;
    RunOrAbort([this] {
        const int copy = DuplicateBahn(BahnNr(), WorkDB, RefBahnteilDB);
        WorkDB.Refresh();
        WorkDB.Locate(Bahnen::BahnNr, copy);
    });
}

// --- Parts ---

QWidget* TQVBahnBahnenForm::MessageBoxOwner() {
    return BahnPostenForm->isVisible() ? static_cast<QWidget*>(BahnPostenForm) : this;
}

void TQVBahnBahnenForm::CheckBahnTeil() {
    const QScopedValueRollback wanted(PostPressed, true);
    WorkDB.UpdateRecord(); // includes text that is still in the cell editor
    ClearFehler();
    TSpaltenCheck check(*this, *tvBahnteil);
    // The length may be missing while the dialog of controls is open: users enter it afterwards.
    if (!BahnPostenForm->isVisible()) check.CheckEingabe(BahnTeilDB, BahnTeil::BahnKm);
    CheckFehler();
    if (NeedsChipRecheck(BahnTeilDB)) {
        const QString karten = WrongMapsQuestion(BahnTeilDB, *AktWK());
        if (!karten.isEmpty() && !FrageNein(MessageBoxOwner(), windowTitle(), karten)) Abort();
        if (!std::exchange(isWarned_, true)) WarnIfChipsRead(MessageBoxOwner());
    }
}

void TQVBahnBahnenForm::EditPosten() {
    if (!BahnTeilDB.Active() || BahnTeilDB.IsEmpty()) return;
    if (!IsEditingDetail()) BahnTeilDB.Refresh(); // another PC may have changed the list
    AbortOnceIfRecordReplaced(BahnTeilDB);
    BahnPostenForm->Bahntext = WorkDB.FieldByName(Bahnen::Bez).AsString() + "   " +
                               GetTeilText(BahnTeilDB, IsBahnStoredInSimpleModus());
    shownPosten_ = aktPostenListe = ReadQVBahnPostenFromDB(BahnTeilDB);
    BahnPostenForm->ShowModal();
    activateWindow();
    const bool lacksLength =
        BahnTeilDB.Active() && BahnTeilDB.FieldByName(BahnTeil::BahnKm).IsNull();
    if (lacksLength) tvBahnteil->FocusColumn(&tvBahnteil->Column(BahnTeil::BahnKm));
    FocusDetails(); // in the upper grid, typing would change the course's number
}

void TQVBahnBahnenForm::HandleMessage(TZNMessage& message) {
    TBahnWorkForm::HandleMessage(message);
    if (auto* posten = message.As<TPostenListeMsg>()) StorePostenOrAbort(*posten);
}

// Stores the part's new list of controls. If the part can't be saved, it stays in edit mode with
// the new list.
void TQVBahnBahnenForm::StorePostenOrAbort(TPostenListeMsg& message) {
    // If another PC has changed the controls, this function aborts, and the dialog shows the
    // changed controls.
    auto showStoredPosten = qScopeGuard([this] {
        const QList<int> posten = ReadQVBahnPostenFromDB(BahnTeilDB);
        if (std::exchange(shownPosten_, posten) != posten) aktPostenListe = posten;
    });
    EditRecordOrAbort(BahnTeilDB); // doesn't notice if another PC has changed the controls
    if (ReadQVBahnPostenFromDB(BahnTeilDB) != shownPosten_) {
        BahnTeilDB.Cancel();
        ShowRecordChangedAbort(MessageBoxOwner(), FocusedRecordText(BahnTeilDB));
    }
    showStoredPosten.dismiss();
    SetQVBahnPosten(BahnTeilDB, aktPostenListe);
    shownPosten_ = aktPostenListe;
    message.IsAccepted = true;
    BahnTeilDB.Post();
}

void TQVBahnBahnenForm::btn_BahnteilCopyClick() {
    if (BahnTeilDB.IsEmpty()) return;
    CopyIdNr = BahnTeilDB.FieldByName(BahnTeil::IdNr).AsInteger();
    EnableOwnControls();
    FocusDetails();
}

void TQVBahnBahnenForm::btn_BahnTeilPasteClick() {
    FocusDetails();
    RefBahnteilDB.Refresh();
    if (!CopyIdNr || BahnTeilDB.IsEmpty() || !RefBahnteilDB.Locate(BahnTeil::IdNr, *CopyIdNr)) {
        return SystemBeep();
    }
    EditRecordOrAbort(BahnTeilDB);
    CopyBahnTeilValues(RefBahnteilDB, BahnTeilDB);
}

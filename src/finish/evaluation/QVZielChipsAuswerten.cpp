#include "finish/evaluation/QVZielChipsAuswerten.h"

#include "base/Abort.h"
#include "data/race/RaceReader.h"
#include "data/schema/FieldNames.h"
#include "finish/ZielImages.h"
#include "framework/controls/forms/AllgemeinForms.h"

static constexpr QSize FirstSize{1300, 660};
static constexpr int PunchesWidth = 310;
static constexpr int CodeKontrolle = 5070005, PostenWerten = 5070006;
static constexpr int SaveImage = 3; // of imlWorkButtons

TQVZielChipsAuswertenForm::TQVZielChipsAuswertenForm(QWidget* owner)
    : TBaseWorkForm(owner, "QVZielChipsAuswertenForm") {
    namespace Col = CardColumn;
    setWindowTitle("Chips auswerten");
    tvWorkGridDB->SetDataSet(nullptr);
    SetUpCardGrid(*tvWorkGridDB, {Col::StartNr, Col::LNr, Col::Name, Col::Vorname, Col::Staffel,
                                  Col::Kat, Col::ChipNr, Col::Ziel, Col::NCKen, Col::Missing,
                                  Col::LeseZeit, Col::ManuellZeit});
    tvWorkGridDB->NoDataText = "Keine Chips eingelesen";
    tvWorkGridDB->Column(Col::StartNr).SetSortOrder(soAscending);
    tvWorkGridDB->OnFocusedRecordChanged = [this] { HandleFocusedCardChange(); };
    NameCol = &tvWorkGridDB->Column(Col::Name);
    VornameCol = &tvWorkGridDB->Column(Col::Vorname);

    Punches = Named("Punches", new TPunchPanel);
    Punches->OnChange = [this] { SetGeaendert(true); };
    AttachView(*Punches->tvStempel);
    auto* const splitter = Named("StempelSplitter", new TZNSplitter(Qt::Horizontal));
    WorkPanel->Items->insertWidget(WorkPanel->Items->indexOf(WorkGrid), splitter, 1);
    splitter->addWidget(WorkGrid);
    splitter->addWidget(Punches);
    splitter->setStretchFactor(0, 1);
    splitter->setSizes({FirstSize.width() - PunchesWidth, PunchesWidth});

    for (const auto& [item, text] :
         {std::pair(miInsert, "Stempel einfuegen"), {miDelete, "Einen Stempel loeschen"}}) {
        item->setText(text);
        item->setToolTip(text);
    }
    miStempelWerten =
        AddMenuItem(mnWorkMenue, "miStempelWerten", "Stempel werten",
                    "Diesen fehlenden Posten ohne Zeit werten",
                    {ImageModul().imlWorkButtons, SaveImage}, [this] { Punches->CreditPunch(); });
    miCodeKontrolle = AddMenuItem(mnWorkMenue, "miCodeKontrolle", "Code-Kontrolle",
                                  "Alle Chips erneut pruefen", ZielImage(TZielImage::Refresh),
                                  [] { SendMsg(MainForm(), TOpenReportMsg(CodeKontrolle)); });
    miPostenWerten =
        AddMenuItem(mnWorkMenue, "miPostenWerten", "Posten werten",
                    "Einen Posten fuer alle Laeufer werten", ZielImage(TZielImage::Duplicate),
                    [] { SendMsg(MainForm(), TOpenReportMsg(PostenWerten)); });
    resize(FirstSize);
}

void TQVZielChipsAuswertenForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = 5030;
    gb_NameLayout->hide();
    gb_ZeitFormat->show();
}

void TQVZielChipsAuswertenForm::AfterVisible() {
    TBaseWorkForm::AfterVisible();
    RefreshData();
    FocusWorkGrid();
}

// --- The cards ---

void TQVZielChipsAuswertenForm::HandleMessage(TZNMessage& message) {
    TBaseWorkForm::HandleMessage(message);
    if (message.As<TCheckUpdateMsg>()) CheckupdateForm();
}

void TQVZielChipsAuswertenForm::CheckupdateForm() {
    if (!Closing) RefreshData();
}

void TQVZielChipsAuswertenForm::RefreshData() {
    if (Geaendert()) return;
    const TWaitCursor wait;
    Guarded([this] { shownSettings_.MarkAsShown(); });
    UpdateZeitColumn();
    std::vector<TCardRow> rows;
    if (!tables_.RunShowingErrors([&](TCardTables& db) { rows = ReadRunnersAndCards(db); })) return;
    {
        const QScopedValueRollback filling(isFilling_, true);
        FillCardGrid(*tvWorkGridDB, rows, [](const TCardRow& row) { return row.ChipNr > 0; });
    }
    TryShowFocusedCard();
}

void TQVZielChipsAuswertenForm::HandleFocusedCardChange() {
    if (isFilling_) return;
    if (!Geaendert()) return ShowFocusedCard();
    if (tvWorkGridDB->FocusedRecord() == edited_) return;
    tvWorkGridDB->FocusRecord(edited_);
    CheckGeaendert();
}

void TQVZielChipsAuswertenForm::ShowFocusedCard() {
    if (!TryShowFocusedCard()) RefreshData();
}

// Returns false if the focused card's runner was deleted or moved to another record.
bool TQVZielChipsAuswertenForm::TryShowFocusedCard() {
    bool isThere = true;
    std::optional<TChipSatz> card;
    TWKZeit ziel;
    QString mergeText;
    if (std::optional<TListedCard> focused = FocusedCard(*tvWorkGridDB)) {
        tables_.RunShowingErrors([&](TCardTables& db) {
            const int listed = focused->IdNr;
            isThere = LocateCardRunner(db, *focused) && focused->IdNr == listed;
            if (!isThere || !(card = db.LocateAndLoadCard(listed))) return;
            ziel = ReadLauf(db.TeilnSt, db.Teiln, db.Kat).Ziel.ToWKZeit(SSMMSS);
            mergeText = db.TeilnSt.FieldByName(TeilnSt::MergeText).AsString().simplified();
        });
    }
    Punches->Show(card, ziel);
    WriteHint(mergeText);
    EnableControls();
    // Updates the row last, because a filter may hide it then.
    if (card) UpdateFocusedCard(*tvWorkGridDB, *card, ziel);
    return isThere;
}

void TQVZielChipsAuswertenForm::UpdateZeitColumn() {
    SetZeitColumnFormat(&tvWorkGridDB->Column(CardColumn::Ziel));
    SetZeitColumnFormat(&Punches->tvStempel->Column(PunchColumn::Zeit));
    Punches->SetZielFormat(TWKZeit().Init(Zeit::Keine, fld_ZeitFormat->WKZeitFormat(),
                                          AktWK()->NullZeit, fld_ZeitAbs->WKZeitAbs()));
}

// --- Corrections ---

void TQVZielChipsAuswertenForm::SetGeaendert(bool geaendert) {
    if (geaendert == Geaendert()) return;
    edited_ = geaendert ? tvWorkGridDB->FocusedRecord() : TGridRecord::None;
    TBaseWorkForm::SetGeaendert(geaendert);
    EnableControls();
}

void TQVZielChipsAuswertenForm::EnableOwnControls() {
    for (TZNMenuItem* item : {miInsert, miDelete, miStempelWerten}) {
        item->setEnabled(Punches->Card().has_value());
    }
    for (TZNMenuItem* item : {miCodeKontrolle, miPostenWerten}) item->setEnabled(!Geaendert());
}

// The Insert and Delete keys change punches, not cards.
void TQVZielChipsAuswertenForm::tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) {
    const Qt::KeyboardModifiers modifiers = e->modifiers() & ~Qt::KeypadModifier;
    const bool inserts = e->key() == Qt::Key_Insert && modifiers == Qt::NoModifier;
    const bool deletes = e->key() == Qt::Key_Delete && modifiers == Qt::ControlModifier;
    if (!inserts && !deletes) return TBaseWorkForm::tvWorkGridDBEditKeyDown(e, handled);
    handled = true;
    if (!e->isAutoRepeat()) inserts ? miInsertClick() : miDeleteClick();
}

// With changed settings, the typed times may have another meaning.
void TQVZielChipsAuswertenForm::DiscardAndAbortIfSettingsChanged() {
    shownSettings_.AbortIfOutdated(this, [this] {
        SetGeaendert(false);
        RefreshData();
    });
}

void TQVZielChipsAuswertenForm::PostRecord() {
    if (!Geaendert() || !Punches->tvStempel->CommitAndCloseEditor()) return;
    ClearFehler();
    CheckControls();
    if (TZNGridColumn* column = Punches->FocusIncompletePunch())
        SetSpalteFehler(*column, "Eingabe fehlt");
    CheckFehler();
    const int former = Punches->Card().value().IdNr;
    int runner = former;
    bool isStored = false;
    const auto correct = [&](TCardTables& db) {
        TCardTables::TTransaction transaction(db);
        AktWK()->ReadWKCfgOrThrow();
        if (!shownSettings_.IsCurrent()) return;
        runner = CorrectCardAndGetRunnerIdNr(db, Punches->Card().value(), Punches->Correction());
        transaction.Commit();
        isStored = true;
    };
    while (!isStored) {
        DiscardAndAbortIfSettingsChanged();
        if (!tables_.RunShowingErrors(correct)) Abort();
    }
    SetGeaendert(false);
    // If the correction changes who counts for the team on this leg, two runners exchange their
    // records. So all rows are read again.
    runner == former ? ShowFocusedCard() : RefreshData();
}

void TQVZielChipsAuswertenForm::CancelRecord() {
    SetGeaendert(false);
    ShowFocusedCard();
}

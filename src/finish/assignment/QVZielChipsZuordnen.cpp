#include "finish/assignment/QVZielChipsZuordnen.h"

#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "finish/ZielImages.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/MeasuredTime.h"
#include "finish/cards/SwappedRuns.h"
#include "finish/readout/CardLines.h"
#include "finish/timing/log/FinishLog.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"
#include "reports/window/WithoutLabels.h"

namespace Col = CardColumn;

static constexpr QSize FirstSize{1250, 700};
static constexpr int ReserveWidth = 400;
static constexpr int SearchWidth = 140, LabelGap = 6;
static constexpr int ListsStretch = 3; // stretch factor; the protocol has 1
static constexpr int SaveImage = 3;    // of imlWorkButtons

TQVZielChipsZuordnenForm::TQVZielChipsZuordnenForm(QWidget* owner)
    : TLogForm(owner, "QVZielChipsZuordnenForm",
               {.Title = "Chips zuordnen", .ReportId = 5020001, .Help = 5020, .Size = FirstSize}) {
    HideLabels(*this);
    auto* const lists = Named("Lists", new TZNMenuPanel(Qt::Vertical));
    WorkPanel->Items->insertWidget(0, lists, ListsStretch);
    BuildMenu(AddControl<TZNMenuBar>(lists, "mnZuordnen")->Items);
    auto* const splitter = Named("ListSplitter", new TZNSplitter(Qt::Horizontal));
    lists->Items->addWidget(splitter, 1);
    tvReserve = AddCardGrid(splitter, "tvReserve", "Chips auf Reserveplaetzen",
                            {Col::StartNr, Col::ChipNr, Col::Ziel, Col::Punches, Col::LeseZeit});
    tvLaeufer = AddCardGrid(splitter, "tvLaeufer", "Laeufer",
                            {Col::StartNr, Col::LNr, Col::Name, Col::Vorname, Col::Staffel,
                             Col::EnteredChipNr, Col::ChipNr, Col::Ziel, Col::NCKen, Col::Missing});
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({ReserveWidth, FirstSize.width() - ReserveWidth});
    fld_Passt = AddControl<TZNTextPanel>(lists, "fld_Passt");
    fld_Passt->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

void TQVZielChipsZuordnenForm::BuildMenu(QBoxLayout* to) {
    miZuordnen = AddMenuItem(to, "miZuordnen", "Zuordnen", "Der Laeufer erhaelt den Chip links",
                             {ImageModul().imlWorkButtons, SaveImage},
                             [this] { ConfirmAndRun({}, AssignCard); });
    miTauschen = AddMenuItem(to, "miTauschen", "Tauschen",
                             "Der Laeufer erhaelt den Chip links anstelle des seinen",
                             ZielImage(TZielImage::SwapUp), [this] { SwapOrReplaceCard(); });
    miMischen = AddMenuItem(
        to, "miMischen", "Mischen", "Der Chip links ergaenzt die fehlenden Stempel des Laeufers",
        ZielImage(TZielImage::Duplicate), [this] {
            ConfirmAndRun("Diese Aktion kann nur manuell rueckgaengig gemacht werden!", MergeCards);
        });
    miLoesen = AddMenuItem(
        to, "miLoesen", "Wegnehmen", "Der Chip gehoert nicht diesem Laeufer",
        ZielImage(TZielImage::Cancel), [this] {
            ConfirmAndRun(
                "Sein bisheriger Chip kommt auf einen Reserveplatz, und dessen "
                "Nummer wird beim Laeufer geloescht.",
                [](auto& db, const auto&, const auto& runner) { return UnassignCard(db, runner); });
        });
    to->addStretch(1);
    to->addWidget(new TZNLabel("Suchen"), 0, Qt::AlignVCenter);
    to->addSpacing(LabelGap);
    fld_Suchen = Named("fld_Suchen", new TZNTextEdit);
    fld_Suchen->setToolTip("Startnummer oder Nachname");
    fld_Suchen->setFixedWidth(SearchWidth);
    fld_Suchen->OnChange = [this] { FocusSearchedRunner(); };
    to->addWidget(fld_Suchen, 0, Qt::AlignVCenter);
}

TZNGridView* TQVZielChipsZuordnenForm::AddCardGrid(QSplitter* to, const char* name,
                                                   const QString& caption,
                                                   const QStringList& columns) {
    auto* const panel = new TZNMenuPanel(Qt::Vertical);
    to->addWidget(panel);
    auto* const header = new TZNHeaderPanel;
    header->SetCaption(caption);
    panel->Items->addWidget(header);
    auto* const grid = new TZNGrid;
    panel->Items->addWidget(grid, 1);
    TZNGridView* const view = grid->AddView(name);
    grid->AddLevel(QByteArray(name) + "Level", {}, view);
    SetUpCardGrid(*view, columns);
    view->OnFocusedRecordChanged = [this] { HandleFocusedCardChange(); };
    return view;
}

void TQVZielChipsZuordnenForm::FreeObjects() {
    tables_.Close();
    TLogForm::FreeObjects();
}

// --- The lists ---

void TQVZielChipsZuordnenForm::RefreshReport() {
    TLogForm::RefreshReport();
    RefreshLists();
}

void TQVZielChipsZuordnenForm::ApplyZeitFormat() {
    for (TZNGridView* view : {tvReserve, tvLaeufer}) SetZeitColumnFormat(&view->Column(Col::Ziel));
}

void TQVZielChipsZuordnenForm::RefreshLists() {
    std::vector<TCardRow> rows;
    if (tables_.RunShowingErrors([&](TCardTables& db) { rows = ReadRunnersAndCards(db); })) {
        const QScopedValueRollback filling(isFilling_, true);
        FillCardGrid(*tvReserve, rows, [](auto& row) { return row.IsReserve && row.ChipNr > 0; });
        FillCardGrid(*tvLaeufer, rows, [](auto& row) { return !row.IsReserve; });
    }
    HandleFocusedCardChange();
}

void TQVZielChipsZuordnenForm::FocusSearchedRunner() {
    const QString text = fld_Suchen->text().trimmed();
    if (text.isEmpty()) return;
    const TZNGridColumn& column = tvLaeufer->Column(text[0].isDigit() ? Col::StartNr : Col::Name);
    if (tvLaeufer->FocusRowByText(column, text, true)) return;
    SystemBeep();
    fld_Suchen->ShowFehler(MLText("Ungueltige Eingabe"));
}

void TQVZielChipsZuordnenForm::HandleFocusedCardChange() {
    if (isFilling_ || Creating) return;
    const std::optional<TListedCard> reserve = FocusedCard(*tvReserve),
                                     runner = FocusedCard(*tvLaeufer);
    const bool hasCard = runner && runner->ChipNr > 0;
    miZuordnen->setEnabled(reserve && runner && !hasCard);
    swapPartner_.reset();
    if (hasCard)
        tables_.RunShowingErrors(
            [&](TCardTables& db) { swapPartner_ = FindSwapPartner(db, *runner); });
    miTauschen->setEnabled((reserve && hasCard) || swapPartner_);
    miMischen->setEnabled(reserve && hasCard);
    miLoesen->setEnabled(hasCard);
    fld_Passt->SetCaption({});
    fld_Passt->SetFill(Qt::transparent);
    if (swapPartner_) {
        fld_Passt->SetFill(ZeitnahmeColor::Warning);
        fld_Passt->SetCaption(MLText("Andere Reihenfolge oder vertauschte Chips. \"Tauschen\" gibt "
                                     "ihm den Chip von:") +
                              ' ' + SwapPartnerText());
    } else if (reserve && runner) {
        ShowCourseFit(*reserve, *runner);
    }
}

QString TQVZielChipsZuordnenForm::SwapPartnerText() {
    QString text;
    tables_.RunShowingErrors([&](TCardTables& db) {
        if (swapPartner_ && LocateCardRunner(db, *swapPartner_)) text = RunnerText(db, Formats());
    });
    return text;
}

void TQVZielChipsZuordnenForm::ShowCourseFit(TListedCard reserve, TListedCard runner) {
    tables_.RunShowingErrors([&](TCardTables& db) {
        std::optional<TChipSatz> card = db.LocateAndLoadCard(reserve.IdNr);
        if (!card || !LocateCardRunner(db, runner)) return;
        db.Check(*card);
        if (HasOnlyOldPunches(db.WK, *card)) {
            fld_Passt->SetFill(ZeitnahmeColor::Bad);
            return fld_Passt->SetCaption(MLText("Alle Stempel sind von einem frueheren Tag"));
        }
        if (card->Sollposten.isEmpty()) {
            return fld_Passt->SetCaption(db.HasNoCourses() ? QString() : MLText("Keine Bahn"));
        }
        fld_Passt->SetFill(card->IsFehlstempel ? ZeitnahmeColor::Bad : ZeitnahmeColor::Good);
        fld_Passt->SetCaption(card->IsFehlstempel
                                  ? MLText("Dem Chip links fehlen auf dieser Bahn:") + ' ' +
                                        PostenText(card->GetMissingPosten())
                                  : MLText("Der Chip passt zur Bahn dieses Laeufers."));
    });
}

// --- The commands ---

void TQVZielChipsZuordnenForm::SwapOrReplaceCard() {
    if (!swapPartner_)
        return ConfirmAndRun("Sein bisheriger Chip kommt auf einen Reserveplatz.", AssignCard);
    const TListedCard mate = *swapPartner_;
    ConfirmAndRun(
        MLText("Tauscht den Chip mit:") + ' ' + SwapPartnerText() + '\n' +
            MLText("Liefen sie in anderer Reihenfolge, tauschen Sie danach auch ihre Namen, in "
                   "\"Meldungen\" mit den Pfeilen."),
        [this, mate](TCardTables& db, TListedCard, TListedCard runner) {
            const auto [earlier, later] = SwapCards(db, runner, mate);
            const int laterLeg = GetTeilnStLNr(db.TeilnSt);
            db.LocateOrThrow(earlier.IdNr);
            Guarded([&] {
                TFinishLog::UpdateAfterStartOrCardChanges();
                TFinishLog::SortTimesOfLegs(db.Teiln.FieldByName(Teiln::StartNr).AsInteger(),
                                            GetTeilnStLNr(db.TeilnSt), laterLeg);
            });
            db.Refresh();
            WriteCardLines(ReportWriter, earlier, db, Formats());
            return later;
        });
}

void TQVZielChipsZuordnenForm::ConfirmAndRun(const QString& question, const TCommand& command) {
    const std::optional<TListedCard> reserve = FocusedCard(*tvReserve),
                                     runner = FocusedCard(*tvLaeufer);
    if (!runner) return;
    const QString name = tvLaeufer->FocusedValue(Col::Vorname).toString() + ' ' +
                         tvLaeufer->FocusedValue(Col::Name).toString();
    if (!question.isEmpty() && !FrageIstOK(this, name.trimmed(), question)) return;
    tables_.RunShowingErrors([&](TCardTables& db) {
        const TStoredCard stored = command(db, reserve.value_or(TListedCard{}), *runner);
        db.Refresh();
        AssignMeasuredTime(db, stored);
        WriteCardLines(ReportWriter, stored, db, Formats());
    });
    Guarded(TFinishLog::UpdateAfterStartOrCardChanges);
    fld_Suchen->setText({}); // so that the next number isn't appended to this one
    ScrollToNewestLine();
    RefreshLists();
    SendMsg(MainForm(), TCheckUpdateMsg());
}

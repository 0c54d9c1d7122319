#include "finish/assignment/QVZielChipsZuordnen.h"

#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "finish/ZielImages.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/SwappedRuns.h"
#include "finish/cards/TakenTime.h"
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
static constexpr int ListsStretch = 3; // against 1 of the protocol
static constexpr int SaveImage = 3;    // of imlWorkButtons

TQVZielChipsZuordnenForm::TQVZielChipsZuordnenForm(QWidget* owner)
    : TLogForm(owner, "QVZielChipsZuordnenForm",
               {.Title = "Chips zuordnen", .ReportId = 5020001, .Help = 5020, .Size = FirstSize}) {
    HideLabels(*this);
    auto* const lists = Named("Lists", new TZNMenuPanel(Qt::Vertical));
    WorkPanel->Items->insertWidget(0, lists, ListsStretch);
    BuildCommands(AddControl<TZNMenuBar>(lists, "mnZuordnen")->Items);
    auto* const splitter = Named("ListSplitter", new TZNSplitter(Qt::Horizontal));
    lists->Items->addWidget(splitter, 1);
    tvReserve = AddList(splitter, "tvReserve", "Chips auf Reserveplaetzen",
                        {Col::StartNr, Col::ChipNr, Col::Ziel, Col::Punches, Col::LeseZeit});
    tvLaeufer = AddList(splitter, "tvLaeufer", "Laeufer",
                        {Col::StartNr, Col::LNr, Col::Name, Col::Vorname, Col::Staffel,
                         Col::EnteredChipNr, Col::ChipNr, Col::Ziel, Col::NCKen, Col::Missing});
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({ReserveWidth, FirstSize.width() - ReserveWidth});
    fld_Passt = AddControl<TZNTextPanel>(lists, "fld_Passt");
    fld_Passt->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

void TQVZielChipsZuordnenForm::BuildCommands(QBoxLayout* to) {
    miZuordnen =
        AddMenuItem(to, "miZuordnen", "Zuordnen", "Der Laeufer erhaelt den Chip links",
                    {ImageModul().imlWorkButtons, SaveImage}, [this] { Run({}, AssignCard); });
    miTauschen = AddMenuItem(to, "miTauschen", "Tauschen",
                             "Der Laeufer erhaelt den Chip links anstelle des seinen",
                             ZielImage(TZielImage::SwapUp), [this] { Exchange(); });
    miMischen = AddMenuItem(
        to, "miMischen", "Mischen", "Der Chip links ergaenzt die fehlenden Stempel des Laeufers",
        ZielImage(TZielImage::Duplicate),
        [this] { Run("Diese Aktion kann nur manuell rueckgaengig gemacht werden!", MergeCards); });
    miLoesen = AddMenuItem(
        to, "miLoesen", "Wegnehmen", "Der Chip gehoert nicht diesem Laeufer",
        ZielImage(TZielImage::Cancel), [this] {
            Run("Sein bisheriger Chip kommt auf einen Reserveplatz, und dessen "
                "Nummer wird beim Laeufer geloescht.",
                [](auto& db, const auto&, const auto& runner) { return UnassignCard(db, runner); });
        });
    to->addStretch(1);
    to->addWidget(new TZNLabel("Suchen"), 0, Qt::AlignVCenter);
    to->addSpacing(LabelGap);
    fld_Suchen = Named("fld_Suchen", new TZNTextEdit);
    fld_Suchen->setToolTip("Startnummer oder Nachname");
    fld_Suchen->setFixedWidth(SearchWidth);
    fld_Suchen->OnChange = [this] { Search(); };
    to->addWidget(fld_Suchen, 0, Qt::AlignVCenter);
}

TZNGridView* TQVZielChipsZuordnenForm::AddList(QSplitter* to, const char* name,
                                               const QString& caption, const QStringList& columns) {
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
    view->OnFocusedRecordChanged = [this] { ChoiceChanged(); };
    return view;
}

void TQVZielChipsZuordnenForm::FreeObjects() {
    tables_.Close();
    TLogForm::FreeObjects();
}

// --- The lists ---

void TQVZielChipsZuordnenForm::RefreshReport() {
    TLogForm::RefreshReport();
    Fill();
}

void TQVZielChipsZuordnenForm::ApplyZeitFormat() {
    for (TZNGridView* view : {tvReserve, tvLaeufer}) SetZeitColumnFormat(&view->Column(Col::Ziel));
}

void TQVZielChipsZuordnenForm::Fill() {
    std::vector<TCardRow> rows;
    if (tables_.Run([&](TCardTables& db) { rows = ReadCardList(db); })) {
        const QScopedValueRollback filling(isFilling_, true);
        FillCardGrid(*tvReserve, rows, [](auto& row) { return row.IsReserve && row.ChipNr > 0; });
        FillCardGrid(*tvLaeufer, rows, [](auto& row) { return !row.IsReserve; });
    }
    ChoiceChanged();
}

void TQVZielChipsZuordnenForm::Search() {
    const QString text = fld_Suchen->text().trimmed();
    if (text.isEmpty()) return;
    const TZNGridColumn& column = tvLaeufer->Column(text[0].isDigit() ? Col::StartNr : Col::Name);
    if (tvLaeufer->LocateText(column, text, true)) return;
    SystemBeep();
    fld_Suchen->ShowFehler(MLText("Ungueltige Eingabe")); // the runner before has the focus still
}

void TQVZielChipsZuordnenForm::ChoiceChanged() {
    if (isFilling_ || Creating) return;
    const std::optional<TSeenCard> reserve = FocusedCard(*tvReserve),
                                   runner = FocusedCard(*tvLaeufer);
    const bool hasCard = runner && runner->ChipNr > 0;
    miZuordnen->setEnabled(reserve && runner && !hasCard);
    mate_.reset();
    if (hasCard) tables_.Run([&](TCardTables& db) { mate_ = FindChangedLegs(db, *runner); });
    miTauschen->setEnabled((reserve && hasCard) || mate_);
    miMischen->setEnabled(reserve && hasCard);
    miLoesen->setEnabled(hasCard);
    fld_Passt->SetCaption({});
    fld_Passt->SetFill(Qt::transparent);
    if (mate_) {
        fld_Passt->SetFill(ZeitnahmeColor::Warning);
        fld_Passt->SetCaption(MLText("Andere Reihenfolge oder vertauschte Chips. \"Tauschen\" gibt "
                                     "ihm den Chip von:") +
                              ' ' + MateText());
    } else if (reserve && runner) {
        ShowFit(*reserve, *runner);
    }
}

QString TQVZielChipsZuordnenForm::MateText() {
    QString text;
    tables_.Run([&](TCardTables& db) {
        if (mate_ && LocateSeen(db, *mate_)) text = RunnerText(db, Style());
    });
    return text;
}

void TQVZielChipsZuordnenForm::ShowFit(TSeenCard reserve, TSeenCard runner) {
    tables_.Run([&](TCardTables& db) {
        std::optional<TChipSatz> card = db.LoadCard(reserve.IdNr);
        if (!card || !LocateSeen(db, runner)) return;
        db.Check(*card);
        if (IsOfFormerDays(db.WK, *card)) {
            fld_Passt->SetFill(ZeitnahmeColor::Bad);
            return fld_Passt->SetCaption(MLText("Alle Stempel sind von einem frueheren Tag"));
        }
        if (card->Sollposten.isEmpty()) {
            return fld_Passt->SetCaption(db.HasNoCourses() ? QString() : MLText("Keine Bahn"));
        }
        fld_Passt->SetFill(card->IsFehlstempel ? ZeitnahmeColor::Bad : ZeitnahmeColor::Good);
        fld_Passt->SetCaption(card->IsFehlstempel
                                  ? MLText("Dem Chip links fehlen auf dieser Bahn:") + ' ' +
                                        PostenText(card->GetFehlendePosten())
                                  : MLText("Der Chip passt zur Bahn dieses Laeufers."));
    });
}

// --- The commands ---

void TQVZielChipsZuordnenForm::Exchange() {
    if (!mate_) return Run("Sein bisheriger Chip kommt auf einen Reserveplatz.", AssignCard);
    const TSeenCard mate = *mate_;
    Run(MLText("Tauscht den Chip mit:") + ' ' + MateText() + '\n' +
            MLText("Liefen sie in anderer Reihenfolge, tauschen Sie danach auch ihre Namen, in "
                   "\"Meldungen\" mit den Pfeilen."),
        [this, mate](TCardTables& db, TSeenCard, TSeenCard runner) {
            const auto [first, second] = ExchangeCards(db, runner, mate);
            const int later = GetTeilnStLNr(db.TeilnSt);
            db.GoTo(first.IdNr);
            Guarded([&] {
                TFinishLog::Follow();
                TFinishLog::FollowChangedLegs(db.Teiln.FieldByName(Teiln::StartNr).AsInteger(),
                                              GetTeilnStLNr(db.TeilnSt), later);
            });
            db.Refresh();
            WriteCardLines(ReportWriter, first, db, Style());
            return second;
        });
}

void TQVZielChipsZuordnenForm::Run(const QString& question, const TCommand& command) {
    const std::optional<TSeenCard> reserve = FocusedCard(*tvReserve),
                                   runner = FocusedCard(*tvLaeufer);
    if (!runner) return;
    const QString name = tvLaeufer->FocusedValue(Col::Vorname).toString() + ' ' +
                         tvLaeufer->FocusedValue(Col::Name).toString();
    if (!question.isEmpty() && !FrageIstOK(this, name.trimmed(), question)) return;
    tables_.Run([&](TCardTables& db) {
        const TStoredCard stored = command(db, reserve.value_or(TSeenCard{}), *runner);
        db.Refresh();
        TakeTimeOfCard(db, stored);
        WriteCardLines(ReportWriter, stored, db, Style());
    });
    Guarded(TFinishLog::Follow);
    fld_Suchen->setText({}); // else the next number is typed behind it
    ShowNewest();
    Fill();
    SendMsg(MainForm(), TCheckUpdateMsg());
}

#include "startlists/draw/QVStlErstellenKat.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/tabledb/DBTables.h"

namespace {

constexpr int PruefenCode = 4070001;
constexpr int UebersichtCode = 4070002;
constexpr auto StatusColumn = "StlStatus";
constexpr auto StaffelColumn = "Staffel";
constexpr int NumberWidth = 60;
constexpr int StatusImageSize = 16;

// Indexed by TStlStatus.
constexpr int StatusImages[] = {StlImage::OK,    StlImage::Error,  StlImage::Nothing,
                                StlImage::Error, StlImage::Finish, StlImage::Clock,
                                StlImage::Error, StlImage::Warning};

TBoardCell CellOf(const TStartKat& kat, const TKatCheck& check) {
    const auto number = [](int nr) { return nr > 0 ? QString::number(nr) : QString(); };
    const QString range =
        check.Numbered > 0 ? number(check.First) + '-' + number(check.Last) : QString("-----");
    return {.Key = {kat.KatNr},
            .Zeit = kat.StartZ1,
            .Left = {WithCount(kat.KatKurz, check.Numbered),
                     kat.HasStart() ? QColor() : BoardLook::Wrong},
            .Right = {range, BoardLook::Note, check.IsMarked ? Look::Error : QColor()},
            .Count = check.Numbered};
}

void SetReadOnlyGround(TZNCustomEdit* edit, const QColor& ground) {
    if (ground.isValid()) {
        edit->SetReadOnlyColor(ground, 255);
    } else {
        edit->SetReadOnlyOptionsWhite();
    }
}

} // namespace

// --- The frame ---

TQVStlErstellenKatForm::TQVStlErstellenKatForm(QWidget* owner)
    : TBoardForm(owner, "QVStlErstellenKatForm",
                 {"Startliste erstellen", Code, "AuswKatGrid", "tvAuswKat", 100, 190}) {
    AddTable(TeilnDB, Teiln::Table);
    AddTable(ClubDB, Club::Table);
    mpSuchen->hide();

    spWorkLeft->SetCaption("Startliste");
    gb_Settings->SetCaption("Vakantplaetze plazieren");
    fld_StlVakant = AddControl<TZNCombobox>(gb_Settings, "fld_StlVakant");
    fld_StlVakant->addItems({MLText("Vorne"), MLText("Auslosen"), MLText("Hinten")});

    Board.NoTimeFirst = true;
    const auto focusKat = [this] {
        const TBoardCell* cell = Board.FocusedCell();
        if (!Refreshing && IsOverview()) FocusKat(cell ? cell->Key.KatNr : 0);
    };
    tvOrg->OnFocusedRecordChanged = focusKat;
    tvOrg->OnFocusedColumnChanged = focusKat;
    BuildKatListView();
    BuildTeamView();
    BuildKatPanel();
    BuildMenu();

    ProgressBar = Named("ProgressBar", new TZNProgressbar(WorkStatusLine));
    ProgressBar->setFixedWidth(300);
    ProgressBar->hide();
}

void TQVStlErstellenKatForm::BuildKatListView() {
    AuswKatGrid->Levels(0).Caption = "Kategorien";
    tvAuswKat->AddColumns({{Kat::KatNr, "Nr", 45, cvShown, IntegerCells(5)},
                           {Kat::KatKurz, "Kategorie", 100},
                           {StatusColumn, " ", 28, cvShown, ftInteger}});
    tvAuswKat->Column(Kat::KatKurz).SetSortOrder(soAscending);
    tvAuswKat->Column(StatusColumn).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        const TStartKat* kat = startData_.Find(tvAuswKat->Value(row, Kat::KatNr).toInt());
        // The cell shows a picture. The text is its hint.
        text = kat ? StlStatusText(static_cast<TStlStatus>(text.toInt()), *kat) : "";
    };
    tvAuswKat->OnDrawCell = [this](QPainter& canvas, TGridCell& cell) {
        if (cell.Column->FieldName() != StatusColumn) return;
        QRect picture(0, 0, StatusImageSize, StatusImageSize);
        picture.moveCenter(cell.Rect.center());
        canvas.fillRect(cell.Rect, cell.Background);
        const int status = tvAuswKat->Value(cell.Record, *cell.Column).toInt();
        ImageModul().imlWorkStl.Icon(StatusImages[status]).paint(&canvas, picture);
        cell.Done = true;
    };
    const auto focusKat = [this] {
        if (!Refreshing) FocusKat(tvAuswKat->FocusedValue(Kat::KatNr).toInt());
    };
    tvAuswKat->OnFocusedRecordChanged = focusKat;
    tvAuswKat->OnCellClick = [focusKat](const TGridHit&) { focusKat(); };
}

void TQVStlErstellenKatForm::BuildTeamView() {
    tvKat = WorkGrid->AddView("tvKat");
    WorkGrid->AddLevel("lvKat", "Kategorie", tvKat);
    AttachView(*tvKat);
    tvKat->Options = {.Editing = false,
                      .ColumnMoving = false,
                      .ColumnSorting = false,
                      .ColumnFiltering = false,
                      .CellSelect = false};
    tvKat->NoDataText = "Keine Staffeln oder Vakante in dieser Kategorie";
    tvKat->SetIndicatorWidth(NumberWidth);
    tvKat->AddColumns({{Teiln::StartNr, "Stnr", NumberWidth, cvInternal, ftInteger},
                       {StaffelColumn, "Staffel", 300},
                       {Teiln::StBlock, "Block", NumberWidth, cvShown, IntegerCells(4)},
                       {Teiln::IdNr, "", NumberWidth, cvInternal, ftInteger}});
    tvKat->OnDrawCell = [this](QPainter&, TGridCell& cell) { StyleTeamCell(cell); };
    tvKat->OnDrawIndicator = [this](QPainter&, TGridCell& cell) {
        const TStartRow* row = RowOf(cell.Record);
        if (!row) return;
        cell.Text = row->StartNr ? QString::number(*row->StartNr) : QString(" ");
        if (!row->StartNrOK) cell.TextColor = BoardLook::Wrong;
    };

    Drag.AddView(*tvKat);
    Drag.OnStart = [this](QString& text) { HandleDragStart(text); };
    Drag.OnOver = [this](const TGridDragPlace& at, bool& accept) { HandleDragOver(at, accept); };
    Drag.OnDrop = [this](const TGridDragPlace& at) { HandleDrop(at); };
    Drag.OnEnd = [this] { tvKat->FocusRow(std::exchange(DragRow, -1)); };
}

void TQVStlErstellenKatForm::BuildKatPanel() {
    QHBoxLayout* const row = AddPanelRow();
    fld_KatKurz = AddPanelField<TZNTextEdit>(row, "fld_KatKurz", "Kurz", 100);
    fld_Anz = AddPanelField<TZNIntegerEdit>(row, "fld_Anz", "Anzahl", 55);
    fld_Vakant = AddPanelField<TZNIntegerEdit>(row, "fld_Vakant", "Vak", 55);
    fld_Vakant->setToolTip("Anzahl Vakante (geplant)");
    fld_StartZ1 = AddPanelField<TZNWKZeitEdit>(row, "fld_StartZ1", "Start", 90);

    pnStartNr_ = new QWidget;
    auto* range = new QHBoxLayout(pnStartNr_);
    range->setContentsMargins({});
    const auto addNumber = [&](const char* name) {
        auto* edit = AddControl<TZNIntegerEdit>(range, name);
        edit->setFixedWidth(NumberWidth);
        edit->setReadOnly(true);
        edit->setFocusPolicy(Qt::NoFocus);
        return edit;
    };
    fld_StartNr1 = addNumber("fld_StartNr1");
    range->addWidget(new TZNLabel("-"));
    fld_StartNrL = addNumber("fld_StartNrL");

    auto* numbers = new QVBoxLayout;
    numbers->setSpacing(2);
    numbers->addWidget(new TZNLabel("Startnummern"));
    numbers->addWidget(pnStartNr_);
    fld_StlStartNrClub = AddControl<TZNTextPanel>(numbers, "fld_StlStartNrClub");
    fld_StlStartNrClub->SetCaption("Vereinsweise");
    fld_StlStartNrClub->SetFill(BoardLook::Unsure);
    fld_StlStartNrClub->setFixedHeight(fld_StartNr1->sizeHint().height());
    fld_StlStartNrClub->hide();
    row->insertLayout(row->count() - 1, numbers);

    fld_StlStatus = AddControl<TZNTextPanel>(gb_Kat, "fld_StlStatus");
    QSizePolicy policy = fld_StlStatus->sizePolicy();
    // Keeps the size of the views when another class is selected.
    policy.setRetainSizeWhenHidden(true);
    fld_StlStatus->setSizePolicy(policy);
    fld_StlStatus->hide();
}

void TQVStlErstellenKatForm::BuildMenu() {
    miStlStartNr = AddWorkCommand("miStlStartNr", "Startnummern", "Startnummern vergeben",
                                  StlImage::StartList, {});
    auto* menu = Named("smStlStartNr", new TZNSubMenu(this));
    TZNGroupbox* const group = AddGroup(menu->AddColumn(), "gb_StartNr", "Startnummern");
    const auto add = [&](const char* name, const QString& caption, const QString& hint, int image,
                         void (TQVStlErstellenKatForm::*click)()) {
        return AddMenuItem(group, name, caption, hint, {ImageModul().imlWorkStl, image},
                           [this, click] { (this->*click)(); });
    };
    using Form = TQVStlErstellenKatForm;
    miStlStartNrAlle =
        add("miStlStartNrAlle", "Alle Kategorien", "Startnummern kategorienweise vergeben",
            StlImage::StartList, &Form::miStlStartNrAlleClick);
    miStlStartNrKat = add("miStlStartNrKat", "Nur diese Kategorie",
                          "Neue Startnummern nur fuer diese Kategorie vergeben", StlImage::Class,
                          &Form::miStlStartNrKatClick);
    miStlStartNrClub = add("miStlStartNrClub", "Vereine", "Startnummern vereinsweise vergeben",
                           StlImage::Club, &Form::miStlStartNrClubClick);
    miStlVerschiebenKat = add("miStlVerschiebenKat", "Kategorie verschieben",
                              "Startnummern der aktuellen Kategorie verschieben", StlImage::Shift,
                              &Form::miStlVerschiebenKatClick);
    miStlAnpassen =
        add("miStlAnpassen", "Konflikte korrigieren", "Startnummern-Konflikte korrigieren",
            StlImage::Repair, &Form::miStlAnpassenClick);
    miStlStartNr->SetSubMenu(menu);

    miStlPruefen = AddReportCommand("miStlPruefen", "Pruefen", "Startlisten-Auslosung pruefen",
                                    StlImage::OK, PruefenCode);
    miRptUebersicht =
        AddReportCommand("miRptUebersicht", "Uebersicht", "Uebersicht Startlisten-Auslosung",
                         StlImage::List, UebersichtCode);
}

void TQVStlErstellenKatForm::InitStatusLine() {
    WorkStatusLine->InitLayout({stf_Geaendert, sep_Geaendert, stf_Hint, ProgressBar});
}

// --- Life cycle ---

void TQVStlErstellenKatForm::OpenTables() {
    if (Creating) {
        // Shows no message on failure: ShowDrawRestrictions() reports it.
        IsWKExclusive = RunUnattended({}, [] {
                            if (!CanOpenExclusive(Kat::Table, AktWK()->aktWKVerz)) Abort();
                        }).Ok;
    }
    TBoardForm::OpenTables();
}

void TQVStlErstellenKatForm::AfterCreate() {
    fld_StlVakant->setCurrentIndex(std::clamp<int>(AktWK()->StlVakant, vpFront, vpBack));
    shownVakant_ = fld_StlVakant->currentIndex();
}

void TQVStlErstellenKatForm::AfterVisible() {
    TBoardForm::AfterVisible();
    ShowDrawRestrictions();
}

void TQVStlErstellenKatForm::ShowDrawRestrictions() {
    if (!startData_.HasTeamWithAnyZiel() && startData_.HasStartForEveryKat()) return;
    QStringList lines;
    if (!IsWKExclusive) {
        lines += MLText("Ein exklusiver Datenzugriff waere sinnvoll, ist aber im Moment nicht "
                        "gewaehrleistet.");
    }
    if (!startData_.HasStartForEveryKat())
        lines += MLText("Die Startlisten-Organisation ist fehlerhaft.");
    if (startData_.HasTeamWithAnyZiel())
        lines += MLText("Einige Teilnehmer haben bereits Zielzeiten.");
    lines += MLText("Die Startlisten-Auslosung ist deshalb nur eingeschraenkt moeglich.");
    ShowMeldung(this, windowTitle(), lines.join('\n'));
}

void TQVStlErstellenKatForm::CloseQuery(bool& canClose) {
    canClose = !isDrawing_;
    if (canClose) TBoardForm::CloseQuery(canClose);
}

// Writes the setting only if it was changed here, to keep a change by another PC.
void TQVStlErstellenKatForm::StoreWKSettings() {
    const int vakant = fld_StlVakant->currentIndex();
    if (std::exchange(shownVakant_, vakant) == vakant) return;
    AktWK()->ReadWKCfg();
    AktWK()->StlVakant = vakant;
    AktWK()->WriteWKCfg(Code);
}

void TQVStlErstellenKatForm::ApplyZeitFormat() {
    SetUpZeitEdit(fld_StartZ1);
}

// --- What is shown ---

bool TQVStlErstellenKatForm::IsNumberedByKat() const {
    return AktWK()->StlStartNrKat;
}

// If another PC is editing a class, the next refresh corrects its first bib number.
void TQVStlErstellenKatForm::BeforeRefresh() {
    const TOutcome outcome = RunUnattended(LockWait, [this] { SetzeStartNr1(KatDB, TeilnDB); });
    WriteHint(outcome.Error);
}

void TQVStlErstellenKatForm::RefreshViews() {
    startData_ = ReadStartKatsAndTeams(KatDB, TeilnDB);
    katsWithDoubleNumbers_ = startData_.KatsWithDoubleNumbers();
    ShowKatsOnBoard();
    ShowKatList();
}

void TQVStlErstellenKatForm::AfterRebuild() {
    FocusKat(AktKat() ? aktKatNr_ : tvAuswKat->FocusedValue(Kat::KatNr).toInt());
}

void TQVStlErstellenKatForm::WorkGridFocusedViewChanged() {
    TBoardForm::WorkGridFocusedViewChanged();
    if (Creating) return;
    Rebuild();
    FocusWorkGrid();
}

TKatCheck TQVStlErstellenKatForm::CheckOf(const TStartKat& kat) const {
    const bool isListed = !IsOverview() && kat.KatNr == aktKatNr_;
    return CheckKat(kat, IsNumberedByKat(), katsWithDoubleNumbers_.contains(kat.KatNr),
                    isListed ? cvTeams : cvOverview);
}

void TQVStlErstellenKatForm::ShowKatsOnBoard() {
    std::vector<TBoardCell> cells;
    for (const TStartKat& kat : startData_.Kats) {
        if (!kat.IsReserve()) cells.push_back(CellOf(kat, CheckOf(kat)));
    }
    Board.Show(std::move(cells));
}

void TQVStlErstellenKatForm::UpdateColumnHeader(TBoardColumn& column) {
    const bool hasStart = column.Zeit != Zeit::Keine;
    column.Caption =
        WithCount(hasStart ? ZeitText(column.Zeit) : MLText("Ohne Startzeit"), column.Sum);
    if (!hasStart) column.Color = BoardLook::Wrong;
}

void TQVStlErstellenKatForm::ShowKatList() {
    const QVariant focused = tvAuswKat->FocusedValue(Kat::KatNr);
    {
        const TGridUpdate update(*tvAuswKat);
        tvAuswKat->ClearRecords();
        for (const TStartKat& kat : startData_.Kats) {
            if (kat.IsReserve()) continue;
            tvAuswKat->AddRecord({kat.KatNr, kat.KatKurz, int(CheckOf(kat).Status)});
        }
    }
    tvAuswKat->FocusRecord(tvAuswKat->FindRecord(Kat::KatNr, focused));
}

void TQVStlErstellenKatForm::FocusKat(int katNr) {
    const QScopedValueRollback refreshing(Refreshing, true);
    aktKatNr_ = katNr;
    if (const TStartKat* kat = AktKat()) {
        const TGridRecord record = tvAuswKat->FindRecord(Kat::KatNr, katNr);
        tvAuswKat->FocusRecord(record);
        tvAuswKat->SetValue(record, tvAuswKat->Column(StatusColumn), int(CheckOf(*kat).Status));
        Board.FocusCell({katNr});
    }
    if (!IsOverview()) ShowTeams();
    ShowKatDetails();
    EnableControls();
}

void TQVStlErstellenKatForm::ShowTeams() {
    const TStartKat* kat = AktKat();
    const TGridUpdate update(*tvKat);
    tvKat->ClearRecords();
    tvKat->SetIndicatorCaption(kat ? kat->KatKurz : QString());
    rows_ = kat ? RowsOfTeamsAndNumberGaps(*kat, IsNumberedByKat(),
                                           startData_.StartNrsOfOtherKats(kat->KatNr))
                : std::vector<TStartRow>();
    for (const TStartRow& row : rows_) {
        QVariantList values{ToValue(row.StartNr)};
        if (row.Team && TeilnDB.Locate(Teiln::IdNr, row.Team->IdNr)) {
            const bool isAK = TeilnDB.FieldByName(Teiln::AKKen).AsBoolean();
            const QString ak = isAK ? MLText("AK_notclass") + ' ' : QString();
            values << ak + GetTeamBezText(TeilnDB, ClubDB) << ToValue(row.Team->StBlock)
                   << row.Team->IdNr;
        }
        tvKat->AddRecord(values);
    }
}

const TStartRow* TQVStlErstellenKatForm::RowOf(TGridRecord record) const {
    const int row = tvKat->RowOf(record); // valid since the view isn't sorted
    return row >= 0 && row < std::ssize(rows_) ? &rows_[row] : nullptr;
}

void TQVStlErstellenKatForm::StyleTeamCell(TGridCell& cell) const {
    const TStartRow* row = RowOf(cell.Record);
    if (!row || (row->Team && row->StartNrOK)) return;
    cell.Background = cell.Selected ? DarkenColor(Look::Error, 12) : Look::Error;
}

void TQVStlErstellenKatForm::ShowKatDetails() {
    static const TStartKat none;
    const TStartKat& kat = AktKat() ? *AktKat() : none;
    const TKatCheck check = AktKat() ? CheckOf(kat) : TKatCheck();
    std::optional<int> plannedLast;
    if (kat.StartNr1) plannedLast = *kat.StartNr1 + kat.CountPlanned() - 1;

    fld_KatKurz->setText(kat.KatKurz);
    fld_Anz->SetValue(AktKat() ? kat.CountEntered() : QVariant());
    fld_Vakant->SetValue(ToValue(kat.Vakant));
    fld_StartZ1->SetWert(kat.StartZ1);
    fld_StartNr1->SetValue(ToValue(kat.StartNr1));
    fld_StartNrL->SetValue(ToValue(plannedLast));
    pnStartNr_->setVisible(IsNumberedByKat());
    fld_StlStartNrClub->setVisible(!IsNumberedByKat());

    const QColor ground = check.IsMarked ? Look::Error : BoardLook::Unsure;
    const bool isOther = check.Status == stVakant;
    SetReadOnlyGround(fld_Vakant, isOther ? ground : QColor());
    SetReadOnlyGround(fld_StartNrL, isOther || check.IsMarked ? ground : QColor());
    fld_StlStatus->SetFill(ground);
    fld_StlStatus->SetCaption(StlStatusText(check.Status, kat));
    fld_StlStatus->setVisible(check.Status != stOK);
}

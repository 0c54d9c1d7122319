#include "startlists/board/TimeBoardForm.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/rules/Verluste.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/system/System.h"
#include "startlists/rules/Neustart.h"

namespace {

constexpr auto TextColumn = "Kat";
constexpr auto IndexColumn = "Index";
constexpr int SaveImage = 3; // of imlWorkButtons
constexpr int CancelImage = 4;
constexpr int RemoveImage = 2;
// Longest wait for a locked table. Short, since the user is holding the mouse button.
constexpr std::chrono::milliseconds DropLockWait{1500};

} // namespace

// --- The frame ---

TTimeBoardForm::TTimeBoardForm(QWidget* owner, const char* name, const TTimeBoardInfo& info)
    : TBoardForm(owner, name, {info.Title, info.Help, "KatGrid", "tvKat", info.BoxWidth}),
      Drag({tvOrg, tvKat}),
      moveRequest_(info.MoveRequest) {
    tvOrg->NoDataText = info.NoTimesText;
    tvKat->NoDataText = "- Keine uebrigen Kategorien -";
    tvKat->AddColumns({{TextColumn, info.ListCaption, 120}, {IndexColumn, "", 20, cvInternal}});
    tvKat->Column(TextColumn).HeaderBold = true;
    tvKat->Column(TextColumn).SetSortOrder(soAscending);
    ConnectView(*tvOrg);
    ConnectView(*tvKat);

    miSuchen->setToolTip("Kategorie suchen");
    miSuchen->OnChange = nullptr;
    miSuchen->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e);
        if (handled) SearchGrid(miSuchen->text(), true);
    };
    miMoveStartZ1 = AddWorkCommand("miMoveStartZ1", "Verschieben_Stz", info.MoveHint,
                                   StlImage::Clock, [this] { miMoveStartZ1Click(); });

    KatRow = AddPanelRow();
    fld_KatNr = AddPanelField<TZNIntegerEdit>(KatRow, "fld_KatNr", "Nr", 50);
    fld_KatKurz = AddPanelField<TZNTextEdit>(KatRow, "fld_KatKurz", "Kurz", 90);
    fld_KatLang = AddPanelField<TZNTextEdit>(KatRow, "fld_KatLang", "Lang", 190);

    Drag.OnStart = [this](QString& text) { HandleDragStart(text); };
    Drag.OnOver = [this](const TGridDragPlace& at, bool& accept) { HandleDragOver(at, accept); };
    Drag.OnDrop = [this](const TGridDragPlace& at) { HandleDrop(at); };
    Drag.OnEnd = [this] { HandleDragEnd(); };
}

void TTimeBoardForm::AddPanelButtons() {
    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    gb_Kat->Items->addLayout(row);
    btn_Post = AddPushButton(row, "btn_Post", "Speichern", {}, [this] { miPostClick(); });
    btn_Post->SetImage(&ImageModul().imlWorkButtons, SaveImage);
    btn_Cancel = AddPushButton(row, "btn_Cancel", "Zuruecksetzen", {}, [this] { miCancelClick(); });
    btn_Cancel->SetImage(&ImageModul().imlWorkButtons, CancelImage);
    // Keeps Cancel clickable while invalid text holds the focus in its edit.
    btn_Cancel->setFocusPolicy(Qt::TabFocus);
    btn_ResetKat =
        AddPushButton(row, "btn_ResetKat", "Entfernen", {}, [this] { btn_ResetKatClick(); });
    btn_ResetKat->SetImage(&ImageModul().imlWorkButtons, RemoveImage);
    row->addStretch();
    lbl_MoveStartZ1 = Named("lbl_MoveStartZ1", new TZNLabel);
    lbl_MoveStartZ1->setWordWrap(true);
    QPalette colors = lbl_MoveStartZ1->palette();
    colors.setColor(QPalette::WindowText, BoardLook::Wrong);
    lbl_MoveStartZ1->setPalette(colors);
    gb_Kat->Items->addWidget(lbl_MoveStartZ1);
    lbl_MoveStartZ1->hide();

    // Tab goes from the views directly to the input fields.
    QWidget* previous = tvKat;
    for (QWidget* widget : edits_) setTabOrder(std::exchange(previous, widget), widget);
    for (QWidget* widget : {btn_Post, btn_Cancel, btn_ResetKat}) {
        setTabOrder(std::exchange(previous, widget), widget);
    }
}

void TTimeBoardForm::RegisterPanelEdit(TZNCustomEdit* edit) {
    edits_.push_back(edit);
    edit->OnChange = [this] {
        if (KatOrgUpdating || Refreshing || Creating || Geaendert() || !panelCell_.Key) return;
        SetGeaendert(true);
        EnableControls();
    };
}

void TTimeBoardForm::ConnectView(TZNGridView& view) {
    const auto follow = [this, &view] {
        if (activeView_ == &view) SelectKat();
    };
    view.OnFocusedRecordChanged = follow;
    view.OnFocusedColumnChanged = follow;
    view.OnMouse = [this](QMouseEvent* e, const TGridHit&, bool& handled) {
        handled = e->type() == QEvent::MouseButtonPress && !CheckGeaendert();
    };
    view.OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = !CheckGeaendert();
        if (!handled) tvWorkGridDBEditKeyDown(e, handled);
    };
    Connect(qApp, &QApplication::focusChanged, this, [this, &view](QWidget*, QWidget* now) {
        if (!isDestructing_ && view.isAncestorOf(now)) HandleViewFocused(view);
    });
}

void TTimeBoardForm::BeforeDestruction() {
    Drag.Cancel();
    // Ignores the focus events that the views send while they are destroyed.
    isDestructing_ = true;
    TBoardForm::BeforeDestruction();
}

// --- What is shown ---

void TTimeBoardForm::ShowCells(std::vector<TBoardCell> onBoard, std::vector<TBoardCell> inList,
                               const std::vector<int>& furtherTimes) {
    Board.Show(std::move(onBoard), furtherTimes);
    const int row = tvKat->FocusedRow();
    {
        const TGridUpdate update(*tvKat);
        tvKat->ClearRecords();
        listed_ = std::move(inList);
        for (int i = 0; i < std::ssize(listed_); ++i) {
            listed_[i].Zeit = Zeit::Keine;
            tvKat->AddRecord({listed_[i].Left.Text, i});
        }
    }
    if (tvKat->RowCount() > 0) tvKat->FocusRow(std::clamp(row, 0, tvKat->RowCount() - 1));
}

const TBoardCell& TTimeBoardForm::ListedCell(TGridRecord row) const {
    return listed_.at(tvKat->Value(row, IndexColumn).toInt());
}

void TTimeBoardForm::AfterRebuild() {
    ClearFehler();
    const bool isEmpty = activeView_->RowCount() == 0;
    TZNGridView* const other = IsBoardActive() ? tvKat : tvOrg;
    if (isEmpty && other->RowCount() > 0) activeView_ = other;
    SelectKat();
}

void TTimeBoardForm::RefreshData() {
    if (CheckGeaendert()) TBoardForm::RefreshData();
}

void TTimeBoardForm::UpdateZeitColumn() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    TBoardForm::UpdateZeitColumn();
}

void TTimeBoardForm::HandleViewFocused(TZNGridView& view) {
    if (Geaendert() || Drag.Source()) return;
    activeView_ = &view;
    SelectKat();
}

const TBoardCell* TTimeBoardForm::ActiveCell() const {
    if (IsBoardActive()) return Board.FocusedCell();
    const QVariant index = tvKat->FocusedValue(IndexColumn);
    return index.isNull() ? nullptr : &listed_.at(index.toInt());
}

void TTimeBoardForm::SelectKat() {
    if (Creating || Closing || Refreshing || Geaendert() || Drag.IsDragging()) return;
    ShowCellInPanel(ActiveCell());
}

void TTimeBoardForm::ShowCellInPanel(const TBoardCell* cell) {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    const bool hasKat = cell && KatDB.Active() && KatDB.Locate(Kat::KatNr, cell->Key.KatNr);
    // The error marks belong to the former cell.
    if (!hasKat || cell->Key != panelCell_.Key) ClearFehler();
    panelCell_ = hasKat ? *cell : TBoardCell();
    const auto value = [&](const char* field) {
        return hasKat ? KatDB.FieldByName(field).Value() : QVariant();
    };
    fld_KatNr->SetValue(value(Kat::KatNr));
    fld_KatKurz->setText(value(Kat::KatKurz).toString());
    fld_KatLang->setText(value(Kat::KatLang).toString());
    for (TZNCustomEdit* edit : edits_) edit->setEnabled(hasKat);
    if (hasKat) {
        LoadPanel();
    } else {
        ClearKatPanel();
    }
    EnableControls();
}

static QStringList TextsOf(const std::vector<TZNCustomEdit*>& edits) {
    QStringList texts;
    for (const TZNCustomEdit* edit : edits) texts += edit->text();
    return texts;
}

void TTimeBoardForm::LoadPanel() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    LoadKatPanel(panelCell_.Key);
    loadedTexts_ = TextsOf(edits_);
}

bool TTimeBoardForm::FocusCell(TBoardKey key) {
    if (Board.FocusCell(key)) {
        activeView_ = tvOrg;
    } else {
        int row = 0;
        while (row < tvKat->RowCount() && !Matches(key, ListedCell(tvKat->RecordAt(row)).Key))
            ++row;
        if (row == tvKat->RowCount()) return false;
        tvKat->FocusRow(row);
        activeView_ = tvKat;
    }
    FocusWorkGrid();
    SelectKat();
    return true;
}

void TTimeBoardForm::FocusWorkGrid() {
    if (Geaendert()) {
        TimeEdit()->setFocus();
    } else if (IsBoardActive()) {
        TBoardForm::FocusWorkGrid();
    } else {
        tvKat->setFocus();
    }
}

void TTimeBoardForm::SearchGrid(const QString& text, bool) {
    if (text.trimmed().isEmpty()) return SystemBeep();
    const bool isKnown = KatDB.Locate(Kat::KatKurz, text.trimmed(), loCaseInsensitive);
    if (isKnown && FocusCell({KatDB.FieldByName(Kat::KatNr).AsInteger()})) return;
    ShowFehler(this, "Kategorie unbekannt");
    miSuchen->setFocus();
}

// --- The changed state ---

bool TTimeBoardForm::CheckGeaendert() {
    if (!Geaendert()) return true;
    SetFehler(TimeEdit(), "Bitte Aenderungen Speichern (Eingabe) oder Zuruecksetzen (Esc)!");
    Guarded([this] { CheckFehler(); });
    return false;
}

void TTimeBoardForm::EnableOwnControls() {
    TBoardForm::EnableOwnControls();
    const bool hasTime = !Geaendert() && panelCell_.Zeit != Zeit::Keine;
    btn_Post->setEnabled(Geaendert());
    btn_Post->SetDefaultButton(Geaendert());
    btn_Cancel->setEnabled(Geaendert());
    btn_ResetKat->setEnabled(hasTime && !Drag.IsDragging());
    miMoveStartZ1->setEnabled(hasTime);
}

bool TTimeBoardForm::FormKeyDown(QKeyEvent* e) {
    if (Geaendert() && (e->key() == Qt::Key_Escape || (IsEnter(*e) && btn_Cancel->hasFocus()))) {
        miCancelClick();
    } else if (Geaendert() && IsEnter(*e)) {
        miPostClick();
    } else {
        return TBoardForm::FormKeyDown(e);
    }
    return true;
}

// --- What other PCs have stored meanwhile ---

TTimeBoardForm::TKatLock::TKatLock(TTimeBoardForm& form) : table_(form.KatDB) {
    if (RunUnattended(DropLockWait, [this] { table_.LockTable(); })) return;
    ShowFehlerAbort(&form, "Fuer diese Aufgabe wird exclusiver Zugriff auf die Daten "
                           "benoetigt.\\\\nBeenden Sie alle anderen Programme, die auf diesen "
                           "Wettkampf zugreifen.");
}

TTimeBoardForm::TKatLock::~TKatLock() {
    TryChanges(table_, [this] { table_.UnlockTable(); });
}

// Shows the current data and a message. Focuses the board, so that further typing doesn't change
// another class.
void TTimeBoardForm::RejectAsOutdatedAndAbort(TBoardKey key) {
    const QString katKurz = fld_KatKurz->text();
    const bool exists = KatDB.Locate(Kat::KatNr, key.KatNr);
    CancelRecord();
    RefreshData();
    if (!FocusCell(key) && !FocusCell({key.KatNr})) FocusWorkGrid();
    if (exists) ShowRecordChangedAbort(this, katKurz);
    ShowRecordDeletedAbort(this, katKurz);
}

void TTimeBoardForm::DiscardAndAbortIfSettingsChanged() {
    ShownSettings.AbortIfOutdated(this, [this, key = panelCell_.Key] {
        CancelRecord();
        RefreshData();
        FocusCell(key);
    });
}

void TTimeBoardForm::LocateKatOrReject(TBoardKey key) {
    KatDB.Refresh();
    if (!KatDB.Locate(Kat::KatNr, key.KatNr)) RejectAsOutdatedAndAbort(key);
}

void TTimeBoardForm::LocateUnchangedKatOrReject(TBoardKey key) {
    DiscardAndAbortIfSettingsChanged();
    LocateKatOrReject(key);
    const QStringList displayed = loadedTexts_;
    LoadPanel();
    if (loadedTexts_ != displayed || StoredZeitOfCurrentKat(key) != panelCell_.Zeit)
        RejectAsOutdatedAndAbort(key);
}

// Loads the stored values into all fields that the user hasn't changed. Returns false if the user
// and another PC have changed a field differently.
bool TTimeBoardForm::TryMergeStoredChanges() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    const QStringList displayed = loadedTexts_, typed = TextsOf(edits_);
    LoadPanel();
    if (IsInMoveMode()) EnableOnlyTimeEdit();
    bool isMergeable = true;
    for (qsizetype i = 0; i < displayed.size(); ++i) {
        if (typed[i] == displayed[i]) continue;
        isMergeable &= loadedTexts_[i] == displayed[i] || loadedTexts_[i] == typed[i];
        edits_[i]->setText(typed[i]);
    }
    return isMergeable;
}

// Returns false if another PC has made a conflicting change. The caller reports the conflict after
// the transaction.
bool TTimeBoardForm::StorePanel(TBoardKey key) {
    const TKatLock lock(*this);
    TTableCursor teams(TKarteiTable(KatDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction(KatDB, {&teams});
    KatDB.Refresh();
    bool isCurrent = false;
    (void)RunUnattended(DropLockWait, [&] { isCurrent = ShownSettings.IsCurrent(); });
    if (!isCurrent || !KatDB.Locate(Kat::KatNr, key.KatNr) || !TryMergeStoredChanges())
        return false;
    WriteKatPanel();
    transaction.Commit();
    return true;
}

int TTimeBoardForm::CountAffectedFinishedTeams(TBoardKey key) const {
    // A class without a start time has no results.
    if (key.LNr == 0 && panelCell_.Zeit == Zeit::Keine) return 0;
    const auto isMoved = [&](int katNr) { return katNr == key.KatNr || IsMovedAlong(katNr); };
    return CountStaffelnWithZiel(*AktWK(), isMoved, key.LNr);
}

void TTimeBoardForm::ConfirmResultChange(int count, const QString& warning) {
    if (count == 0 && warning.isEmpty()) return;
    const QString text =
        count == 0 ? MLText("Wollen Sie das wirklich?")
                   : MLText("%1 Staffeln haben bereits Zielzeiten, und ihre Ergebnisse koennen "
                            "sich dadurch aendern.\\\\nWollen Sie das wirklich?")
                         .arg(count);
    if (!FrageNein(this, windowTitle(), warning.isEmpty() ? text : warning + '\n' + text)) Abort();
}

QStringList TTimeBoardForm::TextsOfNotstartsToChange(const TRaceKat& kat,
                                                     const TRaceKat& changedKat) const {
    QStringList texts;
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        const int zeit = kat.Notstart[lNr];
        if (changedKat.Notstart[lNr] == zeit) continue;
        texts += kat.KatKurz + '/' + QString::number(lNr) + " (" + ZeitText(zeit) + ')';
    }
    return texts;
}

void TTimeBoardForm::AskAboutFollowingStartsOrAbort(TBoardKey key, int formerZeit, int newZeit) {
    FollowingChoice = TFollowingStarts::Stay;
    if (formerZeit >= Zeit::Keine || newZeit >= Zeit::Keine || formerZeit == newZeit) return;
    const QStringList starts = FollowingStartTexts(key, formerZeit, newZeit);
    if (starts.isEmpty()) return;
    const QString question = MLText("Notstarts und Neustarts: %1\\\\nSollen sie ebenso verschoben "
                                    "werden?")
                                 .arg(starts.join(", "));
    SystemBeep();
    // If teams have finished, the user is correcting a past start, so "no" is the default.
    const auto kind = CountAffectedFinishedTeams(key) > 0 ? mdtFrageNein : mdtFrageAbbruch;
    const int answer = ZNMsgDlg(this, kind, windowTitle(), question);
    if (answer == mrCancel) Abort();
    if (answer == mrYes) FollowingChoice = TFollowingStarts::Move;
}

int TTimeBoardForm::TypedZeitWithDay(const TZNWKZeitEdit& edit, int formerZeit) {
    return edit.WKZeitAbs() ? TRaceDay(*AktWK()).WithDayNear(edit.Wert(), formerZeit) : edit.Wert();
}

int TTimeBoardForm::CountResultsChangedByInput() {
    const auto* time = dynamic_cast<TZNWKZeitEdit*>(TimeEdit());
    if (!time || time->IsNull() || TypedZeitWithDay(*time, panelCell_.Zeit) == panelCell_.Zeit)
        return 0;
    return CountAffectedFinishedTeams(panelCell_.Key);
}

void TTimeBoardForm::PostRecord() {
    if (!Geaendert()) return;
    const TBoardKey key = panelCell_.Key;
    ClearFehler();
    CheckControls();
    DiscardAndAbortIfSettingsChanged();
    const auto* time = dynamic_cast<TZNWKZeitEdit*>(TimeEdit());
    const int formerZeit = panelCell_.Zeit;
    const int newZeit = time ? TypedZeitWithDay(*time, formerZeit) : formerZeit;
    ConfirmResultChange(CountResultsChangedByInput(), WarningBeforeSave(formerZeit, newZeit));
    AskAboutFollowingStartsOrAbort(key, formerZeit, newZeit);
    RunOrAbort([&] {
        LocateKatOrReject(key);
        if (!TryMergeStoredChanges()) RejectAsOutdatedAndAbort(key);
        ValidateRecord();
        CheckFehler();
        if (!StorePanel(key)) RejectAsOutdatedAndAbort(key);
    });
    SetMoveMode(Zeit::Keine);
    SetGeaendert(false);
    EnableControls();
    Rebuild();
    if (!FocusCell(key)) FocusCell({key.KatNr});
}

void TTimeBoardForm::CancelRecord() {
    SetMoveMode(Zeit::Keine);
    SetGeaendert(false);
    SelectKat();
}

QString TTimeBoardForm::RemovalWarning(TBoardKey) {
    const QString time = DragText() + " (" + ZeitText(panelCell_.Zeit) + ')';
    return MLText("Damit gehen verloren: %1").arg(time);
}

void TTimeBoardForm::btn_ResetKatClick() {
    const TBoardKey key = panelCell_.Key;
    ConfirmResultChange(CountResultsChangedByTimeRemoval(key), RemovalWarning(key));
    RunOrAbort([&] {
        LocateUnchangedKatOrReject(key);
        RemoveStoredTimes(key);
    });
    Rebuild();
    if (!FocusCell(key)) FocusCell({key.KatNr});
}

// --- Moving a time ---

bool TTimeBoardForm::IsMovedAlong(int katNr) const {
    return IsInMoveMode() && std::ranges::any_of(Board.Cells(), [&](const TBoardCell& cell) {
               return cell.Key.KatNr == katNr && cell.Zeit == altMoveStartZ1;
           });
}

void TTimeBoardForm::SetMoveMode(int movedZeit) {
    altMoveStartZ1 = movedZeit;
    lbl_MoveStartZ1->setVisible(IsInMoveMode());
    if (!IsInMoveMode()) return;
    QStringList others;
    for (const TRaceKat& kat : ReadKats(KatDB)) {
        if (kat.KatNr != panelCell_.Key.KatNr && IsMovedAlong(kat.KatNr)) others += kat.KatKurz;
    }
    QString text = MLText(moveRequest_);
    if (!others.isEmpty()) text += '\n' + MLText("Es gehen mit:") + ' ' + others.join(", ");
    lbl_MoveStartZ1->setText(text);
}

void TTimeBoardForm::miMoveStartZ1Click() {
    SetMoveMode(panelCell_.Zeit);
    SetGeaendert(true);
    EnableOnlyTimeEdit();
    TimeEdit()->setFocus();
    TimeEdit()->selectAll();
    EnableControls();
}

// --- Dragging. The panel stays on the dragged cell meanwhile ---

void TTimeBoardForm::HandleDragStart(QString& text) {
    if (Geaendert()) Abort();
    activeView_ = Drag.Source();
    SelectKat();
    if (tvOrg->ColumnCount() == 0) {
        ShowMeldung(this, windowTitle(),
                    "Um eine neue Spalte fuer die Startzeit zu erzeugen, geben Sie die Startzeit "
                    "unten ein.");
        Abort();
    }
    if (!panelCell_.Key) Abort();
    LockKatsForDrag();
    text = DragText();
    btn_ResetKat->setEnabled(false);
}

void TTimeBoardForm::HandleDragOver(const TGridDragPlace& at, bool& accept) {
    TZNGridColumn* const column = at.View == tvOrg ? at.Hit.Column : nullptr;
    tvOrg->FocusColumn(column);
    const int zeit = column ? TStartBoard::ZeitOf(*column) : Zeit::Keine;
    accept = zeit != Zeit::Keine && zeit != panelCell_.Zeit;
}

void TTimeBoardForm::HandleDrop(const TGridDragPlace& at) {
    const TBoardCell cell = panelCell_;
    const int zeit = TStartBoard::ZeitOf(*at.Hit.Column);
    UnlockKatsAfterDrag(); // other PCs shouldn't wait for the user's answer
    ConfirmResultChange(CountResultsChangedByDrop(cell, zeit),
                        WarningBeforeMove(cell.Key, cell.Zeit, zeit));
    AskAboutFollowingStartsOrAbort(cell.Key, cell.Zeit, zeit);
    RunOrAbort([&] {
        const auto end = qScopeGuard([this] { UnlockKatsAfterDrag(); });
        LocateUnchangedKatOrReject(cell.Key);
        StoreDroppedCell(cell, zeit);
    });
    Rebuild();
    if (FocusCell(cell.Key) || FocusCell({cell.Key.KatNr})) CheckPanelAfterDrop();
}

void TTimeBoardForm::HandleDragEnd() {
    UnlockKatsAfterDrag();
    if (Geaendert() || Closing) return;
    if (IsBoardActive()) Board.FocusCell(panelCell_.Key);
    if (!tvOrg->FocusedColumn() && tvOrg->ColumnCount() > 0) tvOrg->FocusColumn(&tvOrg->Columns(0));
    SelectKat();
}

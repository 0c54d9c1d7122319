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
constexpr std::chrono::milliseconds DropLockWait{1500}; // with the mouse button held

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
    WatchView(*tvOrg);
    WatchView(*tvKat);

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

    Drag.OnStart = [this](QString& text) { StartDrag(text); };
    Drag.OnOver = [this](const TGridDragPlace& at, bool& accept) { DragOver(at, accept); };
    Drag.OnDrop = [this](const TGridDragPlace& at) { DragDrop(at); };
    Drag.OnEnd = [this] { FinishDrag(); };
}

void TTimeBoardForm::AddPanelButtons() {
    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    gb_Kat->Items->addLayout(row);
    btn_Post = AddPushButton(row, "btn_Post", "Speichern", {}, [this] { miPostClick(); });
    btn_Post->SetImage(&ImageModul().imlWorkButtons, SaveImage);
    btn_Cancel = AddPushButton(row, "btn_Cancel", "Zuruecksetzen", {}, [this] { miCancelClick(); });
    btn_Cancel->SetImage(&ImageModul().imlWorkButtons, CancelImage);
    btn_Cancel->setFocusPolicy(Qt::TabFocus); // it works also when what was typed can't be left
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

    // Tab leads from the views straight to what can be typed.
    QWidget* before = tvKat;
    for (QWidget* next : edits_) setTabOrder(std::exchange(before, next), next);
    for (QWidget* next : {btn_Post, btn_Cancel, btn_ResetKat}) {
        setTabOrder(std::exchange(before, next), next);
    }
}

void TTimeBoardForm::WatchEdit(TZNCustomEdit* edit) {
    edits_.push_back(edit);
    edit->OnChange = [this] {
        if (KatOrgUpdating || Refreshing || Creating || Geaendert() || !panelCell_.Key) return;
        SetGeaendert(true);
        EnableControls();
    };
}

void TTimeBoardForm::WatchView(TZNGridView& view) {
    const auto follow = [this, &view] {
        if (chosen_ == &view) SelectKat();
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
        if (!isGone_ && view.isAncestorOf(now)) ViewEntered(view);
    });
}

// Views tell of their focus even while the window is taken apart.
void TTimeBoardForm::Destruct() {
    Drag.Cancel();
    isGone_ = true;
    TBoardForm::Destruct();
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
    const bool isEmpty = chosen_->RowCount() == 0;
    TZNGridView* const other = IsBoardChosen() ? tvKat : tvOrg;
    if (isEmpty && other->RowCount() > 0) chosen_ = other;
    SelectKat();
}

void TTimeBoardForm::RefreshData() {
    if (CheckGeaendert()) TBoardForm::RefreshData();
}

void TTimeBoardForm::UpdateZeitColumn() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    TBoardForm::UpdateZeitColumn();
}

void TTimeBoardForm::ViewEntered(TZNGridView& view) {
    if (Geaendert() || Drag.Source()) return;
    chosen_ = &view;
    SelectKat();
}

const TBoardCell* TTimeBoardForm::ChosenCell() const {
    if (IsBoardChosen()) return Board.FocusedCell();
    const QVariant index = tvKat->FocusedValue(IndexColumn);
    return index.isNull() ? nullptr : &listed_.at(index.toInt());
}

void TTimeBoardForm::SelectKat() {
    if (Creating || Closing || Refreshing || Geaendert() || Drag.IsDragging()) return;
    ShowPanel(ChosenCell());
}

void TTimeBoardForm::ShowPanel(const TBoardCell* cell) {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    const bool isThere = cell && KatDB.Active() && KatDB.Locate(Kat::KatNr, cell->Key.KatNr);
    if (!isThere || cell->Key != panelCell_.Key) ClearFehler(); // of a cell that was dropped
    panelCell_ = isThere ? *cell : TBoardCell();
    const auto value = [&](const char* field) {
        return isThere ? KatDB.FieldByName(field).Value() : QVariant();
    };
    fld_KatNr->SetValue(value(Kat::KatNr));
    fld_KatKurz->setText(value(Kat::KatKurz).toString());
    fld_KatLang->setText(value(Kat::KatLang).toString());
    for (TZNCustomEdit* edit : edits_) edit->setEnabled(isThere);
    if (isThere) {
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
    loaded_ = TextsOf(edits_);
}

bool TTimeBoardForm::FocusCell(TBoardKey key) {
    if (Board.Focus(key)) {
        chosen_ = tvOrg;
    } else {
        int row = 0;
        while (row < tvKat->RowCount() && !Matches(key, ListedCell(tvKat->RecordAt(row)).Key))
            ++row;
        if (row == tvKat->RowCount()) return false;
        tvKat->FocusRow(row);
        chosen_ = tvKat;
    }
    FocusWorkGrid();
    SelectKat();
    return true;
}

void TTimeBoardForm::FocusWorkGrid() {
    if (Geaendert()) {
        TimeEdit()->setFocus();
    } else if (IsBoardChosen()) {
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
    TryChanges(table_, [this] { table_.UnlockTable(); }); // a closed table has no lock left
}

// Shows how things are now. The keyboard goes to the board: what people still type must not get
// into another class.
void TTimeBoardForm::Refuse(TBoardKey key) {
    const QString katKurz = fld_KatKurz->text();
    const bool isThere = KatDB.Locate(Kat::KatNr, key.KatNr);
    CancelRecord();
    RefreshData();
    if (!FocusCell(key) && !FocusCell({key.KatNr})) FocusWorkGrid();
    if (isThere) TellChanged(this, katKurz);
    TellDeleted(this, katKurz);
}

void TTimeBoardForm::CheckSettings() {
    Shown.Check(this, [this, key = panelCell_.Key] {
        CancelRecord();
        RefreshData();
        FocusCell(key);
    });
}

void TTimeBoardForm::LocateKat(TBoardKey key) {
    KatDB.Refresh();
    if (!KatDB.Locate(Kat::KatNr, key.KatNr)) Refuse(key);
}

// For a change that isn't typed: it means what people see.
void TTimeBoardForm::CheckUnchanged(TBoardKey key) {
    CheckSettings();
    LocateKat(key);
    const QStringList seen = loaded_;
    LoadPanel();
    if (loaded_ != seen || StoredZeit(key) != panelCell_.Zeit) Refuse(key);
}

// Brings the panel up to date around what was typed. False when the same was changed elsewhere.
bool TTimeBoardForm::TakeOthers() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    const QStringList seen = loaded_, typed = TextsOf(edits_);
    LoadPanel();
    if (IsMoving()) BeginMove();
    bool isFree = true;
    for (qsizetype i = 0; i < seen.size(); ++i) {
        if (typed[i] == seen[i]) continue;
        isFree &= loaded_[i] == seen[i] || loaded_[i] == typed[i];
        edits_[i]->setText(typed[i]);
    }
    return isFree;
}

// False when something has changed since the checks. Nobody can be told before this has ended.
bool TTimeBoardForm::StorePanel(TBoardKey key) {
    const TKatLock lock(*this);
    TOwnTable teams(TKarteiTable(KatDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction(KatDB, {&teams});
    KatDB.Refresh();
    bool isCurrent = false;
    (void)RunUnattended(DropLockWait, [&] { isCurrent = Shown.IsCurrent(); });
    if (!isCurrent || !KatDB.Locate(Kat::KatNr, key.KatNr) || !TakeOthers()) return false;
    WriteKatPanel();
    transaction.Commit();
    return true;
}

int TTimeBoardForm::CountErgebnisse(TBoardKey key) const {
    if (key.LNr == 0 && panelCell_.Zeit == Zeit::Keine) return 0; // without a start it has none
    const auto isMoved = [&](int katNr) { return katNr == key.KatNr || MovesAlong(katNr); };
    return StaffelnMitZiel(*AktWK(), isMoved, key.LNr);
}

void TTimeBoardForm::AskErgebnisse(int count, const QString& before) {
    if (count == 0 && before.isEmpty()) return;
    const QString text =
        count == 0 ? MLText("Wollen Sie das wirklich?")
                   : MLText("%1 Staffeln haben bereits Zielzeiten, und ihre Ergebnisse koennen "
                            "sich dadurch aendern.\\\\nWollen Sie das wirklich?")
                         .arg(count);
    if (!FrageNein(this, windowTitle(), before.isEmpty() ? text : before + '\n' + text)) Abort();
}

QStringList TTimeBoardForm::ChangedNotstarts(const TRaceKat& kat, const TRaceKat& then) const {
    QStringList texts;
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        const int zeit = kat.Notstart[lNr];
        if (then.Notstart[lNr] == zeit) continue;
        texts += kat.KatKurz + '/' + QString::number(lNr) + " (" + ZeitText(zeit) + ')';
    }
    return texts;
}

void TTimeBoardForm::AskFollowing(TBoardKey key, int from, int to) {
    Following = TFollowingStarts::Stay;
    if (from >= Zeit::Keine || to >= Zeit::Keine || from == to) return;
    const QStringList starts = FollowingStarts(key, from, to);
    if (starts.isEmpty()) return;
    const QString question = MLText("Notstarts und Neustarts: %1\\\\nSollen sie ebenso verschoben "
                                    "werden?")
                                 .arg(starts.join(", "));
    SystemBeep();
    // Once people have finished it corrects what has been, and isn't a later start for all.
    const auto kind = CountErgebnisse(key) > 0 ? mdtFrageNein : mdtFrageAbbruch;
    const int answer = ZNMsgDlg(this, kind, windowTitle(), question);
    if (answer == mrCancel) Abort();
    if (answer == mrYes) Following = TFollowingStarts::Move;
}

int TTimeBoardForm::ZeitIn(const TZNWKZeitEdit& edit, int replaced) {
    return edit.WKZeitAbs() ? TRaceDay(*AktWK()).InPlaceOf(edit.Wert(), replaced) : edit.Wert();
}

int TTimeBoardForm::CountTyped() {
    const auto* time = dynamic_cast<TZNWKZeitEdit*>(TimeEdit());
    if (!time || time->IsNull() || ZeitIn(*time, panelCell_.Zeit) == panelCell_.Zeit) return 0;
    return CountErgebnisse(panelCell_.Key);
}

void TTimeBoardForm::PostRecord() {
    if (!Geaendert()) return;
    const TBoardKey key = panelCell_.Key;
    ClearFehler();
    CheckControls();
    CheckSettings();
    const auto* time = dynamic_cast<TZNWKZeitEdit*>(TimeEdit());
    const int from = panelCell_.Zeit, to = time ? ZeitIn(*time, from) : from;
    AskErgebnisse(CountTyped(), TextOfTyped(from, to));
    AskFollowing(key, from, to);
    ChangeTables([&] {
        LocateKat(key);
        if (!TakeOthers()) Refuse(key);
        ValidateRecord();
        CheckFehler();
        if (!StorePanel(key)) Refuse(key);
    });
    SetMoving(Zeit::Keine);
    SetGeaendert(false);
    EnableControls();
    Rebuild();
    if (!FocusCell(key)) FocusCell({key.KatNr});
}

void TTimeBoardForm::CancelRecord() {
    SetMoving(Zeit::Keine);
    SetGeaendert(false);
    SelectKat();
}

QString TTimeBoardForm::TextOfRemoval(TBoardKey) {
    const QString time = DragText() + " (" + ZeitText(panelCell_.Zeit) + ')';
    return MLText("Damit gehen verloren: %1").arg(time);
}

void TTimeBoardForm::btn_ResetKatClick() {
    const TBoardKey key = panelCell_.Key;
    AskErgebnisse(CountRemoved(key), TextOfRemoval(key));
    ChangeTables([&] {
        CheckUnchanged(key);
        RemoveTime(key);
    });
    Rebuild();
    if (!FocusCell(key)) FocusCell({key.KatNr});
}

// --- Moving a time ---

bool TTimeBoardForm::MovesAlong(int katNr) const {
    return IsMoving() && std::ranges::any_of(Board.Cells(), [&](const TBoardCell& cell) {
               return cell.Key.KatNr == katNr && cell.Zeit == altMoveStartZ1;
           });
}

void TTimeBoardForm::SetMoving(int zeit) {
    altMoveStartZ1 = zeit;
    lbl_MoveStartZ1->setVisible(IsMoving());
    if (!IsMoving()) return;
    QStringList others;
    for (const TRaceKat& kat : ReadKats(KatDB)) {
        if (kat.KatNr != panelCell_.Key.KatNr && MovesAlong(kat.KatNr)) others += kat.KatKurz;
    }
    QString text = MLText(moveRequest_);
    if (!others.isEmpty()) text += '\n' + MLText("Es gehen mit:") + ' ' + others.join(", ");
    lbl_MoveStartZ1->setText(text);
}

void TTimeBoardForm::miMoveStartZ1Click() {
    SetMoving(panelCell_.Zeit);
    SetGeaendert(true);
    BeginMove();
    TimeEdit()->setFocus();
    TimeEdit()->selectAll();
    EnableControls();
}

// --- Dragging. The panel stays on the dragged cell meanwhile ---

void TTimeBoardForm::StartDrag(QString& text) {
    if (Geaendert()) Abort();
    chosen_ = Drag.Source();
    SelectKat();
    if (tvOrg->ColumnCount() == 0) {
        ShowMeldung(this, windowTitle(),
                    "Um eine neue Spalte fuer die Startzeit zu erzeugen, geben Sie die Startzeit "
                    "unten ein.");
        Abort();
    }
    if (!panelCell_.Key) Abort();
    BeginDrag();
    text = DragText();
    btn_ResetKat->setEnabled(false);
}

void TTimeBoardForm::DragOver(const TGridDragPlace& at, bool& accept) {
    TZNGridColumn* const column = at.View == tvOrg ? at.Hit.Column : nullptr;
    tvOrg->FocusColumn(column);
    const int zeit = column ? TStartBoard::ZeitOf(*column) : Zeit::Keine;
    accept = zeit != Zeit::Keine && zeit != panelCell_.Zeit;
}

void TTimeBoardForm::DragDrop(const TGridDragPlace& at) {
    const TBoardCell cell = panelCell_;
    const int zeit = TStartBoard::ZeitOf(*at.Hit.Column);
    EndDrag(); // no PC waits for the answer
    AskErgebnisse(CountDropped(cell, zeit), TextOfMove(cell.Key, cell.Zeit, zeit));
    AskFollowing(cell.Key, cell.Zeit, zeit);
    ChangeTables([&] {
        const auto end = qScopeGuard([this] { EndDrag(); });
        CheckUnchanged(cell.Key);
        DropCell(cell, zeit);
    });
    Rebuild();
    if (FocusCell(cell.Key) || FocusCell({cell.Key.KatNr})) AfterDrop();
}

void TTimeBoardForm::FinishDrag() {
    EndDrag();
    if (Geaendert() || Closing) return;
    if (IsBoardChosen()) Board.Focus(panelCell_.Key);
    if (!tvOrg->FocusedColumn() && tvOrg->ColumnCount() > 0) tvOrg->FocusColumn(&tvOrg->Columns(0));
    SelectKat();
}

// Edits the records of a work window's tables.
//
// The dataset's state determines which commands the window allows:
//
//     browsing    New, Delete, Refresh, and all that shows records in another way
//     editing     Save, Cancel
//     inserting   Save, which begins the next new record, and Cancel
//
// A record is saved only while PostPressed is set (BaseWork.h). If the user tries to leave a
// changed record, a mark at the cell asks him to save or cancel. The grid then ignores typing until
// he clicks or presses F2.
#include "framework/work/BaseWork.h"

#include "base/Abort.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/ZNDXWKZeitEdit.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/work/ConfirmVerluste.h"

namespace {

struct TStateTexts {
    const char* Status;
    const char* CancelHint;
    const char* Request; // shown if the user wants to leave the record
};
constexpr char OldContent[] = "Alten Inhalt wiederherstellen";
constexpr TStateTexts Browsing{"", OldContent, ""};
constexpr TStateTexts Editing{"Geaendert", OldContent,
                              "Bitte Aenderungen Speichern (Eingabe) oder Zuruecksetzen (Esc)!"};
constexpr TStateTexts Inserting{
    "EinfuegenStatus", "Einfuegemodus beenden",
    "Bitte Aenderungen Speichern (Eingabe) oder Neueingabe beenden (Esc)!"};

const TStateTexts& StateTextsOf(bool changed, const TDataSet* table) {
    if (!changed) return Browsing;
    return table && table->State() == dsInsert ? Inserting : Editing;
}

bool IsBeingEdited(const TDataSet* table) {
    return table && (table->State() == dsEdit || table->State() == dsInsert);
}

// Doesn't use isVisible(), because shortcuts work even if the whole menu is hidden.
bool IsAllowed(const TZNMenuItem* item) {
    return !item->isHidden() && item->isEnabled();
}

} // namespace

// --- Tables ---

void TBaseWorkForm::AttachTable(TKarteiTable& table) {
    TDataSource* source = &WorkSrc;
    if (&table != &WorkDB) {
        source = sources_.emplace_back(std::make_unique<TDataSource>(&table)).get();
    }
    source->OnStateChange = [this, &table] { WorkSrcStateChange(table); };
    source->OnUpdateData = [this] { AbortIfUnsaved(); };
    table.BeforeInsert = [this](TDataSet&) { WorkDBBeforeInsert(); };
    table.OnNewRecord = [this](TDataSet& t) { WorkDBNewRecord(t); };
    table.BeforePost = [this](TDataSet& t) { WorkDBBeforePost(t); };
    table.AfterPost = [this](TDataSet& t) { WorkDBAfterPost(t); };
    table.AfterCancel = [this](TDataSet& t) { WorkDBAfterCancel(t); };
    table.BeforeDelete = [this](TDataSet& t) { ConfirmDeletionOrAbort(t); };
    table.OnEditError = [this](TDataSet& t, const EDatabaseError& error, TDataAction& action) {
        HandleRecordError(t, error, action, FocusedRecordText(t));
    };
    table.OnPostError = [this](TDataSet& t, const EDatabaseError& error, TDataAction& action) {
        const auto enable = qScopeGuard([this] { Guarded([this] { EnableControls(); }); });
        HandleRecordError(t, error, action, FocusedRecordText(t));
    };
    table.OnDeleteError = [this](TDataSet& t, const EDatabaseError& error, TDataAction& action) {
        HandleDeleteError(t, error, action, FocusedRecordText(t));
    };
}

TZNGridView* TBaseWorkForm::ViewOf(const TDataSet& table) const {
    if (detailView_ && detailView_->DataSet() == &table) return detailView_;
    for (int i = 0; i < WorkGrid->ViewCount(); ++i) {
        if (WorkGrid->Views(i).DataSet() == &table) return &WorkGrid->Views(i);
    }
    return nullptr;
}

QString TBaseWorkForm::FocusedRecordText(const TDataSet& table) const {
    const TZNGridView* view = ViewOf(table);
    return view ? view->ShortRecordText(view->FocusedRecord()) : QString();
}

void TBaseWorkForm::EditRecordOrAbort(TDataSet& table) {
    TZNGridView* view = ViewOf(table);
    if (!view) return table.Edit();
    AbortOnceIfRecordReplaced(table);
    view->BeginEditOrAbort();
}

void TBaseWorkForm::AbortOnceIfRecordReplaced(const TDataSet& table) {
    TZNGridView* view = ViewOf(table);
    if (!view || !view->IsFocusedRecordUnseen()) return;
    view->MarkFocusedRecordAsSeen();
    ShowFehlerCaptionAbort(this, "Hinweis",
                           MLText("Hier steht jetzt ein anderer Datensatz:") + '\n' +
                               FocusedRecordText(table));
}

TDataSet* TBaseWorkForm::ActiveDataSet() const {
    const TZNGridView* view = WorkGrid->ActiveView();
    return view ? view->DataSet() : nullptr;
}

// --- The changed state ---

bool TBaseWorkForm::IsEditingRecord() const {
    return IsBeingEdited(&WorkDB) ||
           std::any_of(sources_.begin(), sources_.end(),
                       [](const auto& source) { return IsBeingEdited(source->DataSet()); });
}

void TBaseWorkForm::WorkSrcStateChange(TDataSet& table) {
    editNote_.reset();
    auto* edited = table.State() == dsEdit ? dynamic_cast<TKarteiTable*>(&table) : nullptr;
    if (edited) editNote_.emplace(*edited);
    if (Creating) return;
    SetGeaendert(IsEditingRecord());
    ClearFehler();
    if (IsBeingEdited(&table)) EnableControls();
}

void TBaseWorkForm::SetGeaendert(bool geaendert) {
    if (geaendert == FGeaendert) return;
    FGeaendert = geaendert;
    const TStateTexts& texts = StateTextsOf(geaendert, ActiveDataSet());
    WriteGeaendert(texts.Status);
    miCancel->setToolTip(MLText(texts.CancelHint) + " (" + MLText(miCancel->ShortCutText) + ")");
}

bool TBaseWorkForm::HasUnsavedInput() const {
    const TZNGridView* const view = WorkGrid->ActiveView();
    return Geaendert() && (!IsOnEmptyNewRecord() || (view && view->HasUncommittedInput()));
}

bool TBaseWorkForm::CheckGeaendert() {
    if (!Geaendert()) return true;
    if (IsOnEmptyNewRecord()) {
        const bool isMoving = WorkGrid->ActiveView()->IsMovingFocus();
        LeaveNewRecordIfEmpty();
        // Another row has the focus now. Typing must not change it unless the user has chosen it.
        SetGridTypingBlocked(!isMoving);
        if (!IsOnNewRecord()) return true;
    }
    try {
        const TZNGridView& view = IsEditingDetail() ? *detailView_ : *WorkGrid->ActiveView();
        TZNGridColumn* column = view.FocusedColumn();
        if (!column && !view.VisibleColumns().empty()) column = view.VisibleColumns().front();
        SetGridTypingBlocked(true);
        if (column) SetSpalteFehler(*column, StateTextsOf(true, ActiveDataSet()).Request);
        CheckFehler();
    } catch (...) {
        // Ignores all errors, also the EAbort of CheckFehler().
    }
    return false;
}

void TBaseWorkForm::SetGridTypingBlocked(bool blocked) {
    if (detailView_) detailView_->SetTypingBlocked(false);
    if (TZNGridView* const view = WorkGrid->ActiveView()) view->SetTypingBlocked(blocked);
}

// If the user has changed something since he agreed to close, asks him again.
void TBaseWorkForm::FormCloseQuery(bool& canClose) {
    if (Geaendert()) ResetCloseConfirmation();
    TFensterForm::FormCloseQuery(canClose);
}

void TBaseWorkForm::CloseQuery(bool& canClose) {
    canClose = !DoingAfterVisible && CheckGeaendert();
    Closing = canClose;
    if (canClose) return;
    if (isHidden()) {
        show();
        if (!IsMainForm) FensterListe()->ChangeFensterItemStatus(this, FensterArt(), false);
    }
    raise();
    FocusForm();
}

void TBaseWorkForm::EnableControls() {
    if (Creating) return;
    Closing = false;
    for (QWidget* control :
         std::initializer_list<QWidget*>{miRefresh, miInsert, miDelete, spWorkLeft, miFormate,
                                         miAnsicht, miWorkGridColumns, miWorkGridLayout}) {
        control->setEnabled(!Geaendert());
    }
    miPost->setEnabled(Geaendert());
    miCancel->setEnabled(Geaendert());
    const TZNGridView* view = WorkGrid->ActiveView();
    miSuchen->setEnabled(!Geaendert() && view && view->GroupingColumns().empty());
    EnableOwnControls();
    EnableViewTabs();
}

void TBaseWorkForm::EnableViewTabs() {
    if (Creating) return;
    for (int i = 0; i < WorkGrid->LevelCount(); ++i) {
        if (WorkGrid->Levels(i).View == WorkGrid->ActiveView()) continue;
        WorkGrid->Levels(i).Visible = !Geaendert();
        if (i < WorkTabs->count()) WorkTabs->SetTabVisible(i, !Geaendert());
    }
}

// --- Commands ---

void TBaseWorkForm::tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) {
    if (e->key() == Qt::Key_F8 && detailView_ && WorkGrid->ActiveView() == tvWorkGridDB) {
        handled = true;
        LeaveNewRecordIfEmpty();
        if (!IsOnNewRecord()) FocusDetails();
        return;
    }
    const bool isTab = e->key() == Qt::Key_Tab || e->key() == Qt::Key_Backtab;
    if (isTab && (e->modifiers() & Qt::ControlModifier) && WorkTabs->isVisible()) {
        handled = true;
        const int count = WorkTabs->count();
        const int step = e->modifiers() & Qt::ShiftModifier ? count - 1 : 1;
        if (CheckGeaendert()) WorkTabs->setCurrentIndex((WorkTabs->currentIndex() + step) % count);
        return;
    }
    struct TCommand {
        int Key;
        Qt::KeyboardModifiers Modifiers;
        const TZNMenuItem* Item;
        bool IsAllowed;
        void (TBaseWorkForm::*Run)();
        bool IsTaken = false; // the editor never gets this key
    };
    const Qt::KeyboardModifiers modifiers = e->modifiers() & ~Qt::KeypadModifier;
    const bool isNew = e->key() == Qt::Key_Insert && !modifiers && !e->isAutoRepeat();
    if (isNew) LeaveNewRecordIfEmpty();
    const bool changed = Geaendert();
    const TCommand commands[] = {
        {Qt::Key_Insert, {}, miInsert, !changed, &TBaseWorkForm::miInsertClick, true},
        {Qt::Key_Return, {}, miPost, changed, &TBaseWorkForm::miPostClick},
        {Qt::Key_Enter, {}, miPost, changed, &TBaseWorkForm::miPostClick},
        {Qt::Key_Escape, {}, miCancel, changed, &TBaseWorkForm::miCancelClick},
        {Qt::Key_Delete, Qt::ControlModifier, miDelete, !changed, &TBaseWorkForm::miDeleteClick,
         true},
        {Qt::Key_F5, {}, miRefresh, true, &TBaseWorkForm::miRefreshClick},
    };
    for (const TCommand& command : commands) {
        if (e->key() != command.Key || modifiers != command.Modifiers) continue;
        const bool runs = command.IsAllowed && IsAllowed(command.Item);
        handled = runs || command.IsTaken;
        if (isNew && changed) CheckGeaendert(); // shows why no new record begins
        // A key that is held down runs its command only once.
        if (runs && !e->isAutoRepeat()) (this->*command.Run)();
        return;
    }
}

// Insert, Enter, Esc and the function keys also work if the focus isn't in the grid.
void TBaseWorkForm::KeyPressEvent(QKeyEvent* e) {
    const int key = e->key();
    bool handled = false;
    if (key == Qt::Key_Insert || key == Qt::Key_Return || key == Qt::Key_Enter ||
        key == Qt::Key_Escape || (key >= Qt::Key_F2 && key <= Qt::Key_F12)) {
        tvWorkGridDBEditKeyDown(e, handled);
    }
    if (!handled && key == Qt::Key_Escape) return FocusWorkGrid();
    if (!handled) TZNTitleForm::KeyPressEvent(e);
}

// If the user clicks a disabled control, asks him to save or cancel first.
void TBaseWorkForm::MousePressEvent(QMouseEvent* e) {
    const QWidget* const control = childAt(e->pos());
    if (control && !control->isEnabled()) CheckGeaendert();
    TFensterForm::MousePressEvent(e);
}

void TBaseWorkForm::miInsertClick() {
    AppendRecord();
    FocusWorkGrid();
}

void TBaseWorkForm::miPostClick() {
    SetGridTypingBlocked(false);
    const QScopedValueRollback allowPost(PostPressed, true);
    PostRecord();
}

void TBaseWorkForm::miCancelClick() {
    const TZNGridView* const view = WorkGrid->ActiveView();
    const bool isNew = view && view->DataSet() && view->DataSet()->State() == dsInsert;
    const bool isNewTyped = isNew && (view->HasUncommittedInput() || !IsOnEmptyNewRecord());
    ClearFehler();
    CancelRecord();
    EnableControls();
    FocusWorkGrid();
    SetGridTypingBlocked(isNewTyped); // another row has the focus now
}

void TBaseWorkForm::miDeleteClick() {
    FocusWorkGrid();
    DeleteFocusedRecord();
    // The focus has moved to the next record, as the user expects. Marks this record as seen, so
    // that he can edit it without a warning.
    WorkGrid->ActiveView()->MarkFocusedRecordAsSeen();
    if (detailView_) detailView_->MarkFocusedRecordAsSeen();
}

void TBaseWorkForm::AppendRecord() {
    if (TDataSet* table = ActiveDataSet()) table->Append();
}

void TBaseWorkForm::PostRecord() {
    TDataSet* table = ActiveDataSet();
    const QScopedValueRollback allowPost(PostPressed, true);
    const bool isInDetails = detailView_ && detailView_->Grid().isAncestorOf(focusWidget());
    if (IsEditingDetail()) detailDB_->Post();
    if (IsBeingEdited(table)) table->Post();
    // A message box may have taken the focus, or the focused cell may be gone.
    if (detailView_) isInDetails ? FocusDetails() : FocusAfterCheck();
}

void TBaseWorkForm::CancelRecord() {
    if (IsEditingDetail()) detailDB_->Cancel();
    if (TDataSet* table = ActiveDataSet()) table->Cancel();
}

void TBaseWorkForm::DeleteFocusedRecord() {
    if (TZNGridView* view = WorkGrid->ActiveView()) view->DeleteFocusedRecord();
}

// --- New records ---

void TBaseWorkForm::WorkDBBeforeInsert() {
    ClearFehler();
    if (!isNextInsert_ && !IsAllowed(miInsert)) Abort();
    if (!CheckGeaendert()) Abort();
    BeforeInsert();
}

void TBaseWorkForm::WorkDBNewRecord(TDataSet& table) {
    try {
        InitNewRecord();
    } catch (const EDatabaseError& error) {
        table.Cancel();
        ShowDatabaseError(this, error, table.TableName());
        Abort();
    } catch (...) {
        table.Cancel();
        throw;
    }
}

// --- Saving ---

// Aborts a refresh or a move to another record if it would save changes without the user's command.
void TBaseWorkForm::AbortIfUnsaved() {
    if (!PostPressed && !CheckGeaendert()) Abort();
}

void TBaseWorkForm::RunCheckAndFocusGrid(const std::function<void()>& check) {
    try {
        check();
    } catch (...) {
        FocusAfterCheck();
        throw;
    }
    FocusAfterCheck();
}

void TBaseWorkForm::WorkDBBeforePost(TDataSet& table) {
    ClearFehler();
    WasInsert = table.State() == dsInsert;
    // The checks may call UpdateRecord(), which is refused unless PostPressed is set.
    const QScopedValueRollback allowPost(PostPressed, true);
    CheckControls();
    RunCheckAndFocusGrid([this] { ValidateRecord(); });
    CheckFehler();
    auto* numbered = dynamic_cast<TKarteiTable*>(&table);
    if (UseAutoIncIdNr && numbered) SetNextIdOnInsert(*numbered);
}

void TBaseWorkForm::WorkDBAfterPost(TDataSet& table) {
    const bool continuesInserting = WasInsert && &table == ActiveDataSet();
    ShowDefaultHint();
    try {
        table.FlushBuffers();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, table.TableName());
    }
    try {
        if (table.Active()) table.Refresh();
    } catch (const EDatabaseError&) {
        // Ignores the error: the record is stored, and the next Refresh will report it.
    }
    if (!continuesInserting || !table.Active()) {
        EnableControls();
        return;
    }
    try {
        const QScopedValueRollback next(isNextInsert_, true);
        // The new record must not be saved without the user's command.
        const QScopedValueRollback refusePost(PostPressed, false);
        AppendRecord();
    } catch (...) {
        EnableControls();
        throw;
    }
}

void TBaseWorkForm::WorkDBAfterCancel(TDataSet&) {
    ClearFehler();
    SetGeaendert(IsEditingRecord());
    EnableControls();
}

// --- Deleting ---

QString TBaseWorkForm::CurrentRecordText() const {
    const TZNGridView* view = WorkGrid->ActiveView();
    return view ? view->ShortRecordText(view->FocusedRecord()) : QString();
}

void TBaseWorkForm::ConfirmDeletionOrAbort(TDataSet& table) {
    ClearFehler();
    if (!IsAllowed(miDelete) || !CheckGeaendert()) Abort();
    const TBookmark confirmedRecord = table.GetBookmark();
    const QString question = txDeleteConfirm + '\n' + CurrentRecordText(),
                  verluste = VerlusteIfDeleted();
    const bool isAgreed = verluste.isEmpty()
                              ? FrageJaNein(this, windowTitle(), question)
                              : ConfirmVerluste(this, windowTitle(), question, verluste);
    if (!isAgreed) Abort();
    // Aborts if another record has become the current one while the question was open.
    if (!table.Active() || table.GetBookmark() != confirmedRecord) Abort();
    RunCheckAndFocusGrid([this] { BeforeDelete(); });
}

// --- Marks ---

void TBaseWorkForm::CheckSpalteEingabe(TZNGridColumn& column) {
    const TZNGridView& view = column.View();
    const QVariant value = view.Value(view.FocusedRecord(), column);
    const bool isZeit = dynamic_cast<const TZNDXWKZeitEditProperties*>(&column.Properties());
    const bool isEmpty =
        isZeit ? value.isNull() || value.toInt() >= Zeit::Keine : value.toString().isEmpty();
    if (isEmpty) SetSpalteFehler(column, "Eingabe fehlt");
}

// If the user saves from the details, the focus stays there.
void TBaseWorkForm::FocusAfterCheck() {
    if (detailView_ && BottomPanel->isVisible() && BottomPanel->isAncestorOf(focusWidget())) return;
    FocusWorkGrid();
}

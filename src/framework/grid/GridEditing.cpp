#include "framework/grid/GridEditing.h"

#include "framework/grid/EditRefused.h"
#include "framework/grid/GridRecords.h"
#include "framework/grid/GridTable.h"

TGridEditing::~TGridEditing() {
    if (widget_) widget_->deleteLater();
}

TGridEditProperties& TGridEditing::Properties() const {
    return view_.PropertiesOf(view_.FocusedRecord(), *column_);
}

QVariant TGridEditing::Value() const {
    return view_.Value(view_.FocusedRecord(), *column_);
}

bool TGridEditing::TryAdoptFocusedColumn() {
    column_ = view_.FocusedColumn();
    return !view_.IsFocusedRecordUnseen() && IsEditable();
}

bool TGridEditing::IsEditable() const {
    const TZNGridColumn* const column = view_.FocusedColumn();
    if (!column || !column->Editing || !view_.Options.Editing) return false;
    if (view_.FocusedRecord() == TGridRecord::None) return false;
    if (!view_.DataSet()) return true;
    const TField* field = column->FindField();
    return view_.DataSet()->CanModify() &&
           (!field || (field->FieldKind() == fkData && !field->ReadOnly()));
}

// --- Opening and closing ---

bool TGridEditing::Open() {
    if (editor_) {
        if (!widget_->hasFocus()) widget_->setFocus();
        return true;
    }
    if (!TryAdoptFocusedColumn()) return false;
    editor_ = Properties().CreateEditor(view_.table_->viewport());
    if (!editor_) return false;
    widget_ = editor_->Widget();
    shownValue_ = Value();
    editor_->SetEditValue(shownValue_);
    editor_->OnEditing = [this] { return typed_ || Start(); };
    editor_->OnEdited = [this](bool final) { HandleEdited(final); };
    // The table and the window get the editor's keys first.
    widget_->installEventFilter(view_.table_);
    for (QWidget* part : widget_->findChildren<QWidget*>()) {
        part->installEventFilter(view_.table_);
    }
    MoveEditorToCell();
    widget_->show();
    // Returns the focus to the editor if the user clicks on a row. The focus may leave the cell
    // only after the dataset has agreed.
    view_.table_->setFocusProxy(widget_);
    widget_->setFocus();
    if (editor_) editor_->SelectAll();
    return editor_ != nullptr;
}

void TGridEditing::MoveEditorToCell() {
    if (!widget_ || !editor_) return;
    const int row = view_.FocusedRow();
    widget_->setGeometry(view_.table_->CellRect(row, *column_).adjusted(0, 0, -1, -1));
}

void TGridEditing::Close() {
    if (!editor_) return;
    if (std::exchange(typed_, false))
        editor_->SetEditValue(shownValue_); // so that no invalid text remains
    editor_ = nullptr;
    written_ = false;
    const QPointer<QWidget> widget = std::exchange(widget_, nullptr);
    if (!widget) return;
    // Asks the window for its focus widget, not the application, because a message box may be open.
    const QWidget* focused = view_.table_->window()->focusWidget();
    const bool hadFocus = focused == widget || widget->isAncestorOf(focused);
    view_.table_->setFocusProxy(nullptr);
    if (hadFocus) view_.table_->ReclaimFocusFromEditor();
    if (!widget) return;
    widget->hide();
    widget->deleteLater();
}

void TGridEditing::ShowValue() {
    if (!editor_) return;
    // If the record is no longer in edit state, the typed text is discarded.
    if (typed_ && (view_.IsEditingRecord() || !view_.DataSet())) return;
    const QVariant value = Value();
    const bool isStored = !view_.IsEditingRecord() && std::exchange(written_, false);
    if (!std::exchange(typed_, false) && value == shownValue_ && !isStored) return;
    shownValue_ = value;
    editor_->SetEditValue(value);
    if (editor_) editor_->SelectAll(); // so that the next key replaces the text
}

void TGridEditing::UpdateUntypedText() {
    if (!editor_ || typed_) return;
    editor_->SetEditValue(shownValue_);
    if (editor_) editor_->SelectAll();
}

void TGridEditing::DiscardInput() {
    if (!editor_) return;
    typed_ = false;
    shownValue_ = Value();
    editor_->SetEditValue(shownValue_);
    if (editor_) editor_->SelectAll();
}

// --- Changing ---

// Puts the record into edit state at the first change. If this fails, the user learns it at once.
bool TGridEditing::Start() {
    const IGridEditor* editor = editor_;
    bool allow = true;
    view_.OnEditing(*column_, allow);
    if (!allow || editor != editor_) return false;
    if (!view_.DataSet()) return true;
    Properties().BeforeEdit();
    try {
        view_.BeginEditOrAbort();
    } catch (...) {
        if (TZNGridColumn* column = view_.FocusedColumn()) {
            TEditRefusedMsg refused(column);
            SendMsg(view_.window(), refused);
        }
        throw;
    }
    return editor == editor_ && view_.IsEditingRecord();
}

void TGridEditing::HandleEdited(bool isFinal) {
    typed_ = true;
    if (isFinal && Properties().ImmediatePost && !Commit()) return;
    view_.OnEditValueChanged(*column_);
}

bool TGridEditing::Commit() {
    if (!editor_ || !typed_) return true;
    if (!editor_->Validate()) return false;
    if (!editor_) return true;
    const QVariant value = editor_->EditValue();
    // Resets typed_ first: writing the value may make a handler post the record, which calls
    // Commit() again.
    typed_ = false;
    written_ = view_.IsEditingRecord();
    const QVariant formerValue = std::exchange(shownValue_, value);
    auto refused = qScopeGuard([&] {
        typed_ = editor_ != nullptr;
        shownValue_ = formerValue;
    });
    if (!view_.DataSet() && view_.Options.ColumnSorting) {
        view_.records_->FreezePosition(view_.focusedRecord_);
    }
    Write(value);
    refused.dismiss();
    return true;
}

void TGridEditing::Write(const QVariant& value) {
    TField* field = column_->IsBound() ? column_->FindField() : nullptr;
    if (field) {
        field->SetValue(value);
    } else {
        view_.SetValue(view_.FocusedRecord(), *column_, value);
    }
}

bool TGridEditing::HandleClickOrSpace(const QPoint* place) {
    column_ = view_.FocusedColumn();
    if (editor_ || !column_ || view_.FocusedRecord() == TGridRecord::None) return false;
    const QRect cell = view_.table_->CellRect(view_.FocusedRow(), *column_);
    const std::optional<QVariant> newValue = Properties().HandleClickOrSpace(Value(), cell, place);
    if (!newValue) return false;
    if (!TryAdoptFocusedColumn() || !Start()) return true;
    Write(*newValue);
    view_.OnEditValueChanged(*column_);
    return true;
}

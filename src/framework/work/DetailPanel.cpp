#include "framework/work/DetailPanel.h"

#include "framework/controls/forms/FormSteps.h"

TDetailPanel::TDetailPanel(TBaseWorkForm& form, const QString& linkField, int minWidth)
    : TZNSlidePanel(Qt::RightEdge), Form(form), linkField_(linkField) {
    SetShowSlideButton(false);
    SetOpenedLimits(minWidth, QWIDGETSIZE_MAX);
    hide();
    source_.OnDataChange = [this](TDataChange change, TField* field) {
        const bool isLink = change == dcField && field->FieldName() == linkField_;
        if (isLink && !geaendert_ && !isNewRecord_) Show(Record());
    };
}

void TDetailPanel::Show(TDataSet& record) {
    if (source_.DataSet() != &record) source_.SetDataSet(&record);
    if (isHidden() || !record.Active() || isBeginning_) return;
    ResetChanges();
    {
        const QScopedValueRollback filling(filling_, true);
        FillEdits();
    }
    OnShown();
}

void TDetailPanel::Close() {
    hide();
    ResetChanges();
}

void TDetailPanel::ShrinkIfTooWide() {
    if (OpenedSize() > qRound(Form.width() * 0.75)) SetOpenedSize(MinOpenedSize());
}

void TDetailPanel::FocusFirstEdit() {
    for (QWidget* part : findChildren<QWidget*>()) {
        if (auto* group = dynamic_cast<TZNGroupbox*>(part)) group->SetIsOpen(true);
    }
    for (QWidget* part = nextInFocusChain(); part != this; part = part->nextInFocusChain()) {
        const auto* edit = dynamic_cast<TZNCustomEdit*>(part);
        if (!edit || !isAncestorOf(edit) || !edit->isVisible()) continue;
        if (edit->isEnabled() && !edit->isReadOnly()) return RevealAndFocus(part);
    }
}

void TDetailPanel::ConnectFelder(TPanelFelder& felder, bool enterFocusesGrid) {
    felder.OnTyped = [this] { HandleTyped(); };
    felder.OnEnter = [this, enterFocusesGrid] {
        if (!Form.Geaendert()) return;
        Form.miPostClick();
        if (enterFocusesGrid) Form.WorkGrid->ActiveView()->setFocus();
    };
    // Esc resets the whole record, not only this edit.
    felder.OnEscape = [this](bool& handled) {
        handled = Form.Geaendert();
        if (handled) Form.miCancelClick();
    };
}

void TDetailPanel::BeginNewRecord(const std::function<void()>& fill) {
    Form.EditRecordOrAbort(Record());
    isNewRecord_ = true;
    LinkField().Clear();
    const QScopedValueRollback filling(filling_, true);
    fill();
}

// Marks the record as modified by setting a text field to its own value. Setting a number might
// have side effects.
static void MarkModified(TDataSet& record) {
    for (int i = 0; i < record.FieldCount(); ++i) {
        TField& field = record.Fields(i);
        if (IsTextField(field.DataType())) return field.SetValue(field.Value());
    }
}

void TDetailPanel::HandleTyped() {
    if (filling_) return;
    try {
        // The panel must not be cleared if EditRecordOrAbort() begins a new record in an empty
        // table.
        const QScopedValueRollback beginning(isBeginning_, true);
        Form.EditRecordOrAbort(Record());
        if (!Record().Modified()) MarkModified(Record());
    } catch (...) {
        Show(Record()); // discards the typed text at once
        throw;
    }
    geaendert_ = true;
}

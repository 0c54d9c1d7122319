#include "framework/grid/GridLookup.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/grid/GridDropDown.h"
#include "framework/grid/GridTyping.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/system/System.h"

namespace {

// Completes the typed text to the first entry that begins with it. If there is none, the user can't
// leave the cell.
class TGridLookupEdit : public TGridEdit<TZNCustomEdit> {
public:
    TGridLookupEdit(QWidget* parent, TGridLookupProperties& properties)
        : TGridEdit(parent), properties_(properties) {
        RightButton()->SetArrow(adDown);
        RightButton()->OnClick = [this] { DropDown(); };
    }

    QVariant EditValue() const override { return key_; }
    void ClearValue() override { ShowEditValue({}); }
    void ShowValue() override { ShowValueText(properties_.DisplayText(key_)); }

    bool AcceptInput() override { return !OfferNewEntry() && TGridEdit::AcceptInput(); }
    bool IsFormatFehler() override { return OfferNewEntry() || TGridEdit::IsFormatFehler(); }

protected:
    void ShowEditValue(const QVariant& value) override {
        key_ = value;
        typed_.clear();
        ShowValue();
    }

    bool CheckText() override {
        const QVariant found = KeyOfText();
        if (found.isNull()) return false;
        // If the user has pasted or deleted text, key_ is still the key of the former text. Then
        // replaces it, and tells the view that the value has changed.
        if (std::exchange(key_, found) != found) OnEdited(false);
        return true;
    }
    QString InvalidTextMessage() const override {
        return properties_.UnknownText.isEmpty() ? TGridEdit::InvalidTextMessage()
                                                 : MLText(properties_.UnknownText);
    }

    void KeyPressEvent(QKeyEvent* e) override {
        const bool opensList = e->key() == Qt::Key_F4 ||
                               (e->key() == Qt::Key_Down && e->modifiers() == Qt::AltModifier);
        const auto typed = TypedChar(*e);
        if (opensList) {
            DropDown();
        } else if (typed && !IsNewEntryAllowed(TextBeforeCaret() + *typed)) {
            CompleteToEntry(TextBeforeCaret() + *typed);
        } else {
            if (typed) RestoreTypedBegin();
            TGridEdit::KeyPressEvent(e);
        }
    }

private:
    // Returns the text before the caret, in the letter case in which the user typed it.
    QString TextBeforeCaret() const {
        const QString shown = text().left(InsertPosition());
        return typed_.startsWith(shown, Qt::CaseInsensitive) ? typed_.left(shown.size()) : shown;
    }

    // Restores upper and lower case as typed, since the proposed entry may differ.
    void RestoreTypedBegin() {
        const QString begin = TextBeforeCaret();
        if (text().startsWith(begin)) return;
        const auto caret = static_cast<int>(begin.size());
        // Doesn't report this change: TGridEdit::KeyPressEvent() reports the complete text next.
        RunProgramChange([&] { setText(begin + text().mid(caret)); });
        setSelection(caret, static_cast<int>(text().size()));
    }

    bool IsNewEntryAllowed(const QString& begin) const {
        return properties_.OnUnknown && properties_.FindByBeginning(begin) == TGridRecord::None;
    }

    // If the text isn't found, refreshes the list, since another PC may have added the entry.
    TGridRecord FindByBeginning(const QString& text) {
        const TGridRecord found = properties_.FindByBeginning(text);
        if (found != TGridRecord::None) return found;
        properties_.BeforeEdit();
        return properties_.FindByBeginning(text);
    }

    // Returns the key of the entry that begins with the typed text. If the list accepts new
    // entries, the text must equal the whole entry.
    QVariant KeyOfText() {
        const QString typed = text().trimmed();
        const TGridRecord found = FindByBeginning(typed);
        const bool isEntry = found != TGridRecord::None &&
                             (!properties_.OnUnknown ||
                              properties_.Text(found).compare(typed, Qt::CaseInsensitive) == 0);
        if (isEntry) return properties_.Key(found);
        return properties_.FindOther ? properties_.FindOther(typed) : QVariant();
    }

    bool OfferNewEntry() {
        const QString typed = text().trimmed();
        if (!properties_.OnUnknown || !IsTextChanged() || typed.isEmpty()) return false;
        if (!KeyOfText().isNull()) return false;
        setFocus();
        if (!std::exchange(isOffered_, true)) {
            PostCall(this, [this, typed] {
                isOffered_ = false;
                properties_.OnUnknown(typed);
            });
        }
        return true;
    }

    void CompleteToEntry(const QString& begin) {
        if (!TryBeginChange()) return;
        const TGridRecord found = FindByBeginning(begin);
        if (found == TGridRecord::None) {
            SystemBeep();
            RunProgramChange([&] { setText(begin); });
            return OnEdited(false);
        }
        SetEditValue(properties_.Key(found));
        TGridDropDown* list = properties_.DropDown();
        if (list && list->isVisible()) list->List().FocusRecord(found);
        setSelection(static_cast<int>(begin.size()), static_cast<int>(text().size()));
        typed_ = begin;
        OnEdited(false);
    }

    void DropDown() {
        TGridDropDown* list = properties_.DropDown();
        if (!list) return;
        list->OnChoose = [this](TGridRecord record) {
            const QVariant key = properties_.Key(record);
            const QString chosen = properties_.Text(record);
            if (!TryBeginChange()) return;
            if (properties_.DisplayText(key) != chosen) ShowRecordChangedAbort(this, chosen);
            SetEditValue(key);
            OnEdited(true);
        };
        list->Open(this, properties_.Find(key_));
    }

    TGridLookupProperties& properties_;
    QVariant key_;
    QString typed_; // the part that the user typed, without its completion
    bool isOffered_ = false;
};

} // namespace

// --- Records of another table ---

void TGridLookupProperties::SetList(TZNGridView& list, const QString& keyField,
                                    const QString& textField) {
    dropDown_ = TGridDropDown::EnsureFor(list);
    keyField_ = keyField;
    textField_ = textField;
    source_.OnDataChange = [this](TDataChange change, TField*) {
        if (change != dcPosition) ListChanged();
    };
    ListChanged();
}

TGridDropDown* TGridLookupProperties::DropDown() const {
    return dropDown_;
}

void TGridLookupProperties::ListChanged() {
    recordByKey_.clear();
    OnChange();
}

IGridEditor* TGridLookupProperties::CreateEditor(QWidget* parent) {
    return new TGridLookupEdit(parent, *this);
}

void TGridLookupProperties::BeforeEdit() {
    TDataSet* const list = dropDown_ ? dropDown_->List().DataSet() : nullptr;
    if (!list || list->State() != dsBrowse) return;
    try {
        list->Refresh();
    } catch (const EDatabaseError& error) {
        qWarning("%s", error.what()); // the user chooses from the list as it is
    }
}

QString TGridLookupProperties::DisplayText(const QVariant& value) const {
    return Text(Find(value));
}

TGridRecord TGridLookupProperties::Find(const QVariant& key) const {
    if (!dropDown_ || key.isNull()) return TGridRecord::None;
    const TZNGridView& list = dropDown_->List();
    if (source_.DataSet() != list.DataSet()) {
        source_.SetDataSet(list.DataSet());
        recordByKey_.clear();
    }
    if (recordByKey_.isEmpty()) {
        const TZNGridColumn& column = list.Column(keyField_);
        for (int row = 0; row < list.RowCount(); ++row) {
            const TGridRecord record = list.RecordAt(row);
            recordByKey_.insert(ValueAsText(list.Value(record, column)), record);
        }
    }
    return recordByKey_.value(ValueAsText(key), TGridRecord::None);
}

TGridRecord TGridLookupProperties::FindByBeginning(const QString& text) const {
    TGridRecord first = TGridRecord::None;
    if (!dropDown_) return first;
    const TZNGridView& list = dropDown_->List();
    for (int row = 0; row < list.RowCount(); ++row) {
        const TGridRecord record = list.RecordAt(row);
        const QString entry = Text(record);
        if (entry.compare(text, Qt::CaseInsensitive) == 0) return record;
        const bool beginsSo = entry.startsWith(text, Qt::CaseInsensitive);
        if (beginsSo && first == TGridRecord::None) first = record;
    }
    return first;
}

QVariant TGridLookupProperties::Key(TGridRecord record) const {
    return dropDown_ ? dropDown_->List().Value(record, keyField_) : QVariant();
}

QString TGridLookupProperties::Text(TGridRecord record) const {
    if (!dropDown_ || record == TGridRecord::None) return {};
    const TZNGridView& list = dropDown_->List();
    return list.DisplayText(record, list.Column(textField_));
}

// --- Fixed values ---

TGridListProperties::~TGridListProperties() {
    delete DropDown();
}

void TGridListProperties::SetItems(const std::vector<TItem>& items) {
    if (!DropDown()) {
        auto* grid = new TZNGrid;
        TZNGridView* list = grid->AddView("tvItems");
        list->Options.Header = false;
        list->Options.GridLines = false;
        list->Options.ColumnAutoWidth = true;
        list->AddColumns({{"Value", "", 80, cvInternal}, {"Text"}});
        grid->AddLevel("lvItems", "", list);
        SetList(*list, "Value", "Text");
    }
    TZNGridView& list = DropDown()->List();
    list.BeginUpdate();
    list.ClearRecords();
    for (const TItem& item : items) list.AddRecord({item.Value, item.Text});
    list.EndUpdate();
    ListChanged();
}

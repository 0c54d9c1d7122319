// Keys and ranges of an engine table.
#include "tables/engine/KarteiStoreRecord.h"
#include "tables/engine/KarteiTable.h"

using namespace kartei;

// --- Index fields ---

int TKarteiTable::IndexFieldCount() const {
    return OpenCursor().KeyFieldCount();
}

TField& TKarteiTable::IndexFields(int index) const {
    if (index < 0 || index >= IndexFieldCount()) throw EDatabaseError("Field index out of range");
    const std::vector<int> fields = Store().IndexFields();
    if (index < static_cast<int>(fields.size())) {
        return Fields(fields[static_cast<std::size_t>(index)]);
    }
    const int number = Cursor()->Keys().Definition().KeyFields[index];
    const std::string name = Cursor()->GetPhysicalFieldDefinitionByNumber(number).FieldName.Str();
    throw EDatabaseError("Cannot access index field '" + name + "'");
}

// --- Keys ---

TKarteiTable::TKeyBuffer TKarteiTable::NewKey() const {
    auto record = std::make_unique<TKarteiStoreRecord>(KarteiStore());
    record->IsKey = true;
    return {{std::move(record), {}, false}, false, 0};
}

void TKarteiTable::BeginKeyEdit(TKeyPurpose purpose, bool isNew) {
    PostPendingEdit();
    TKeyBuffer& key = keys_[purpose];
    formerKey_ = std::exchange(key, NewKey());
    if (!formerKey_.Record.Stored) formerKey_ = NewKey();
    if (!isNew) {
        key.Record.Assign(formerKey_.Record);
        key.IsModified = formerKey_.IsModified;
        key.FieldCount = formerKey_.FieldCount;
    }
    editedKey_ = purpose;
    RedirectFieldsTo(&key.Record, dsSetKey);
}

void TKarteiTable::EndKeyEdit(bool keepChanges) {
    TKeyBuffer& key = keys_[editedKey_];
    if (keepChanges) {
        key.IsModified |= Modified();
    } else {
        std::swap(key, formerKey_);
    }
    RedirectFieldsTo(nullptr, dsBrowse);
}

// Keeps the table's keys aside during cached updates, in which keys have another format.
void TKarteiTable::ParkOrRestoreKeys(bool park) {
    (park ? parkedKeys_ : keys_) = std::exchange(park ? keys_ : parkedKeys_, {});
}

void TKarteiTable::Post() {
    if (State() == dsSetKey) {
        EndKeyEdit(true);
    } else {
        TDataSet::Post();
    }
}

void TKarteiTable::Cancel() {
    if (State() == dsSetKey) {
        EndKeyEdit(false);
    } else {
        TDataSet::Cancel();
    }
}

int TKarteiTable::KeyFieldCount() const {
    if (State() != dsSetKey) throw EDatabaseError("Dataset is not in edit or insert mode");
    return keys_[editedKey_].FieldCount;
}

void TKarteiTable::SetKeyFieldCount(int value) {
    if (State() != dsSetKey) throw EDatabaseError("Dataset is not in edit or insert mode");
    keys_[editedKey_].FieldCount = value;
}

void TKarteiTable::FillKey(TKeyPurpose purpose, const QVariantList& values) {
    if (Store().IndexFields().empty()) {
        throw EDatabaseError("No fields defined for the current index");
    }
    TKeyBuffer key = NewKey();
    for (int i = 0; i < static_cast<int>(values.size()); ++i) {
        const TField& field = IndexFields(i);
        key.Record.Stored->SetValue(field.FieldNo() - 1, ToFieldValue(field.Def(), values[i]));
    }
    key.IsModified = !values.isEmpty();
    key.FieldCount = static_cast<int>(values.size());
    keys_[purpose] = std::move(key);
}

// Returns the values of the index fields to compare, or an empty list if the key isn't set.
QVariantList TKarteiTable::KeyValues(TKeyPurpose purpose) const {
    const TKeyBuffer& key = keys_[purpose];
    QVariantList values;
    if (!key.IsModified) return values;
    for (const int field : Store().IndexFields()) {
        if (key.FieldCount > 0 && values.size() == key.FieldCount) break;
        values.append(key.Record.Stored->Value(field));
    }
    return values;
}

void TKarteiTable::SetKey() {
    BeginKeyEdit(kpSearch, true);
}

void TKarteiTable::EditKey() {
    BeginKeyEdit(kpSearch, false);
}

bool TKarteiTable::GotoKey() {
    PostPendingEdit();
    const QVariantList values = KeyValues(kpSearch);
    return MoveWithEvents(
        [&](TStoreRecord& record) { return KarteiStore().FindKey(record, values); });
}

void TKarteiTable::GotoNearest() {
    PostPendingEdit();
    FindNearest(KeyValues(kpSearch));
}

bool TKarteiTable::FindKey(const QVariantList& keyValues) {
    PostPendingEdit();
    FillKey(kpSearch, keyValues);
    return GotoKey();
}

// --- Ranges ---

void TKarteiTable::SetRangeStart() {
    BeginKeyEdit(kpRangeStart, true);
}

void TKarteiTable::SetRangeEnd() {
    BeginKeyEdit(kpRangeEnd, true);
}

void TKarteiTable::EditRangeStart() {
    BeginKeyEdit(kpRangeStart, false);
}

void TKarteiTable::EditRangeEnd() {
    BeginKeyEdit(kpRangeEnd, false);
}

void TKarteiTable::SetRange(const QVariantList& startValues, const QVariantList& endValues) {
    PostPendingEdit();
    FillKey(kpRangeStart, startValues);
    FillKey(kpRangeEnd, endValues);
    ApplyRange();
}

void TKarteiTable::ApplyRange() {
    PostPendingEdit();
    const QVariantList from = KeyValues(kpRangeStart);
    const QVariantList to = KeyValues(kpRangeEnd);
    if (KarteiStore().IsCurrentRange(from, to) || !PrepareScroll()) return;
    Store().SetRange(from, to);
    ResetToFirstRecord();
}

void TKarteiTable::CancelRange() {
    PostPendingEdit();
    if (!Ranged()) return;
    for (TKeyPurpose end : {kpRangeStart, kpRangeEnd}) keys_[end] = {};
    Store().SetRange({}, {});
    RereadActiveAndNotify();
}

bool TKarteiTable::Ranged() const {
    return Cursor() && Cursor()->RangeInEffect();
}

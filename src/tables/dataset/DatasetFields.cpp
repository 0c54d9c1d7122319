// The fields of a dataset, and how they read and write its records.
#include "tables/dataset/CutTexts.h"
#include "tables/dataset/Dataset.h"

#include <map>

// For a scope, makes the fields read and write `record` instead of the active record.
class TDataSet::TShown {
public:
    TShown(TDataSet& dataSet, TRecord& record, TDataSetState state)
        : dataSet_(dataSet),
          formerRecord_(std::exchange(dataSet.shown_, &record)),
          formerState_(std::exchange(dataSet.state_, state)) {}
    TShown(const TShown&) = delete;
    ~TShown() {
        dataSet_.shown_ = formerRecord_;
        dataSet_.state_ = formerState_;
    }

private:
    TDataSet& dataSet_;
    TRecord* formerRecord_;
    TDataSetState formerState_;
};

void TDataSet::TRecord::Assign(const TRecord& other) {
    Stored->Assign(*other.Stored);
    Calculated = other.Calculated;
    IsCalculated = other.IsCalculated;
}

TDataSet::TRecord TDataSet::CreateRecordBuffer() const {
    return {store_->CreateRecordBuffer(), {}, false};
}

TDataSet::TRecord* TDataSet::CurrentRecord() {
    if (shown_) return shown_;
    return hasRecord_ ? &active_ : nullptr;
}

// --- The list of fields ---

// Adds the name in lower case and, for quicker searches, the exact name.
static void AddNames(TField& field, QHash<QString, TField*>& fields) {
    fields.insert(field.FieldName().toLower(), &field);
    fields.insert(field.FieldName(), &field);
}

// Keeps the objects of fields that existed before, since callers may refer to them.
void TDataSet::BindFields(const std::vector<TFieldDef>& defs) {
    std::vector<TField*> others;
    std::map<QString, TField*> known; // by lower-case name
    for (const auto& field : ownFields_) {
        if (field->kind_ == fkData) {
            known.try_emplace(field->FieldName().toLower(), field.get());
        } else {
            others.push_back(field.get());
        }
        field->fieldNo_ = 0;
    }
    fields_.clear();
    computedFields_.clear();
    for (std::size_t i = 0; i < defs.size(); ++i) {
        TField*& entry = known[defs[i].Name.toLower()];
        if (!entry) entry = &CreateField(defs[i], fkData);
        TField& field = *entry;
        field.def_ = defs[i];
        field.fieldNo_ = static_cast<int>(i) + 1;
        fields_.push_back(&field);
        if (defs[i].IsComputed) computedFields_.push_back(&field);
    }
    fields_.insert(fields_.end(), others.begin(), others.end());
    fieldsByName_.clear();
    for (TField* field : fields_) AddNames(*field, fieldsByName_);
}

TField& TDataSet::CreateField(const TFieldDef& def, TFieldKind kind) {
    ownFields_.push_back(std::unique_ptr<TField>(new TField(*this, def, kind)));
    return *ownFields_.back();
}

TField& TDataSet::AddField(const TFieldDef& def, TFieldKind kind) {
    if (FindField(def.Name)) Raise(QString("Das Feld '%1' gibt es schon").arg(def.Name));
    TField& field = CreateField(def, kind);
    fields_.push_back(&field);
    AddNames(field, fieldsByName_);
    return field;
}

TField& TDataSet::AddCalculatedField(const TFieldDef& def) {
    TField& field = AddField(def, fkCalculated);
    field.calcNo_ = calculatedCount_++;
    return field;
}

TField& TDataSet::AddLookupField(const TFieldDef& def, const QString& keyFields,
                                 TDataSet& lookupDataSet, const QString& lookupKeyFields,
                                 const QString& lookupResultField) {
    TField& field = AddField(def, fkLookup);
    field.lookup_.reset(
        new TField::TLookup{lookupDataSet, keyFields, lookupKeyFields, lookupResultField});
    return field;
}

TField& TDataSet::Fields(int index) const {
    return *fields_.at(static_cast<std::size_t>(index));
}

TField* TDataSet::FindField(const QString& name) const {
    TField* const field = fieldsByName_.value(name);
    return field ? field : fieldsByName_.value(name.toLower());
}

TField& TDataSet::FieldByName(const QString& name) const {
    if (TField* field = FindField(name)) return *field;
    RaiseNoField(name);
}

void TDataSet::RaiseNoField(const QString& name) const {
    Raise(QString("Das Feld '%1' wurde nicht gefunden").arg(name));
}

std::vector<TField*> TDataSet::FieldList(const QString& names) const {
    std::vector<TField*> fields;
    for (const QString& name : names.split(';', Qt::SkipEmptyParts)) {
        fields.push_back(&FieldByName(name.trimmed()));
    }
    return fields;
}

// --- Values ---

QVariant TDataSet::FieldValue(const TField& field) {
    CheckActive();
    TRecord* record = CurrentRecord();
    return record ? FieldValue(field, *record) : QVariant();
}

QVariant TDataSet::FieldValue(const TField& field, TRecord& record) {
    switch (field.kind_) {
    case fkLookup:
        return LookupValue(field, record);
    case fkCalculated:
        EnsureCalculated(record);
        return record.Calculated.value(field.calcNo_);
    case fkData:
        break;
    }
    if (field.fieldNo_ == 0) RaiseNoField(field.FieldName());
    return record.Stored->Value(field.fieldNo_ - 1);
}

QVariant TDataSet::OldFieldValue(const TField& field) {
    if (state_ == dsInsert) return {};
    return state_ == dsEdit ? FieldValue(field, old_) : FieldValue(field);
}

// Runs only when a calculated field is read, to keep loops through a table fast.
void TDataSet::EnsureCalculated(TRecord& record) {
    if (record.IsCalculated || !OnCalcFields) return;
    // The record counts as calculated before OnCalcFields: the handler reads fields, which must not
    // start another calculation.
    record.Calculated = QVariantList(calculatedCount_);
    record.IsCalculated = true;
    try {
        const TShown shown(*this, record, dsCalcFields);
        Fire(OnCalcFields);
    } catch (...) {
        record.IsCalculated = false;
        throw;
    }
}

QVariant TDataSet::LookupValue(const TField& field, TRecord& record) {
    const TField::TLookup& lookup = *field.lookup_;
    if (!lookup.DataSet.Active()) return {};
    QVariantList keys;
    for (const TField* key : FieldList(lookup.KeyFields)) {
        keys.append(FieldValue(*key, record));
        if (!keys.last().isValid()) return {};
    }
    return lookup.DataSet.Lookup(lookup.LookupKeyFields, keys, lookup.ResultField);
}

void TDataSet::SetFieldValue(TField& field, const QVariant& value) {
    if (state_ == dsCalcFields && field.kind_ == fkCalculated) {
        shown_->Calculated[field.calcNo_] = ToFieldValue(field.def_, value);
        return;
    }
    if (!IsEditing() && state_ != dsSetKey) Raise("Dataset is not in edit or insert mode");
    if (field.kind_ != fkData || (field.ReadOnly() && state_ != dsSetKey)) {
        Raise(QString("Field '%1' cannot be modified").arg(field.DisplayLabel()));
    }
    if (field.fieldNo_ == 0) RaiseNoField(field.FieldName());

    const QVariant stored = ToFieldValue(field.def_, value);
    TCutTexts::Check(field, value);
    if (const auto running = field.OnValidate) running(field, stored);
    if (!IsEditing() && state_ != dsSetKey) return; // the handler has ended the edit
    TRecord& record = *CurrentRecord();
    record.Stored->SetValue(field.fieldNo_ - 1, stored);
    record.IsCalculated = false;
    modified_ = true;
    Notify(dcField, &field);
    for (TField* computed : std::vector(computedFields_)) Notify(dcField, computed);
}

// Reports only the first exception of OnFilterRecord, which may fail for each record. No exception
// may reach the store, which is in the middle of an operation.
bool TDataSet::PassesFilterEvent(const TFilterRecordEvent& event, const TStoreRecord& record) {
    tested_.Stored->Assign(record);
    tested_.IsCalculated = false;
    const TShown shown(*this, tested_, dsFilter);
    bool accept = true;
    try {
        event(*this, accept);
    } catch (...) {
        if (!std::exchange(filterFailed_, true)) HandleException();
    }
    return accept;
}

void TDataSet::RedirectFieldsTo(TRecord* record, TDataSetState state) {
    shown_ = record;
    modified_ = false;
    SetState(record ? state : dsBrowse);
}
